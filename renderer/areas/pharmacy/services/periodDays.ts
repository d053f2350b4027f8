import { addDays, addMonths } from '#core/kit/dates';

const FIRST_DAYS: Readonly<Record<string, (day: string) => string>> = {
  daily: day => day,
  weekly: day => addDays(day, -7),
  monthly: day => addMonths(day, -1),
  yearly: day => addMonths(day, -12),
};

/** Where a period of the pharmacy begins that ends with a day: the same day of the week, month or year before. */
export const firstDayOf = (period: string | undefined, day: string): string | undefined =>
  FIRST_DAYS[period ?? '']?.(day);
