import { type Fields, isRecord, recordOf } from '#core/kit/answers';
import type { SyncQueueRow } from './store';

const nameOf = (entry: unknown): string =>
  typeof entry === 'string' ? entry.trim().toLowerCase() : JSON.stringify(entry);

/**
 * The list as it is now, with what one person has added to the one that they knew and without what they took out.
 * Done twice, it gives the same.
 */
export function withOwnChanges(
  now: readonly unknown[],
  { before, after }: { before: readonly unknown[]; after: readonly unknown[] },
): unknown[] {
  const names = (list: readonly unknown[]) => new Set(list.map(nameOf));
  const [known, wanted, present] = [names(before), names(after), names(now)];
  const kept = now.filter(entry => wanted.has(nameOf(entry)) || !known.has(nameOf(entry)));
  const added = after.filter(entry => !known.has(nameOf(entry)) && !present.has(nameOf(entry)));
  return [...kept, ...added];
}

const sameList = (one: readonly unknown[], other: readonly unknown[]) =>
  one.length === other.length && one.every(entry => other.some(each => nameOf(each) === nameOf(entry)));

type WithLists = Pick<SyncQueueRow, 'data' | 'lists'>;

/** What has to be sent of a change of whole lists, now that its server answers; nothing when it can stay as it is. */
export function mergedLists(
  { data, lists = {} }: WithLists,
  answer: unknown,
): Required<WithLists> | undefined {
  const now = recordOf(answer) ?? {};
  const body = isRecord(data) ? data : {};
  const changes: Fields = {};
  const known: Record<string, unknown[]> = { ...lists };
  for (const [name, before] of Object.entries(lists)) {
    const [current, after] = [now[name], body[name]];
    if (!Array.isArray(current) || !Array.isArray(after)) continue;
    const merged = withOwnChanges(current, { before, after });
    if (sameList(merged, after)) continue;
    changes[name] = merged;
    known[name] = current;
  }
  return Object.keys(changes).length > 0 ? { data: { ...body, ...changes }, lists: known } : undefined;
}
