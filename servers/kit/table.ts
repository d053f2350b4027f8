import { randomUUID } from 'node:crypto';
import { refuse } from './answers';
import { searchForm } from './searchText';

/** A stored record. It never changes in place: `table.update` puts a new one in its stead. */
export type Row = { readonly _id: string; readonly [field: string]: unknown };
export type Fields = Record<string, unknown>;

/** What records are found by, where no field holds it as it is asked for. */
export type Read = (row: Row) => readonly string[];

type Key = string | number;
interface Order {
  field: string;
  entries: { key: Key; row: Row }[];
}

function freeze<T>(value: T): T {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value) || ArrayBuffer.isView(value))
    return value;
  Object.freeze(value);
  for (const part of Object.values(value)) freeze(part);
  return value;
}

export function sortKey(value: unknown): Key {
  if (typeof value === 'number') return value;
  if (typeof value === 'boolean') return value ? 1 : 0;
  return value === undefined || value === null ? '' : String(value).toLowerCase();
}

export function compareKeys(a: Key, b: Key): number {
  if (typeof a !== typeof b) return typeof a === 'number' ? -1 : 1;
  return a < b ? -1 : a > b ? 1 : 0;
}

const NONE: ReadonlySet<Row> = new Set();

let undo: (() => void)[] | undefined;

/** Nothing stays of what throws at once: whoever is refused tries again, and half of it would then count twice. */
export function wholly<T>(act: () => T): T {
  const steps: (() => void)[] = [];
  undo = steps;
  try {
    return act();
  } catch (error) {
    undo = undefined;
    for (const step of steps.reverse()) step();
    throw error;
  } finally {
    undo = undefined;
  }
}

/** Stays although the call is refused, as the count of wrong codes must: else anybody could try them all. */
export function lastingly<T>(act: () => T): T {
  const steps = undo;
  undo = undefined;
  try {
    return act();
  } finally {
    undo = steps;
  }
}

/**
 * The records of one kind in one world. Lists come from indexes that are built when first asked for and
 * kept up with every write, so tens of thousands of rows cost no more than the page that is shown.
 */
export class Table<T extends object = Row> {
  /** What people changed since the sample was made: all that needs keeping in a file. */
  readonly touched = new Set<string>();
  readonly fields = new Set<string>();
  private rows = new Map<string, Row>();
  /** When each record came: equal ones stand in this order, also after one of them was changed. */
  private turns = new Map<string, number>();
  private indexes = new Map<string | Read, Map<string, Set<Row>>>();
  private orders = new Map<string, Order>();
  private texts = new Map<string, WeakMap<Row, string>>();

  constructor(
    readonly name: string,
    private readonly sample: readonly Row[] = [],
    private readonly changed: () => void = () => {},
  ) {
    // Rows of a sample serve many worlds at once, which is why nothing may change them in place.
    for (const row of sample) this.store(freeze(row.id ? row : this.complete(row)));
  }

  get size(): number {
    return this.rows.size;
  }

  get(id: unknown): (T & Row) | undefined {
    return this.rows.get(String(id)) as (T & Row) | undefined;
  }

  /** The record, or a 404 for whoever asked. */
  need(id: unknown): T & Row {
    return this.get(id) ?? refuse(404, `Not found: ${this.name} ${String(id)}`);
  }

  all(): (T & Row)[] {
    return [...this.rows.values()] as (T & Row)[];
  }

  /** The records whose field holds this value, or a list with this value in it. */
  by(field: keyof T & string, value: unknown): (T & Row)[] {
    return [...this.having(field, String(value))] as (T & Row)[];
  }

  first(field: keyof T & string, value: unknown): (T & Row) | undefined {
    for (const row of this.having(field, String(value))) return row as T & Row;
    return undefined;
  }

  /** The records in which `read` finds this value. It has to be one function that stays: it stands for its index. */
  found(read: Read, value: string): (T & Row)[] {
    return [...this.indexed(read, value)] as (T & Row)[];
  }

  add(fields: Partial<T> | Fields): T & Row {
    const now = new Date().toISOString();
    const row = freeze(structuredClone(this.complete({ createdAt: now, updatedAt: now, ...fields })));
    if (this.rows.has(row._id)) refuse(409, `Already there: ${this.name} ${row._id}`, { code: 'DUPLICATE' });
    this.store(row);
    this.touch(row._id);
    undo?.push(() => this.restore({ [row._id]: null }));
    return row as T & Row;
  }

  update(id: unknown, changes: Partial<T> | Fields): T & Row {
    const old = this.need(id) as Row;
    const row = freeze(
      structuredClone({ ...old, updatedAt: new Date().toISOString(), ...changes, _id: old._id }),
    );
    this.drop(old);
    this.store(row);
    this.touch(row._id);
    undo?.push(() => this.restore({ [old._id]: old }));
    return row as unknown as T & Row;
  }

  remove(id: unknown): boolean {
    const old = this.rows.get(String(id));
    if (!old) return false;
    this.rows.delete(old._id);
    this.drop(old);
    this.touch(old._id);
    undo?.push(() => this.restore({ [old._id]: old }));
    // Only a record of the sample needs remembering as gone.
    if (!this.sample.some(row => row._id === old._id)) this.touched.delete(old._id);
    return true;
  }

  /** The same records for one request: of those that it names, only what `isOpen` to whoever asks is there. */
  asAsked(named: ReadonlySet<string>, isOpen: (row: Row) => boolean): Table<T> {
    const asked: Table<T> = Object.create(this);
    asked.get = id => {
      const row = this.get(id);
      return row && named.has(row._id) && !isOpen(row) ? undefined : row;
    };
    asked.having = (field, value) => {
      const rows = this.having(field, value);
      // Whether a patient or a facility may be asked for is settled elsewhere, with how much of them is shared.
      return named.has(value) && !/patient|facility/i.test(field) ? new Set([...rows].filter(isOpen)) : rows;
    };
    asked.remove = id => asked.get(id) !== undefined && this.remove(id);
    return asked;
  }

