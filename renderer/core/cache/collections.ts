import { idOf } from '#core/kit/answers';
import { createUuid } from '#core/offline/offlineWrites';
import { isAnythingPending } from '#core/offline/pendingCounts';
import { withoutSecrets } from '#core/offline/secretFields';
import { writeLater, writeText } from './roomyStorage';
import { currentFacility, readKey, readText, scopedKey } from './scopedStorage';
import { getDeletedIds, trackDeletion } from './tombstones';

/** The fields that the data core adds to cached records and answers. */
export interface LocalItemMarkers {
  _id?: string;
  id?: string;
  /** Holds changes that the server has not confirmed. */
  _isLocal?: boolean;
  _createdAt?: string;
  _updatedAt?: string;
  /** When the server took the queued write. */
  _syncedAt?: string;
  /** The server took the new record without telling its identifier. */
  _postPending?: boolean;
  _offlineQueued?: boolean;
  _offlinePending?: boolean;
  /** The server refused the queued write, and why. */
  _syncFailed?: boolean;
  _syncError?: string;
  /** The answer comes from this device. */
  _offlineCache?: boolean;
  /** Answered without asking the server, since no scope was known. */
  _scopeRefused?: boolean;
}

export type CachedItem = Record<string, unknown> & LocalItemMarkers;

const DAY_MS = 86_400_000;
const WEEK_MS = 7 * DAY_MS;
const SECRET_HINT = /(?:ssword|sscode|ecret|[pP]in|PIN|oken)":/;

/** The value as JSON without secrets; only a text that may hold one is looked through. */
export function cacheText(value: unknown): string {
  const text = JSON.stringify(value ?? null);
  return SECRET_HINT.test(text) ? JSON.stringify(withoutSecrets(value) ?? null) : text;
}

export const idsOf = (item: CachedItem) => [item._id, item.id].filter(Boolean).map(String);
const age = (time: unknown) => Date.now() - Date.parse(String(time));

/** The patient that a cached record belongs to, as text. */
export function patientOf(item: CachedItem): string | undefined {
  return idOf(item.patientId || item.patient) || undefined;
}

export function getCollection<T = CachedItem>(collection: string): T[] {
  const list = currentFacility() ? readKey(scopedKey(collection)) : undefined;
  return Array.isArray(list) ? list : [];
}

export function saveCollection(collection: string, list: readonly unknown[]): boolean {
  return currentFacility() !== null && writeText(scopedKey(collection), cacheText(list));
}

/** Whether a cached record that the server's list lacks is still worth showing beside it. */
function outlivesList(item: CachedItem, listIsEmpty: boolean): boolean {
  // While anything waits, it may be this record, however long ago (or by what clock) it was entered.
  if (item._isLocal) return isAnythingPending() || !(age(item._createdAt) > WEEK_MS);
  // An empty answer is an empty list: only what the server cannot know yet is added to it.
  return !listIsEmpty && age(item._syncedAt) < DAY_MS;
}

/** The cached records that can matter to a merge. Reading a long list only to drop it would cost the most. */
function cachedBeside(
  collection: string,
  server: readonly CachedItem[],
  changed?: ReadonlySet<string>,
): CachedItem[] {
  const text = readText(scopedKey(collection)) ?? '';
  const matters =
    changed?.size ||
    text.includes('"_isLocal":true') ||
    text.includes('"_syncedAt"') ||
    (text.includes('"facilityId"') && server.some(item => !item.facilityId));
  return matters ? getCollection(collection) : [];
}

function withKnownFacilities(server: CachedItem[], cached: readonly CachedItem[]): CachedItem[] {
  if (cached.length === 0 || server.every(item => item.facilityId)) return server;
  const facilityOf = new Map<string, unknown>();
  for (const item of cached) {
    if (item.facilityId) for (const id of idsOf(item)) facilityOf.set(id, item.facilityId);
  }
  return server.map(item => {
    const facilityId = item.facilityId || facilityOf.get(String(item._id || item.id));
    return facilityId && !item.facilityId ? { ...item, facilityId } : item;
  });
}

