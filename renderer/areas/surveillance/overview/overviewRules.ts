/*
 * Turns surveillance answers of varying shape into the figures, bars, chart strings and tabs of
 * the overview. The readers unwrap the answer or find its list, then try several field names in
 * turn, so that `opdVisits` from one server and `totalOpd` from another end in the same figure.
 * Patient activity goes on from `activityTotals` to `activityBars`, while births and deaths become
 * point strings through `pointsText`. Nothing is kept between calls. Where nobody reported,
 * activity and series come back undefined rather than as zeros, and callers have to keep the two
 * apart.
 */
import { asNumber, asText, type Fields, firstOf, inside, isRecord, listOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { formatSurveillanceDate } from '../shared/surveillanceDates';

/** An answer without the wrapper in which some servers send it. */
const bodyOf = (answer: unknown): unknown =>
  isRecord(answer) && answer.data !== undefined && answer.data !== null ? answer.data : answer;

/**
 * The first name that holds a number wins, and zero counts as one: { fresh: 0, synced: 5 } asked
 * for both gives 0.
 */
const given = (record: Fields, ...names: string[]): number | undefined =>
  names.map(name => asNumber(record[name])).find(value => value !== undefined);
/** Zero is no figure here, but the sign that another name has to be tried. */
const positive = (record: Fields, ...names: string[]): number | undefined =>
  names.map(name => asNumber(record[name])).find(Boolean);

/** Above 999 in thousands with one decimal: "1.5k". */
export function shortCount(value: number | null | undefined): string {
  // 999 stays "999" and 1000 becomes "1.0k". There is no step above thousands, so a million reads
  // "1000.0k".
  if (value === undefined || value === null) return '0';
  return value > 999 ? `${(value / 1000).toFixed(1)}k` : String(value);
}

export interface Coverage {
  total: number;
  fresh: number;
  stale: number;
  offline: number;
}

/** How many facilities have reported lately; what the coverage does not tell, the overview may. */
export function coverageOf(answer: unknown, overview: unknown): Coverage {
  const body = inside(bodyOf(answer));
  // The counts may lie in a nested record or directly in the body, which is why the body itself is
  // tried last.
  const summary = inside(firstOf(body.summary, body.meta, body.totals, body.coverage, body));
  // Asked for a count that the summary lacks or gives as zero: 0 fresh there and 12 here yield 12.
  const further = inside(inside(bodyOf(overview)).coverage);
  const count = (names: string[], others: string[]) =>
    given(summary, ...names) || (positive(further, ...others) ?? 0);
  return {
    total: count(['totalFacilities', 'total', 'facilityCount', 'count'], ['totalFacilities', 'total']),
    fresh: count(['syncedFacilities', 'fresh', 'synced', 'active'], ['syncedFacilities', 'fresh', 'synced']),
    stale: count(['staleFacilities', 'stale', 'partialSync'], ['staleFacilities', 'stale']),
    offline: count(['offlineFacilities', 'offline', 'inactive'], ['offlineFacilities', 'offline']),
  };
}

/**
 * Without a total nothing is divided and the share is 0. One of three gives 33; a part larger than
 * its total goes above 100.
 */
export const percentOf = (part: number, total: number): number =>
  total > 0 ? Math.round((part / total) * 100) : 0;

export interface ActivityTotals {
  deaths: number;
  births: number;
  opd: number;
  ncd: number;
  ed: number;
}

/**
 * Codes of rows that tell one category each. `codeOf` puts a row's code into lower case first, so
 * an entry with a capital here would never match.
 */
const BY_CODE: Record<keyof ActivityTotals, string[]> = {
  deaths: ['deaths', 'death'],
  births: ['births', 'birth'],
  opd: ['opd', 'out patient', 'outpatient'],
  ncd: ['ncd', 'non-communicable'],
  ed: ['ed', 'emergency'],
};
/**
 * Field names of rows that tell one day each. `isSilent` goes by them too, so a name left out is
 * neither summed nor noticed as null.
 */
const BY_DAY: Record<keyof ActivityTotals, string[]> = {
  deaths: ['deaths', 'totalDeaths'],
  births: ['births', 'totalBirths'],
  opd: ['opd', 'opdVisits', 'totalOpd'],
  ncd: ['ncd', 'ncdVisits', 'totalNcd'],
  ed: ['ed', 'edVisits', 'totalEd'],
};
/**
 * Field names of one record with all the figures. Nothing changes their case, hence both `opd` and
 * `OPD`.
 */
const AT_ONCE: Record<keyof ActivityTotals, string[]> = {
  deaths: ['deaths', 'Deaths', 'totalDeaths', 'death'],
  births: ['births', 'Births', 'totalBirths', 'birth'],
  opd: ['opd', 'OPD', 'opdVisits', 'totalOpd', 'outPatient'],
  ncd: ['ncd', 'NCD', 'ncdVisits', 'totalNcd'],
  ed: ['ed', 'ED', 'edVisits', 'totalEd', 'emergency'],
};
const KEYS = Object.keys(BY_CODE) as (keyof ActivityTotals)[];

const totals = (of: (key: keyof ActivityTotals) => number): ActivityTotals =>
  Object.fromEntries(KEYS.map(key => [key, of(key)])) as unknown as ActivityTotals;

/** What happened to patients in a period, whether it is told by category, by day or at once. Nothing where nobody reported. */
export function activityTotals(answer: unknown): ActivityTotals | undefined {
  const body = bodyOf(answer);
  // A record tells everything at once, and a figure it lacks counts as 0. Whatever is neither list
  // nor record gives undefined.
  if (!Array.isArray(body)) {
    const record = inside(body);
    return isRecord(body) ? totals(key => given(record, ...AT_ONCE[key]) ?? 0) : undefined;
  }
  const rows = body.filter(isRecord);
  const [first] = rows;
  if (!first) return undefined;
  const codeOf = (row: Fields) => asText(firstOf(row.code, row.category, row.label, row.type)).toLowerCase();
  // The first row decides how the whole list is read: with a code it is a list of categories,
  // without one a list of days.
  if (!codeOf(first)) {
    // A day is silent if it has at least one known field and all of those are null. A row without
    // any known field isn't silent and adds zeros.
    const isSilent = (row: Fields) => {
      const told = Object.values(BY_DAY).flatMap(names => names.filter(name => name in row));
      return told.length > 0 && told.every(name => row[name] === null);
    };
    // One day with { births: null } and another with { births: 3 } still make 3 births; only
    // silence on all days leaves the period without totals.
    if (rows.every(isSilent)) return undefined;
    // `given` takes one name per row, so a day that tells both `births` and `totalBirths` isn't
    // counted twice.
    const sum = (names: string[]) => rows.reduce((all, row) => all + (given(row, ...names) ?? 0), 0);
    return totals(key => sum(BY_DAY[key]));
  }
  // { code: 'OPD', count: 5 } becomes opd: 5. Where two rows share a code, the later replaces the
  // earlier; they aren't added.
  const counts = Object.fromEntries(
    rows.map(row => [codeOf(row), given(row, 'count', 'value', 'total') ?? 0]),
  );
  return totals(key => given(counts, ...BY_CODE[key]) ?? 0);
}

export interface ActivityBar {
  key: keyof ActivityTotals;
  label: string;
  value: number;
  text: string;
  /** 0 to 100, by the square root, so that small counts stay visible. */
  height: number;
  color: string;
}

const BARS: [key: keyof ActivityTotals, label: string, color: string][] = [
  ['deaths', 'Deaths', '#EF4444'],
  ['births', 'Births', '#10B981'],
  ['opd', 'OPD', '#3B82F6'],
  ['ncd', 'NCD', '#8B5CF6'],
  ['ed', 'ED', '#F97316'],
];

export function activityBars(counted: ActivityTotals): ActivityBar[] {
  const most = Math.max(...KEYS.map(key => counted[key]), 1);
  return BARS.map(([key, label, color]) => {
    const value = counted[key];
    // If the most is 400, a count of 100 gives 10 / 20, so 50. A count of 1 would give 5 and is
    // raised to 14, while zero keeps a stub of 4.
    const height = value > 0 ? Math.max(Math.round((Math.sqrt(value) / Math.sqrt(most)) * 100), 14) : 4;
    return { key, label, color, value, text: shortCount(value), height };
  });
}

/** A point of a series; `null` where nobody has reported that day. */
export interface TrendPoint {
  date: string;
  births: number | null;
  deaths: number | null;
}

/** Exactly what the chart of births and deaths takes. Runs of points are parted by "|", where nobody reported. */
export interface BirthsDeathsSeries {
  /**
   * Pairs of "x,y": x runs from 0 to 1000 over the period, y from 300 for zero to 30 for the
   * highest count.
   */
  birthsPoints: string;
  deathsPoints: string;
  labels: string[];
  trend: string;
  dateLabel: string;
  rawData: TrendPoint[];
}

const usDay = (date: string, options: Intl.DateTimeFormatOptions): string =>
  parseMoment(date)?.toLocaleDateString('en-US', options) ?? date;

const countIn = (row: Fields, ...names: string[]): number | null => {
  const value = given(row, ...names);
  // A day that is told without a count is one on which nobody reported; one that lacks the field counted none.
  return value ?? (names.some(name => row[name] === null) ? null : 0);
};

function pointsText(values: readonly (number | null)[], most: number): string {
  // At least 1, since a single value would otherwise divide zero by zero.
  const last = Math.max(values.length - 1, 1);
  const places = values.map((value, at) =>
    value === null ? '|' : `${Math.round((at / last) * 1000)},${Math.round(300 - (value / most) * 270)}`,
  );
  // [2, null, null, 4] with 4 as the most becomes "0,165 | 1000,30": neighbouring gaps melt into
  // one, and gaps at either end are cut off.
  return places
    .join(' ')
    .replace(/\|( \|)*/g, '|')
    .replace(/^\| | \|$/g, '');
}

/** The series of births and deaths; nothing where the answer has no point. */
export function birthsDeathsSeries(answer: unknown): BirthsDeathsSeries | undefined {
  const rows = listOf(answer, 'series', 'trend', 'points').filter(isRecord);
  if (rows.length === 0) return undefined;
  const told = rows.map(row => ({
    date: asText(row.date),
    births: countIn(row, 'births', 'totalBirths'),
    deaths: countIn(row, 'deaths', 'totalDeaths'),
  }));
  // A single day makes no line, so it is drawn twice, at x 0 and at x 1000. `rawData` then holds
  // it twice as well.
  const points = told.length === 1 ? [told[0]!, told[0]!] : told;
  // Births and deaths share this scale, so their lines can be compared. The 1 keeps a period of
  // zeros from dividing by zero.
  const most = Math.max(...points.flatMap(({ births, deaths }) => [births ?? 0, deaths ?? 0]), 1);
  // Thins out the labels: 30 points give a step of 2 and so 15 labels, while up to 25 points keep
  // all of theirs.
  const every = Math.max(1, Math.floor(points.length / 13));

  const reported = told.filter(({ births }) => births !== null);
  // The trend is about births alone. If the first day has no number, the first day that did report
  // is where it starts.
  const first = given(rows[0]!, 'births', 'totalBirths') ?? reported[0]?.births ?? 1;
  const last = reported.at(-1)?.births ?? 0;
  const base = first || 1;
  // From 8 births to 10 is "+25.0%". Adding 0 turns the negative zero that rounding -0.04 leaves
  // into a plain one.
  const change = Number((((last - base) / base) * 100).toFixed(1)) + 0;
  const dates = [told[0]!.date, told.at(-1)!.date];
  return {
    birthsPoints: pointsText(
      points.map(({ births }) => births),
      most,
    ),
    deathsPoints: pointsText(
      points.map(({ deaths }) => deaths),
      most,
    ),
    labels: points
      .filter((_, at) => at % every === 0)
      .map(({ date }) => usDay(date, { month: 'short', day: 'numeric' })),
    trend: reported.length > 0 ? `${change >= 0 ? '+' : ''}${change.toFixed(1)}%` : '—',
    dateLabel: dates.every(Boolean)
      ? dates.map(date => formatSurveillanceDate(date, 'short')).join(' to ')
      : '—',
    rawData: points,
  };
}

/** Which type the server means by a tab. */
export const FACILITY_TAB_TYPES: Readonly<Record<string, string>> = {
  Hospitals: 'hospital',
  Clinics: 'clinic',
  Labs: 'lab',
  Pharmacies: 'pharmacy',
};

export function facilityTabs(answer: unknown): Readonly<Record<string, string>> {
  const tabs = listOf(answer, 'tabs')
    .filter(isRecord)
    .flatMap(tab => {
      const label = asText(firstOf(tab.label, tab.name, tab.facilityType));
      // The label becomes the key, so a tab without one is dropped, and of two with the same label
      // the later type stays.
      return label ? [[label, asText(firstOf(tab.type, tab.facilityType, tab.value))]] : [];
    });
  return tabs.length > 0 ? Object.fromEntries(tabs) : FACILITY_TAB_TYPES;
}

export interface TypeCounts {
  hospitals: number;
  clinics: number;
  labs: number;
  pharmacies: number;
  [more: string]: number;
}

export function typeCounts(answer: unknown): TypeCounts {
  const body = inside(bodyOf(answer));
  const byCode = Object.fromEntries(
    (Array.isArray(body.tabs) ? body.tabs : [])
      .filter(isRecord)
      .map(({ code, count }) => [asText(code), asNumber(count) ?? 0]),
  );
  // The count of a tab goes before the plain field, even when it is 0.
  return {
    hospitals: given(byCode, 'hospital') ?? given(body, 'hospitals') ?? 0,
    clinics: given(byCode, 'clinic') ?? given(body, 'clinics') ?? 0,
    labs: given(byCode, 'lab', 'laboratory') ?? given(body, 'labs', 'laboratory') ?? 0,
    pharmacies: given(byCode, 'pharmacy') ?? given(body, 'pharmacies') ?? 0,
  };
}
