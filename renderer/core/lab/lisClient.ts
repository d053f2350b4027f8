import { idsOf } from '#core/cache/collections';
import { type CachedItem, localCache } from '#core/cache/localCache';
import { LIS_API_BASE_URL } from '#core/config/settings';
import { emitDataChanged } from '#core/events/dataChanged';
import type { DecidedOn } from '#core/http/decisions';
import { ask, createRequest } from '#core/http/pipeline';
import { createReader } from '#core/http/reads';
import { forgetRecord } from '#core/http/removedRecords';
import { getApiFacilityId } from '#core/http/request';
import { delivering, noteChange, noteGone, noteNew } from '#core/http/savedWrites';
import { noteServerTime } from '#core/http/serverTime';
import { createWriter, targetOf } from '#core/http/writes';
import { type Fields, isRecord } from '#core/kit/answers';
import { registerHeartbeatProbe } from '#core/offline/availability';
import { segmentsOf } from '#core/offline/localIds';
import { getPendingCount } from '#core/offline/pendingCounts';
import type { SyncOperation } from '#core/offline/store';
import { processSyncQueue, registerSyncClient } from '#core/offline/syncEngine';
import { getSyncUser } from '#core/offline/syncUser';
import { getLisAuthToken, onLabTokenRefused, tokenForCall } from './labSession';

export {
  clearLisAuth,
  getLisAuthToken,
  persistLisAuth,
  restoreLisAuth,
  setLisTokenProvider,
} from './labSession';

type Getter = () => string | null | undefined;

export interface LabWriteOptions {
  collection?: string;
  itemId?: string;
  /** The write needs the server's answer now; offline it fails instead of waiting. */
  noOffline?: boolean;
  /** Nothing of the write or its answer stays on this device, so it needs a connection too. */
  confidential?: boolean;
  /** What lists show of the record until the server has the write; it is never sent. */
  localOnlyFields?: Fields;
  /** What its author knew of the record: where that no longer holds, nothing is sent and they are asked. */
  decidedOn?: DecidedOn;
}

let facilityIdGetter: Getter | null = null;
let countryCodeGetter: Getter | null = null;

export function setLisFacilityIdGetter(getter?: Getter | null): void {
  facilityIdGetter = typeof getter === 'function' ? getter : null;
}

export function setLisCountryCodeGetter(getter?: Getter | null): void {
  countryCodeGetter = typeof getter === 'function' ? getter : null;
}

/** On other pages than the laboratory's own, writes are made for the hospital that is chosen there. */
const facilityId = (): string | null => (facilityIdGetter ? ask(facilityIdGetter) : getApiFacilityId());

/** The local collection of a laboratory path; its name keeps it apart from the hospital's own. */
export function lisCollectionForPath(path: string): string {
  const [first = 'unknown', second] = segmentsOf(path);
  return `lab-${first === 'laboratory' && second ? second : first}`;
}

const request = createRequest({
  source: 'lis',
  baseUrl: () => LIS_API_BASE_URL,
  token: tokenForCall,
  user: () => getSyncUser('lis'),
  facilityId: () => facilityIdGetter?.(),
  countryCode: () => countryCodeGetter?.(),
  // The laboratory's own pages ask no other server, and tell when a critical value was phoned through.
  onAnswer: ({ headers }) => {
    if (facilityIdGetter) noteServerTime(headers);
  },
  onRefusal: async ({ status }, { token, renewed }) =>
    status === 401 ? onLabTokenRefused(token, renewed) : undefined,
});

const get = createReader(request, {
  source: 'lis',
  collectionOf: lisCollectionForPath,
  keyPrefix: 'lis:',
  countsLists: true,
  forgetsMissing: false,
});
const write = createWriter('lis', request, () => getLisAuthToken() !== null);

async function post<T = unknown>(
  path: string,
  body: unknown = {},
  options: LabWriteOptions & { operation?: SyncOperation } = {},
): Promise<T> {
  const { operation = 'create', itemId = null, localOnlyFields } = options;
  const collection = options.collection || lisCollectionForPath(path);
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
  const record = [answer, data].find((item): item is CachedItem => isRecord(item) && !!(item._id || item.id));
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
  options: LabWriteOptions,
): Promise<T> {
  const itemId = options.itemId || targetOf(path, method).itemId || segmentsOf(path).at(-1) || null;
  const collection = options.collection || lisCollectionForPath(path);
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
  options: Pick<LabWriteOptions, 'noOffline' | 'confidential' | 'decidedOn'> = {},
): Promise<T | undefined> {
  const itemId = decodeURIComponent(segmentsOf(path).at(-1) ?? '') || null;
  const collection = lisCollectionForPath(path);
  const { answer, queued, inCopies } = await write<T>({
    ...options,
    path,
    method: 'DELETE',
    body,
    collection,
    operation: 'delete',
    itemId,
    facilityId: facilityId(),
  });
  if (itemId && queued) inCopies(() => localCache.deleteItem(collection, itemId));
  else if (itemId) {
    forgetRecord(collection, itemId, inCopies);
    inCopies(() => noteGone(collection, itemId, path));
  }
  emitDataChanged(collection, 'delete');
  return answer;
}

/** The laboratory's data, with the same care for work without a connection as the health records get. */
export const lisClient = {
  get,
  post,
  put: <T = unknown>(path: string, body?: unknown, options: LabWriteOptions = {}) =>
    change<T>('PUT', path, body, options),
  patch: <T = unknown>(path: string, body?: unknown, options: LabWriteOptions = {}) =>
    change<T>('PATCH', path, body, options),
  delete: remove,
  syncPending: () => processSyncQueue(),
  getPendingSyncCount: (): number => getPendingCount('lis'),
  request,
};

registerSyncClient('lis', { request: delivering(request) });
registerHeartbeatProbe('lis', async () => {
  const token = getLisAuthToken();
  if (!token) return true;
  const headers = { Authorization: `Bearer ${token}` };
  return fetch(`${LIS_API_BASE_URL}/auth/me`, { headers }).then(
    () => true,
    () => false,
  );
});
