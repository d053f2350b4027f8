import { isEmptyValue } from '#core/kit/answers';
import type {
  ClinicalFormDefinition,
  FormAnswers,
  FormCondition,
  FormField,
  FormFieldType,
  FormRow,
} from './formDefinition';

/** The kinds of question, in the groups in which the form builder offers them. */
export const FORM_FIELD_TYPES: Readonly<Record<FormFieldType, string>> = {
  text: 'Answers',
  textarea: 'Answers',
  number: 'Answers',
  date: 'Answers',
  time: 'Answers',
  datetime: 'Answers',
  boolean: 'Answers',
  select: 'Choices',
  radio: 'Choices',
  checkbox: 'Choices',
  multiselect: 'Choices',
  heading: 'Layout',
  static_text: 'Layout',
  safety_note: 'Layout',
  signature: 'Sign-off',
  attachment: 'Sign-off',
  grid: 'Advanced',
  calculated: 'Advanced',
  score: 'Advanced',
  coded: 'Advanced',
};

const DISPLAY_TYPES = new Set(['heading', 'static_text', 'safety_note']);
const COMPUTED_TYPES = new Set(['calculated', 'score']);
const SIGN_OFF_TYPES = new Set(['signature', 'attachment']);

/** Only shows something: there is nothing to answer. */
export const isDisplayField = ({ type }: Pick<FormField, 'type'>): boolean => DISPLAY_TYPES.has(type);
export const isComputedField = ({ type }: Pick<FormField, 'type'>): boolean => COMPUTED_TYPES.has(type);
/** Somebody answers it in the form itself; to ask for anything else would block every save. */
export const takesAnswer = (field: Pick<FormField, 'type'>): boolean =>
  !isDisplayField(field) && !isComputedField(field) && !SIGN_OFF_TYPES.has(field.type);

/** Facts of the patient that the form's head shows; nobody answers them. */
export const DERIVED_FIELD_CODES: readonly string[] = [
  'patient_name',
  'hospital_number',
  'gender',
  'age',
  'ward',
  'bed_number',
];

/** The answer under a code. Codes are outside text: "constructor" must not find what every object has. */
export const answerOf = (answers: FormAnswers | null | undefined, code: string): unknown =>
  answers && Object.hasOwn(answers, code) ? answers[code] : undefined;

/** Of a question with several choices, one of them is enough. */
const isOneOf = (answer: unknown, values: readonly unknown[]): boolean =>
  Array.isArray(answer) ? answer.some(each => values.includes(each)) : values.includes(answer);

const isGiven = (answer: unknown): boolean => (Array.isArray(answer) ? answer.length > 0 : Boolean(answer));

const toNumber = (value: unknown): number =>
  value === null || value === '' || Array.isArray(value) ? Number.NaN : Number(value);

/** What cannot be compared holds: a badly made rule must never hide a question. */
function compared(answer: unknown, value: unknown, holds: (answer: number, value: number) => boolean) {
  if (answer === undefined || answer === null || answer === '') return false;
  const [a, b] = [toNumber(answer), toNumber(value)];
  return !Number.isFinite(a) || !Number.isFinite(b) || holds(a, b);
}

function isBetween(answer: unknown, value: unknown): boolean {
  if (answer === undefined || answer === null || answer === '') return false;
  const bounds = Array.isArray(value) && value.length === 2 ? value.map(toNumber) : [];
  const number = toNumber(answer);
  if (!Number.isFinite(number) || bounds.length !== 2 || !bounds.every(Number.isFinite)) return true;
  return number >= Math.min(...bounds) && number <= Math.max(...bounds);
}

function startsWithCode(answer: unknown, value: unknown): boolean {
  const isCoded = typeof answer === 'object' && answer !== null;
  const code = isCoded ? (answer as Record<string, unknown>).code : answer;
  if (typeof code !== 'string' || !code || !Array.isArray(value)) return false;
  return value.some(
    start => typeof start === 'string' && start !== '' && code.toLowerCase().startsWith(start.toLowerCase()),
  );
}

