import { inOtherWords, isOfflineError } from '#core/http/ApiError';
import { isRecord, listOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';

const bodyOf = (error: unknown) => {
  const body = isRecord(error) ? error.data : undefined;
  return isRecord(body) ? body : {};
};

/** What speaks against a change of the roster, where the server names it. */
const violationsIn = (error: unknown): string =>
  listOf(bodyOf(error).violations)
    .map(({ message }) => message)
    .filter(message => typeof message === 'string' && message !== '')
    .join(' ');

const worded = (message: string, error: unknown) =>
  inOtherWords(error, message, { data: { ...bodyOf(error), message } });

/** Does it; a refusal then says which rules it breaks. */
export async function withReasons<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  try {
    return await work();
  } catch (error) {
    const reasons = violationsIn(error);
    throw reasons ? worded(reasons, error) : error;
  }
}

/** Where one dialog does several things: a failure says which of them did not work. */
export const saying = <Answer>(what: string, work: Promise<Answer>): Promise<Answer> =>
  work.catch(error => {
    throw worded(`${what}: ${apiErrorMessage(error)}`, error);
  });

/**
 * Who is at work must not pass for absent because the line is down: a manager writes the time down. Where only the answer
 * was lost, `isDone` finds out.
 */
export async function toldInPerson(
  what: string,
  work: () => Promise<unknown>,
  isDone: () => Promise<boolean>,
): Promise<void> {
  try {
    await withReasons(work);
  } catch (error) {
    if (!isOfflineError(error)) throw error;
    if (await isDone().catch(() => false)) return;
    const text = `There was no connection: ${what} may not have been recorded. Tell whoever is in charge of the shift, who can record the time for you.`;
    throw worded(text, error);
  }
}

/** Whether a ward shift was to be left without a handover. */
export const needsHandover = (error: unknown): boolean =>
  bodyOf(error).code === 'HANDOVER_REQUIRED' || /handover/i.test(apiErrorMessage(error, ''));
