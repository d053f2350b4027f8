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

/** The sensitive columns of each table: their answers stand in its rows. */
function sensitiveColumns(definition: ClinicalFormDefinition): Map<string, readonly string[]> {
  const { fields = [] } = definition;
  const sensitive = sensitiveIn(definition);
  const tables = [
    ...[...repeatingSections(definition)].map(key => {
      const columns = fields.filter(({ section }) => section === key).map(({ code }) => code);
      return [key, columns.filter(code => sensitive.includes(code))] as const;
    }),
    ...fields.map(({ code, columns = [] }) => [code, [...sensitiveQuestions(columns)]] as const),
  ];
  return new Map(tables.filter(([, columns]) => columns.length > 0));
}

const rowsIn = (answer: unknown): Fields[] => (Array.isArray(answer) ? answer.filter(isRecord) : []);

const without = (columns: readonly string[], row: Fields): Fields =>
  Object.fromEntries(Object.entries(row).filter(([column]) => !columns.includes(column)));

/**
 * Which of the rows before each one was: by its key, else by what it says, and one that was corrected by its place. Where rows
 * were taken out, nobody can tell which of the others was corrected.
 */
function formerRows(before: readonly Fields[], rows: readonly Fields[], hidden: readonly string[]) {
  const [nameless, sent] = [before, rows].map(all => all.filter(({ _key }) => !_key)) as [Fields[], Fields[]];
  const told = (row: Fields) => JSON.stringify(without(hidden, row));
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

const AS_SAVED =
  'Counts answers that only doctors may read. It is worked out again when a correction is saved.';

/** An entry as somebody may read it: for others than doctors and its author without what is sensitive. */
export function readableEntry(call: Call, definition: ClinicalFormDefinition, entry: Entry) {
  const hidden = sensitiveIn(definition);
  const inRows = sensitiveColumns(definition);
  if (isOpenTo(call, entry) || hidden.length + inRows.size === 0) return { entry, definition };
  const withoutColumns = (code: string, answer: unknown) => {
    const columns = inRows.get(code);
    return columns ? rowsIn(answer).map(row => without(columns, row)) : answer;
  };
  const data = Object.fromEntries(
    Object.entries(entry.data)
      .filter(([code]) => !hidden.includes(code))
      .map(([code, answer]) => [code, withoutColumns(code, answer)]),
  );
  const fields = (definition.fields ?? [])
    .filter(({ code }) => !hidden.includes(code))
    .map(field => ({
      ...field,
      columns: field.columns?.filter(({ code }) => !inRows.get(field.code)?.includes(code)),
    }))
    // Worked out from the rest alone, a high risk would read as a low one.
    .map(field => (isComputedField(field) ? { ...field, asSaved: true, helpText: AS_SAVED } : field));
  return { entry: { ...entry, data }, definition: { ...definition, fields } };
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
export function withHidden(
  call: Call,
  definition: ClinicalFormDefinition,
  entry: Entry,
  given: Fields,
): Fields {
  if (isOpenTo(call, entry)) return given;
  const kept = sensitiveIn(definition).flatMap(code =>
    code in entry.data ? [[code, entry.data[code]] as const] : [],
  );
  const tables = [...sensitiveColumns(definition)].flatMap(([code, columns]) => {
    const sent = rowsIn(given[code]);
    const formers = formerRows(rowsIn(entry.data[code]), sent, columns);
    const rows = sent.map((row, place) => {
      const former = formers[place];
      const hidden = columns.flatMap(column =>
        former && column in former ? [[column, former[column]] as const] : [],
      );
      return { ...row, ...Object.fromEntries(hidden) };
    });
    return code in given ? [[code, rows] as const] : [];
  });
  return { ...given, ...Object.fromEntries([...tables, ...kept]) };
}
