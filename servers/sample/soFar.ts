/**
 * The sample's day ends now. What the plan of the day puts later happened in the same order between midnight and
 * now: a reading that lies ahead would hide the one that somebody enters.
 */
export const soFar = (time: string, now = Date.now()): string =>
  Date.parse(time) <= now ? time : earlierToday(time, now);

/** The same of each time of a thing whose end lies ahead, or it would end before it began. */
export function earlierToday(time: string, now = Date.now()): string {
  const midnight = new Date(now).setHours(0, 0, 0, 0);
  const share = Math.min(1, (Date.parse(time) - midnight) / 86_400_000);
  return new Date(midnight + share * (now - midnight)).toISOString();
}

/** Without what would only come later. */
export const untilNow = <T>(rows: readonly T[], timeOf: (row: T) => string, now = Date.now()): T[] =>
  rows.filter(row => Date.parse(timeOf(row)) <= now);

/** So many hours after something began, and at the latest some minutes ago; what came later stays later. */
export function hoursAfter(begin: string, hours: number, now = Date.now()): string {
  const begun = Date.parse(begin);
  const latest = now - Math.max(0, 60 - hours) * 60_000;
  return new Date(Math.max(begun, Math.min(begun + hours * 3_600_000, latest))).toISOString();
}
