import { formatDay, MONTHS, parseDay, today, toIsoDay } from '#core/kit/dates';
import { type CalendarMode, type DayRange, getAppointmentRange } from '../appointments/appointmentRange';

/** The periods with a name; besides them there are `monthCode` and `customCode`. */
export const PERIODS = [
  { value: 'all', label: 'All Time' },
  { value: 'today', label: 'Today' },
  { value: 'week', label: 'This Week' },
  { value: 'month', label: 'This Month' },
  { value: 'year', label: 'This Year' },
];

const MODES: Readonly<Record<string, CalendarMode>> = {
  today: 'day',
  week: 'week',
  month: 'month',
  year: 'year',
};

/** The code of a month that a day lies in; January is 0. */
export const monthCode = (day: string): string => `month-${Number(day.slice(5, 7)) - 1}-${day.slice(0, 4)}`;

export const customCode = (from: string, to: string): string => `custom-${from}_${to}`;

function monthOf(period: string): Date | undefined {
  const [, month, year] = /^month-(\d{1,2})-(\d{4})$/.exec(period) ?? [];
  return month && year && Number(month) < 12 ? new Date(Number(year), Number(month), 1) : undefined;
}

function customOf(period: string): DayRange | undefined {
  const [, from = '', to = ''] = /^custom-([\d-]{10})_([\d-]{10})$/.exec(period) ?? [];
  if (!parseDay(from) || !parseDay(to)) return undefined;
  return from <= to ? { start: from, end: to } : { start: to, end: from };
}

/** The local days of a period, both included; nothing for all time. */
export function periodToDateRange(period: string | undefined, day = today()): DayRange | undefined {
  if (!period) return undefined;
  const mode = Object.hasOwn(MODES, period) ? MODES[period] : undefined;
  if (mode) return getAppointmentRange(mode, day);
  const month = monthOf(period);
  return month ? getAppointmentRange('month', toIsoDay(month)) : customOf(period);
}

export function periodLabel(period: string): string {
  const month = monthOf(period);
  if (month) return `${MONTHS[month.getMonth()]?.slice(0, 3)} ${month.getFullYear()}`;
  const range = customOf(period);
  if (range) return `${formatDay(range.start)} – ${formatDay(range.end)}`;
  return PERIODS.find(({ value }) => value === period)?.label ?? 'All Time';
}
