/*
 * Turns the logged measurements of a child into the data of a weight chart and into its newest
 * height and weight. withWeighings adds weights from other readings to the logged rows, and
 * buildWeightGrowthSeries sorts such rows, picks a scale for the child's age and places each
 * weight on it. latestHeightWeight searches the rows first and falls back on the child's record.
 * Weights are handled in kilograms and heights in centimetres, and fields are checked as they are
 * read, since none is certain. The functions share no state and leave the lists they are given
 * unchanged.
 */
import { kilograms } from '#areas/patients/services/latestWeight';
import { counted } from '#core/display/counts';
import { asNumber, asText, type Fields, firstOf, idOf, inside } from '#core/kit/answers';
import { type DateValue, dateOnly, parseDay, parseMoment, timeNow } from '#core/kit/dates';

const DAY_MS = 86_400_000;
/**
 * Average lengths in days: 365.25 / 12 = 30.4375, so twelve months on the axis are exactly one
 * year.
 */
const MONTH = 30.4375;
const YEAR = 365.25;

/** One logged measurement of a child; no field is certain. */
export interface GrowthEntryRow {
  id?: string;
  rawDate?: DateValue;
  /**
   * Decides the order of two entries that bear the same rawDate.
   */
  createdAt?: DateValue;
  /** In kilograms. */
  weight?: unknown;
  /** In centimetres. */
  height?: unknown;
  muac?: unknown;
  zScore?: unknown;
  loggedBy?: string | null;
}

export interface GrowthPoint {
  id: string;
  /** The age in the unit of the axis. */
  x: number;
  weight: number;
  date: Date;
  ageDays: number;
  loggedBy: string | null;
}

export interface GrowthSeries {
  hasData: boolean;
  unit: 'days' | 'weeks' | 'months' | 'years';
  axisLabel: string;
  xMax: number;
  xTicks: number[];
  yMax: number;
  yTicks: number[];
  /** The oldest first. */
  points: GrowthPoint[];
}

/**
 * Two weighings count as the same when day and weight agree to two decimals: 3.204 kg and 3.2 kg
 * on one day both end in "3.20".
 */
const weighingOf = (at: DateValue, kg: unknown): string =>
  `${dateOnly(at)} ${(asNumber(kg) ?? 0).toFixed(2)}`;

/** A child has one list of weights: those of wards and of the newborn unit stand among the logged ones. */
export function withWeighings(
  rows: readonly GrowthEntryRow[],
  weighings: readonly Fields[],
): GrowthEntryRow[] {
  // Holds the logged rows only, so a weighing is left out when it repeats one of those; weighings
  // are not compared with each other.
  const known = new Set(rows.map(({ rawDate, weight }) => weighingOf(rawDate, weight)));
  const others = weighings.flatMap((each): GrowthEntryRow[] => {
    const [value, at] = [asNumber(each.value), asText(each.recordedAt)];
    // A missing value or a 0 skips the conversion, and the next line drops it together with
    // repeats.
    const weight = value && kilograms(value, asText(each.unit));
    if (!weight || known.has(weighingOf(at, weight))) return [];
    return [{ id: idOf(each), rawDate: at, weight, loggedBy: asText(each.recordedByName) }];
  });
  // The added rows stand at the end, not in order of date; whoever needs an order sorts for
  // themselves.
  return [...rows, ...others];
}

const round = (value: number) => Math.round(value * 100) / 100;

/** Whole days from one moment to another, never below 0. */
export const wholeDaysBetween = (from: Date, to: Date): number =>
  Math.max(0, Math.floor((to.getTime() - from.getTime()) / DAY_MS));

/**
 * Chooses unit, length and tick distance for an age in days; `days` is the length of one unit. At
 * 60 days, 9 weeks have begun, which rounds up to the next multiple of 4: an axis of 12 weeks with
 * a tick every 2. At 400 days, 14 months have begun, so the axis runs to 24 with a tick every 2.
 */