interface RuleOperator {
  /** The builder offers an operator only with a label. */
  label?: string;
  /** What the rule's author gives. */
  value: 'answer' | 'answers' | 'none' | 'number' | 'numbers' | 'codes';
  holds: (answer: unknown, value: unknown) => boolean;
}

export const RULE_OPERATORS: Readonly<Record<string, RuleOperator>> = {
  equals: { label: 'is', value: 'answer', holds: (answer, value) => isOneOf(answer, [value]) },
  not_equals: { label: 'is not', value: 'answer', holds: (answer, value) => !isOneOf(answer, [value]) },
  in: {
    label: 'is one of',
    value: 'answers',
    holds: (answer, value) => Array.isArray(value) && isOneOf(answer, value),
  },
  is_truthy: { label: 'is answered', value: 'none', holds: isGiven },
  is_falsy: { label: 'is not answered', value: 'none', holds: answer => !isGiven(answer) },
  gt: { label: 'is more than', value: 'number', holds: (a, b) => compared(a, b, (x, y) => x > y) },
  gte: { label: 'is at least', value: 'number', holds: (a, b) => compared(a, b, (x, y) => x >= y) },
  lt: { label: 'is less than', value: 'number', holds: (a, b) => compared(a, b, (x, y) => x < y) },
  lte: { label: 'is at most', value: 'number', holds: (a, b) => compared(a, b, (x, y) => x <= y) },
  between: { label: 'is between', value: 'numbers', holds: isBetween },
  code_starts_with: { value: 'codes', holds: startsWithCode },
};

function holds({ field, operator, value }: Partial<FormCondition>, answers: FormAnswers | null | undefined) {
  const rule = Object.hasOwn(RULE_OPERATORS, operator ?? '') ? RULE_OPERATORS[operator!] : undefined;
  return rule ? rule.holds(answerOf(answers, field ?? ''), value) : true;
}

/** Whether a field's rule shows it, given these answers. */
export function isFieldVisible(
  { conditional: rule }: Pick<FormField, 'conditional'>,
  answers: FormAnswers | null | undefined,
): boolean {
  if (!rule) return true;
  if (rule.all) return rule.all.every(condition => holds(condition, answers));
  if (rule.any) return rule.any.length === 0 || rule.any.some(condition => holds(condition, answers));
  return holds(rule, answers);
}

export type FormDefinitionLike = Partial<Pick<ClinicalFormDefinition, 'fields' | 'sections'>>;

const inOrder = (a: FormField, b: FormField) => (a.order ?? 0) - (b.order ?? 0);

export const fieldsOfSection = (
  definition: FormDefinitionLike | null | undefined,
  section: string,
): FormField[] => (definition?.fields ?? []).filter(field => field.section === section).sort(inOrder);

/** Sections whose questions are asked once a row, so that their answers stand in rows. */
export const repeatingSections = (definition: FormDefinitionLike | null | undefined): Set<string> =>
  new Set((definition?.sections ?? []).filter(({ repeating }) => repeating).map(({ key }) => key));

/**
 * An own form is saved as its answers alone, so the rows of a repeating section stand among them, under its key. Here
 * they come out again.
 */
export const rowsAmong = (
  definition: FormDefinitionLike | null | undefined,
  answers: FormAnswers | null | undefined,
): Record<string, readonly FormRow[]> =>
  Object.fromEntries(
    [...repeatingSections(definition)].flatMap(key => {
      const rows = answerOf(answers, key);
      return Array.isArray(rows) ? [[key, rows as FormRow[]]] : [];
    }),
  );

function matches(text: string, pattern: string): boolean {
  try {
    return new RegExp(pattern).test(text);
  } catch {
    // Nobody at the bedside can mend a pattern that is none.
    return true;
  }
}

