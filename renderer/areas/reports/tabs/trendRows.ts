import { asText, type Fields } from '#core/kit/answers';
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
