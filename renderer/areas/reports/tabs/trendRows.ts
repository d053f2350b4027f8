import { asText, type Fields, inside, listOf } from '#core/kit/answers';
import { addDays, today } from '#core/kit/dates';
import { formatDayMonth, pickArray, toFiniteNumber } from '../shared/reportFormats';

/** The first of these fields that holds a number. */
export const numberOf = (row: Fields | undefined, ...names: string[]): number | null =>
  names.map(name => toFiniteNumber(row?.[name])).find(value => value !== null) ?? null;

export const dayOf = (row: Fields): string => formatDayMonth(asText(row.date ?? row.day ?? row.x));

export interface OccupancyDay {
  x: string;
  value: number | null;
}

/** The course of the beds' use, under whichever names it comes. */
export const occupancyDays = (answer: unknown): OccupancyDay[] =>
  pickArray<Fields>(answer, 'trend', 'data', 'points', 'daily').map(row => ({
    x: dayOf(row),
    value: numberOf(row, 'percent', 'occupancyPercent', 'occupancyRate', 'value'),
  }));

export interface HourWait {
  hour: number | string;
  value: number | null;
}

/** The hours of a day in which nobody waited are no chart. */
export const waitsByHour = (answer: unknown): HourWait[] => {
  const hours = pickArray<Fields>(answer, 'hourly', 'byHour', 'breakdown').map(row => ({
    hour: toFiniteNumber(row.hour) ?? asText(row.hour),
    value: numberOf(row, 'avgWaitMinutes', 'averageMinutes', 'average', 'value', 'minutes'),
  }));
  return hours.some(({ value }) => value) ? hours : [];
};

/** Entries of each day up to today. Servers leave out the days without any, over which a line would lead on. */
export function entriesByDay(data: Fields): { day: string; entries: number }[] {
  const rows = listOf<Fields>(data.byDay);
  const known = new Map(
    rows.map(row => [asText(row.date ?? row.day).slice(0, 10), numberOf(row, 'entries') ?? 0]),
  );
  const period = inside(data.period);
  const [from, to] = [period.from, period.to].map(day => asText(day).slice(0, 10));
  if (rows.length === 0 || !from)
    return [...known].map(([day, entries]) => ({ day: dayOf({ day }), entries }));
  const last = to && to < today() ? to : today();
  const days: { day: string; entries: number }[] = [];
  for (let day = from; day && day <= last; day = addDays(day, 1))
    days.push({ day: dayOf({ day }), entries: known.get(day) ?? 0 });
  return days;
}
