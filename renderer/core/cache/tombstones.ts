import { writeKey } from './roomyStorage';
import { readKey, scopedKey } from './scopedStorage';

const DAY_MS = 86_400_000;
const MOST = 1_000;

/** Identifiers deleted on this device, so that a list fetched meanwhile cannot bring the records back. */
export function getDeletedIds(collection: string): string[] {
  const ids = readKey(scopedKey(`deleted_${collection}`));
  return Array.isArray(ids) ? ids : [];
}

const timesKey = (collection: string) => scopedKey(`deleted_${collection}_ts`);
const timesOf = (collection: string) => (readKey(timesKey(collection)) ?? {}) as Record<string, number>;

function save(collection: string, ids: string[], times: Record<string, number>): void {
  const known = Object.fromEntries(ids.flatMap(id => (times[id] === undefined ? [] : [[id, times[id]]])));
  writeKey(scopedKey(`deleted_${collection}`), ids);
  writeKey(timesKey(collection), known);
}

export function trackDeletion(collection: string, id: unknown): void {
  if (!id) return;
  const text = String(id);
  const now = Date.now();
  const times = timesOf(collection);
  const ids = getDeletedIds(collection).filter(known => !(now - (times[known] ?? now) > DAY_MS));
  if (!ids.includes(text)) {
    ids.push(text);
    times[text] = now;
  }
  save(collection, ids.slice(-MOST), times);
}

export function untrackDeletion(collection: string, id: unknown): void {
  const ids = getDeletedIds(collection);
  const left = ids.filter(known => known !== String(id));
  if (left.length < ids.length) save(collection, left, timesOf(collection));
}
