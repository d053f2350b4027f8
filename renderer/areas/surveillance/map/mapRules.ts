/*
 * Turns periods into date ranges and loosely shaped server answers into the figures that the map's
 * panels show. The readers try several places and field names for a value, so that an unexpected
 * answer gives zeros, gaps or empty lists instead of an error. Some functions prepare rows for
 * others: byFacility merges days before conversionRange compares rates, and diseaseMix makes the
 * entries that sharesOf turns into percent for shareText. Nothing is kept between calls, and the
 * answers passed in are not changed.
 */
import { asNumber, asText, type Fields, firstOf, inside, isRecord, numberOf } from '#core/kit/answers';
import { dayAndMonth, parseDay, timeNow } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import { FACILITY_TYPE_CODES } from './mapVocabulary';

export interface PeriodRange {
  from: string;
  to: string;
}

/**
 * The first value that is an array wins, even when it is empty; later ones are then not looked at.
 * Entries that are not records are dropped.
 */
const rowsIn = (...values: unknown[]): Fields[] => (values.find(Array.isArray) ?? []).filter(isRecord);

/** Steps of the local calendar, written as days of UTC: so the server counts them. */
export function periodToRange(period: string, now = timeNow()): PeriodRange {
  // A copy, since the steps below change it in place and `now` is still needed for the end. It
  // keeps the time of day, so 9:00 on 19 August in Apia makes the month begin on 2026-07-31 in
  // UTC.
  const start = new Date(now);
  // setDate takes zero and negative days and rolls into the month before: 30 days back from 19
  // August is 20 July.
  const back = (days: number) => start.setDate(start.getDate() - days);
  // getDay is 0 on Sunday, so weeks begin on Sunday, and on a Sunday the range is that day alone.
  if (period === 'this_week') back(start.getDay());
  else if (period === 'this_month') start.setDate(1);
  else if (period === 'this_quarter') start.setMonth(start.getMonth() - (start.getMonth() % 3), 1);
  else if (period === 'this_year') start.setMonth(0, 1);
  else if (period === 'last_7_days') back(7);
  else if (period === 'last_90_days') back(90);
  else if (period !== 'today') back(30);
  return { from: start.toISOString().slice(0, 10), to: now.toISOString().slice(0, 10) };
}

/** "24 to 31 Dec 2026": the days that figures have, beside the name of their period. */
export function rangeText({ from, to }: PeriodRange): string {
  const [first, last] = [parseDay(from), parseDay(to)];
  if (!first || !last) return '';
  const end = `${dayAndMonth(last)} ${last.getFullYear()}`;
  if (from === to) return end;
  const isSameYear = first.getFullYear() === last.getFullYear();
  if (!isSameYear) return `${dayAndMonth(first)} ${first.getFullYear()} to ${end}`;
  // Comparing bare month numbers is enough here, because ranges across two years have returned
  // already.
  return `${first.getMonth() === last.getMonth() ? first.getDate() : dayAndMonth(first)} to ${end}`;
}

/**
 * Label, field of the summary, and whether the number is padded to two digits. The panel shows
 * them in this order.
 */
const FACILITY_FIGURES = [
  ['Referrals', 'referrals', false],
  ['Approval', 'approved', true],
  ['Diagnosed', 'diagnosed', true],
  ['Pending', 'pending', true],
  ['Discharged', 'discharged', true],
  ['Admitted', 'admitted', true],
  ['Decline', 'declined', false],
] as const;

export interface PanelStat {
  label: string;
  value: string;
}

export function facilityStats(answer: unknown): PanelStat[] {
  const body = inside(answer);
  const data = inside(body.data);
  // The figures may stand in a summary at the top, in one under data, or directly in data; they
  // are looked for in that order.
  const summary = inside(firstOf(body.summary, data.summary, body.data));
  return FACILITY_FIGURES.map(([label, field, isPadded]) => {
    const value = asNumber(summary[field]);
    return { label, value: value === undefined ? '0' : isPadded ? twoDigits(value) : String(value) };
  });
}

