import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { Toast } from '#ui/feedback/Toast';

const READING_TIME = 8000;

/** What waits in the queue of this device, said of an act: "Note signed". */
export const waitingText = (what = 'Saved') =>
  `${what.replace(/\.$/, '')} on this device only. It is sent once there is a connection.`;

/** Nobody may take for done what the server has not heard of. */
export function tellDone(what: string | undefined, waits: boolean): void {
  if (waits) Toast.warning(waitingText(what), READING_TIME);
  else if (what) Toast.success(what);
}

/** For a write that no action of the kit runs: says what it answers, and whether that only waits here. */
export async function tellOutcome(write: () => Promise<string | undefined>): Promise<void> {
  const { value, waits } = await watchQueuedWrites(write);
  if (value) tellDone(value, waits);
}
