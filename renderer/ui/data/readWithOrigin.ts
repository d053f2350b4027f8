import { isOwnCopy, watchDeviceAnswers } from '#core/http/deviceAnswers';

export interface Answer<T> {
  value: T;
  fromCache: boolean;
  /** When the server gave the device its copy; 0 where nobody knows. */
  copiedAt: number;
}

/** Nothing in it: an empty list, or a record whose lists are all empty. */
function holdsNothing(value: unknown): boolean {
  if (Array.isArray(value)) return value.length === 0;
  if (value === null || typeof value !== 'object') return value === null || value === undefined;
  const lists = Object.values(value).filter(Array.isArray);
  return lists.length > 0 && lists.every(list => list.length === 0);
}

/** Reads, says whether the device answered, and fails where it had nothing to answer with. */
export async function readWithOrigin<T>(read: () => Promise<T>): Promise<Answer<T>> {
  const { value, fromDevice, withoutCopy, copiedAt } = await watchDeviceAnswers(read);
  // "There is none" would be a guess: the server may hold a hundred of them.
  if (withoutCopy && holdsNothing(value) && !isOwnCopy(value)) {
    throw new Error('There is no connection to the server, and this device has no copy of it.');
  }
  return { value, fromCache: fromDevice, copiedAt };
}
