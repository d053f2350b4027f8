import { isRecord } from '#core/kit/answers';
import { conditionsOf } from './draftReferences';
import type { FormAnswers, FormField } from './formDefinition';

type Question = Pick<FormField, 'code' | 'sensitive' | 'conditional'>;

/** The sensitive questions, with those that are only asked after a certain answer to one: they give that answer away. */
export function sensitiveQuestions(
  fields: readonly Question[],
  known: ReadonlySet<string> = new Set(fields.filter(each => each.sensitive).map(({ code }) => code)),
): ReadonlySet<string> {
  const more = fields
    .filter(({ code }) => !known.has(code))
    .filter(({ conditional }) => conditionsOf(conditional).some(({ field }) => known.has(field)))
    .map(({ code }) => code);
  return more.length === 0 ? known : sensitiveQuestions(fields, new Set([...known, ...more]));
}

/** Takes the sensitive answers out, also those in the rows of a table. */
export function withoutSensitive(fields: readonly FormField[]): (answers: FormAnswers) => FormAnswers {
  const hidden = sensitiveQuestions(fields);
  const tables = new Map(
    fields.flatMap(({ code, columns }) => (columns ? [[code, withoutSensitive(columns)] as const] : [])),
  );
  const open = (code: string, answer: unknown) => {
    const ofRow = tables.get(code);
    return ofRow && Array.isArray(answer) ? answer.map(row => (isRecord(row) ? ofRow(row) : row)) : answer;
  };
  return answers =>
    Object.fromEntries(
      Object.entries(answers)
        .filter(([code]) => !hidden.has(code))
        .map(([code, answer]) => [code, open(code, answer)]),
    );
}
