import { type Answer, listed, type Paging, refuse } from './answers';
import { typedWords } from './searchText';
import { compareKeys, type Row, sortKey, type Table } from './table';

export type Query = Readonly<Record<string, string>>;

export interface ListRules {
  /** Fields that a search looks in; every text of the record when left out. */
  search?: readonly string[];
  /** Query parameters that filter although no record may have the field yet. */
  filters?: readonly string[];
  /** The field that from/to (startDate/endDate, dateFrom/dateTo) and `date` speak of. */
  date?: string;
  /** Order when the client asks for none; `-` in front means descending. Newest first when left out. */
  sort?: string;
  limit?: number;
}

const CONTROLS = new Set(
  'page limit pageSize perPage offset skip sort sortBy orderBy order sortOrder sortDir search q query tz'.split(
    ' ',
  ),
);

const given = (query: Query, ...names: string[]) => names.map(name => query[name]).find(Boolean);

function orderAsked(query: Query, fallback: string): { field: string; down: boolean } {
  const asked = given(query, 'sort', 'sortBy', 'orderBy');
  const text = asked ?? fallback;
  const [field = '', direction] = text.replace(/^-/, '').split(':');
  const way = direction ?? (asked && given(query, 'order', 'sortOrder', 'sortDir'));
  return { field, down: way ? way.toLowerCase().startsWith('d') : text.startsWith('-') };
}

/** The conditions that a query sets: each field with the values that pass. */
function filtersOf(table: { fields: Set<string> }, query: Query, rules: ListRules): [string, string[]][] {
  return Object.entries(query)
    .filter(([name, value]) => {
      if (!value || value === 'all' || CONTROLS.has(name) || name === rules.date) return false;
      return rules.filters?.includes(name) || table.fields.has(name);
    })
    .map(([name, value]) => [name, value.split(',')]);
}

function passes(row: Row, field: string, values: readonly string[]): boolean {
  const held = row[field];
  if (Array.isArray(held)) return held.some(each => values.includes(String(each)));
  const text = held === undefined ? '' : String(held);
  return values.some(value => value === text || value.toLowerCase() === text.toLowerCase());
}

const clocks = new Map<string, Intl.DateTimeFormat>();

/** "2026-03-05 14:05:00" in a time zone. A clock takes long to make, and lists of doses ask for thousands of times. */
export function wallTime(moment: Date | number, timeZone: string): string {
  let clock = clocks.get(timeZone);
  if (!clock) {
    const [year, month, day, hour, minute, second] = Array(6).fill('numeric') as 'numeric'[];
    clock = new Intl.DateTimeFormat('sv-SE', { timeZone, year, month, day, hour, minute, second });
    clocks.set(timeZone, clock);
  }
  return Number.isNaN(Number(moment)) ? 'Invalid Date' : clock.format(moment);
}

const shownAt = (moment: number, zone: string) => Date.parse(`${wallTime(moment, zone).replace(' ', 'T')}Z`);

/** The moment at which clocks there show `wall`, written as if it were world time; also on the days when clocks change. */
export function momentAt(wall: number, zone: string): number {
  const first = 2 * wall - shownAt(wall, zone);
  const next = first + wall - shownAt(first, zone);
  // An hour that is left out is the one after it.
  return shownAt(next, zone) === wall ? next : Math.max(first, next);
}

/** The moment at which a calendar day begins in a time zone. */
export function startOfDay(day: string, zone = 'UTC', daysLater = 0): string {
  const utc = new Date(`${day}T00:00:00Z`);
  utc.setUTCDate(utc.getUTCDate() + daysLater);
  return new Date(momentAt(utc.getTime(), zone)).toISOString();
}

