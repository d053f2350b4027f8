import { isOwnCopy, watchDeviceAnswers } from '#core/http/deviceAnswers';
import { idOf, isRecord } from '#core/kit/answers';
import { isLocalId } from '#core/offline/localIds';
import { noteRead } from './patience';

export interface Answer<T> {
  value: T;
  fromCache: boolean;
  /** The device has no copy, only rows that were made here and wait to be sent. */
  onlyOwn: boolean;
  /** When the server gave the device its copy; 0 where nobody knows. */
  copiedAt: number;
  /** On this page's own clock: what has been changed since may be missing. */
  askedAt: number;
}

/** Nothing in it: an empty list, or a record whose lists are all empty. */
function holdsNothing(value: unknown): boolean {
  if (Array.isArray(value)) return value.length === 0;
  if (value === null || typeof value !== 'object') return value === null || value === undefined;
  const lists = Object.values(value).filter(Array.isArray);
  return lists.length > 0 && lists.every(list => list.length === 0);
}

/** Reads side by side count for each other, so the rows themselves have to say it too. */
function holdsOnlyOwn(value: unknown): boolean {
  const lists = Array.isArray(value) ? [value] : isRecord(value) ? Object.values(value) : [];
  const rows = lists.filter(Array.isArray).flat();
  return rows.length > 0 && rows.every(row => isRecord(row) && isLocalId(idOf(row)));
}

/** Reads, says whether the device answered, and fails where it had nothing to answer with. */
export async function readWithOrigin<T>(read: () => Promise<T>): Promise<Answer<T>> {
  const askedAt = performance.now();
  const { value, fromDevice, withoutCopy, onlyOwn, copiedAt } = await watchDeviceAnswers(read).finally(
    noteRead(),
  );
  // "There is none" would be a guess: the server may hold a hundred of them.
  if (withoutCopy && holdsNothing(value) && !isOwnCopy(value)) {
    throw new Error('There is no connection to the server, and this device has no copy of it.');
  }
  return { value, fromCache: fromDevice, onlyOwn: onlyOwn && holdsOnlyOwn(value), copiedAt, askedAt };
}
