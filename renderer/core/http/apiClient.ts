import { idsOf } from '#core/cache/collections';
import { type CachedItem, localCache } from '#core/cache/localCache';
import { formerNames } from '#core/cache/savedHere';
import { emitDataChanged } from '#core/events/dataChanged';
import { type Fields, isRecord } from '#core/kit/answers';
import { db } from '#core/offline/database';
import { segmentsOf } from '#core/offline/localIds';
import { parseEndpoint, type QueuedAnswer } from '#core/offline/offlineWrites';
import { getPendingCount } from '#core/offline/pendingCounts';
import type { SyncOperation } from '#core/offline/store';
import { processSyncQueue, registerSyncClient, setSyncServerClient } from '#core/offline/syncEngine';
import type { DecidedOn } from './decisions';
import { getBlob, postBlob } from './downloads';
import { collectionForPath, othersInPath } from './readPaths';
import { createReader } from './reads';
import { forgetRecord } from './removedRecords';
import { duringSyncPass, getApiFacilityId, getAuthToken, request } from './request';
import { delivering, noteChange, noteGone, noteNew } from './savedWrites';
import { createWriter, targetOf } from './writes';

export { db } from '#core/offline/database';
export type { GetOptions } from './reads';
export * from './request';

type Body = unknown;

export interface WriteOptions {
  collection?: string;
  itemId?: string;
  /** The write needs the server's answer now; offline it fails instead of waiting. */
  noOffline?: boolean;
  /** Nothing of the write or its answer stays on this device, so it needs a connection too. */
  confidential?: boolean;
  /** Like `confidential` for what has to be able to wait: only the queue holds it, until it is sent. */
  leavesNoCopy?: boolean;
  /** Lists that the body replaces as a whole, as their author knew them: while it waits, others may add to them. */
  lists?: Record<string, unknown[]>;
  /** Fields for the cached copy and the optimistic answer that the server never gets. */
  localOnlyFields?: Fields;
  /** What its author knew of the record: where that no longer holds, nothing is sent and they are asked. */
  decidedOn?: DecidedOn;
  /** Fields that say that it was done already: sent where it had to wait, and its server would still hold it back. */
  doneAlready?: Fields;
}

export interface PostOptions extends WriteOptions {
  operation?: SyncOperation;
  idempotencyKey?: string;
  timeoutMs?: number;
}

const write = createWriter('ehr', request, () => getAuthToken() !== null);

const get = createReader(request, {
  source: 'ehr',
  collectionOf: collectionForPath,
  keyPrefix: '',
  forgetsMissing: true,
});

const hasId = (value: unknown): value is CachedItem => isRecord(value) && Boolean(value._id || value.id);

/** Adds the fields that only this device knows to the answer of a queued write. */
const withLocalFields = (queued: QueuedAnswer, fields: Fields | undefined): unknown =>
  fields ? { ...queued, ...fields, data: { ...queued.data, ...fields } } : queued;

async function post<T = unknown>(path: string, body?: Body, options: PostOptions = {}): Promise<T> {
  const parsed = parseEndpoint(path, 'POST');
  const operation = options.operation ?? 'create';
  const collection = options.collection || parsed.collection;
  const itemId = options.itemId || (operation === 'create' ? null : parsed.itemId);
  const { localOnlyFields } = options;
  const facilityId = getApiFacilityId();
  const { answer, queued, inCopies } = await write<T>({
    ...options,
    path,
    method: 'POST',
    body,
    collection,
    operation,
    itemId,
    facilityId,
  });
  if (parsed.isAuth) return answer as T;

  /** A record belongs to the facility in which it was made; the caller sees that too. */
  const stamped = (record: CachedItem) => {
    if (facilityId && !record.facilityId) record.facilityId = facilityId;
    return record;
  };
  const local = stamped({ ...(isRecord(body) ? body : {}), ...localOnlyFields });
  const data = (answer as CachedItem | undefined)?.data;
  const record = [answer, data].find(hasId);
  inCopies(() => {
    if (operation === 'update' && itemId) {
      const isItsOwn = record && idsOf(record).includes(itemId);
      // An action may answer with another record than the one it was done to.
      const changed = queued ? { ...local, _isLocal: true } : isItsOwn ? record : local;
      localCache.updateItem(collection, itemId, changed);
      if (!queued) noteChange(collection, itemId, path, body, answer);
    } else if (queued) {
      // A pass may have been quicker: then the list has it under its server's name.
      if (operation !== 'delete' && !formerNames().has(queued._id))
        localCache.addItem(collection, { ...local, _id: queued._id, id: queued._id }, true);
    } else if (record) {
      noteNew(collection, localCache.addItem(collection, stamped(record)));
    } else if (operation === 'create' && body)
      localCache.addItem(collection, { ...local, _postPending: true });
  });
  emitDataChanged(collection, operation);
  return (queued ? withLocalFields(queued, localOnlyFields) : answer) as T;
}

