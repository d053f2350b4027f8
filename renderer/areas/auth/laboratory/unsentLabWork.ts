import { clearFacilityOfflineData, db, isRefused, type SyncQueueRow } from '#core/offline/database';
import { getSyncUser } from '#core/offline/syncUser';
import { getFacilityId } from '#core/session/sessionStore';

/** How much of this person's work waits for the laboratory server; other people's waits for them. */
export async function countUnsentLabWork(): Promise<number> {
  const user = getSyncUser('lis');
  const isOwn = (row: SyncQueueRow) => user !== null && row.userId === user && !isRefused(row);
  return db.syncQueue.where('source').equals('lis').filter(isOwn).count();
}

/** Deletes it for good, because the person has chosen so; while they are still signed in. */
export const discardUnsentLabWork = (): Promise<void> =>
  clearFacilityOfflineData({ facilityId: getFacilityId(), source: 'lis', force: true });

export const unsentQuestion = (count: number): string =>
  `You have ${count} unsynced offline change${count > 1 ? 's' : ''} that haven't been sent to the server. Logging out now will discard them. Continue?`;
