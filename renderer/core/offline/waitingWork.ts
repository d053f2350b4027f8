import { queuedEntries, type WaitingEntry } from './queueIndex';
import { undecidedRows } from './refusedWrites';
import { type SyncSource, syncSourceOf } from './store';
import { getSyncUser } from './syncUser';

/** What one person has saved on this device and its servers don't have yet. */
export interface WaitingWork {
  /** Null where nobody can tell any more: whoever signs in next sends it. */
  userId: string | null;
  /** Empty where only the identifier is known. */
  name: string;
  count: number;
  /** When the oldest of it was saved. */
  since: number;
  /** Whoever is signed in now can send it; others have to come back to this device. */
  isOwn: boolean;
  /** How many of a colleague's their server refused: they have to decide about those. One's own stand under "Not saved". */
  refused?: number;
}

type Entries = () => Promise<readonly WaitingEntry[]>;
const places: Entries[] = [queuedEntries];

/** For what waits beside the queue, such as files. */
export function registerWaitingEntries(entries: Entries): void {
  places.push(entries);
}

/** Whose work waits on this device, since when: for one server, or for all. The longest waiting comes first. */
export async function whoseWorkWaits(source?: SyncSource): Promise<WaitingWork[]> {
  const waiting = (await Promise.all(places.map(entries => entries()))).flat();
  const undecided = new Set<WaitingEntry>(await undecidedRows());
  const people = new Map<string, WaitingWork>();
  for (const entry of [...waiting, ...undecided]) {
    const { userId = null, userName = '', timestamp, source: server } = entry;
    if (source && syncSourceOf(server) !== source) continue;
    const key = userId ?? '';
    const isOwn = !userId || userId === getSyncUser(server);
    if (isOwn && undecided.has(entry)) continue;
    const known = people.get(key) ?? { userId, name: '', count: 0, since: timestamp, isOwn };
    people.set(key, {
      ...known,
      name: userName || known.name,
      count: known.count + 1,
      since: Math.min(known.since, timestamp),
      isOwn: known.isOwn || isOwn,
      ...(undecided.has(entry) && { refused: (known.refused ?? 0) + 1 }),
    });
  }
  return [...people.values()].sort((a, b) => a.since - b.since);
}