/** What the server does not tell stays open: it is not nobody. */
export interface MapPatientSummary {
  patients?: number;
  active?: number;
  newThisWeek?: number;
  critical?: number;
}

/**
 * The names under which a figure may come, the preferred one first.
 */
const SUMMARY_KEYS: Record<keyof MapPatientSummary, string[]> = {
  patients: ['totalRegistered', 'totalPatients', 'patients', 'total'],
  active: ['active', 'activePatients', 'totalActive'],
  newThisWeek: ['newThisWeek', 'newPatients', 'thisWeek', 'newRegistered', 'newCases'],
  critical: ['critical', 'criticalPatients', 'elevated', 'elevatedCount'],
};

export function patientSummary(answer: unknown): MapPatientSummary {
  // The answer itself comes first, then the records directly inside it; deeper ones are not
  // searched.
  const holders = [inside(answer), ...Object.values(inside(answer)).filter(isRecord)];
  const read = (keys: string[]) => {
    // All names are tried on one holder before the next, so a plain `total` at the top wins over
    // `totalRegistered` inside data.
    const found = firstOf(...holders.flatMap(holder => keys.map(key => holder[key])));
    return asNumber(isRecord(found) ? firstOf(found.value, found.count, found.total) : found);
  };
  return {
    patients: read(SUMMARY_KEYS.patients),
    active: read(SUMMARY_KEYS.active),
    newThisWeek: read(SUMMARY_KEYS.newThisWeek),
    critical: read(SUMMARY_KEYS.critical),
  };
}

/** What each bar counts, under the names that categories and daily rows have. */
const ACTIVITY = [
  { label: 'Deaths', names: ['deaths'], fields: ['deaths'], color: '#EF4444' },
  { label: 'Births', names: ['births'], fields: ['births'], color: '#F97316' },
  { label: 'OPD', names: ['opd', 'outpatient'], fields: ['opd', 'opdVisits'], color: '#10B981' },
  { label: 'NCD', names: ['ncd'], fields: ['ncd'], color: '#15B4B2' },
  { label: 'ED', names: ['ed', 'emergency'], fields: ['ed', 'emergency'], color: '#8B5CF6' },
] as const;

export interface BirthDeathBar {
  label: string;
  /** In percent of the longest bar. */
  value: number;
  count: number;
  color: string;
}

/**
 * The fields are other names for one figure, so a row adds one of them and not their sum.
 */
const sumOf = (rows: readonly Fields[], fields: readonly string[]) =>
  rows.reduce((sum, row) => sum + numberOf(...fields.map(field => row[field])), 0);

/**
 * Gives one count for each entry of ACTIVITY, in its order, from an object of totals, from daily
 * rows or from rows of categories.
 */
function activityCounts(answer: unknown): number[] {
  const body = Array.isArray(answer) ? answer : (inside(answer).data ?? answer);
  if (!Array.isArray(body)) return ACTIVITY.map(({ fields }) => sumOf([inside(body)], fields));
  const rows = body.filter(isRecord);
  const nameOf = (row: Fields | undefined) =>
    asText(firstOf(row?.code, row?.category, row?.label)).toLowerCase();
  // The first row decides for all: without a name there, the rows are taken as days and summed.
  if (!nameOf(rows[0])) return ACTIVITY.map(({ fields }) => sumOf(rows, fields));
  return ACTIVITY.map(({ names }) => {
    // Names are tried in their order, and the first row of that name counts; a second row of the
    // same category is not added.
    const own = names.map(name => rows.find(row => nameOf(row) === name)).find(Boolean);
    return numberOf(own?.count, own?.value);
  });
}