function scaleFor(span: number): Pick<GrowthSeries, 'unit'> & { days: number; end: number; step: number } {
  if (span <= 28) return { unit: 'days', days: 1, end: 28, step: 7 };
  if (span <= 182) {
    const end = Math.max(8, Math.ceil(Math.ceil(span / 7) / 4) * 4);
    return { unit: 'weeks', days: 7, end, step: end <= 12 ? 2 : 4 };
  }
  if (span <= 2 * YEAR) {
    const end = Math.ceil(span / MONTH) <= 12 ? 12 : 24;
    return { unit: 'months', days: MONTH, end, step: end === 12 ? 1 : 2 };
  }
  return { unit: 'years', days: YEAR, end: Math.max(3, Math.ceil(span / YEAR)), step: 1 };
}

/** A round number that is not below the value. */
function niceCeiling(value: number): number {
  // Zero has no logarithm; an empty chart gets an axis up to 5 instead.
  if (value <= 0) return 5;
  const power = 10 ** Math.floor(Math.log10(value));
  // The first step that reaches the value wins: 4.6 has the power 1 and gives 5, while 12 has the
  // power 10 and gives 20.
  return [1, 2, 2.5, 5, 10].map(step => round(step * power)).find(step => step >= value) ?? 10 * power;
}

/** A child's weights along its age; the axis chooses its unit. Without a date of birth nothing can be drawn. */
export function buildWeightGrowthSeries(
  rows: readonly GrowthEntryRow[],
  dateOfBirth: DateValue,
  now: Date = timeNow(),
): GrowthSeries {
  const birth = parseDay(dateOnly(dateOfBirth));
  const timeOf = (value: DateValue) => parseMoment(value)?.getTime() ?? 0;
  // An entry needs a readable date and a weight above 0. One dated up to a day before the birth is
  // kept, and its age then counts as 0. Without a date of birth the filter lets nothing through.
  const weighings = rows
    .flatMap(row => {
      const [date, weight] = [parseMoment(row.rawDate), asNumber(row.weight) ?? 0];
      return date && weight > 0 ? [{ row, date, weight }] : [];
    })
    .filter(({ date }) => birth && date.getTime() >= birth.getTime() - DAY_MS)
    .sort((a, b) => a.date.getTime() - b.date.getTime() || timeOf(a.row.createdAt) - timeOf(b.row.createdAt));
  const latest = weighings.at(-1)?.date;
  // The axis reaches to today or to the last weighing, whichever is later, so a weighing dated
  // after `now` still fits.
  const span = birth
    ? Math.max(wholeDaysBetween(birth, now), latest ? wholeDaysBetween(birth, latest) : 0)
    : 0;
  const { unit, days, end, step } = scaleFor(span);
  const points = weighings.map(({ row, date, weight }, index) => {
    // The birth is known here, because without it the filter above has left no weighings.
    const ageDays = wholeDaysBetween(birth!, date);
    return {
      id: row.id ?? String(index),
      x: round(ageDays / days),
      weight,
      date,
      ageDays,
      loggedBy: row.loggedBy || null,
    };
  });
  const xMax = Math.max(end, ...points.map(({ x }) => Math.ceil(x)));
  // Leaves 15% of room above the heaviest weight: 4 kg gives 4.6 and so an axis up to 5. The 0
  // keeps Math.max from answering -Infinity when there are no points.
  const yMax = niceCeiling(1.15 * Math.max(0, ...points.map(({ weight }) => weight)));
  return {
    hasData: points.length > 0,
    unit,
    axisLabel: `Age (${unit})`,
    xMax,
    xTicks: Array.from({ length: Math.floor(xMax / step) + 1 }, (_, index) => index * step),
    yMax,
    yTicks: [0, 0.25, 0.5, 0.75, 1].map(part => round(part * yMax)),
    points,
  };
}

