/*
 * Turns answers about required blocks, block versions, form limits and the national library into
 * flat rows with fixed property names. Most readers are built once with recordReader and pick
 * values by name or by a dotted path such as level.tier, while blockPolicyOf and starterOutcome
 * take their answer apart by hand. The row types are derived from the readers, so a property added
 * to a reader shows up in its type without a second edit. Nothing is stored between calls.
 */
import { expectList, expectRecord, type Fields, inside, isRecord, listOf } from '#core/kit/answers';
import { flag, many, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { customForm } from './formBuilding';

/**
 * Each entry becomes text, so a code that arrives as the number 7 reads as "7".
 */
const codes = (value: unknown) => listOf<unknown>(value).map(String);

/** Which standard blocks a form must have, point of care by point of care. */
export function blockPolicyOf(answer: unknown) {
  // `forAll` and `ownList` tell whether a list exists, not whether it holds anything: an empty
  // list counts as present, and only undefined, null and false count as absent.
  const policy = expectRecord(answer);
  return {
    blocks: expectList<Fields>(policy.blocks).map(each => ({
      code: text('code')(each),
      name: text('name', 'code')(each),
    })),
    touchpoints: expectList<Fields>(policy.touchpoints).map(each => ({
      touchpoint: text('touchpoint', 'code')(each),
      label: text('label', 'touchpoint')(each),
      module: text('module')(each),
      /** In force there for this country. */
      effective: codes(each.effective),
      suggested: codes(each.suggested),
      /** There is a list for every country. */
      forAll: each.allCountries !== undefined && each.allCountries !== null && each.allCountries !== false,
      /** The chosen country has its own. */
      ownList: each.country !== undefined && each.country !== null && each.country !== false,
    })),
  };
}
export type BlockPolicy = ReturnType<typeof blockPolicyOf>;
export type BlockPolicyPoint = BlockPolicy['touchpoints'][number];

/**
 * Returns a reader for one list under `changes`, so that it can stand beside text and number in a
 * recordReader. Entries may be records with a label or bare values, and both come out as text.
 */
const labels = (name: string) => (record: Fields) =>
  listOf<Fields>(inside(record.changes)[name]).map(each =>
    isRecord(each) ? text('label')(each) : String(each),
  );

/**
 * Has to be defined before versionedBlock, which uses it while the module loads.
 */
const blockVersion = recordReader('version', {
  version: number('version'),
  current: flag('current'),
  retired: flag('retired'),
  live: number('live'),
  drafts: number('drafts'),
  added: labels('added'),
  changed: labels('changed'),
  removed: labels('removed'),
});
const versionedBlock = recordReader('block', {
  code: text('code'),
  name: text('name', 'code'),
  currentVersion: number('currentVersion'),
  versions: many(blockVersion, 'versions'),
});
export type VersionedBlock = RecordBy<typeof versionedBlock>;
export const blockVersionsOf = (answer: unknown): VersionedBlock[] => versionedBlock.list(answer);

/** How many forms a facility may have, and how long they may be. */
export const formLimitsRow = recordReader(
  'facility',
  {
    facilityId: reference('facilityId', 'facility'),
    name: text('name'),
    type: text('type'),
    country: text('country'),
    hasNoLevel: flag('level.legacy'),
    levelLabel: text('level.label'),
    tier: number('level.tier'),
    levelForms: number('level.maxActiveForms'),
    levelFields: number('level.maxFieldsPerForm'),
    /** Set for this facility alone. */
    ownForms: number('set.maxActiveForms'),
    ownFields: number('set.maxFieldsPerForm'),
    forms: number('applies.maxActiveForms'),
    fields: number('applies.maxFieldsPerForm'),
    activeForms: number('inUse.activeForms'),
    largestForm: number('inUse.largestForm'),
  },
  'facilities',
);
export type FormLimitsRow = RecordBy<typeof formLimitsRow>;

export const savedFormLimits = recordReader('facility', {
  name: text('name'),
  forms: number('applies.maxActiveForms'),
  fields: number('applies.maxFieldsPerForm'),
  // These are messages, not codes; the helper serves because it only turns a list into texts.
  warnings: ({ warnings }: Fields) => codes(warnings),
});

// --- the national library ---

const offer = recordReader('template', {
  // Editing counts as allowed unless the answer says false outright, so a row without this
  // property can be edited.
  canEdit: ({ library }: Fields) => inside(library).canEdit !== false,
  /** Why this authority may not change it. */
  editRefusal: text('library.editRefusal'),
  /** A mark for each of the seven tiers. */
  tiers: text('library.tiers'),
  tiersLabel: text('library.tiersLabel'),
  departmentCodes: ({ library }: Fields) => codes(inside(library).departmentCodes),
  countries: ({ library }: Fields) => codes(inside(library).countries),
  countriesLabel: text('library.countriesLabel'),
  copies: number('library.copies'),
});

/** A template as those who keep the library see it. */
export const libraryRowsOf = (answer: unknown) =>
  expectList<Fields>(answer, 'templates', 'forms').map(row => ({ ...customForm(row), ...offer(row) }));
/**
 * Both halves are read from the same row; where customForm and offer share a property name, the
 * value from offer wins.
 */
export type LibraryRow = ReturnType<typeof libraryRowsOf>[number];

/**
 * Reads the labels at the top level of the answer, whereas the rows of the library have them under
 * `library`.
 */
export const savedOffer = recordReader('offer', {
  warnings: ({ warnings }: Fields) => codes(warnings),
  tiersLabel: text('tiersLabel'),
  countriesLabel: text('countriesLabel'),
});

/**
 * Installed and skipped entries are only counted, while each failed one keeps a text that tells
 * which it was.
 */
export const starterOutcome = (answer: unknown) => {
  const { installed, skipped, failed } = inside(answer);
  return {
    installed: listOf(installed).length,
    skipped: listOf(skipped).length,
    failed: listOf<Fields>(failed).map(text('formCode', 'name')),
  };
};
