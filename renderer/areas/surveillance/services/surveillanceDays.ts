import { timeNow, today } from '#core/kit/dates';
/**
 * The calendar day in Greenwich, by which the surveillance server counts, some days from now. East of it a morning
 * belongs to the day before: screens print the days that their figures have.
 */
export const isoDateFromToday = (days = 0): string =>
  new Date(timeNow().getTime() + days * 86_400_000).toISOString().slice(0, 10);

/** The last day that may have reports: here it may have begun hours before it does in Greenwich. */
export const latestDay = (): string => [isoDateFromToday(), today()].sort()[1]!;

/**
 * The days in Greenwich that some days here touch. What happens on a morning east of it carries yesterday's date there: a
 * search of "today" alone would miss it.
 */
export const greenwichDays = (start?: string, end?: string): [start?: string, end?: string] => [
  start && new Date(`${start}T00:00:00`).toISOString().slice(0, 10),
  end && new Date(`${end}T23:59:59`).toISOString().slice(0, 10),
];
