const DAYS: Readonly<Record<string, number>> = { daily: 1, weekly: 7, monthly: 30, yearly: 365 };

/** Whether a moment lies in one of the pharmacy's periods, which all end now; without one everything does. */
export function isInPeriod(period: string | undefined): (moment: unknown) => boolean {
  const days = DAYS[period ?? ''];
  if (!days) return () => true;
  const begin = new Date();
  begin.setHours(0, 0, 0, 0);
  begin.setDate(begin.getDate() - days + 1);
  const since = begin.toISOString();
  return moment => String(moment) >= since;
}
