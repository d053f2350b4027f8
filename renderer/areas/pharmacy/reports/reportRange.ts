import { parseDay, SHORT_MONTHS, timeNow, toIsoDay } from '#core/kit/dates';
import type { PeriodPreset } from '#core/kit/periods';
import { withoutFormula } from '#ui/files/csv';
import { firstDayOf } from '../services/periodDays';
import { PHARMACY_PERIODS, type PharmacyPeriod } from '../vocabulary';

const DAY = 86_400_000;
const DAYS: Readonly<Partial<Record<PharmacyPeriod, number>>> = { daily: 1, weekly: 7 };

/** From when to when a period of the chart goes; it always ends now. */
export function reportRange(period: PharmacyPeriod, now = timeNow()): { startDate: string; endDate: string } {
  const days = DAYS[period];
  const start = days ? new Date(now.getTime() - days * DAY) : parseDay(firstDayOf(period, toIsoDay(now)));
  return { startDate: (start ?? now).toISOString(), endDate: now.toISOString() };
}

/** The periods with the days of the chart: its day is the last 24 hours. */
export const CHART_PERIODS: readonly PeriodPreset[] = PHARMACY_PERIODS.map(({ value, label }) => ({
  value,
  label,
  days: () => {
    const { startDate, endDate } = reportRange(value);
    return { start: toIsoDay(new Date(startDate)), end: toIsoDay(new Date(endDate)) };
  },
}));

/** "30 Nov" under a day of the chart and "Nov 2026" under a month; whatever else the server calls a point stays. */
export function pointLabel(name: string): string {
  const [, year, month, day] = /^(\d{4})-(\d\d)(?:-(\d\d))?$/.exec(name) ?? [];
  const short = SHORT_MONTHS[Number(month) - 1];
  if (!short) return name;
  return day ? `${Number(day)} ${short}` : `${short} ${year}`;
}

/** A day or a month of the chart. */
export interface ChartPoint {
  name: string;
  prescribed: number;
  revenue: number;
}

/** Both charts in one table: only what a point is called stands in quotes. */
export const chartCsv = (points: readonly ChartPoint[]): string =>
  `Date,Prescribed,Revenue\n${points
    .map(
      ({ name, prescribed, revenue }) =>
        `"${withoutFormula(name).replaceAll('"', '""')}",${prescribed},${revenue}`,
    )
    .join('\n')}`;
