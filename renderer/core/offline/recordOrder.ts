import { looksLikeId, ownIdOf, type ServerIds, segmentsOf } from './localIds';
import { type SyncQueueRow, syncSourceOf } from './store';

export type OrderedWrite = Pick<
  SyncQueueRow,
  'endpoint' | 'method' | 'operation' | 'itemId' | 'source' | 'data'
> &
  Pick<Partial<SyncQueueRow>, 'userId'>;

export interface Concerned {
  /** Records that the write changes. */
  changes: string[];
  /** Those, and every record above them in the path. */
  touches: string[];
}

/** Long identifiers are unique wherever they stand; "7" only is among the appointments of one server. */
export const isUnique = (id: string): boolean => id.length >= 16;

// "/patients/7/notes" adds a record of its own, "/appointments/7/cancel" changes the one it names.
// Each dose that is administered stands for itself, whoever gives the next one.
const ADDING = ['children', 'next-of-kin', 'administer'];
const addsRecord = (word: string) => /[^s]s$/.test(word) || ADDING.includes(word);

const NO_IDS: ServerIds = new Map();

/** Which records a write concerns, by keys that are the same for every write that concerns them. */
export function concernedBy(write: OrderedWrite, ids: ServerIds = NO_IDS): Concerned {
  const source = syncSourceOf(write.source);
  const segments = segmentsOf(write.endpoint).map(segment => ids.get(segment) ?? segment);
  // One server's trouble must not hold up what waits for another, even where they know a record by one name.
  const keyOf = (id: string, collection = '') => `${source}:${isUnique(id) ? '' : `${collection}/`}${id}`;
  const named = segments
    .map((segment, place) => ({ place, key: keyOf(segment, segments[place - 1]), is: looksLikeId(segment) }))
    .filter(({ is, place }) => is && place > 0);
  const deepest = named.at(-1);
  const last = segments.at(-1) ?? '';

  const changes = new Set<string>();
  const created = ownIdOf(write);
  if (write.operation === 'create') {
    if (created) changes.add(keyOf(ids.get(created) ?? created, last));
    if (deepest && (deepest.place === segments.length - 1 || !addsRecord(last))) changes.add(deepest.key);
  } else {
    if (deepest) changes.add(deepest.key);
    else changes.add(`${source}:${segments.join('/')}`);
    if (write.itemId) {
      const itemId = ids.get(write.itemId) ?? write.itemId;
      const place = segments.indexOf(itemId);
      changes.add(keyOf(itemId, place > 0 ? segments[place - 1] : ''));
    }
  }
  return { changes: [...changes], touches: [...new Set([...changes, ...named.map(({ key }) => key)])] };
}

/**
 * What one person did to a record and to what belongs to it goes in the order they did it. A colleague's work is
 * not waited for: they may be away for days. Older rows name no author and could be anybody's.
 */
export const inOneOrder = (author?: string | null, other?: string | null): boolean =>
  !author || !other || author === other;
