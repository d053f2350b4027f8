import { ApiError } from '#core/http/ApiError';
import { asText, type Fields, inside, isRecord } from '#core/kit/answers';

const textsIn = (list: unknown): string[] =>
  Array.isArray(list) ? list.map(each => asText(each).trim()).filter(Boolean) : [];

/** What a server has to say about something that it has written all the same. */
export function warningsOf(answer: unknown): string[] {
  const whole = inside(answer);
  return textsIn(whole.warnings ?? inside(whole.data).warnings);
}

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