async function change<T>(
  method: 'PUT' | 'PATCH',
  path: string,
  body: Body,
  options: WriteOptions,
): Promise<T> {
  const target = targetOf(path, method);
  const collection = options.collection || target.collection;
  const itemId = options.itemId || target.itemId;
  const facilityId = getApiFacilityId();
  const { localOnlyFields } = options;
  const { answer, queued, inCopies } = await write<T>({
    ...options,
    path,
    method,
    body,
    collection,
    operation: 'update',
    itemId,
    facilityId,
  });
  if (queued && itemId) {
    const patch = { ...(isRecord(body) ? body : {}), ...localOnlyFields, _isLocal: true };
    inCopies(() => localCache.updateItem(collection, itemId, patch));
  } else if (itemId) inCopies(() => noteChange(collection, itemId, path, body, answer));
  emitDataChanged(collection, 'update');
  return (queued ? withLocalFields(queued, localOnlyFields) : answer) as T;
}

async function remove<T = unknown>(
  path: string,
  options: WriteOptions = {},
  body?: Body,
): Promise<T | undefined> {
  const target = targetOf(path, 'DELETE');
  const last = segmentsOf(path).at(-1);
  const collection = options.collection || target.collection;
  const itemId = options.itemId || target.itemId || last || null;
  // "/patients/<id>/photo" removes something of the record, "/departments/7/staff/9" nobody from the staff.
  const isPart = othersInPath(path, itemId ?? '').length > 0 && collectionForPath(path) !== collection;
  const isNamed = itemId === decodeURIComponent(last ?? '');
  const isItem = Boolean(options.itemId) || (isNamed && !isPart);
  const { answer, queued, inCopies } = await write<T>({
    ...options,
    path,
    method: 'DELETE',
    body,
    collection,
    operation: 'delete',
    itemId,
    facilityId: getApiFacilityId(),
  });
  if (itemId && isItem) {
    if (queued) inCopies(() => localCache.deleteItem(collection, itemId));
    else forgetRecord(collection, itemId, inCopies);
  }
  if (itemId && isNamed && !queued) inCopies(() => noteGone(collection, itemId, path));
  emitDataChanged(collection, 'delete');
  return answer;
}

/** The health records, read and written so that work goes on while their server is out of reach. */
export const apiClient = {
  get,
  post,
  put: <T = unknown>(path: string, body?: Body, options: WriteOptions = {}) =>
    change<T>('PUT', path, body, options),
  patch: <T = unknown>(path: string, body?: Body, options: WriteOptions = {}) =>
    change<T>('PATCH', path, body, options),
  delete: remove,
  getBlob,
  postBlob,
  request,
  db,
  syncPending: (options?: { force?: boolean }) => duringSyncPass(() => processSyncQueue(options)),
  getPendingSyncCount: (): number => getPendingCount('ehr'),
};

registerSyncClient('ehr', { request: delivering(request) });
setSyncServerClient({ get, post });
