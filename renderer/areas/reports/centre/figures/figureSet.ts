import { fromBloodGroupCode } from '#areas/laboratory/vocabulary';
import { formatMoney } from '#core/display/money';
import { asNumber, type Fields, inside, isRecord, recordsIn } from '#core/kit/answers';
import { type DateValue, formatDay } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import type { Column } from '#ui/table/tableRules';
import { humanizeFieldKey, IDENTIFIER, summaryEntries } from '../../shared/reportRows';

export interface FigureTile {
  label: string;
  /** Null where it could not be loaded. */
  value: string | number | null;
  color?: 'info' | 'good' | 'critical';
  detail?: string;
  /** Which part of the report it is of. */
  of?: string;
  /** Of which time it is, where that is not the time of its part: beds are counted now. */
  time?: string;
}

export interface FigureCard {
  title: string;
  /** A table of these rows, or the plain fields of a record. */
  rows?: readonly Fields[];
  summary?: unknown;
  /** Which part of the report it is of, where several were asked: each has its own time. */
  of?: string;
  /** Instead of the fields of the first row. */
  columns?: readonly Column<Fields>[];
  empty?: string;
}

/** What a report shows above its records. */
export interface FigureSet {
  tiles: readonly (readonly FigureTile[])[];
  cards: readonly FigureCard[];
  /** The hours of arrival, for the one chart among these reports. */
  waitsByHour?: readonly { hour: number; minutes: number | null }[];
}

const isAbsent = (value: unknown) => value === undefined || value === null;

const at = (data: unknown, path: string): unknown =>
  path === '' ? data : path.split('.').reduce<unknown>((value, key) => inside(value)[key], data);

/** Several places, in order of preference: "beds.occupancyRate › occupancyPercent". */
const placesIn = (places: string) => places.split(' › ');

/** The first place that holds something. */
export const firstAt = (data: unknown, places: string): unknown =>
  placesIn(places)
    .map(place => at(data, place))
    .find(value => !isAbsent(value));

/** The list at the first place that holds anything; the whole answer is called "". */
export function listAt(data: unknown, places: string): Fields[] {
  const found = firstAt(data, places);
  return recordsIn(found);
}

/** The list at the first place that holds one. */
export const anyListAt = (data: unknown, places: string): Fields[] =>
  placesIn(places)
    .map(place => at(data, place))
    .find((value): value is Fields[] => Array.isArray(value)) ?? [];

export const hasFields = (value: unknown): boolean =>
  Array.isArray(value) ? value.length > 0 : isRecord(value) && Object.keys(value).length > 0;

const figure = (value: unknown): string | number =>
  typeof value === 'number' ? value.toLocaleString('en') : String(value);
const rounded = (value: unknown) => `${Math.round(asNumber(value) ?? 0)}%`;
const decimals = (value: unknown, digits: number) => (asNumber(value) ?? 0).toFixed(digits);

const WRITTEN = {
  count: figure,
  percent: rounded,
  money: (value: unknown) => formatMoney(value, { decimals: 0 }),
  /** A part of one. */
  share: (value: unknown) => rounded((asNumber(value) ?? 0) * 100),
  shareDecimal: (value: unknown) => `${decimals((asNumber(value) ?? 0) * 100, 1)}%`,
  percentDecimal: (value: unknown) => `${decimals(value, 1)}%`,
  decimal: (value: unknown) => decimals(value, 1),
};

/** What stands where a server that answered has left the figure out. */
const NOTHING: Record<keyof typeof WRITTEN, () => string | number> = {
  count: () => 0,
  percent: () => '0%',
  money: () => formatMoney(0, { decimals: 0 }),
  share: () => '0%',
  shareDecimal: () => '0%',
  percentDecimal: () => '0%',
  decimal: () => '—',
};

const TONES = { blue: 'info', green: 'good', red: 'critical' } as const;

/** "beds" of "beds.total". */
const partOf = (place: string) => /^(\w+)\./.exec(place)?.[1];

interface TileRules {
  as?: keyof typeof WRITTEN;
  tone?: keyof typeof TONES;
  /** Worked out where no place holds it. */
  or?: unknown;
  detail?: string;
  time?: string;
}

/**
 * One figure from the first of its places. A part that was not loaded makes it a dash, and so does a null: there was nothing
 * to measure, such as the wait of nobody. A figure that its server left out is written as nothing. Red stands only where
 * there is something to see to.
 */
