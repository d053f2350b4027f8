import { idsOf } from '#core/cache/collections';
import { type CachedItem, localCache } from '#core/cache/localCache';
import { inFacility } from '#core/cache/scopedStorage';
import { emitDataChanged } from '#core/events/dataChanged';
import { type Fields, isRecord } from '#core/kit/answers';
import type { ServerIds } from './localIds';
import type { SyncOperation } from './store';

/** Fields by which cached records name another record that may have been made on this device. */
export const SYNC_REFERENCE_FIELDS = [
  'patientId',
  'entityId',
  'doctorId',
  'clinicianId',
  'providerId',
  'childPatientId',
  'motherId',
  'birthRegistryId',
  'visitId',
  'encounterId',
] as const;

export const SYNC_REFERENCE_COLLECTIONS = ['patients', 'appointments', 'visits', 'encounters'] as const;

/** What the outcome of one queued write means for the lists that this device keeps. */
export interface CacheChange {
  collection: string;
  /** The facility whose copies are meant; without one there are none. */
  scope: string | null;
  operation: SyncOperation;
  kind: 'saved' | 'deleted' | 'refused';
  itemId: string | null;
  serverId?: string | null;
  record?: Fields;
  /** The record is added where the list lacks it; a change of an unlisted record adds nothing. */
  isNew?: boolean;
  /** More writes to the record wait: what was entered here is newer than what the server answered. */
  keepsLocalFields?: boolean;
  /** The server's reason, on a refusal. */
  error?: string;
}

export interface NewIdentifier {
  localId: string;
  serverId: string;
  collection: string;
  scope: string | null;
}

const WAITING_MARKERS = ['_offlineQueued', '_offlinePending', '_postPending', '_syncFailed', '_syncError'];

function savedItem(before: CachedItem | undefined, change: CacheChange): CachedItem {
  const id = change.serverId || change.itemId || '';
  if (change.keepsLocalFields && before) return { ...before, _id: id, id };
  const now = new Date().toISOString();
  const item: CachedItem = { ...before, ...change.record, _id: id, id, _isLocal: false, _syncedAt: now };
  for (const marker of WAITING_MARKERS) delete item[marker];
  item._createdAt ??= now;
  item._updatedAt = now;
  return item;
}

/** A cached list in which records are found by their names, however many outcomes are laid over it. */
class Records {
  /** By place; new records come before the first. */
  readonly #items: Map<number, CachedItem>;
  readonly #places = new Map<string, number[]>();
  #first = 0;

  constructor(list: readonly CachedItem[]) {
    this.#items = new Map(list.entries());
    for (const [place, item] of this.#items) this.#name(item, place);
  }

  #name(item: CachedItem, place: number): void {
    for (const id of new Set(idsOf(item))) {
      const places = this.#places.get(id);
      if (places) places.push(place);
      else this.#places.set(id, [place]);
    }
  }

  #placesOf(...ids: (string | null | undefined)[]): number[] {
    const places = new Set(ids.flatMap(id => (id ? (this.#places.get(id) ?? []) : [])));
    return [...places].filter(place => this.#items.has(place)).sort((a, b) => a - b);
  }

  /** The same outcome twice gives the same list. */
  apply(change: CacheChange): void {
    // A list read before the answer came may have the record under both names.
    const [place, ...doubles] = this.#placesOf(change.itemId, change.serverId);
    const before = place === undefined ? undefined : this.#items.get(place);
    if (change.kind === 'refused') {
      const marks = { _syncFailed: true, _syncError: change.error, _isLocal: true };
      if (place !== undefined) this.#items.set(place, { ...before, ...marks });
      return;
    }
    for (const double of doubles) this.#items.delete(double);
    if (change.kind === 'deleted') {
      if (place !== undefined) this.#items.delete(place);
      return;
    }
    const saved = savedItem(before, change);
    if (place === undefined && !(change.isNew && saved._id)) return;
    const at = place ?? --this.#first;
    this.#items.set(at, saved);
    this.#name(saved, at);
  }

  list(): CachedItem[] {
    return [...this.#items].sort(([a], [b]) => a - b).map(([, item]) => item);
  }
}

function withReferences(item: CachedItem, ids: ServerIds): CachedItem {
  let changed: CachedItem | undefined;
  for (const field of SYNC_REFERENCE_FIELDS) {
    const serverId = ids.get(item[field] as string);
    if (serverId !== undefined) changed = { ...(changed ?? item), [field]: serverId };
  }
  const patient = item.patient;
  if (isRecord(patient)) {
    const id = ids.get(patient.id as string) ?? ids.get(patient._id as string);
    if (id !== undefined) changed = { ...(changed ?? item), patient: { ...patient, id, _id: id } };
  }
  return changed ?? item;
}

function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): Map<string, Item[]> {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const group = groups.get(keyOf(item));
    if (group) group.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return groups;
}

/** Gives the collections in which only references were rewritten. */
function updateLists(changes: readonly CacheChange[], created: readonly NewIdentifier[]): string[] {
  for (const [collection, own] of groupBy(changes, change => change.collection)) {
    // A list that was never read must not begin with the few records that this device made.
    const list = localCache.getData<CachedItem[]>(collection);
    if (list) {
      const records = new Records(list);
      for (const change of own) records.apply(change);
      localCache.saveCollection(collection, records.list());
    }
    for (const { operation, itemId, serverId } of own) {
      // Deleted there, or kept against the deletion: nothing has to be hidden any more.
      if (operation !== 'delete') continue;
      localCache.untrackDeletion(collection, itemId);
      if (serverId) localCache.untrackDeletion(collection, serverId);
    }
  }
  if (created.length === 0) return [];
  return SYNC_REFERENCE_COLLECTIONS.filter(collection => {
    const ids = new Map(
      created
        .filter(made => made.collection !== collection)
        .map(({ localId, serverId }) => [localId, serverId]),
    );
    const list = localCache.getCollection<CachedItem>(collection);
    const rewritten = list.map(item => withReferences(item, ids));
    if (rewritten.every((item, place) => item === list[place])) return false;
    return localCache.saveCollection(collection, rewritten);
  });
}

/**
 * Brings the cached lists in step with many outcomes at once: each list is read and written one time, however
 * many of its records were synced. A failure is ignored, since the next read of a list corrects it.
 */
export function applyToCache(changes: readonly CacheChange[], created: readonly NewIdentifier[] = []): void {
  const scopes = new Set([...changes, ...created].map(({ scope }) => scope));
  for (const scope of scopes) {
    const own = changes.filter(change => change.scope === scope);
    const ownCreated = created.filter(made => made.scope === scope);
    try {
      const rewritten = scope ? inFacility(scope, () => updateLists(own, ownCreated)) : [];
      for (const collection of rewritten) emitDataChanged(collection, 'sync');
    } catch (error) {
      console.error('Cached lists could not follow the synced writes', error);
    }
  }
  for (const [collection, own] of groupBy(changes, change => change.collection)) {
    if (own.some(({ kind }) => kind !== 'refused')) emitDataChanged(collection, 'sync');
    if (own.some(({ kind }) => kind === 'refused')) emitDataChanged(collection, 'sync-error');
  }
}