/** "12 days", "6 weeks", "9 months", "2 years". */
export function formatAgeSpan(days: number): string {
  // Units that have only begun are not counted: 27 days stay "27 days", 28 become "4 weeks" and
  // 200 become "6 months".
  if (days < 28) return counted(days, 'day');
  if (days < 182) return counted(Math.floor(days / 7), 'week');
  if (days < 730) return counted(Math.floor(days / MONTH), 'month');
  return counted(Math.floor(days / YEAR), 'year');
}

/**
 * Must stay in ascending order, as the first band that fits is taken. The limits are inclusive:
 * day 365 is still in the first band, day 366 in the second.
 */
const BANDS: readonly [months: number, band: string][] = [
  [12, '0-12 months'],
  [24, '1-2 years'],
  [60, '2-5 years'],
];

/** The part of childhood that reference curves are printed for. */
export const growthAgeBand = (days: number): string =>
  BANDS.find(([months]) => days / MONTH <= months)?.[1] ?? '5+ years';

/** How far a measurement lies from what is usual, for its colour. */
export function zScoreTone(value: unknown): 'critical' | 'warning' | 'good' | undefined {
  const score = asNumber(value);
  if (score === undefined) return undefined;
  // The sign doesn't matter: -2.5 and 2.5 are both a warning. The limits belong to the milder
  // side, so exactly 3 is a warning and exactly 2 is good.
  if (Math.abs(score) > 3) return 'critical';
  return Math.abs(score) > 2 ? 'warning' : 'good';
}

export interface LatestMeasure {
  value: number;
  /** When it was measured, or what it is from: "NICU", "at birth". */
  from: string;
}

/**
 * A 0 or a negative number counts as not measured, so the search goes on to the next source.
 */
const positive = (value: unknown): number | undefined => {
  const number = asNumber(value);
  return number !== undefined && number > 0 ? number : undefined;
};

/** The newest height (cm) and weight (kg) that anybody has noted of a child. */
export function latestHeightWeight({
  growth = [],
  raw = {},
}: {
  growth?: readonly GrowthEntryRow[];
  raw?: Fields;
}): { height?: LatestMeasure; weight?: LatestMeasure } {
  const time = (value: DateValue) => parseMoment(value)?.getTime() ?? 0;
  // Sorted as a copy, since sort would reorder the caller's list. Entries without a readable date
  // count as time 0 and come last.
  const newest = [...growth].sort(
    (a, b) => time(b.rawDate) - time(a.rawDate) || time(b.createdAt) - time(a.createdAt),
  );
  const find = (name: 'weight' | 'height'): LatestMeasure | undefined => {
    // Height and weight are looked up separately, so they may come from different entries when the
    // newest one holds only one of them.
    const entry = newest.find(row => positive(row[name]) !== undefined);
    return entry && { value: positive(entry[name])!, from: asText(entry.rawDate) };
  };
  // Turns grams into kilograms, 2310 into 2.31, and keeps the name of the source in place of a
  // date.
  const grams = (value: unknown, from: string): LatestMeasure | undefined => {
    const weight = positive(value);
    return weight === undefined ? undefined : { value: round(weight / 1000), from };
  };
  const places = [raw.latestVitals, raw.patient, raw.childPatient].map(inside);
  const height = positive(firstOf(...places.map(place => place.heightCm), raw.height));
  const birthWeight = firstOf(inside(raw.birthRegistry).birthWeightGrams, raw.birthWeightGrams);
  // The order of the sources decides, not their dates: a logged entry comes before the record, and
  // for the weight the newborn unit comes before the birth. A height from the record has no known
  // date, so its `from` is empty.
  return {
    height: find('height') ?? (height === undefined ? undefined : { value: height, from: '' }),
    weight:
      find('weight') ?? grams(inside(raw.latestVitals).weightGrams, 'NICU') ?? grams(birthWeight, 'at birth'),
  };
}
