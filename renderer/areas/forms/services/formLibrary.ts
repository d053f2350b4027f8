/*
 * Reads answers about library templates into the shapes that the rest of the program works with:
 * the list of templates, the packs for departments, a single form and the changes since a form was
 * copied. Small readers such as named and labelsIn are shared between the larger ones and come
 * first, because recordReader takes them while the module loads. Each exported function depends on
 * its argument alone.
 */
import { expectRecord, type Fields, inside, isRecord, listOf } from '#core/kit/answers';
import { flag, many, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import type { FormDiff } from './draftChanges';
import type { ClinicalFormDefinition } from './formDefinition';

const named = recordReader('form', { name: text('name'), status: text('status') });
const textsIn = (name: string) => (record: Fields) => listOf<string>(record[name]);
/**
 * Returns a reader, so it fits into a recordReader and can also be called on a record directly, as
 * adoptedPackOf does.
 */
const labelsIn = (name: string) => (record: Fields) =>
  listOf<Fields>(record[name]).map(each => text('label', 'name')(each));

const template = recordReader('template', {
  formCode: text('formCode'),
  name: text('name'),
  description: text('description'),
  /** "suggested" or "available". */
  fit: text('fit'),
  questions: number('questions'),
  // Only the number of blocks is kept, not the blocks themselves.
  blocks: ({ blocks }: Fields) => listOf(blocks).length,
  places: labelsIn('touchpoints'),
  tiersLabel: text('tiersLabel'),
  departmentCodes: textsIn('departmentCodes'),
  forYourDepartments: textsIn('forYourDepartments'),
  /** The facility's own forms that were made from it. */
  copies: many(named, 'copies'),
});
export type LibraryTemplate = RecordBy<typeof template>;

export function libraryOf(answer: unknown) {
  const library = expectRecord(answer);
  const { legacy, label, tier } = inside(library.level);
  // A label goes before the tier. Tier 3 without a label reads as "your level (tier 3)"; with
  // neither, or with a legacy level, the text below is "your facility".
  const place = typeof label === 'string' && label ? label : `tier ${String(tier ?? '')}`;
  return {
    /** For whom the templates were chosen, in words. */
    level: legacy === true || (!label && tier === undefined) ? 'your facility' : `your level (${place})`,
    templates: template.list(library),
  };
}

const pack = recordReader('pack', {
  departmentId: reference('departmentId'),
  department: text('department'),
  toAdopt: number('toAdopt'),
  templates: many(
    recordReader('template', { name: text('name'), adopted: many(named, 'adopted') }),
    'templates',
  ),
});
export type StandardPack = RecordBy<typeof pack>;
export const packsOf = (answer: unknown): StandardPack[] => pack.list(answer);

/** What came of taking over a whole pack; some places can't be limited to one department. */
export function adoptedPackOf(answer: unknown) {
  const { department, created, failed } = expectRecord(answer);
  // Several drafts can name the same place, so the Set below lists it once: two drafts that both
  // name Triage give one entry.
  const drafts = listOf<Fields>(created);
  return {
    department: String(department ?? ''),
    created: drafts.length,
    notLimited: [...new Set(drafts.flatMap(labelsIn('notLimited')))],
    failed: listOf<{ name: string; reason: string }>(failed),
  };
}

/**
 * The same list as in adoptedPackOf, but from a single record and with repeats left in.
 */
export const notLimitedIn = (answer: unknown): string[] => labelsIn('notLimited')(inside(answer));

export interface LibraryForm {
  name: string;
  version?: number;
  description: string;
  definition: ClinicalFormDefinition;
}
/**
 * The type given for the definition is a claim to the type checker; none of its properties are
 * looked at here.
 */
export function libraryFormOf(answer: unknown): LibraryForm {
  const form = expectRecord(answer);
  return {
    name: text('name')(form),
    version: number('version')(form),
    description: text('description')(form),
    definition: expectRecord<ClinicalFormDefinition>(form.definition),
  };
}

/**
 * Covers only the single values of an update; libraryUpdateOf adds the lists to them.
 */
const update = recordReader('update', {
  name: text('name'),
  fromVersion: number('fromVersion'),
  toVersion: number('toVersion'),
  identical: flag('diff.identical'),
});

/** What changed in a template since a form was copied from it. */
export function libraryUpdateOf(answer: unknown) {
  const found = expectRecord(answer);
  const fields = inside(inside(found.diff).fields);
  const blocks = inside(found.blocks);
  // The name is limited to the lists that FormDiff knows, so a misspelt one fails the type check.
  // All three lists get the entry type of `changed`.
  const list = (name: keyof FormDiff['fields']) =>
    listOf<FormDiff['fields']['changed'][number]>(fields[name]);
  // A block may arrive as a record with a name or as a bare value; both end up as text.
  const blockNames = (name: string) =>
    listOf<unknown>(blocks[name]).map(block => (isRecord(block) ? text('name')(block) : String(block)));
  return {
    ...update.one(found),
    added: list('added'),
    removed: list('removed'),
    changed: list('changed'),
    addedBlocks: blockNames('added'),
    removedBlocks: blockNames('removed'),
  };
}
export type LibraryUpdate = ReturnType<typeof libraryUpdateOf>;
