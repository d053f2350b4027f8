/*
 * Holds the words that stand for the codes used in building forms, mostly as tables from code to
 * label, with two lookups beside them. `FIELD_TYPE_NAMES` is checked with `satisfies`, so a new
 * field type without a name fails to compile, yet any other string may still be looked up and
 * gives undefined. `fieldTypeName` and `wordFor` fall back to the code itself, so an unknown code
 * is shown as it is. The tables keep no state and are typed as read-only.
 */
import type { FormFieldType } from './formDefinition';
import type { FollowUpRule } from './formPlaces';

/**
 * "Number" has no `question` of its own, while "Date" brings "New date".
 */
interface TypeName {
  name: string;
  /** The text of a new one; "New question" when left out. */
  question?: string;
}

/** What the builder calls the kinds of question. */
export const FIELD_TYPE_NAMES: Readonly<Record<FormFieldType | (string & {}), TypeName | undefined>> = {
  text: { name: 'Short text' },
  textarea: { name: 'Long text' },
  number: { name: 'Number' },
  date: { name: 'Date', question: 'New date' },
  time: { name: 'Time', question: 'New time' },
  datetime: { name: 'Date and time', question: 'New date and time' },
  boolean: { name: 'Yes / no' },
  select: { name: 'Dropdown' },
  radio: { name: 'One choice' },
  checkbox: { name: 'Checkboxes' },
  multiselect: { name: 'Several choices' },
  heading: { name: 'Heading', question: 'New heading' },
  static_text: { name: 'Text', question: 'New text' },
  safety_note: { name: 'Safety note', question: 'New safety note' },
  signature: { name: 'Signature', question: 'Signature' },
  attachment: { name: 'Photo or file', question: 'Photo or file' },
  grid: { name: 'Table', question: 'New table' },
  calculated: { name: 'Calculated', question: 'New calculation' },
  score: { name: 'Score', question: 'Score' },
  coded: { name: 'Diagnosis', question: 'Diagnosis' },
} satisfies Record<FormFieldType, TypeName>;

/**
 * The own-property test keeps a type such as "constructor" from finding what objects inherit.
 * "grid" gives "Table"; a type that is not in the table comes back unchanged.
 */
export const fieldTypeName = (type: string): string =>
  (Object.hasOwn(FIELD_TYPE_NAMES, type) && FIELD_TYPE_NAMES[type]?.name) || type;

/**
 * The element type makes a misspelt code fail to compile. "grid" is not in the list, so a table is
 * not offered as a column of a table, and neither are headings, signatures or calculated fields.
 */
export const GRID_COLUMN_TYPES: readonly FormFieldType[] = [
  'text',
  'number',
  'date',
  'time',
  'select',
  'multiselect',
  'boolean',
  'coded',
];

/** A word for a code, and the code itself where there is none. */
export const wordFor = (words: Readonly<Record<string, string>>, code: string): string =>
  Object.hasOwn(words, code) ? words[code]! : code;

/**
 * Keyed by plain strings, so the compiler does not notice a missing category. Through `wordFor`
 * such a code is shown as it stands.
 */
export const FORM_CATEGORIES: Readonly<Record<string, string>> = {
  general: 'General',
  assessment: 'Assessment',
  nursing: 'Nursing',
  checklist: 'Checklist',
  consent: 'Consent',
  score: 'Score / scale',
  research: 'Research',
};

/** Where the record's own value for a question comes from. */
export const PREFILL_SOURCES: Readonly<Record<string, string>> = {
  'vitals.weight': 'Latest weight',
  'vitals.height': 'Latest height',
  'encounter.reason': 'Reason for the visit',
  'encounter.diagnosis': 'Diagnosis of the visit',
};

/**
 * `NonNullable` is needed because a rule's type may be left out, and undefined cannot be a key.
 */
export const FOLLOW_UP_TYPES: Readonly<Record<NonNullable<FollowUpRule['type']>, string>> = {
  visit: 'Visit',
  call: 'Call',
  home_visit: 'Home visit',
  result_review: 'Result review',
};

/** What a discharge looks at, where required forms were filled. */
export const DISCHARGE_CHECK_PLACES: ReadonlySet<string> = new Set([
  'ipd.admission',
  'ipd.ward_round',
  'ipd.nursing',
  'ipd.discharge',
  'ed.triage',
  'ed.assessment',
]);

/** Who reads a form's entries. */
export const FORM_ENTRY_RESTRICTIONS: Readonly<Record<string, string>> = {
  none: 'everyone the form is for',
  department: 'the department only',
  department_shared: 'the department only, still shared with other facilities',
};

/** What has changed in a question. */
export const CHANGE_WORDS: Readonly<Record<string, string>> = {
  label: 'wording',
  type: 'type',
  section: 'section',
  order: 'position',
  required: 'required',
  sensitive: 'sensitive',
  helpText: 'help text',
  placeholder: 'placeholder',
  unit: 'unit',
  options: 'choices',
  validation: 'limits',
  conditional: 'show/hide rule',
  formula: 'formula',
  scoreOf: 'score',
  scoreBands: 'score bands',
  prefill: 'prefill',
  columns: 'columns',
};

/**
 * The label is not always the code in capitals: "context" reads "Reports".
 */
export const BLOCK_FEED_LABELS: Readonly<Record<string, string>> = {
  surveillance: 'Surveillance',
  supply: 'Supply',
  context: 'Reports',
};

/**
 * Only these two codes have words. Looking up another one directly gives undefined, whereas
 * `wordFor` would give back the code.
 */
export const LIBRARY_FIT_LABELS: Readonly<Record<string, string>> = {
  suggested: 'Suggested for your level',
  available: 'Available at your level',
};

/** What read a paper form. */
export const IMPORT_ENGINE_WORDS: Readonly<Record<string, string>> = {
  gemini: 'the AI reader',
  tesseract: 'the basic text reader',
  text: 'its text',
};