export function tile(
  data: unknown,
  label: string,
  places: string,
  { as = 'count', tone, or, detail, time }: TileRules = {},
): FigureTile {
  const isPlain = (value: unknown) => !isAbsent(value) && typeof value !== 'object';
  const place = placesIn(places).find(each => isPlain(at(data, each)));
  const found = place === undefined ? (isPlain(or) ? or : undefined) : at(data, place);
  const isLoaded =
    placesIn(places).some(each => !partOf(each) || !isAbsent(inside(data)[partOf(each)!])) &&
    !placesIn(places).some(each => each && at(data, each) === null);
  const isZero = isAbsent(found) || asNumber(found) === 0;
  const value = isAbsent(found) ? (isLoaded ? NOTHING[as]() : null) : WRITTEN[as](found);
  const isColoured = tone && value !== null && !(tone === 'red' && isZero);
  return {
    label,
    value,
    of: partOf(place ?? places),
    color: isColoured ? TONES[tone] : undefined,
    detail,
    time,
  };
}

export const dayOr = (value: unknown, missing = 'N/A'): string =>
  isAbsent(value) || value === '' ? missing : formatDay(value as DateValue) || missing;

export const nameIn = (row: Fields, missing = 'N/A'): string =>
  [row.firstName, row.lastName].filter(Boolean).join(' ') ||
  String(row.displayName ?? row.name ?? row.fullName ?? missing);

const MOMENT = /^\d{4}-\d\d-\d\d(T|$)/;
/** What says nothing to a reader: how to reach somebody, and the parts of names that stand there whole. */
const LEFT_OUT = /^(_.*|id|firstName|lastName|phone|.*[a-z]Id|colour|color)$/;
const MOST_COLUMNS = 8;

const CODE = /^[a-z][a-z0-9]*(_[a-z0-9]+)*$/;

const BLOOD_GROUP = /^(A|B|AB|O)_(POS|NEG)$/;
const DOES_NOT_APPLY = 'na';

/** A field as people read it: days, words, yes and no. */
export function inPlainWords(value: unknown): unknown {
  if (typeof value === 'boolean') return value ? 'Yes' : 'No';
  if (typeof value !== 'string') return value ?? null;
  if (MOMENT.test(value)) return formatDay(value);
  if (BLOOD_GROUP.test(value)) return fromBloodGroupCode(value);
  if (value === DOES_NOT_APPLY) return null;
  return CODE.test(value) ? inWords(value) : value;
}

/** The rows of a board as people read them: a name, then its plain fields. */
export function plainRows(rows: readonly Fields[]): Fields[] {
  const isPlain = (value: unknown) =>
    !isAbsent(value) && typeof value !== 'object' && !(typeof value === 'string' && IDENTIFIER.test(value));
  const isNamed = rows.some(row => row.firstName || row.displayName);
  const keys = [...new Set(rows.slice(0, 50).flatMap(row => Object.keys(row)))]
    .filter(key => !LEFT_OUT.test(key) && !(isNamed && ['displayName', 'name'].includes(key)))
    // A code stands there in words, and a birth date as an age.
    .filter((key, _, all) => !all.includes(`${key}Label`) && !(key === 'dateOfBirth' && all.includes('age')))
    .filter(key => rows.some(row => isPlain(row[key])))
    .slice(0, MOST_COLUMNS);
  return rows.map(row => ({
    ...(isNamed && { name: nameIn(row) }),
    ...Object.fromEntries(keys.map(key => [key, inPlainWords(row[key])])),
  }));
}

/** The plain fields of a record with those of its counts, which many boards keep apart. */
function wholeSummary(data: unknown): unknown {
  if (!isRecord(data)) return data;
  return { ...data, ...inside(data.counts), ...inside(data.totals) };
}

/** A list as a table, or else the record as figures. */
export const tableOr = (title: string, rows: readonly Fields[], record: unknown, of?: string): FigureCard =>
  rows.length > 0 ? { title, rows: plainRows(rows), of } : { title, summary: wholeSummary(record), of };

/** Only where there are any rows. */
export const tableIfAny = (title: string, rows: readonly Fields[], of?: string): FigureCard[] =>
  rows.length > 0 ? [{ title, rows: plainRows(rows), of }] : [];

export const summaryIfAny = (title: string, record: unknown, of?: string): FigureCard[] =>
  hasFields(record) ? [{ title, summary: wholeSummary(record), of }] : [];

const MOST_ROWS = 30;

/** Any board: its patients, or else its figures and whatever lists it has. */
export function boardFigures(data: unknown, title: string): FigureSet {
  const rows = anyListAt(data, 'items › patients › entries › board › ');
  if (rows.length > 0) return { tiles: [], cards: [{ title, rows: plainRows(rows.slice(0, MOST_ROWS)) }] };
  const summary = wholeSummary(data);
  const lists = Object.entries(inside(data)).flatMap(([name, value]): FigureCard[] =>
    Array.isArray(value) && isRecord(value[0])
      ? [{ title: humanizeFieldKey(name), rows: plainRows(value.filter(isRecord).slice(0, MOST_ROWS)) }]
      : [],
  );
  const isEmpty = !isRecord(summary) || summaryEntries(summary).length === 0;
  return { tiles: [], cards: [...(isEmpty && lists.length > 0 ? [] : [{ title, summary }]), ...lists] };
}