function datesAsked(query: Query): { from?: string; to?: string } {
  const day = given(query, 'date', 'day');
  const from = given(query, 'from', 'startDate', 'dateFrom', 'fromDate') ?? day;
  const to = given(query, 'to', 'endDate', 'dateTo', 'toDate') ?? day;
  for (const date of [from, to])
    if (date && Number.isNaN(Date.parse(date))) refuse(400, `${date} is no date`);
  return { from, to };
}

/** Days wide enough to hold all that a query's dates can mean in any time zone. */
function daysAround(query: Query): [from: string, to: string] {
  const { from, to } = datesAsked(query);
  const shifted = (date: string, days: number) =>
    new Date(Date.parse(date.slice(0, 10)) + days * 86_400_000).toISOString().slice(0, 10);
  return [from ? shifted(from, -1) : '', to ? shifted(to, 2) : '~'];
}

/** Whether a day or a moment lies within the days (or moments) that a query names, both ends included. */
export function dateTest(query: Query): ((value: unknown) => boolean) | undefined {
  const { from, to } = datesAsked(query);
  if (!from && !to) return undefined;
  const isDay = (text?: string) => text?.length === 10;
  const start = from && isDay(from) ? startOfDay(from, query.tz) : from;
  const end = to && isDay(to) ? startOfDay(to, query.tz, 1) : to;
  return value => {
    const text = String(value ?? '');
    if (isDay(text)) return (!from || text >= from.slice(0, 10)) && (!to || text <= to.slice(0, 10));
    return text !== '' && (!start || text >= start) && (!end || (isDay(to) ? text < end : text <= end));
  };
}

/** The records that a query asks for, in its order, before paging. */
export function select<T extends object>(
  table: Table<T>,
  query: Query,
  rules: ListRules = {},
  own?: (row: T & Row) => boolean,
): (T & Row)[] {
  const filters = filtersOf(table, query, rules);
  const words = typedWords(given(query, 'search', 'q', 'query'));
  const { date } = rules;
  const dated = date && dateTest(query);
  const { field, down } = orderAsked(query, rules.sort ?? '-createdAt');
  const wanted = (row: Row) =>
    filters.every(([name, values]) => passes(row, name, values)) &&
    (!dated || dated(row[date])) &&
    (!own || own(row as T & Row)) &&
    words.every(word => table.text(row, rules.search).includes(word));

  // A filter that leaves few records (one patient's, one day's) is quicker through an index.
  const buckets: Iterable<Row>[] = filters
    .filter(([name, values]) => values.length === 1 && /id$/i.test(name))
    .map(([name, [value = '']]) => table.having(name, value))
    .filter(bucket => bucket.size * 8 < table.size)
    .sort((a, b) => a.size - b.size);
  const [few = dated && date ? table.between(date, ...daysAround(query)) : undefined] = buckets;
  const rows: Row[] = [];
  if (few) {
    for (const row of few) if (wanted(row)) rows.push(row);
    rows.sort((a, b) => compareKeys(sortKey(a[field]), sortKey(b[field])) || table.compareTurns(a, b));
  } else for (const { row } of table.ordered(field)) if (wanted(row)) rows.push(row);
  return (down ? rows.reverse() : rows) as (T & Row)[];
}

function pagingOf(query: Query, total: number, usual = 100): Paging {
  const limit = Math.min(10_000, Math.max(1, Number(given(query, 'limit', 'pageSize', 'perPage')) || usual));
  const skipped = Number(given(query, 'offset', 'skip'));
  const page = skipped ? Math.floor(skipped / limit) + 1 : Math.max(1, Number(query.page) || 1);
  return { total, page, limit };
}

/** One page of rows with its paging, for lists that a handler puts together itself. */
export function paged<T>(
  rows: readonly T[],
  query: Query,
  { show = row => row, limit, more }: { show?: (row: T) => unknown; limit?: number; more?: object } = {},
): Answer {
  const paging = pagingOf(query, rows.length, limit);
  const start = (paging.page - 1) * paging.limit;
  return listed(rows.slice(start, start + paging.limit).map(show), paging, more);
}
