import { type DateValue, dateOnly, hospitalNow, parseDay } from '#core/kit/dates';

const DAY = 86_400_000;

/** Days until a batch expires: 0 on its last day, which is a good one, below that it has expired. */
export function daysToExpiry(expiryDate: DateValue, today: Date = hospitalNow()): number | undefined {
  const last = parseDay(dateOnly(expiryDate));
  const now = parseDay(today);
  return last && now && Math.round((last.getTime() - now.getTime()) / DAY);
}

/** A batch is good through its last day, and one without a date as long as nobody knows it. */
export const hasExpired = (expiryDate: DateValue): boolean => (daysToExpiry(expiryDate) ?? 0) < 0;

/** "12 d left" */
export const daysLeftText = (days: number | undefined): string =>
  days === undefined ? '— left' : days < 0 ? 'expired' : `${days} d left`;

/** How near it is, as a colour: up to 30 days, up to 90, later. */
export const expiryTone = (days: number | undefined): 'critical' | 'warning' | undefined =>
  days === undefined || days > 90 ? undefined : days <= 30 ? 'critical' : 'warning';
