import { today as presentDay } from '#core/kit/dates';
import { type DayRange, lastDays, type PeriodPreset, quarterOf, yearOf } from '#core/kit/periods';

/** The time that a page of reports speaks of, both days included. */
export interface ReportPeriod {
  /** One of `REPORT_PERIOD_PRESETS`. */
  preset: string;
  from: string;
  to: string;
  label: string;
}

const until = (whole: (day: string) => DayRange) => (day: string) => ({ start: whole(day).start, end: day });
const lastYear = (day: string): DayRange => {
  const year = Number(day.slice(0, 4)) - 1;
  return { start: `${year}-01-01`, end: `${year}-12-31` };
};

export const REPORT_PERIOD_PRESETS: readonly PeriodPreset[] = [
  { value: 'today', label: 'Today', days: lastDays(1) },
  { value: '7d', label: '7 days', days: lastDays(7) },
  { value: '14d', label: '14 days', days: lastDays(14) },
  { value: '30d', label: '30 days', days: lastDays(30) },
  { value: '90d', label: '90 days', days: lastDays(90) },
  { value: '12m', label: '12 months', days: lastDays(365) },
  { value: 'thisQuarter', label: 'This quarter', days: until(quarterOf) },
  { value: 'lastQuarter', label: 'Last quarter', days: day => quarterOf(day, -1) },
  { value: 'ytd', label: 'YTD', days: until(yearOf) },
  { value: 'lastYear', label: 'Last year', days: lastYear },
  { value: 'custom', label: 'Custom' },
];

/** What the picker lists: any other days are chosen in its calendar. */
export const REPORT_PERIOD_CHOICES = REPORT_PERIOD_PRESETS.filter(({ days }) => days);

const FIRST = '14d';

/** An unknown name means the 14 days with which the page begins. */
export function resolveReportPeriod(
  preset: string,
  range: { from?: string; to?: string } = {},
  today = presentDay(),
): ReportPeriod {
  if (preset === 'custom' && range.from && range.to)
    return { preset, from: range.from, to: range.to, label: 'Custom' };
  const named = (value: string) => REPORT_PERIOD_PRESETS.find(each => each.value === value);
  const found = named(preset) ?? named(FIRST)!;
  const { start, end } = found.days?.(today) ?? { start: today, end: today };
  return { preset: found.value, from: start, to: end, label: found.label };
}
