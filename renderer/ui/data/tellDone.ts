import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { Toast } from '#ui/feedback/Toast';

export const READING_TIME = 8000;
/** Letters that nobody reads in passing. */
const LONG = 60;

/** The end of the first sentence, not the one of "Dr." or of an initial; names may be as short. */
const FIRST_END = /(?<!\b(?:[A-Z]|Dr|Mr|Mrs|Ms|Prof|St))\.\s+(?=[A-Z])/;

/** What waits in the queue of this device, said of an act: "Note signed". More that was said follows. */
export function waitingText(what = 'Saved'): string {
  const end = what.search(FIRST_END);
  const [act, more] = end < 0 ? [what, ''] : [what.slice(0, end), what.slice(end + 1)];
  return `${act.replace(/\.$/, '')} on this device only. It is sent once there is a connection.${more}`;
}

/** Nobody may take for done what the server has not heard of. */
export function tellDone(what: string | undefined, waits: boolean): void {
  if (waits) Toast.warning(waitingText(what), READING_TIME);
  else if (what) Toast.success(what, what.length > LONG ? READING_TIME : undefined);
}

/** For a write that no action of the kit runs: says what it answers, and whether that only waits here. */
export async function tellOutcome(write: () => Promise<string | undefined>): Promise<void> {
  const { value, waits } = await watchQueuedWrites(write);
  if (value) tellDone(value, waits);
}
