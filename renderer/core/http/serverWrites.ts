import { idsOf } from '#core/cache/collections';
import { type CachedItem, localCache } from '#core/cache/localCache';
import { emitDataChanged } from '#core/events/dataChanged';
import type { DecidedOn } from '#core/http/decisions';
import { type Fields, isRecord } from '#core/kit/answers';
import { segmentsOf } from '#core/offline/localIds';
import type { SyncOperation, SyncSource } from '#core/offline/store';
import type { Request } from './pipeline';
import { forgetRecord } from './removedRecords';
import { noteChange, noteGone, noteNew } from './savedWrites';
import { createWriter, targetOf } from './writes';

export interface ServerWriteOptions {
  collection?: string;
  itemId?: string;
  /** The write needs the server's answer now; offline it fails instead of waiting. */
  noOffline?: boolean;
  /** Nothing of the write or its answer stays on this device, so it needs a connection too. */
  confidential?: boolean;
  /** What lists show of the record until the server has the write; it is never sent. */
  localOnlyFields?: Fields;
  /** For an act that is a new one however like it an earlier one was. */
  idempotencyKey?: string;
  /** What its author knew of the record: where that no longer holds, nothing is sent and they are asked. */
  decidedOn?: DecidedOn;
}

interface RemoveOptions extends Pick<ServerWriteOptions, 'noOffline' | 'confidential' | 'decidedOn'> {
  /** The state in which the server keeps the record: lists go on showing it, with that. */
  keeps?: Fields;
}

interface WritingServer {
  source: SyncSource;
  request: Request;
  isSignedIn: () => boolean;
  /** The local collection that a path's records belong to. */
  collectionOf: (path: string) => string;
  /** For which facility the write is made. */
  facilityId: () => string | null;
}

/** The writing half of a server beside the health records': what waits stands in the lists of this device. */
export function createServerWrites({ source, request, isSignedIn, collectionOf, facilityId }: WritingServer) {
  const write = createWriter(source, request, isSignedIn);

  async function post<T = unknown>(
    path: string,
    body: unknown = {},
    options: ServerWriteOptions & { operation?: SyncOperation } = {},
  ): Promise<T> {
    const { operation = 'create', itemId = null, localOnlyFields } = options;
    const collection = options.collection || collectionOf(path);
    const { answer, queued, inCopies } = await write<T>({
      ...options,
      path,
      method: 'POST',
      body,
      collection,
      operation,
      itemId,
      facilityId: facilityId(),
    });
    const fields = { ...(isRecord(body) ? body : {}), ...localOnlyFields };
    const data = isRecord(answer) ? answer.data : undefined;
    const record = [answer, data].find(
      (item): item is CachedItem => isRecord(item) && !!(item._id || item.id),
    );
    const isNew = operation === 'create' && !queued && record;
    inCopies(() => {
      if (isNew) noteNew(collection, record);
      else if (!queued && itemId) noteChange(collection, itemId, path, body, answer);
      if (!queued && !options.collection) return;
      if (operation === 'update' && itemId) {
        const isItsOwn = record && idsOf(record).includes(itemId);
        const changed = queued ? { ...fields, _isLocal: true } : isItsOwn ? record : fields;
        localCache.updateItem(collection, itemId, changed);
      } else if (queued) localCache.addItem(collection, { ...fields, _id: queued._id, id: queued._id }, true);
      else if (record) localCache.addItem(collection, record);
    });
    emitDataChanged(collection, operation);
    return (queued ?? answer) as T;
  }

  async function change<T>(
    method: 'PUT' | 'PATCH',
    path: string,
    body: unknown,
    options: ServerWriteOptions,
  ): Promise<T> {
    const itemId = options.itemId || targetOf(path, method).itemId || segmentsOf(path).at(-1) || null;
    const collection = options.collection || collectionOf(path);
    const { answer, queued, inCopies } = await write<T>({
      ...options,
      path,
      method,
      body,
      collection,
      operation: 'update',
      itemId,
      facilityId: facilityId(),
    });
    if (itemId && queued) {
      const patch = { ...(isRecord(body) ? body : {}), ...options.localOnlyFields, _isLocal: true };
      inCopies(() => localCache.updateItem(collection, itemId, patch));
    } else if (itemId) inCopies(() => noteChange(collection, itemId, path, body, answer));
    emitDataChanged(collection, 'update');
    return (queued ?? answer) as T;
  }

  async function remove<T = unknown>(
    path: string,
    body?: unknown,
    options: RemoveOptions = {},
  ): Promise<T | undefined> {
    const { keeps } = options;
    const itemId = decodeURIComponent(segmentsOf(path).at(-1) ?? '') || null;
    const collection = collectionOf(path);
    const { answer, queued, inCopies } = await write<T>({
      ...options,
      path,
      method: 'DELETE',
      body,
      collection,
      operation: keeps ? 'update' : 'delete',
      localOnlyFields: keeps,
      itemId,
      facilityId: facilityId(),
    });
    if (itemId && keeps) {
      inCopies(() =>
        queued
          ? localCache.updateItem(collection, itemId, { ...keeps, _isLocal: true })
          : noteChange(collection, itemId, path, keeps, answer),
      );
    } else if (itemId && queued) inCopies(() => localCache.deleteItem(collection, itemId));
    else if (itemId) {
      forgetRecord(collection, itemId, inCopies);
      inCopies(() => noteGone(collection, itemId, path));
    }
    emitDataChanged(collection, keeps ? 'update' : 'delete');
    return answer;
  }

  return {
    post,
    put: <T = unknown>(path: string, body?: unknown, options: ServerWriteOptions = {}) =>
      change<T>('PUT', path, body, options),
    patch: <T = unknown>(path: string, body?: unknown, options: ServerWriteOptions = {}) =>
      change<T>('PATCH', path, body, options),
    delete: remove,
  };
}
