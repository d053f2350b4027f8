import { asText, type Fields, firstOf } from '#core/kit/answers';
import { dateOnly, today } from '#core/kit/dates';
import { type DayRange, lastDays, monthOf, weekOf, yearOf } from '#core/kit/periods';

/** The periods of the register, in the words that its server takes. */
const WINDOWS: Readonly<Record<string, (day: string) => DayRange>> = {
  DAILY: lastDays(1),
  WEEKLY: weekOf,
  MONTHLY: monthOf,
  YEARLY: yearOf,
};

/** The days of a period around today; nothing for one that narrows nothing. */
export const periodWindow = (period: unknown, day: string = today()): DayRange | undefined =>
  WINDOWS[asText(period)]?.(day);

const BORN = ['dateOfBirth', 'dateOfDelivery', 'birthDate', 'createdAt', '_createdAt'];

/** Whether a record's birth lies in these days, both included; one without a readable date lies in none. */
export function isWithin(record: Fields, { start, end }: DayRange): boolean {
  const day = dateOnly(asText(firstOf(...BORN.map(name => record[name]))));
  return day !== '' && day >= start && day <= end;
}
