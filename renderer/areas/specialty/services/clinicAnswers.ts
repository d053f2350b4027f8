import { ApiError } from '#core/http/ApiError';
import { asText, type Fields, inside, isRecord } from '#core/kit/answers';

const textsIn = (list: unknown): string[] =>
  Array.isArray(list) ? list.map(each => asText(each).trim()).filter(Boolean) : [];

/** What a server has to say about something that it has written all the same. */
export function warningsOf(answer: unknown): string[] {
  const whole = inside(answer);
  return textsIn(whole.warnings ?? inside(whole.data).warnings);
}

/** What was sent to make a new record, and those that were there before. */
export interface UnheardWrite {
  known: readonly string[];
  /** Every form of it that went out without an answer. */
  sent: readonly object[];
}

const plain = (value: unknown) => JSON.stringify((typeof value === 'string' ? value.trim() : value) ?? null);

/**
 * The record that a write has made although its answer was lost. Whoever then changes a word and presses again means
 * that one, and not a second.
 */
export const madeUnheard = <Made extends { _id: string }>(
  records: readonly Made[],
  { known, sent }: UnheardWrite,
  fieldsOf: (record: Made) => object,
): Made | undefined =>
  records.find(record => {
    const fields = fieldsOf(record) as Fields;
    const holds = (form: object) =>
      Object.entries(form).every(([name, value]) => plain(fields[name]) === plain(value));
    return !known.includes(record._id) && sent.some(holds);
  });

/** A refusal may list everything that is missing: that is what people have to read. */
export async function saying<T>(call: Promise<T>): Promise<T> {
  try {
    return await call;
  } catch (error) {
    const { data } = error as { data?: Fields };
    const problems = textsIn(inside(data).problems);
    if (!(error instanceof ApiError) || !isRecord(data) || problems.length === 0) throw error;
    const message = problems.join(' · ');
    throw new ApiError(message, { ...error, data: { ...data, message } });
  }
}
