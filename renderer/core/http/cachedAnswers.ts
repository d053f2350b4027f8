import { keepList } from '#core/cache/collections';
import { type CachedItem, localCache } from '#core/cache/localCache';
import { copyTime } from '#core/cache/roomyStorage';
import { timeHere } from '#core/cache/savedHere';
import { scopedKey } from '#core/cache/scopedStorage';
import { type Fields, idOf, isRecord } from '#core/kit/answers';
import { plainText } from '#core/kit/words';
import { isLocalId, segmentsOf } from '#core/offline/localIds';
import { holdsConfidential, withoutConfidential, withRows } from './answerRows';
import { type DeviceChanges, noChanges } from './deviceChanges';
import { Overlay, withDeviceChanges } from './Overlay';
import type { Read } from './readAddress';
import { recordInPath } from './readPaths';

/** What of an answer may stay on this device; nothing where all of it is confidential. */
function openPart(answer: unknown, { isMixed, rowNames }: Read): unknown {
  if (!isMixed) return answer;
  if (holdsConfidential(answer)) return undefined;
  let [all, open] = [0, 0];
  const part = withRows(answer, rowNames, rows => {
    const left = withoutConfidential(rows);
    [all, open] = [rows.length, left.length];
    return left;
  });
  if (open === all) return answer;
  return open > 0 ? { ...(isRecord(part) ? part : { data: part }), _isPart: true } : undefined;
}

/** Keeps a server's answer for later; gives it without what was removed here. */
export function keepAnswer(answer: unknown, read: Read, device: DeviceChanges, askedAt: number): unknown {
  const { path, collection, merges, isPart: isSearch, rowNames } = read;
  const part = openPart(answer, read);
  if (part === undefined) localCache.removeCachedResponse(read.cacheKey);
  else if (!path.includes('/next-number')) localCache.cacheResponseLater(read.cacheKey, part, askedAt);
  if (!merges || !collection) return answer;
  // What was saved while the answer was on its way stays in the collection.
  const saved = new Overlay(read, noChanges, askedAt);
  const keep = (rows: readonly unknown[]) => {
    const current = saved.isEmpty ? rows : saved.list(rows);
    const options = { isSearch, askedAt, changed: new Set(device.byRecord.keys()) };
    if (!current.every(isRecord)) return rows;
    const open = read.isMixed ? withoutConfidential(current) : current;
    const { listed } = keepList(collection, open, options);
    if (read.marksRemoved) return rows;
    if (open === current) return listed;
    const byId = new Map(listed.map(row => [idOf(row), row]));
    const closed = new Set(current.filter(row => !open.includes(row)));
    return current.flatMap(row => (closed.has(row) ? row : (byId.get(idOf(row)) ?? [])));
  };
  return withRows(answer, rowNames, keep) ?? answer;
}

/** When the server gave what this device has a copy of; 0 where there is none. */
export const copiedAt = (read: Read): number => copyTime(scopedKey(`rc_${read.cacheKey}`));

/** The answer that this device can give while the server is out of reach; undefined when it has none. */
export function answerOfDevice(read: Read, device: DeviceChanges): unknown {
  const copy = localCache.getCachedResponse(read.cacheKey);
  if (copy === undefined) return madeUpAnswer(read, device);
  const askedAt = copiedAt(read);
  const wanted = recordInPath(read.path);
  if (wanted && new Overlay(read, device, askedAt).isGone(wanted)) return undefined;
  const answer = withDeviceChanges(copy, read, device, askedAt);
  return isRecord(answer) ? { ...answer, _offlineCache: true } : answer;
}

/** An answer of one record, alone and in the shape of a server's. */
const found = (item: Fields) => ({ ...item, data: item, _offlineCache: true });
const notFound = { data: null, _offlineCache: true, _notCached: true };

/** For an address that was never read by itself: what the lists and the queue of this device hold of it. */
function madeUpAnswer(read: Read, device: DeviceChanges): unknown {
  const { path, collection } = read;
  const askedAt = collection ? copyTime(scopedKey(collection)) : timeHere();
  const overlay = new Overlay(read, device, askedAt);
  const deleted = new Set(collection ? localCache.getDeletedIds(collection) : []);
  const items = (collection ? localCache.getCollection(collection) : []).filter(
    ({ _id, id }) => !deleted.has(String(_id)) && !deleted.has(String(id)),
  );

  const wanted = recordInPath(path);
  if (wanted) {
    const isWanted = (item: CachedItem) =>
      [item._id, item.id, item.invoiceNumber].map(plainText).includes(plainText(wanted));
    const item = items.find(isWanted);
    const record = (item && overlay.changed(item)) ?? overlay.entered(wanted);
    return record && found(record);
  }
  if (read.noMerge || !collection) return listAnswer(read, []);
  const segments = segmentsOf(path);
  if (segments.at(-2) === 'lookup') {
    const item = items.find(({ serviceCode }) => plainText(serviceCode) === plainText(segments.at(-1)));
    return item ? found(item) : notFound;
  }
  const rows = overlay.ofCollection(items);
  if (collection !== 'payment-plans' || read.owners.length === 0) return listAnswer(read, rows);
  return rows[0] ? found(rows[0]) : notFound;
}

/** What only this device knows of a record that its server has never heard of; there is no more to it. */
export function answerForLocalRecord(read: Read, device: DeviceChanges): unknown {
  const overlay = new Overlay(read, device, timeHere());
  const wanted = recordInPath(read.path);
  const record = wanted && overlay.entered(wanted);
  if (record) return { ...record, data: record };
  const data = overlay.additions([]);
  return { data, ...(read.rules.countsLists && { total: data.length }), _isLocal: true };
}

/** Tells a list that this device cannot know from an empty one, and from the few rows that were made here. */
const listAnswer = ({ rules }: Read, data: readonly Fields[]) => ({
  data,
  ...(rules.countsLists && { total: data.length }),
  _offlineCache: true,
  ...(data.length === 0 && { _notCached: true }),
  ...(data.length > 0 && data.every(row => isLocalId(idOf(row))) && { _onlyOwn: true }),
});
