import {
  clearAll,
  clearAllCachedData,
  clearCachedAnswers,
  clearFacilityData,
  clearUnscopedOrphans,
  resetOldLayout,
} from './clearing';
import {
  addItem,
  cacheText,
  deleteItem,
  getCollection,
  mergeWithLocal,
  saveCollection,
  updateItem,
} from './collections';
import { legacyQueue } from './legacyQueue';
import { flushPendingWrites, writeKey, writeLater, writeResponse } from './roomyStorage';
import { currentFacility, readKey, removeKey, scopedKey, setFacilityIdGetter } from './scopedStorage';
import { getDeletedIds, trackDeletion, untrackDeletion } from './tombstones';

export { isDepartmentRefusal } from '#core/http/ApiError';
export type { CachedItem, LocalItemMarkers } from './collections';

function getData<T>(name: string, fallback?: T): T | undefined {
  const value = readKey(scopedKey(name));
  return value === undefined || value === null ? fallback : (value as T);
}

/** What a page keeps of its facility's data, so that it works on while the servers are out of reach. */
export const localCache = {
  setFacilityIdGetter,
  getData,
  setData: (name: string, value: unknown): boolean => writeKey(scopedKey(name), value),
  removeData: (name: string): boolean => removeKey(scopedKey(name)),
  getCollection,
  saveCollection,
  mergeWithLocal,
  addItem,
  updateItem,
  deleteItem,
  trackDeletion,
  untrackDeletion,
  getDeletedIds,
  cacheResponse: (address: string, answer: unknown): boolean =>
    currentFacility() !== null && writeResponse(scopedKey(`rc_${address}`), cacheText(answer)),
  /** Like `cacheResponse`, for a copy that may wait for an idle moment. */
  cacheResponseLater: (address: string, answer: unknown, askedAt = Date.now()): void => {
    if (currentFacility()) writeLater(scopedKey(`rc_${address}`), cacheText(answer), askedAt);
  },
  removeCachedResponse: (address: string): boolean => removeKey(scopedKey(`rc_${address}`)),
  getCachedResponse: <T = unknown>(address: string): T | undefined =>
    currentFacility() ? getData<T>(`rc_${address}`) : undefined,
  clearCollection: (collection: string): boolean => removeKey(scopedKey(collection)),
  clearAll,
  clearFacilityData,
  clearAllCachedData,
  clearCachedAnswers,
  clearUnscopedOrphans,
  flushPendingWrites,
  ...legacyQueue,
};

resetOldLayout();
