/*
 * Turns loosely typed server answers into the points, axis limits and sentences that the forecast
 * panels show. The functions are pure and share no state: fields are read through tolerant
 * helpers, rows are split into what came and what is expected, and missing values are replaced or
 * kept as null. That last choice matters throughout, since null means that nobody knows, while 0
 * is a real figure to be drawn. Several fields exist under two names, and the order in which they
 * are tried decides which one counts.
 */
import {
  asNumber,
  asText,
  type Fields,
  firstOf,
  inside,
  isRecord,
  numberOf,
  recordsIn,
} from '#core/kit/answers';
import type { ChartValue } from '../shared/indexChartRules';
import { type AnomalyPoint, STAFF_ROLES } from './forecastRules';

/**
 * Empty text becomes undefined, so that callers have one case of "no date" to handle.
 */
export const dateOf = (row: Fields | undefined): string | undefined => asText(row?.date) || undefined;

/**
 * Where what is expected begins. Points that say what they are decide it; only where none does, a missing real value is
 * the sign. Else one day without a report would end the line, and the newest cases with it.
 */
function forecastStart(points: readonly Fields[]): number {
  // A single row with a kind switches the whole list to that rule. In the other rule the value
  // must be null itself; a field that is absent does not count.
  const isExpected = points.some(({ kind }) => kind !== undefined && kind !== null)
    ? ({ kind }: Fields) => kind === 'forecast'
    : ({ actual }: Fields) => actual === null;
  // Gives -1 where nothing marks a forecast and 0 where the first row does. Callers cut the list
  // for results above 0 and otherwise sort the rows one by one.
  return points.findIndex(isExpected);
}

export interface DemandPoint {
  date?: string;
  /** Missing for days of which only the real value is told. */
  projected?: number;
  lower: number;
  upper: number;
  /**
   * This is 0 both for a day with no cases and for a day without a report. DemandChart.actuals is
   * where the two are told apart.
   */
  actual: number;
}

const demandPoint = (row: Fields): DemandPoint => ({
  date: dateOf(row),
  projected: asNumber(row.projectedCount),
  lower: numberOf(row.lower95),
  upper: numberOf(row.upper95),
  actual: numberOf(row.actualCount, row.actual),
});

export interface DemandChart {
  points: DemandPoint[];
  /**
   * The highest of all projected, upper and real values, and at least 1 so that an empty or
   * all-zero chart still has a height.
   */
  top: number;
  /** What really came, from the first point on: null where nobody reported. */
  actuals: ChartValue[];
  hasActuals: boolean;
}

export function demandChart(list: unknown): DemandChart {
  const rows = recordsIn(list);
  const start = forecastStart(rows);
  // Used when the list cannot be cut: a row is real if it has a real value, has no kind, or calls
  // itself actual.
  const isReal = (row: Fields) =>
    firstOf(row.actualCount, row.actual) !== undefined || !row.kind || row.kind === 'actual';
  // Cutting keeps silent days in their place, so actuals[i] belongs to points[i]. Filtering by
  // value instead would close the gaps and move later days.
  const real = start > 0 ? rows.slice(0, start) : rows.filter(isReal);
  const points = rows.map(demandPoint);
  return {
    points,
    top: Math.max(1, ...points.flatMap(({ projected = 0, upper, actual }) => [projected, upper, actual])),
    actuals: real.map(row => {
      // A real value is taken as it is. An explicit null with no other value stays a gap, and a
      // row that lacks both fields is drawn at its projected count.
      const value = asNumber(firstOf(row.actualCount, row.actual));
      const isSilent = row.actualCount === null || row.actual === null;
      return value ?? (isSilent ? null : numberOf(row.projectedCount));
    }),
    hasActuals: real.some(row => firstOf(row.actualCount, row.actual) !== undefined),
  };
}

