import { asText, type Fields, isRecord } from '#core/kit/answers';

/** Servers name the field in the sentence itself: "phoneNumber must be a phone number". */
function fromSentence(sentence: string, fields: readonly string[]): [string, string] | undefined {
  const [first = '', ...words] = sentence.trim().split(' ');
  const field = fields.find(name => name === first);
  const rest = words.join(' ');
  return field && rest ? [field, rest[0]!.toUpperCase() + rest.slice(1)] : undefined;
}

/** One entry of a list of errors: `{ field, message }` under one of the usual names. */
function fromEntry(entry: unknown, fields: readonly string[]): [string, string] | undefined {
  if (typeof entry === 'string') return fromSentence(entry, fields);
  if (!isRecord(entry)) return undefined;
  const field = asText(entry.field ?? entry.property ?? entry.path ?? entry.param);
  const text =
    asText(entry.message ?? entry.msg) || Object.values((entry.constraints as Fields) ?? {}).join('. ');
  return fields.includes(field) && text ? [field, text] : undefined;
}

/** What a refusal says about single fields of a form; `rest` is true where it says more than that. */
export function fieldErrorsOf(
  error: unknown,
  fields: readonly string[],
): { errors: Record<string, string>; rest: boolean } {
  const body = isRecord(error) && isRecord(error.data) ? error.data : {};
  const given = body.errors ?? body.fieldErrors ?? body.message;
  const entries = isRecord(given)
    ? Object.entries(given).map(([field, text]) => ({ field, message: [text].flat().map(asText).join('. ') }))
    : [given].flat();
  const found = entries.map(entry => fromEntry(entry, fields));
  return {
    errors: Object.fromEntries(found.filter(each => each !== undefined)),
    rest: found.length === 0 || found.includes(undefined),
  };
}
