import { startOfDay } from '../kit/query';
import type { Call } from '../kit/routes';
import { todayOf } from '../kit/wallClock';

const DAYS: Readonly<Record<string, number>> = { daily: 1, weekly: 7, monthly: 30, yearly: 365 };

export const daysInPeriod = (period: string | undefined): number => DAYS[period ?? ''] ?? DAYS.monthly!;

/** Whether a moment lies in one of the pharmacy's periods, which all end now; without one everything does. */
export function isInPeriod(call: Call, period: string | undefined): (moment: unknown) => boolean {
  const days = DAYS[period ?? ''];
  if (!days) return () => true;
  const since = startOfDay(todayOf(call), call.query.tz, 1 - days);
  return moment => String(moment) >= since;
}