export function modelLines(model: Fields, baseline: Fields): string[] {
  // Builds one line on the model and, if a sample size was told, a second on the baseline. Empty
  // parts are filtered out before joining, so a missing horizon leaves no stray dot behind.
  const { type, baselineDays, horizonDays } = model;
  const parts = [
    `Model: ${asText(type)}`,
    baselineDays ? `${asText(baselineDays)}-day baseline` : '',
    horizonDays ? `${asText(horizonDays)}-day horizon` : '',
  ];
  const lines = [type ? `${parts.filter(Boolean).join(' · ')}.` : 'No model metadata returned.'];
  if (firstOf(baseline.sampleSize) !== undefined)
    lines.push(
      `Baseline mean: ${numberOf(baseline.mean).toFixed(2)} · σ: ${numberOf(baseline.stdDev).toFixed(2)} · n=${asText(baseline.sampleSize)}.`,
    );
  return lines;
}

export interface AnomalyChart {
  from: number;
  to: number;
  /**
   * The index is the place in the full list, not among the anomalies, so a mark can be put on its
   * day.
   */
  anomalies: { point: AnomalyPoint; index: number }[];
  strongest?: { point: AnomalyPoint; index: number };
}

/**
 * The sign does not matter: a day far below the usual is as strong as one far above. The orange
 * colour starts at the same 2, so both have to change together.
 */
export const isStrong = ({ z }: AnomalyPoint): boolean => Math.abs(z) >= 2;

export function anomalyChart(points: readonly AnomalyPoint[]): AnomalyChart {
  // A missing count is taken as 0 for the limits. The axis starts at 0 unless a count is negative
  // and reaches at least 1.
  const counts = points.map(({ count }) => count ?? 0);
  const from = Math.min(0, ...counts);
  // Places are attached before filtering; afterwards they would be lost.
  const anomalies = points
    .map((point, index) => ({ point, index }))
    .filter(({ point }) => point.isFlagged || isStrong(point));
  // The comparison uses "at least as strong", which keeps the earlier of two equals. With no
  // anomalies, strongest is undefined.
  return {
    from,
    to: Math.max(1, from + 1, ...counts),
    anomalies,
    strongest: anomalies.reduce<AnomalyChart['strongest']>(
      (most, each) => (most && Math.abs(most.point.z) >= Math.abs(each.point.z) ? most : each),
      undefined,
    ),
  };
}

/** By how much a day differs from the usual: red, orange, and yellow for what only the server marks. */
export const anomalyColors = ({ z }: AnomalyPoint): { color: string; background: string } => {
  // The stricter limit has to be tested first. A z of -3.4 is red and a z of exactly 2 is orange.
  if (Math.abs(z) >= 3) return { color: '#EF4444', background: '#FEF2F2' };
  return Math.abs(z) >= 2
    ? { color: '#F97316', background: '#FFF7ED' }
    : { color: '#EAB308', background: '#FEFCE8' };
};

export interface StaffColumn {
  label: string;
  heading: string;
  /** In the order of `STAFF_ROLES`. */
  counts: number[];
}

export interface StaffChart {
  title: string;
  columns: StaffColumn[];
  /**
   * The panel divides by this, so it does not fall below 1.
   */
  most: number;
}

/**
 * Serves both as the cut for the scenario's days and as the horizon when the server names none.
 */
const PERIODS = 12;

export function staffChart(staffing: Fields, scenarios: Fields): StaffChart {
  // The staffing answer's own periods are preferred and are not cut; the scenario's series is the
  // substitute when there are none.
  const periods = recordsIn(staffing.periods);
  const planned = inside(scenarios.staffing);
  const series = recordsIn(planned.roleTimeSeries).slice(0, PERIODS);
  const horizon = asText(firstOf(staffing.horizonPeriods, planned.horizonDays, PERIODS));
  const countsOf = (row: Fields) =>
    STAFF_ROLES.map(({ key }) => {
      // A role may be a bare number or a record: { aiforecast: 3 } and 3 both give 3, and an
      // absent role gives 0 so the others keep their place.
      const value = row[key];
      return numberOf(isRecord(value) ? value.aiforecast : value);
    });
  // Days are cut out of the date by position, so 2026-03-14 gives the label 14 and the heading
  // 03-14. Without a usable name or date the place is used, counted from 1.
  const columns =
    periods.length > 0
      ? periods.map((row, at) => ({
          label: asText(row.period) || `P${at + 1}`,
          heading: asText(row.period) || `FC${at + 1}`,
          counts: countsOf(row),
        }))
      : series.map((row, at) => ({
          label: asText(row.date).slice(8, 10) || `D${at + 1}`,
          heading: asText(row.date).slice(5) || `D${at + 1}`,
          counts: countsOf(row),
        }));
  const span = periods.length > 0 ? `${periods.length} periods` : `${horizon} days`;
  return {
    title: `Staffing demand vs capacity forecast — ${span}`,
    columns,
    most: Math.max(1, ...columns.flatMap(({ counts }) => counts)),
  };
}

