import { firstDayOf } from '#areas/pharmacy/services/periodDays';
import { daysBetween } from '#core/kit/dates';
import { startOfDay } from '../kit/query';
import type { Call } from '../kit/routes';
import { todayOf } from '../kit/wallClock';

export function daysInPeriod(call: Call, period = 'monthly'): number {
  const today = todayOf(call);
  return daysBetween(firstDayOf(period, today) ?? firstDayOf('monthly', today)!, today) + 1;
}

/** Whether a moment lies in one of the pharmacy's periods, which all end now; without one everything does. */
export function isInPeriod(call: Call, period: string | undefined): (moment: unknown) => boolean {
  const first = firstDayOf(period, todayOf(call));
  if (!first) return () => true;
  const since = startOfDay(first, call.query.tz);
  return moment => String(moment) >= since;
}