/** `trend` tells births and deaths where the activity has none. */
export function birthDeathBars(activity: unknown, trend: unknown): BirthDeathBar[] {
  const series = rowsIn(trend, inside(trend).data, inside(trend).series, inside(inside(trend).data).series);
  // Positions 0 and 1 are Deaths and Births, so this relies on the order of ACTIVITY. The other
  // bars keep their zero.
  const counts = activityCounts(activity).map((count, at) =>
    count === 0 && at < 2
      ? sumOf(series, at === 0 ? ['deaths', 'totalDeaths'] : ['births', 'totalBirths'])
      : count,
  );
  // At least 1, so that a chart with nothing but zeros does not divide by zero. With 50 as the
  // most, a count of 5 is a bar of 10.
  const most = Math.max(1, ...counts);
  return ACTIVITY.map(({ label, color }, at) => ({
    label,
    color,
    count: counts[at]!,
    value: Math.round((counts[at]! / most) * 100),
  }));
}

/**
 * In lower case these labels are also the keys by which the counts are found.
 */
const STAGES = ['Presenting', 'Registered', 'Triaged', 'Diagnosed', 'Admitted'];

export function patientFlow(answer: unknown): PanelStat[] {
  const body = inside(answer).data ?? answer;
  const rows = rowsIn(body, inside(body).stages);
  // Rows are gathered in a new object; without rows the body itself is read as counts keyed by
  // stage. A later row of a stage replaces the earlier one.
  const found: Fields = rows.length > 0 ? {} : inside(body);
  for (const row of rows)
    found[asText(firstOf(row.stage, row.label, row.code)).toLowerCase()] =
      asNumber(firstOf(row.count, row.value, row.total)) ?? '—';
  return STAGES.map(label => {
    // A stage that has no row at all shows 0; the dash is for a row that came without a number.
    const count = found[label.toLowerCase()];
    // A stage without a count: nobody reported, which is not nobody.
    return { label, value: count === '—' ? count : numberOf(count).toLocaleString('en') };
  });
}

export interface DiseaseMixEntry {
  label: string;
  /** The category's share as the server tells it; without one, its cases. */
  value: number;
  total: number;
  color: string;
}

/**
 * Runs parallel to MIX_NAMES: names at one position take the colour at the same position, so both
 * lists have to change together.
 */
const MIX_COLORS = ['#15B4B2', '#FF9225', '#165CA9', '#D83067', '#A23FC5', '#64748B'];
const MIX_NAMES = [
  ['ncd', 'respiratory'],
  ['communicable', 'acute febrile'],
  ['other', 'tuberculosis'],
  ['mch', 'gastrointestinal'],
  ['injury', 'dengue'],
  ['measles'],
];
const MIX_LISTS = ['breakdown', 'categories', 'mix', 'diseases', 'items', 'results'];

/**
 * An array in place of the body comes first, then the lists inside the body, then those beside it
 * at the top of the answer.
 */
const mixRows = (answer: unknown): Fields[] => {
  const body = inside(answer).data ?? answer;
  return rowsIn(body, ...[body, answer].flatMap(holder => MIX_LISTS.map(key => inside(holder)[key])));
};

export const diseaseMix = (answer: unknown): DiseaseMixEntry[] =>
  mixRows(answer).map((row, at) => {
    const label = asText(firstOf(row.category, row.label)) || `Category ${at + 1}`;
    // Only the comparison trims and lowers the label; the entry keeps it as it came. Names not
    // listed take a colour by their position, starting over after the sixth.
    const known = MIX_NAMES.findIndex(names => names.includes(label.trim().toLowerCase()));
    return {
      label,
      value: numberOf(row.percent, row.total, row.percentage, row.count, row.value),
      total: numberOf(row.total, row.count),
      color: MIX_COLORS[known < 0 ? at % MIX_COLORS.length : known]!,
    };
  });

/** The same entries with shares that add up to a whole, for what is read as percent. */
export function sharesOf(mix: readonly DiseaseMixEntry[]): DiseaseMixEntry[] {
  // With a whole of zero the entries come back as a copy, since dividing would give NaN. Values
  // 40, 1 and 9 become 80, 2 and 18.
  const whole = mix.reduce((sum, { value }) => sum + value, 0);
  return whole > 0 ? mix.map(entry => ({ ...entry, value: (entry.value / whole) * 100 })) : [...mix];
}

