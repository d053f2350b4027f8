import { conditionsOf } from './draftReferences';
import type { FormField } from './formDefinition';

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
