import type { ClinicalFormDefinition, FormField } from '#areas/forms/services/formDefinition';
import { isComputedField, repeatingSections } from '#areas/forms/services/formRules';
import { sensitiveQuestions } from '#areas/forms/services/sensitiveQuestions';
import { seesSensitiveAnswers } from '#core/access/sensitiveAnswers';
import { isRecord } from '#core/kit/answers';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import type { Entry } from './requiredForms';

/** The questions of many entries to which somebody may read the answers. */
export function readableFields({ user }: Pick<Call, 'user'>, fields: readonly FormField[]): FormField[] {
  if (seesSensitiveAnswers(user.roles)) return [...fields];
  const hidden = sensitiveQuestions(fields);
  return fields
    .filter(({ code }) => !hidden.has(code))
    .map(field => ({ ...field, columns: field.columns && readableFields({ user }, field.columns) }));
}

const isAuthor = ({ user }: Call, { filledById, submittedById }: Entry) =>
  (filledById ?? submittedById) === user._id;

const isOpenTo = (call: Call, entry: Entry) => isAuthor(call, entry) || seesSensitiveAnswers(call.user.roles);

const sensitiveIn = ({ fields = [] }: ClinicalFormDefinition): string[] => [...sensitiveQuestions(fields)];

/** The sensitive columns of each table. */
const sensitiveColumns = ({ fields = [] }: ClinicalFormDefinition): Map<string, readonly string[]> =>
  new Map(
    fields
      .map(({ code, columns = [] }) => [code, [...sensitiveQuestions(columns)]] as const)
      .filter(([, columns]) => columns.length > 0),
  );

const rowsIn = (answer: unknown): Fields[] => (Array.isArray(answer) ? answer.filter(isRecord) : []);

const without = (columns: readonly string[], row: Fields): Fields =>
  Object.fromEntries(Object.entries(row).filter(([column]) => !columns.includes(column)));

type Open = (row: Fields) => Fields;

/**
 * Which of the rows before each one was: by its key, else by what it says, and one that was corrected by its place. Where rows
 * were taken out, nobody can tell which of the others was corrected.
 */
function formerRows(before: readonly Fields[], rows: readonly Fields[], open: Open) {
  const [nameless, sent] = [before, rows].map(all => all.filter(({ _key }) => !_key)) as [Fields[], Fields[]];
  const told = (row: Fields) => JSON.stringify(open(row));
  const left = new Set(nameless);
  const found = new Map<Fields, Fields>();
  const pair = (row: Fields, former: Fields | undefined) => {
    if (former && left.delete(former)) found.set(row, former);
  };
  for (const row of sent)
    pair(
      row,
      [...left].find(former => told(former) === told(row)),
    );
  if (sent.length >= nameless.length)
    for (const [place, row] of sent.entries()) if (!found.has(row)) pair(row, nameless[place]);
  return rows.map(row => (row._key ? before.find(({ _key }) => _key === row._key) : found.get(row)));
}

/** What others than doctors read of answers, and how it gets back what was kept from them. */
function keepingFromOthers(definition: ClinicalFormDefinition) {
  const hidden = sensitiveIn(definition);
  const columns = sensitiveColumns(definition);
  const sections = repeatingSections(definition);
  const only = (names: readonly string[], row: Fields) =>
    Object.fromEntries(Object.entries(row).filter(([name]) => names.includes(name)));

  /** The rows of a repeating section are answers themselves, with tables among them. */
  const openRow = (code: string): Open | undefined => {
    const ofTable = columns.get(code);
    return sections.has(code) ? open : ofTable && (row => without(ofTable, row));
  };
  const open = (answers: Fields): Fields =>
    Object.fromEntries(
      Object.entries(without(hidden, answers)).map(([code, answer]) => {
        const ofRow = openRow(code);
        return [code, ofRow && Array.isArray(answer) ? rowsIn(answer).map(ofRow) : answer];
      }),
    );
  const whole = (given: Fields, before: Fields): Fields => {
    const rows = Object.entries(given).flatMap(([code, answer]) => {
      const ofRow = openRow(code);
      if (!ofRow || !Array.isArray(answer)) return [];
      const sent = rowsIn(answer);
      const formers = formerRows(rowsIn(before[code]), sent, ofRow);
      const full = sent.map((row, place) => {
        const former = formers[place];
        if (!former) return row;
        return sections.has(code) ? whole(row, former) : { ...row, ...only(columns.get(code)!, former) };
      });
      return [[code, full] as const];
    });
    return { ...given, ...Object.fromEntries(rows), ...only(hidden, before) };
  };
  return { hidden, columns, open, whole };
}

const AS_SAVED =
  'Counts answers that only doctors may read. It is worked out again when a correction is saved.';

/** An entry as somebody may read it: for others than doctors and its author without what is sensitive. */
export function readableEntry(call: Call, definition: ClinicalFormDefinition, entry: Entry) {
  const { hidden, columns, open } = keepingFromOthers(definition);
  if (isOpenTo(call, entry) || hidden.length + columns.size === 0) return { entry, definition };
  const fields = (definition.fields ?? [])
    .filter(({ code }) => !hidden.includes(code))
    .map(field => ({
      ...field,
      columns: field.columns?.filter(({ code }) => !columns.get(field.code)?.includes(code)),
    }))
    // Worked out from the rest alone, a high risk would read as a low one.
    .map(field => (isComputedField(field) ? { ...field, asSaved: true, helpText: AS_SAVED } : field));
  return { entry: { ...entry, data: open(entry.data) }, definition: { ...definition, fields } };
}

/** The form as somebody corrects it: nobody has to answer what they are not asked, also in a row that they add. */
export function withoutHiddenDemands(
  call: Call,
  definition: ClinicalFormDefinition,
  entry: Entry,
): ClinicalFormDefinition {
  if (isOpenTo(call, entry)) return definition;
  const relaxed = (fields: readonly FormField[]): FormField[] => {
    const hidden = sensitiveQuestions(fields);
    return fields.map(field => ({
      ...field,
      required: field.required && !hidden.has(field.code),
      columns: field.columns && relaxed(field.columns),
    }));
  };
  return { ...definition, fields: relaxed(definition.fields ?? []) };
}

/** Whoever corrects the rest was not shown these answers, and keeps them. */
export const withHidden = (
  call: Call,
  definition: ClinicalFormDefinition,
  entry: Entry,
  given: Fields,
): Fields => (isOpenTo(call, entry) ? given : keepingFromOthers(definition).whole(given, entry.data));