/** The records of a collection that hold something of this device alone. */
export function getLocalItems(collection: string): CachedItem[] {
  const text = currentFacility() ? readText(scopedKey(collection)) : null;
  return text?.includes('"_isLocal":true') ? getCollection(collection).filter(item => item._isLocal) : [];
}

export interface KeepOptions {
  /** The hits of a search are no list to keep: the next search may be without a connection. */
  isSearch?: boolean;
  /** When the server was asked. */
  askedAt?: number;
  /** Records with a change that waits: another list may show them before this one does. */
  changed?: ReadonlySet<string>;
}

export interface MergeOptions extends KeepOptions {
  /** Only this patient's records are added. */
  patientId?: string | null;
}

interface Kept {
  /** What the server sent, without what was deleted here. */
  listed: CachedItem[];
  /** What it cannot hold yet. */
  others: CachedItem[];
}

/** Keeps a server's list as the collection, together with the records that the server cannot hold yet. */
export function keepList(
  collection: string,
  server: readonly CachedItem[],
  { isSearch = false, askedAt, changed }: KeepOptions = {},
): Kept {
  if (!currentFacility()) return { listed: [...server], others: [] };
  const cached = cachedBeside(collection, server, changed);
  const deleted = new Set(getDeletedIds(collection));
  const isDeleted = (item: CachedItem) =>
    idsOf(item).some(id => deleted.has(id)) || deleted.has(String(item.patientId || item.veltoId || ''));
  const current = deleted.size > 0 ? server.filter(item => !isDeleted(item)) : [...server];
  const listed = withKnownFacilities(current, cached);

  const stays = (item: CachedItem) =>
    outlivesList(item, server.length === 0) || idsOf(item).some(id => changed?.has(id));
  const candidates = cached.filter(item => idsOf(item).length > 0 && stays(item));
  const known = new Set(candidates.length > 0 ? current.flatMap(idsOf) : []);
  const others = candidates.filter(item => !idsOf(item).some(id => known.has(id) || deleted.has(id)));

  if (!isSearch) writeLater(scopedKey(collection), cacheText([...listed, ...others]), askedAt);
  return { listed, others };
}

/** The server's list, without what was deleted here, followed by the records that it cannot hold yet. */
export function mergeWithLocal<T = CachedItem>(
  collection: string,
  serverList: readonly T[],
  { patientId, ...options }: MergeOptions = {},
): T[] {
  const { listed, others } = keepList(collection, serverList as readonly CachedItem[], options);
  const shown = patientId ? others.filter(item => patientOf(item) === String(patientId)) : others;
  return [...listed, ...shown] as T[];
}

export function addItem<T extends object>(collection: string, item: T, isLocal = false): T & CachedItem {
  const { _id, id, _createdAt } = item as CachedItem;
  const now = new Date().toISOString();
  const stored = {
    ...withoutSecrets(item),
    _id: _id || id || `local_${createUuid()}`,
    _isLocal: isLocal,
    _createdAt: _createdAt || now,
    _updatedAt: now,
  };
  const others = getCollection(collection).filter(other => !idsOf(other).includes(String(stored._id)));
  saveCollection(collection, [stored, ...others]);
  return stored;
}

export function updateItem<T extends object>(
  collection: string,
  id: unknown,
  patch: T,
): (CachedItem & T) | undefined {
  const list = getCollection(collection);
  const plain = (value: unknown) =>
    String(value ?? '')
      .trim()
      .toLowerCase();
  const wanted = plain(id);
  const place = list.findIndex(
    item => wanted && [item._id, item.id, item.invoiceNumber].map(plain).includes(wanted),
  );
  if (place < 0) return undefined;
  const updated = { ...list[place], ...withoutSecrets(patch), _updatedAt: new Date().toISOString() };
  list[place] = updated;
  saveCollection(collection, list);
  return updated;
}

export function deleteItem(collection: string, id: unknown): CachedItem[] {
  const left = getCollection(collection).filter(item => !idsOf(item).includes(String(id)));
  saveCollection(collection, left);
  trackDeletion(collection, id);
  return left;
}
