import { listen } from '#core/events/windowEvents';
import { type Comparison, compareDecision, type DecidedOn, readDecided } from '#core/offline/decidedOn';
import { ApiError, CHANGED_MEANWHILE, isRefusal } from './ApiError';

export { type DecidedOn, type Fact, type Facts, listText } from '#core/offline/decidedOn';

/** What somebody has been told of a record that had changed. Pressing again is their answer to that. */
const told = new Map<string, DecidedOn>();
/** Keys of writes that have left this page: what the record shows may be their own doing. */
const sent = new Set<string>();
listen('velto:logout', () => {
  told.clear();
  sent.clear();
});

/** The record is another one by now than its author knew, who has to decide anew. */
export const isChangedMeanwhile = (error: unknown): error is ApiError =>
  error instanceof ApiError && error.code === CHANGED_MEANWHILE;

const nameOf = ({ read, facts }: DecidedOn): string => JSON.stringify([read, facts]);

/** The decision as its author last knew the record: from the screen, or from what they were told since. */
export function newestDecision(decidedOn: DecidedOn): DecidedOn {
  const newer = told.get(nameOf(decidedOn));
  return newer ? newestDecision(newer) : decidedOn;
}

/** Looks right before a write is sent whether what it was decided on still holds; fails where it does not. */
export async function checkDecision(
  decidedOn: DecidedOn,
  key: string,
  read: (address: string) => Promise<unknown>,
): Promise<void> {
  const answer = await readDecided(decidedOn, address =>
    read(address).catch(error => {
      // Where the record may not be read, or is gone, the server has its own word on the write.
      if (!isRefusal(error)) throw error;
    }),
  );
  const { changed, isDone, now }: Comparison = compareDecision(decidedOn, answer);
  const mayHaveArrived = sent.has(key);
  // Sent once more under its key, it is answered as it was then.
  if (!changed || (mayHaveArrived && isDone)) {
    sent.add(key);
    return;
  }
  // The record may be back at what it was: then that counts again, and nothing leads away from it.
  told.delete(nameOf(now));
  told.set(nameOf(decidedOn), now);
  throw new ApiError(
    mayHaveArrived
      ? `Nobody knows yet whether this was saved. ${changed} Press again to find out: it counts only once.`
      : `${changed} Nothing was sent. Press again if it still holds.`,
    { code: CHANGED_MEANWHILE },
  );
}

/** Its server has decided. */
export const forgetSent = (key: string): void => void sent.delete(key);

/** Whether the write has left this page without an answer. */
export const mayHaveArrived = (key: string): boolean => sent.has(key);
