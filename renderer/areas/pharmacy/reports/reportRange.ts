import type { PharmacyPeriod } from '../vocabulary';

const DAY = 86_400_000;

/** From when to when a period of the chart goes; it always ends now. */
export function reportRange(
  period: PharmacyPeriod,
  now = new Date(),
): { startDate: string; endDate: string } {
  const start = new Date(now);
  if (period === 'daily') start.setTime(now.getTime() - DAY);
  else if (period === 'weekly') start.setTime(now.getTime() - 7 * DAY);
  else {
    start.setHours(0, 0, 0, 0);
    if (period === 'monthly') start.setMonth(start.getMonth() - 1);
    else start.setFullYear(start.getFullYear() - 1);
  }
  return { startDate: start.toISOString(), endDate: now.toISOString() };
}