export interface RoleRow {
  name: string;
  current: number;
  /**
   * Null where the server could not tell, as opposed to 0 where nobody is needed.
   */
  projected: number | null;
  percentage: number;
  color: string;
}

/** Who is there, and who will be needed. */
export function buildRoleBreakdown(staffing: Fields, scenarios: Fields): RoleRow[] {
  // An empty record counts as nothing told, and the roles are then taken from the scenario.
  const own = inside(firstOf(staffing.roles, staffing.roleSummary));
  const roles = Object.keys(own).length > 0 ? own : inside(inside(scenarios.staffing).roles);
  // Walking through STAFF_ROLES fixes the order of the rows and passes over roles it does not
  // list.
  const rows = STAFF_ROLES.flatMap(({ key, name, color }) => {
    const role = roles[key];
    if (!isRecord(role)) return [];
    const current = numberOf(role.current, role.available);
    // The need may come as a range, in which case its max is used, so the share is measured
    // against the highest need.
    const told = firstOf(role.projected, role.required);
    const needed = isRecord(told) ? numberOf(told.max) : numberOf(told);
    // A server that could reckon nothing sends null: that is not "nobody is needed".
    const isUnknown = told === undefined && [role.projected, role.required].includes(null);
    const projected = isUnknown ? null : needed;
    // Having 3 of 8 gives 38 percent, and 8 of 5 is capped at 100 so the bar stays inside its
    // track. A need of 0 or unknown gives 0 and avoids a division by zero.
    const percentage = needed > 0 ? Math.min(100, Math.round((current / needed) * 100)) : 0;
    return [{ name, current, projected, percentage, color }];
  });
  // With no usable role at all, the known roles are listed with zeros.
  return rows.length > 0
    ? rows
    : STAFF_ROLES.map(({ name, color }) => ({ name, color, current: 0, projected: 0, percentage: 0 }));
}

export interface BedAdvice {
  points: number;
  hasOccupancy: boolean;
  ceiling: number;
  daysToCeiling?: unknown;
  utilizationPercent?: unknown;
}

export function bedAdvice(given: BedAdvice): string {
  const { points, hasOccupancy, ceiling, daysToCeiling, utilizationPercent } = given;
  // The checks run from the least known to the most: too few points, no occupancy, then a ceiling
  // with days to it.
  if (points < 2) return 'Bed occupancy forecast unavailable.';
  if (!hasOccupancy) return 'No bed occupancy data recorded in this period.';
  const used = firstOf(utilizationPercent);
  const days = firstOf(daysToCeiling);
  if (ceiling > 0 && days !== undefined) {
    const current = used === undefined ? '' : `Current utilization: ${asText(used)}%.`;
    // Fourteen days still calls for overflow planning; fifteen does not.
    const advice = numberOf(days) <= 14 ? 'Recommend overflow planning.' : 'Capacity stable.';
    // When the utilization is missing, its empty text leaves two spaces in a row, and the
    // replacement closes that one gap.
    return `Capacity ceiling: ${ceiling} beds. Days to ceiling: ${asText(days)}. ${current} ${advice}`.replace(
      '  ',
      ' ',
    );
  }
  // Reached when the ceiling or the days to it are missing; the sentence on the ceiling is added
  // just for the former.
  const told = used === undefined ? 'No utilization data.' : `Utilization: ${asText(used)}%.`;
  return ceiling > 0 ? told : `${told} Capacity ceiling not configured.`;
}

