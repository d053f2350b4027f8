import { isEmptyValue } from '#core/kit/answers';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { inWords } from '#core/kit/words';

type NameIn<Form> = keyof Form & string;

/** What is chosen as one: a dose without its unit would be another dose. */
export interface RecordPart<Form> {
  label: string;
  fields: readonly NameIn<Form>[];
  /** How it reads, where the fields hold codes or more than texts. */
  text?: (form: Form) => string;
}

export interface Meanwhile<Form> {
  /** The record as its server holds it now, made into a form like the first one. None: it is gone. */
  read: () => Promise<Form | undefined>;
  /** Fields that are named nowhere here are parts of their own. */
  parts?: readonly RecordPart<Form>[];
  /** For forms that send only what was changed: asks only where both changed the same. */
  onlyClashes?: boolean;
}

/** A part that holds something else than what the person would save. */
export interface Difference<Form> extends RecordPart<Form> {
  yours: string;
  theirs: string;
  /** Whether the person has changed it too: only they know then which one holds. */
  clash: boolean;
}

const DAY = /^\d{4}-\d{2}-\d{2}$/;
const MOMENT = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}/;

function textOf(value: unknown): string {
  if (isEmptyValue(value)) return '';
  if (typeof value === 'boolean') return value ? 'Yes' : 'No';
  if (Array.isArray(value)) return value.map(textOf).filter(Boolean).join(', ');
  if (typeof value === 'object') return Object.values(value!).map(textOf).filter(Boolean).join(' · ');
  const text = String(value).trim();
  if (DAY.test(text)) return formatDay(text);
  return MOMENT.test(text) ? formatDateTime(text) : text;
}

export const sameValue = (one: unknown, other: unknown) =>
  (isEmptyValue(one) && isEmptyValue(other)) ||
  JSON.stringify(typeof one === 'string' ? one.trim() : one) ===
    JSON.stringify(typeof other === 'string' ? other.trim() : other);

/** What somebody else has changed since `first`, and would be overwritten by `yours`. */
export function differencesSince<Form extends object>(
  first: Form,
  { yours, theirs }: { yours: Form; theirs: Form },
  { parts = [], onlyClashes = false }: Pick<Meanwhile<Form>, 'parts' | 'onlyClashes'> = {},
): Difference<Form>[] {
  const named = new Set(parts.flatMap(part => part.fields));
  const others = (Object.keys({ ...yours, ...theirs }) as NameIn<Form>[])
    .filter(name => !named.has(name))
    .map((name): RecordPart<Form> => ({ label: inWords(name), fields: [name] }));
  const changed = ({ fields }: RecordPart<Form>, from: Form, to: Form) =>
    fields.some(name => !sameValue(from[name], to[name]));
  return [...parts, ...others]
    .filter(part => changed(part, first, theirs) && changed(part, yours, theirs))
    .map(part => {
      const text =
        part.text ??
        (form =>
          part.fields
            .map(name => textOf(form[name]))
            .join(' ')
            .trim());
      return { ...part, yours: text(yours), theirs: text(theirs), clash: changed(part, first, yours) };
    })
    .filter(difference => difference.clash || !onlyClashes);
}

/** `yours` with those parts of `theirs` that hold. */
export const withPartsOf = <Form extends object>(
  yours: Form,
  theirs: Form,
  parts: readonly RecordPart<Form>[],
): Form => ({
  ...yours,
  ...Object.fromEntries(parts.flatMap(({ fields }) => fields.map(name => [name, theirs[name]]))),
});
