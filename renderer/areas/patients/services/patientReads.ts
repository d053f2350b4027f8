import { localCache } from '#core/cache/localCache';
import { ApiError } from '#core/http/ApiError';
import { apiClient } from '#core/http/apiClient';
import { type Fields, idOf, isRecord, listOf } from '#core/kit/answers';
import { getServerIdForLocalId } from '#core/offline/database';

export type Query = Record<string, unknown>;

export interface PatientReadOptions {
  query?: Query;
  signal?: AbortSignal;
  /** The collection that the writes name: what still waits on this device is added to the list. */
  collection?: string;
  /** Records whose removal waits stay in the list, marked by `deletedAt`: others may still name them. */
  marksRemoved?: boolean;
}

const noCopy = () =>
  new ApiError('There is no connection to the server, and this device has no copy of it.', {
    isOffline: true,
  });

/** The answer, unless this device has no copy: its empty list would look like "there is none". */
export function ifKnown(answer: unknown): unknown {
  if (isRecord(answer) && answer._notCached) throw noCopy();
  return answer;
}

export const readKnown = async (path: string, query?: Query, signal?: AbortSignal): Promise<unknown> =>
  ifKnown(await apiClient.get(path, query, { signal }));

/** The identifier under which the server knows a patient; none for one registered here and not sent yet. */
export async function serverIdOf(patientId: string): Promise<string | undefined> {
  if (!patientId.startsWith('local_')) return patientId;
  return (await getServerIdForLocalId(patientId)) ?? undefined;
}

const notSent = () =>
  new ApiError('This patient has not been sent to the server yet. Please try again once it has.', {
    isOffline: true,
  });

/** The same for what cannot wait in the queue: it fails while the server does not know the patient. */
export async function knownIdOf(patientId: string): Promise<string> {
  const serverId = await serverIdOf(patientId);
  if (!serverId) throw notSent();
  return serverId;
}

function waitingFor(collection: string | undefined, patientIds: readonly string[]): Fields[] {
  if (!collection) return [];
  return localCache
    .getCollection(collection)
    .filter(item => item._isLocal || item._syncedAt)
    .filter(item => patientIds.includes(idOf(item.patientId ?? item.patient)));
}

interface Waiting {
  waiting: readonly Fields[];
  removed: ReadonlySet<string>;
  marksRemoved?: boolean;
}

/** The answer with the changes that wait: new records first, changed ones in their place, removed ones gone. */
function withWaiting(answer: unknown, { waiting, removed, marksRemoved }: Waiting): unknown {
  if (waiting.length === 0 && removed.size === 0) return answer;
  const known = listOf(answer);
  const changed = new Map(waiting.map(item => [idOf(item), item]));
  const ids = new Set(known.map(idOf));
  const list = [
    ...waiting.filter(item => !ids.has(idOf(item))),
    ...known.map(item => ({ ...item, ...changed.get(idOf(item)) })),
  ];
  const isGone = (item: Fields) => removed.has(idOf(item));
  const left = marksRemoved
    ? list.map(item => (isGone(item) ? { ...item, deletedAt: new Date().toISOString() } : item))
    : list.filter(item => !isGone(item));
  return isRecord(answer) ? { ...answer, data: left } : left;
}

/**
 * Reads a list that belongs to one patient. It never holds another patient's records, whatever this device
 * keeps; a patient who was registered here and not sent yet has only what was recorded here.
 */
export async function readOfPatient(
  patientId: string,
  address: (serverId: string) => string,
  { query, signal, collection, marksRemoved }: PatientReadOptions = {},
): Promise<unknown> {
  const serverId = await serverIdOf(patientId);
  const waiting = () => waitingFor(collection, [patientId, serverId ?? patientId]);
  if (!serverId) return { data: waiting(), _isLocal: true };
  const answer = await apiClient.get(address(serverId), query, { _noMerge: true, signal });
  const hasNoCopy = isRecord(answer) && answer._notCached;
  if (hasNoCopy && waiting().length === 0) throw noCopy();
  const removed = new Set(collection ? localCache.getDeletedIds(collection).map(String) : []);
  return withWaiting(answer, { waiting: waiting(), removed, marksRemoved });
}
