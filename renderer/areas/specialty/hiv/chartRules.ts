import type { HivLabResult, HivRegimenPeriod, HivVisit } from '../services/hivRecords';

/** Whole days since 1970 by the calendar; none for a missing date. */
export function dayNumber(day: string | null | undefined): number | undefined {
  const at = Date.parse(`${day?.slice(0, 10)}T00:00:00Z`);
  return Number.isNaN(at) ? undefined : Math.floor(at / 86_400_000);
}

const isDay = (day: number | undefined): day is number => day !== undefined;

/** Days on a time axis that is at least one day long. */
export function timeAxis(days: readonly (number | undefined)[], from: number, to: number) {
  const known = days.filter(isDay);
  const first = Math.min(...known);
  const last = Math.max(...known);
  const span = Math.max(1, last - first);
  return { first, last, x: (day: number) => from + ((day - first) / span) * (to - from) };
}

export interface LoadPoint {
  day: number;
  /** Where it is drawn; what lies below the limit of a laboratory has no place of its own. */
  value: number;
  result: HivLabResult;
}

const drawnAt = ({ valueNum, belowLimit }: HivLabResult) =>
  belowLimit ? (valueNum && valueNum > 0 ? Math.min(valueNum, 40) : 30) : Math.max(10, valueNum ?? 10);

const inOrder = <Point extends { day: number }>(points: Point[]) => points.sort((a, b) => a.day - b.day);

export const loadPoints = (labs: readonly HivLabResult[]): LoadPoint[] =>
  inOrder(
    labs
      .filter(
        each =>
          each.test === 'viral_load' && !each.voided && (each.valueNum !== undefined || each.belowLimit),
      )
      .flatMap(result => {
        const day = dayNumber(result.sampleDate);
        return day === undefined ? [] : [{ day, value: drawnAt(result), result }];
      }),
  );

export const cd4Points = (labs: readonly HivLabResult[]): { day: number; value: number }[] =>
  inOrder(
    labs
      .filter(each => each.test === 'cd4' && !each.voided && each.valueNum !== undefined)
      .flatMap(({ sampleDate, valueNum }) => {
        const day = dayNumber(sampleDate);
        return day === undefined ? [] : [{ day, value: valueNum! }];
      }),
  );

export const PLOT = { left: 46, right: 534, top: 18, bottom: 216 };
const HEIGHT = PLOT.bottom - PLOT.top;

/** Ten at the bottom, a million at the top. */
export function loadY(value: number): number {
  const power = Math.log10(Math.min(1_000_000, Math.max(10, value)));
  return PLOT.top + HEIGHT * (1 - (power - 1) / 5);
}

export const cd4Y = (count: number, top: number): number =>
  PLOT.top + HEIGHT * (1 - Math.min(top, Math.max(0, count)) / top);

export const loadLabel = (value: number): string => (value < 1000 ? String(value) : `${value / 1000}k`);

/** Regimens by their start; one without has no place in time. */
export const startedPeriods = (regimens: readonly HivRegimenPeriod[]) =>
  regimens
    .flatMap(period => {
      const start = dayNumber(period.startDate);
      return start === undefined ? [] : [{ period, start, end: dayNumber(period.endDate) }];
    })
    .sort((a, b) => a.start - b.start);

export const weightPoints = (visits: readonly HivVisit[]) =>
  inOrder(
    visits
      .filter(({ voided, form }) => !voided && form.weightKg !== null)
      .flatMap(({ form, heightCm }) => {
        const day = dayNumber(form.visitDate);
        return day === undefined ? [] : [{ day, date: form.visitDate!, weight: form.weightKg!, heightCm }];
      }),
  );

/** Whole kilograms with some air below and above. */
export const weightScale = (weights: readonly number[]) => {
  const low = Math.floor(Math.min(...weights) - 2);
  const high = Math.ceil(Math.max(...weights) + 2);
  return { low, high, y: (weight: number) => 16 + 134 * (1 - (weight - low) / Math.max(1, high - low)) };
};