/** A single case among thousands is not none. */
export const shareText = (percent: number): string =>
  percent > 0 && percent < 0.5 ? '<1%' : `${Math.round(percent)}%`;

/**
 * A total that the server tells is preferred, a zero included; the cases of the mix are summed
 * only where there is none.
 */
export function activeCases(answer: unknown): number {
  const holders = [inside(inside(answer).data ?? answer), inside(answer)];
  const told = firstOf(
    ...holders.flatMap(({ activeCount, totalActive, active }) => [activeCount, totalActive, active]),
  );
  return asNumber(told) ?? mixRows(answer).reduce((sum, row) => sum + numberOf(row.total, row.count), 0);
}

export interface StaffTotals {
  doctors: number;
  nurses: number;
  supportStaff: number;
  labWorkers: number;
}

/**
 * Keyed by the codes of facility types, such as hospital or lab.
 */
export type StaffByType = Readonly<Partial<Record<string, Fields>>>;

/** Who works in the whole country, from the sums of all its facilities. */
export const staffOf = (summary: Fields): StaffTotals => ({
  doctors: numberOf(summary.doctors),
  nurses: numberOf(summary.nurses),
  supportStaff: numberOf(summary.supportStaff),
  labWorkers: numberOf(summary.labWorkers, summary.labStaff),
});

/** Who works in the chosen area; in the whole country where none is chosen, or nothing is known of it. */
export function areaStaffTotals(
  national: StaffTotals,
  byType: StaffByType,
  area: { isChosen: boolean; facilityCount?: number },
): StaffTotals {
  if (!area.isChosen) return national;
  // Has to come before the next check, or an area known to have no facility would show the staff
  // of the whole country. An unknown count goes on.
  if (area.facilityCount === 0) return { doctors: 0, nurses: 0, supportStaff: 0, labWorkers: 0 };
  if (!FACILITY_TYPE_CODES.some(type => byType[type])) return national;
  // A type that is missing adds nothing to the sum.
  const sum = (field: string, ...types: string[]) =>
    types.reduce((total, type) => total + numberOf(byType[type]?.[field]), 0);
  return {
    doctors: sum('doctors', 'hospital', 'clinic'),
    nurses: sum('nurses', 'hospital'),
    supportStaff: sum('supportStaff', 'hospital', 'lab', 'pharmacy'),
    labWorkers: sum('labStaff', 'lab'),
  };
}

/** One row for each facility out of those of its days. */
export function byFacility(rows: readonly Fields[]): Fields[] {
  const sums = new Map<string, { newPatients: number; appointments: number }>();
  for (const row of rows) {
    // Rows that have none of these fields share one key and are summed as one facility.
    const key = asText(firstOf(row.facilityId, row.id, row._id, row.facilityName));
    const sum = sums.get(key) ?? { newPatients: 0, appointments: 0 };
    sum.newPatients += numberOf(row.newPatients, row.newPatientsCount);
    sum.appointments += numberOf(row.appointments, row.appointmentsCount);
    sums.set(key, sum);
  }
  return [...sums.values()];
}

/** New patients of each hundred appointments: the highest and the lowest of the facilities. */
export function conversionRange(rows: unknown): { best: string; lowest: string } {
  // Rows without appointments are left out, as they have no rate: 8 new patients of 0 appointments
  // count neither as best nor as lowest.
  const rates = rowsIn(rows)
    .map(row => [
      numberOf(row.newPatients, row.newPatientsCount),
      numberOf(row.appointments, row.appointmentsCount),
    ])
    .flatMap(([patients = 0, appointments = 0]) =>
      appointments > 0 ? [(patients / appointments) * 100] : [],
    );
  // Math.max and Math.min of nothing would give infinities.
  if (rates.length === 0) return { best: '0', lowest: '0' };
  return { best: `${Math.round(Math.max(...rates))}%`, lowest: `${Math.round(Math.min(...rates))}%` };
}