/** The server's projection in words; only what it tells. */
export function buildScenarioNarrative(scenario: Fields, risk: Fields): string {
  const { multiplier, outbreakProgressionRate: rate, horizonDays } = scenario;
  // A part that was not told becomes false and is filtered out. A multiplier of 1 and a rate or
  // horizon of 0 are left out too, since they would say nothing.
  const sentences = [
    firstOf(multiplier) !== undefined &&
      asNumber(multiplier) !== 1 &&
      `Demand multiplier: ${asText(multiplier)}×.`,
    Boolean(asNumber(rate)) && `Outbreak progression rate: ${asText(rate)}.`,
    Boolean(risk.level) && `Outbreak risk: ${asText(risk.level)} (${asText(risk.signal)}).`,
    Boolean(asNumber(horizonDays)) && `Horizon: ${asText(horizonDays)} days.`,
  ].filter(Boolean);
  return sentences.join(' ') || 'No projection narrative returned for this scenario.';
}

export interface NcdChart {
  points: Fields[];
  top: number;
  actuals: ChartValue[];
  /** Where the forecast part begins. */
  from: number;
  expected: { value: number; upper: number; lower: number }[];
  baseline: number[];
  sentence: string;
  /** False where the server said nothing of it: the sentence then calls the signal normal all the same. */
  isSignalTold: boolean;
}

/**
 * Gives 0 where nothing was told, so the gaps in the line are decided in ncdChart and not here.
 */
export const ncdActual = (row: Fields): number => numberOf(row.actual, row.count);
/**
 * A bare count is taken as expected on forecast rows alone; on other rows the result is undefined.
 */
export const ncdForecast = (row: Fields): number | undefined =>
  asNumber(row.forecast) ?? (row.kind === 'forecast' ? numberOf(row.count) : undefined);

export function ncdChart(ncd: Fields, predictive: Fields): NcdChart {
  // The first field that is an array wins, even an empty one.
  const points = recordsIn([ncd.series, ncd.points, predictive.points].find(Array.isArray));
  const start = forecastStart(points);
  // As with demand, the rows are cut in two at the start. Where that is not possible, a row
  // holding both a real and an expected value goes into both lists.
  const real =
    start > 0
      ? points.slice(0, start)
      : points.filter(row => firstOf(row.actual) !== undefined || !row.kind || row.kind === 'actual');
  const coming =
    start > 0
      ? points.slice(start)
      : points.filter(row => firstOf(row.forecast) !== undefined || row.kind === 'forecast');
  // The signal is read from the newest real day; the last row of all stands in when no day is
  // real.
  const last = real.at(-1) ?? points.at(-1);
  const anomalies = points.filter(row => row.isAnomaly === true).length;
  const horizon = asNumber(ncd.horizonDays);
  return {
    points,
    top: Math.max(1, ...points.flatMap(row => [ncdActual(row), numberOf(row.upper95)])),
    actuals: real.map(row =>
      row.actual === null || (row.actual === undefined && row.count === null) ? null : ncdActual(row),
    ),
    from: Math.max(0, start),
    expected: coming.map(row => {
      // Missing bounds take the value itself: a forecast of 4 with upper95 of 9 runs from 4 to 9.
      const value = ncdForecast(row) ?? ncdActual(row);
      return { value, upper: asNumber(row.upper95) ?? value, lower: asNumber(row.lower95) ?? value };
    }),
    baseline: points.map(row => numberOf(row.rolling7, row.baseline)),
    isSignalTold: points.length < 2 || Boolean(last?.signal),
    sentence:
      points.length < 2
        ? 'No NCD forecast data returned.'
        : `${real.length} days of data. Latest signal: ${asText(last?.signal) || 'normal'}. Anomalies: ${anomalies}.${
            horizon ? ` Forecast horizon: ${horizon} days.` : ''
          }`,
  };
}
