import { liveQuery } from 'dexie';
import { db, isRefused, type SyncQueueRow, wasGivenUp } from '#core/offline/database';
import { TOLD_AFTER } from '#core/offline/syncRules';
import { getSyncUser } from '#core/offline/syncUser';
import { Toast } from '../feedback/Toast';

/** Stays until somebody has read it, or until the servers know it: then it would say what is no longer true. */
const NO_END = 0;

const isReading = ({ collection, endpoint }: SyncQueueRow) =>
  /(vitals|observations)$/i.test(collection) || endpoint.endsWith('/triage');

/** Refused for want of a visit, a reading is recorded anew with one, and only its first try is thrown away. */
const canBeRecordedAnew = ({ collection, refusal }: SyncQueueRow) =>
  collection === 'patient-vitals' && refusal?.status === 404;
const recordedAnew = new Set<string>();
/** Of refused writes that are about to be thrown away, because the same was recorded once more. */
export function noteRecordedAnew(writeIds: readonly string[]): void {
  for (const id of writeIds) recordedAnew.add(id);
}

/** It stands under "Not saved", also where the server only fails on it: there its author may throw it away. */
const isStuck = (row: SyncQueueRow) => row.retries >= TOLD_AFTER;
/** Sent again, a refused one is first put back in line; what the server only failed on goes by itself. */
const isThrownAway = (row: SyncQueueRow) => {
  if (recordedAnew.has(row.idempotencyKey)) return false;
  // Another window may have recorded it anew.
  return wasGivenUp(row.id) || (isRefused(row) && !canBeRecordedAnew(row));
};

const waitingReadings = (): Promise<number[]> => {
  const author = getSyncUser('ehr');
  return db.syncQueue.filter(row => isReading(row) && row.userId === author && !isRefused(row)).primaryKeys();
};

/** Whoever else sends their own meanwhile, or from another window, changes nothing of these. */
function follow(waiting: readonly number[], sent: () => void): void {
  let stuck: readonly SyncQueueRow[] = [];
  let wasAnyRefused = false;
  const left = liveQuery(() => db.syncQueue.where(':id').anyOf(waiting).toArray()).subscribe({
    next: rows => {
      const gone = stuck.filter(({ id }) => rows.every(row => row.id !== id));
      if (gone.some(isThrownAway)) return left.unsubscribe();
      wasAnyRefused ||= gone.some(isRefused);
      stuck = rows.filter(isStuck);
      if (rows.length > 0) return;
      left.unsubscribe();
      if (!wasAnyRefused) return sent();
      // Recorded anew, it may wait on this device once more.
      void waitingReadings().then(
        again => (again.length > 0 ? follow(again, sent) : sent()),
        () => {},
      );
    },
    error: () => {},
  });
}

/**
 * Calls `sent` once the server has all readings that this person's device keeps by now. A refused one has reached nobody,
 * also after its author has thrown it away.
 */
async function onceSent(sent: () => void): Promise<void> {
  const waiting = await waitingReadings();
  if (waiting.length > 0) follow(waiting, sent);
}

/** The alarm of doctor and nurses begins at the server: a critical value that waits on this device reaches nobody. */
export function tellUnsentAlarm(name: string, critical: string): void {
  if (!critical) return;
  const toast = Toast.warning(
    `${critical} of ${name} is critical, and nobody else hears of it before there is a connection. Tell the doctor yourself.`,
    NO_END,
  );
  void onceSent(() => toast.remove()).catch(() => {});
}