/** What is wrong with an answer, or an empty text. */
function problemOf(field: FormField, answer: unknown): string {
  const { label, required, validation, type, columns = [] } = field;
  if (isEmptyValue(answer)) return required ? `${label} is required` : '';
  if (type === 'grid' && Array.isArray(answer)) {
    const [row] = Object.entries(validateRows(columns, answer));
    return row ? `Row ${Number(row[0]) + 1}: ${Object.values(row[1])[0]}` : '';
  }
  if (!validation) return '';
  const { min, max, minLength, maxLength, pattern, errorMessage } = validation;
  if (type === 'number') {
    const number = Number(answer);
    if (Number.isNaN(number)) return `${label} must be a number`;
    if (typeof min === 'number' && number < min) return errorMessage || `${label} cannot be below ${min}`;
    if (typeof max === 'number' && number > max) return errorMessage || `${label} cannot be above ${max}`;
    return '';
  }
  const text = String(answer);
  if (typeof minLength === 'number' && text.length < minLength)
    return errorMessage || `${label} must be at least ${minLength} characters`;
  if (typeof maxLength === 'number' && text.length > maxLength)
    return errorMessage || `${label} must be at most ${maxLength} characters`;
  return pattern && !matches(text, pattern) ? errorMessage || `${label} is not valid` : '';
}

/** What is wrong in a table of rows: by the row's place, then by the column's code. */
export function validateRows(
  columns: readonly FormField[],
  rows: readonly FormRow[],
): Record<number, Record<string, string>> {
  const found = rows.flatMap((row, place) => {
    if (row?._saved) return [];
    const shown = columns.filter(column => takesAnswer(column) && isFieldVisible(column, row));
    const problems = shown
      .map(column => [column.code, problemOf(column, answerOf(row, column.code))] as const)
      .filter(([, problem]) => problem);
    return problems.length > 0 ? [[place, Object.fromEntries(problems)] as const] : [];
  });
  return Object.fromEntries(found);
}

/**
 * What is wrong with the answers, by code; at most one message each. Rows of repeating sections are checked one by
 * one, with `validateRows`. `isShown` decides where somebody has settled already which questions are asked.
 */
export function validateFormValues(
  definition: FormDefinitionLike | null | undefined,
  answers: FormAnswers | null | undefined,
  isShown: (field: FormField) => boolean = field => isFieldVisible(field, answers),
): Record<string, string> {
  const inRows = repeatingSections(definition);
  const asked = (definition?.fields ?? []).filter(
    field =>
      field.binding?.kind !== 'derived' &&
      takesAnswer(field) &&
      !inRows.has(field.section ?? '') &&
      isShown(field),
  );
  const problems = asked
    .map(field => [field.code, problemOf(field, answerOf(answers, field.code))] as const)
    .filter(([, problem]) => problem);
  return Object.fromEntries(problems);
}

/** The record of a built-in form that keeps its answers in columns. */
export function collectColumnBindings(
  definition: FormDefinitionLike | null | undefined,
  answers: FormAnswers | null | undefined,
): Record<string, unknown> {
  const record = new Map<string, unknown>();
  const groups = new Map<string, Map<string, unknown>>();
  for (const { code, binding } of definition?.fields ?? []) {
    if (binding?.kind !== 'column' || binding.readOnly || !binding.column) continue;
    const answer = answerOf(answers, code);
    if (answer === undefined || answer === '') continue;
    if (!binding.group) {
      record.set(binding.column, answer);
      continue;
    }
    const group = groups.get(binding.group) ?? new Map<string, unknown>();
    groups.set(binding.group, group.set(binding.column, answer));
  }
  for (const [name, columns] of groups) record.set(name, Object.fromEntries(columns));
  return Object.fromEntries(record);
}

/** The answers that a saved record holds in its columns. */
export function readColumnBindings(
  definition: FormDefinitionLike | null | undefined,
  record: FormAnswers | null | undefined,
): Record<string, unknown> {
  if (!record) return {};
  const answers = (definition?.fields ?? []).flatMap(({ code, binding }) => {
    if (binding?.kind !== 'column' || !binding.column) return [];
    const group = binding.group ? answerOf(record, binding.group) : undefined;
    const holder = typeof group === 'object' && group !== null ? (group as FormAnswers) : record;
    const value = answerOf(holder, binding.column);
    return value === undefined || value === null ? [] : [[code, value] as const];
  });
  return Object.fromEntries(answers);
}
