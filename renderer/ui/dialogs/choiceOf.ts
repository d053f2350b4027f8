import { asText } from '#core/kit/answers';

/** A field for `Select`, to which an empty text would be a choice with a button that clears it. */
export function choiceOf<Name extends string, Props extends { value: unknown }>(
  draft: { field: (name: Name) => Props },
  name: Name,
): Props & { value: string | null } {
  const field = draft.field(name);
  return { ...field, value: asText(field.value) || null };
}
