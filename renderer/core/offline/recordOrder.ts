import { createdId, looksLikeId, type ServerIds, segmentsOf } from './localIds';
import { type SyncQueueRow, syncSourceOf } from './store';

type Write = Pick<SyncQueueRow, 'endpoint' | 'method' | 'operation' | 'itemId' | 'source' | 'data'> &
  Pick<Partial<SyncQueueRow>, 'userId'>;

interface Concerned {
  /** Records that the write changes. */
  changes: string[];
  /** Those, and every record above them in the path. */
  touches: string[];
}

/** Long identifiers are unique wherever they stand; "7" only is among the appointments of one server. */
export const isUnique = (id: string): boolean => id.length >= 16;

// "/patients/7/notes" adds a record of its own, "/appointments/7/cancel" changes the one it names.
const addsRecord = (word: string) => /[^s]s$/.test(word) || ['children', 'next-of-kin'].includes(word);

/** Which records a write concerns, by keys that are the same for every write that concerns them. */
function concernedBy(write: Write, ids: ServerIds): Concerned {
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
  const created = createdId(write);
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
  return { changes: [...changes], touches: [...changes, ...named.map(({ key }) => key)] };
}

/**
 * The writes that have to wait for now, and with them whatever may not overtake them: what one person did to
 * a record and to what belongs to it follows in the order they did it; between people, changes to the very
 * same record do, so that a colleague who is away delays nobody's notes.
 */
export class HeldWrites {
  readonly #changed = new Set<string>();
  readonly #touchedBy = new Map<string, Set<string>>();

  constructor(private readonly ids: ServerIds) {}

  add(write: Write): void {
    const { changes, touches } = concernedBy(write, this.ids);
    for (const key of changes) this.#changed.add(key);
    const author = write.userId ?? '';
    const touched = this.#touchedBy.get(author) ?? new Set();
    for (const key of touches) touched.add(key);
    this.#touchedBy.set(author, touched);
  }

  blocks(write: Write): boolean {
    if (this.#touchedBy.size === 0) return false;
    const { changes, touches } = concernedBy(write, this.ids);
    const own = this.#touchedBy.get(write.userId ?? '');
    return changes.some(key => this.#changed.has(key)) || touches.some(key => own?.has(key));
  }
}
