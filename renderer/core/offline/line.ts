import { createdId, namedLocalIds, type ServerIds, temporaryChildOf } from './localIds';
import { concernedBy, inOneOrder } from './recordOrder';
import { type SyncQueueRow, type SyncSource, syncSourceOf } from './store';

interface Place {
  row: SyncQueueRow;
  /** How many rows have to be through before this one. */
  ahead: number;
  behind: Place[];
  /** One of them stays in the queue, so this one does too. */
  isHeld: boolean;
}

/** The records of this device that a row brings into being on its server. */
export const bornWith = (row: SyncQueueRow): string[] =>
  [createdId(row), temporaryChildOf(row.data)].filter(id => id !== null);

/** Puts each record's create before the rows that name it: one that was tried again may stand behind them. */
function birthsFirst(rows: readonly SyncQueueRow[], names: (row: SyncQueueRow) => Iterable<string>) {
  const births = new Map(rows.flatMap(row => bornWith(row).map(id => [id, row] as const)));
  const ordered = new Set<SyncQueueRow>();
  const begun = new Set<SyncQueueRow>();
  const add = (row: SyncQueueRow): void => {
    if (begun.has(row)) return;
    begun.add(row);
    for (const id of names(row)) {
      const birth = births.get(id);
      if (birth) add(birth);
    }
    ordered.add(row);
  };
  for (const row of rows) add(row);
  return { ordered, births };
}

const MOST_TRIES = 20;

/** Those whose turn it is: the least tried first, so that what always fails is in nobody's way, and then the oldest. */
class Ready {
  readonly #byTries = Array.from({ length: MOST_TRIES + 1 }, () => ({ places: [] as Place[], next: 0 }));

  add(place: Place): void {
    const { retries, unanswered = 0 } = place.row;
    this.#byTries[Math.min(retries + unanswered, MOST_TRIES)]!.places.push(place);
  }

  take(): Place | undefined {
    const first = this.#byTries.find(({ places, next }) => next < places.length);
    return first?.places[first.next++];
  }
}

/**
 * The queue as a pass goes through it: rows of different records may go side by side, those that concern the same
 * one go in turn, and whatever stays behind keeps everything back that may not overtake it.
 */
export class Line {
  readonly #ready: Record<SyncSource, Ready> = {
    ehr: new Ready(),
    lis: new Ready(),
    surveillance: new Ready(),
  };
  readonly #places = new Map<SyncQueueRow, Place>();

  constructor(rows: readonly SyncQueueRow[], ids: ServerIds) {
    const names = new Map(rows.map(row => [row, namedLocalIds(row)]));
    const { ordered, births } = birthsFirst(rows, row => names.get(row) ?? []);
    /** The last row of each author that concerns a record. */
    const last = new Map<string, Map<string, Place>>();
    for (const row of ordered) {
      const place: Place = { row, ahead: 0, behind: [], isHeld: false };
      this.#places.set(row, place);
      const author = row.userId ?? '';
      const before = new Set<Place>();
      for (const key of concernedBy(row, ids).touches) {
        const authors = last.get(key) ?? new Map<string, Place>();
        last.set(key, authors);
        for (const [other, earlier] of authors) if (inOneOrder(author, other)) before.add(earlier);
        authors.set(author, place);
      }
      for (const id of names.get(row) ?? []) {
        const birth = births.get(id);
        const earlier = birth && this.#places.get(birth);
        if (earlier && earlier !== place) before.add(earlier);
      }
      place.ahead = before.size;
      for (const earlier of before) earlier.behind.push(place);
    }
    for (const place of this.#places.values()) if (place.ahead === 0) this.#add(place);
  }

  #add(place: Place): void {
    this.#ready[syncSourceOf(place.row.source)].add(place);
  }

  /** The next row for a server that nothing on its way has to precede; undefined when there is none for now. */
  next(source: SyncSource): { row: SyncQueueRow; isHeld: boolean } | undefined {
    return this.#ready[source].take();
  }

  /** The row is through with this pass; when it stays in the queue, so does what may not overtake it. */
  done(row: SyncQueueRow, isHeld: boolean): void {
    const place = this.#places.get(row);
    for (const follower of place?.behind ?? []) {
      follower.isHeld ||= isHeld;
      follower.ahead -= 1;
      if (follower.ahead === 0) this.#add(follower);
    }
  }
}
