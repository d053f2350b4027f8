import type { ClinicalFormDefinition, FormField } from '#areas/forms/services/formDefinition';
import { isComputedField } from '#areas/forms/services/formRules';
import { sensitiveQuestions } from '#areas/forms/services/sensitiveQuestions';
import { seesSensitiveAnswers } from '#core/access/sensitiveAnswers';
import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import type { Entry } from './requiredForms';

/** The questions of many entries to which somebody may read the answers. */
export function readableFields({ user }: Call, fields: readonly FormField[]): FormField[] {
  const hidden = seesSensitiveAnswers(user.roles) ? new Set() : sensitiveQuestions(fields);
  return fields.filter(({ code }) => !hidden.has(code));
}

const isAuthor = ({ user }: Call, { filledById, submittedById }: Entry) =>
  (filledById ?? submittedById) === user._id;

const hiddenIn = (call: Call, { fields = [] }: ClinicalFormDefinition, entry: Entry): string[] =>
  isAuthor(call, entry) || seesSensitiveAnswers(call.user.roles) ? [] : [...sensitiveQuestions(fields)];

const AS_SAVED =
  'Counts answers that only doctors may read. It is worked out again when a correction is saved.';

/** An entry as somebody may read it: for others than doctors and its author without what is sensitive. */
export function readableEntry(call: Call, definition: ClinicalFormDefinition, entry: Entry) {
  const hidden = hiddenIn(call, definition, entry);
  if (hidden.length === 0) return { entry, definition };
  const data = Object.fromEntries(Object.entries(entry.data).filter(([code]) => !hidden.includes(code)));
  const fields = (definition.fields ?? [])
    .filter(({ code }) => !hidden.includes(code))
    // Worked out from the rest alone, a high risk would read as a low one.
    .map(field => (isComputedField(field) ? { ...field, asSaved: true, helpText: AS_SAVED } : field));
  return { entry: { ...entry, data }, definition: { ...definition, fields } };
}

/** Whoever corrects the rest was not shown these answers, and keeps them. */
export function withHidden(
  call: Call,
  definition: ClinicalFormDefinition,
  entry: Entry,
  given: Fields,
): Fields {
  const kept = hiddenIn(call, definition, entry).flatMap(code =>
    code in entry.data ? [[code, entry.data[code]] as const] : [],
  );
  return { ...given, ...Object.fromEntries(kept) };
}
