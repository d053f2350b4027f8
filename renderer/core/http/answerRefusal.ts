import { asText, type Fields, firstOf, idOf, isRecord, listOf, recordOf } from '#core/kit/answers';
import { ApiError } from './ApiError';

const NOT_ACCEPTED = 'The server did not accept this.';
const REFUSED = 422;

function reasonOf({ message, error }: Fields): string {
  const reasons = Array.isArray(error) ? error.map(asText).join(' ') : error;
  return asText(firstOf(message, isRecord(error) ? error.message : reasons));
}

/** The items of a write of several at once, each with its own outcome. */
const outcomesIn = (answer: unknown): Fields[] => listOf<unknown>(answer, 'results').filter(isRecord);

const isRefused = ({ success, ok }: Fields) => success === false || ok === false;

/** Some servers count what they did: then a part of it may be done. */
function isDoneInPart(answer: unknown): boolean {
  const { requested, failed } = recordOf(answer) ?? {};
  return typeof requested === 'number' && typeof failed === 'number' && failed < requested;
}

/** A refusal that came with a status of success. What was done in part is for its caller to read. */
export function refusalIn(answer: unknown): ApiError | undefined {
  if (!isRecord(answer) || answer.success !== false || idOf(answer)) return undefined;
  if (outcomesIn(answer).length > 0 || isDoneInPart(answer)) return undefined;
  const message = reasonOf(answer) || NOT_ACCEPTED;
  return new ApiError(message, { status: REFUSED, data: { ...answer, message } });
}

export interface RefusedPart {
  /** What is left to be sent once its author has decided about it. */
  body: unknown;
  failure: ApiError;
}

const refusal = (count: number, all: number, reasons: readonly string[]) => {
  const why = [...new Set(reasons.filter(Boolean))].join(' ') || NOT_ACCEPTED;
  const message = count < all ? `${count} of ${all}: ${why}` : why;
  return new ApiError(message, { status: REFUSED, data: { message } });
};

/** Some servers count what they did and name only what they refused: `{ requested, failed, errors }`. */
function refusedByName(body: unknown, answer: unknown): RefusedPart | undefined {
  const { requested, failed, errors } = recordOf(answer) ?? {};
  if (typeof requested !== 'number' || typeof failed !== 'number' || failed <= 0) return undefined;
  const refused = (Array.isArray(errors) ? errors : []).filter(isRecord);
  const failure = refusal(failed, requested, refused.map(reasonOf));
  const ids = new Set(refused.map(idOf));
  const isLeft = (item: unknown) => ids.has(typeof item === 'string' ? item : idOf(item));
  const lists = Object.entries(isRecord(body) ? body : {}).filter(
    ([, value]) => Array.isArray(value) && value.filter(isLeft).length === failed,
  );
  const left = lists.map(([name, value]) => [name, (value as unknown[]).filter(isLeft)]);
  return { body: left.length > 0 ? { ...(body as Fields), ...Object.fromEntries(left) } : body, failure };
}

/** What a server has refused of several things that were written at once. */
export function refusedPart(body: unknown, answer: unknown): RefusedPart | undefined {
  const outcomes = outcomesIn(answer);
  if (outcomes.length === 0) return refusedByName(body, answer);
  const refused = outcomes.filter(isRefused);
  if (refused.length === 0) return undefined;
  const failure = refusal(refused.length, outcomes.length, refused.map(reasonOf));
  const left = (items: readonly unknown[]) => items.filter((_, place) => isRefused(outcomes[place]!));
  const isList = (value: unknown): value is unknown[] =>
    Array.isArray(value) && value.length === outcomes.length;
  if (isList(body)) return { body: left(body), failure };
  const lists = isRecord(body) ? Object.entries(body).filter(([, value]) => isList(value)) : [];
  const [list] = lists;
  // Where nobody can tell which they are, all of it is shown to its author.
  if (lists.length !== 1 || !list) return { body, failure };
  return { body: { ...(body as Fields), [list[0]]: left(list[1] as unknown[]) }, failure };
}
