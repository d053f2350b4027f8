import { clearFacilityOfflineData, db, isRefused, promptly, type SyncQueueRow } from '#core/offline/database';
import { getPendingCount } from '#core/offline/pendingCounts';
import { getSyncUser } from '#core/offline/syncUser';
import { getFacilityId } from '#core/session/sessionStore';

/** How much of this person's work waits for the laboratory server; other people's waits for them. */
export async function countUnsentLabWork(): Promise<number> {
  const user = getSyncUser('lis');
  const isOwn = (row: SyncQueueRow) => user !== null && row.userId === user && !isRefused(row);
  const counted = db.syncQueue.where('source').equals('lis').filter(isOwn).count();
  // A store that never answers must not keep anybody signed in.
  return promptly(counted, 8_000).catch(() => getPendingCount('lis'));
}

/** Deletes it for good, because the person has chosen so; while they are still signed in. */
export const discardUnsentLabWork = (): Promise<void> =>
  clearFacilityOfflineData({ facilityId: getFacilityId(), source: 'lis', force: true });

export const unsentQuestion = (count: number): string =>
  `You have ${count} unsynced offline change${count > 1 ? 's' : ''} that haven't been sent to the server. Logging out now will discard them. Continue?`;
