import { type Fields, isRecord, recordOf } from '#core/kit/answers';
import { contentOf } from './decidedOn';
import type { SyncQueueRow } from './store';

const nameOf = (entry: unknown): string =>
  typeof entry === 'string' ? entry.trim().toLowerCase() : JSON.stringify(contentOf(entry));

/** How often each entry stands in a list: the same dose given twice is two doses. */
export function countEntries(list: readonly unknown[]): (entry: unknown) => number {
  const counts = new Map<string, number>();
  for (const name of list.map(nameOf)) counts.set(name, (counts.get(name) ?? 0) + 1);
  return entry => counts.get(nameOf(entry)) ?? 0;
}

/** Those entries that a choice takes, which is told whether each is the first, second ... of its equals. */
export function chosenEntries<Entry>(
  list: readonly Entry[],
  isChosen: (entry: Entry, place: number) => boolean,
): Entry[] {
  const places = new Map<string, number>();
  return list.filter(entry => {
    const name = nameOf(entry);
    const place = (places.get(name) ?? 0) + 1;
    places.set(name, place);
    return isChosen(entry, place);
  });
}

/**
 * The list as it is now, with what one person has added to the one that they knew and without what they took out.
 * Done twice, it gives the same.
 */
export function withOwnChanges(
  now: readonly unknown[],
  { before, after }: { before: readonly unknown[]; after: readonly unknown[] },
): unknown[] {
  const [known, wanted, present] = [countEntries(before), countEntries(after), countEntries(now)];
  const kept = chosenEntries(now, (entry, place) => wanted(entry) >= known(entry) || place <= wanted(entry));
  const added = chosenEntries(
    after,
    (entry, place) => wanted(entry) > known(entry) && place > present(entry),
  );
  return [...kept, ...added];
}

const sameList = (one: readonly unknown[], other: readonly unknown[]) => {
  const [first, second] = [countEntries(one), countEntries(other)];
  return one.length === other.length && one.every(entry => first(entry) === second(entry));
};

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