  /** All records in the order of a field; do not change the answer. */
  ordered(field: string): readonly { key: Key; row: Row }[] {
    let order = this.orders.get(field);
    if (!order) {
      const entries = [...this.rows.values()].map(row => ({ key: sortKey(row[field]), row }));
      entries.sort((a, b) => compareKeys(a.key, b.key) || this.compareTurns(a.row, b.row));
      order = { field, entries };
      this.orders.set(field, order);
    }
    return order.entries;
  }

  /** The records whose field lies between two texts, both included. */
  *between(field: string, from: string, to: string): Iterable<Row> {
    const entries = this.ordered(field);
    for (let at = placeBefore(entries, from); at < entries.length; at++) {
      const { key, row } = entries[at]!;
      if (compareKeys(key, to) > 0) return;
      yield row;
    }
  }

  having(field: string, value: string): ReadonlySet<Row> {
    return this.indexed(field, value);
  }

  /** What a search looks in: these fields, or every text and number of the record, as `typedWords` are. */
  text(row: Row, fields?: readonly string[]): string {
    const kind = String(fields);
    let texts = this.texts.get(kind);
    if (!texts) {
      texts = new WeakMap();
      this.texts.set(kind, texts);
    }
    let text = texts.get(row);
    if (text === undefined) {
      const values = (fields ? fields.map(field => row[field]) : Object.values(row)).flat();
      text = searchForm(
        values.filter(value => typeof value === 'string' || typeof value === 'number').join('\n'),
      );
      texts.set(row, text);
    }
    return text;
  }

  /** What the world's file keeps: the changed records, and null for the removed ones. */
  changes(): Record<string, Row | null> {
    return Object.fromEntries([...this.touched].map(id => [id, this.rows.get(id) ?? null]));
  }

  restore(changes: Record<string, Row | null>): void {
    for (const [id, row] of Object.entries(changes)) {
      const old = this.rows.get(id);
      if (old) {
        this.rows.delete(id);
        this.drop(old);
      }
      if (row) this.store(freeze(row));
      this.touched.add(id);
    }
  }

  private indexed(by: string | Read, value: string): ReadonlySet<Row> {
    let index = this.indexes.get(by);
    if (!index) {
      index = new Map();
      this.indexes.set(by, index);
      for (const row of this.rows.values()) addToIndex(index, by, row);
    }
    return index.get(value) ?? NONE;
  }

  private complete(fields: object): Row {
    const given = fields as Fields;
    const id = String(given._id ?? given.id ?? randomUUID());
    return Object.assign({ _id: id, id }, given, { _id: id });
  }

  private touch(id: string): void {
    this.touched.add(id);
    this.changed();
  }

  /** Of two records that are equal in what a list is ordered by. */
  compareTurns(a: Row, b: Row): number {
    return (this.turns.get(a._id) ?? 0) - (this.turns.get(b._id) ?? 0);
  }

  private store(row: Row): void {
    this.rows.set(row._id, row);
    if (!this.turns.has(row._id)) this.turns.set(row._id, this.turns.size);
    for (const field of Object.keys(row)) this.fields.add(field);
    for (const [by, index] of this.indexes) addToIndex(index, by, row);
    for (const { field, entries } of this.orders.values()) {
      const key = sortKey(row[field]);
      let at = placeAfter(entries, key);
      while (at > 0 && entries[at - 1]!.key === key && this.compareTurns(entries[at - 1]!.row, row) > 0) at--;
      entries.splice(at, 0, { key, row });
    }
  }

  private drop(row: Row): void {
    for (const [by, index] of this.indexes) {
      for (const value of valuesOf(row, by)) index.get(value)?.delete(row);
    }
    for (const { field, entries } of this.orders.values()) {
      let at = placeAfter(entries, sortKey(row[field])) - 1;
      while (at >= 0 && entries[at]?.row !== row) at--;
      if (at >= 0) entries.splice(at, 1);
    }
  }
}

/** A record of the facility that asks, or a 404: what another one has is not there. */
export function needOwn<Kept extends object>(
  { facilityId }: { readonly facilityId: string },
  table: { need: (id: unknown) => Kept },
  id: unknown,
): Kept {
  const found = table.need(id);
  const isOwn = (found as Fields).facilityId === facilityId;
  return isOwn ? found : refuse(404, 'This belongs to another facility');
}

function valuesOf(row: Row, by: string | Read): readonly string[] {
  if (typeof by === 'function') return by(row);
  const value = row[by];
  return (Array.isArray(value) ? value : [value]).map(String);
}

function addToIndex(index: Map<string, Set<Row>>, by: string | Read, row: Row): void {
  for (const value of valuesOf(row, by)) {
    const rows = index.get(value);
    if (rows) rows.add(row);
    else index.set(value, new Set([row]));
  }
}

function firstThat(entries: readonly { key: Key }[], isBeyond: (key: Key) => boolean): number {
  let low = 0;
  let high = entries.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (isBeyond(entries[middle]!.key)) high = middle;
    else low = middle + 1;
  }
  return low;
}
const placeBefore = (entries: readonly { key: Key }[], key: Key) =>
  firstThat(entries, other => compareKeys(other, key) >= 0);
const placeAfter = (entries: readonly { key: Key }[], key: Key) =>
  firstThat(entries, other => compareKeys(other, key) > 0);
