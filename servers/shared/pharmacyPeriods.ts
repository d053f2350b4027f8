import { startOfDay } from '../kit/query';
import type { Call } from '../kit/routes';

const DAYS: Readonly<Record<string, number>> = { daily: 1, weekly: 7, monthly: 30, yearly: 365 };

/** "2026-12-31" where the person works. */
export const dayThere = ({ query: { tz = 'UTC' } }: Pick<Call, 'query'>, moment: unknown = Date.now()) =>
  new Date(moment as string | number).toLocaleDateString('sv-SE', { timeZone: tz });

export const daysInPeriod = (period: string | undefined): number => DAYS[period ?? ''] ?? DAYS.monthly!;

/** Whether a moment lies in one of the pharmacy's periods, which all end now; without one everything does. */
export function isInPeriod(
  call: Pick<Call, 'query'>,
  period: string | undefined,
): (moment: unknown) => boolean {
  const days = DAYS[period ?? ''];
  if (!days) return () => true;
  const since = startOfDay(dayThere(call), call.query.tz, 1 - days);
  return moment => String(moment) >= since;
}
