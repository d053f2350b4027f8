import { type CachedItem, getLocalItems } from '#core/cache/collections';
import { idOf } from '#core/kit/answers';
import { db, promptly } from '#core/offline/database';
import { isLocalId } from '#core/offline/localIds';
import type { Origin } from './origin';
import type { Read } from './readAddress';
import { NOTHING, type WaitingWrites, waitingWrites } from './waitingWrites';

/**
 * What this device knows better than an answer: changes that wait for their server, and what the server has taken
 * since it was asked. Screens get them with every read, marked while they wait.
 */
export interface DeviceChanges extends WaitingWrites {
  /** Records that were put into the cached list alone: no write brings them to a server, or ever did. */
  strays: readonly CachedItem[];
  /** Who is signed in. */
  user: string | null;
}

export const noChanges: DeviceChanges = { ...NOTHING, strays: [], user: null };

/** To be asked for once the answer is there: what is sent meanwhile then counts as saved. */
export async function deviceChangesFor(read: Read, { inCopies, user }: Origin): Promise<DeviceChanges> {
  const { collection, merges } = read;
  // First these: each is queued before it is put into the list, and so would look like one that nobody sends.
  const locals = (merges && collection && inCopies(() => getLocalItems(collection))) || [];
  const waiting = await waitingWrites();
  const loose = locals.filter(item => isLocalId(idOf(item)) && !waiting.byRecord.has(idOf(item)));
  // The server has them by now, under a name of its own, or refused them for good.
  const settled =
    loose.length > 0 ? await promptly(db.idMappings.bulkGet(loose.map(idOf))).catch(() => []) : [];
  return { ...waiting, strays: loose.filter((_, place) => !settled[place]), user };
}
