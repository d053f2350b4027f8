import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import { greenwichDay } from '#servers/sample/surveillance/days';

const DAY_MS = 86_400_000;
const isoDay = (time: number) => new Date(time).toISOString().slice(0, 10);

/** "2026-12-31", and a day that the calendar has. */
export function isDay(text: unknown): boolean {
  const time = Date.parse(`${String(text)}T00:00:00Z`);
  return !Number.isNaN(time) && isoDay(time) === text;
}

/** Today in Greenwich, by which all days of surveillance are counted. */
export const greenwichToday = (): string => isoDay(Date.now());

export const daysBetween = (from: string, to: string): number =>
  Math.round((Date.parse(to.slice(0, 10)) - Date.parse(from.slice(0, 10))) / DAY_MS);

export const addDays = (day: string, days: number): string =>
  isoDay(Date.parse(day.slice(0, 10)) + days * DAY_MS);

const backwards: Record<string, number> = {
  today: 0,
  last_7_days: 6,
  last_30_days: 29,
  last_90_days: 89,
};

/** The first and the last day that a request speaks of, in whichever of the usual ways it says so. */
export function periodOf(call: Call, usual = 7): { from: string; to: string } {
  const { query } = call;
  const today = greenwichToday();
  const asked = [query.from, query.fromDate, query.dateFrom, query.startDate].find(Boolean);
  const until = [query.to, query.toDate, query.dateTo, query.endDate, query.date].find(Boolean);
  if ([asked, until].some(each => each && !isDay(each.slice(0, 10))))
    refuse(400, 'Dates are written like 2026-12-31');
  const to = until?.slice(0, 10) ?? today;
  if (asked) return { from: asked.slice(0, 10), to };
  const { period = '' } = query;
  const [year = '', month = ''] = to.split('-');
  if (period === 'this_month') return { from: `${year}-${month}-01`, to };
  if (period === 'this_quarter')
    return { from: `${year}-${String(Math.floor((Number(month) - 1) / 3) * 3 + 1).padStart(2, '0')}-01`, to };
  if (period === 'this_week') return { from: addDays(to, -((new Date(to).getUTCDay() + 6) % 7)), to };
  return { from: addDays(to, -(backwards[period] ?? Number(query.days || usual) - 1)), to };
}

/** Without the running day, which half of the country has yet to report: every line would fall at its end. */
export function wholeDays({ from, to }: { from: string; to: string }) {
  const yesterday = addDays(greenwichToday(), -1);
  return { from, to: to > yesterday && from <= yesterday ? yesterday : to };
}

/** How far a day lies from that of the sample, as the figures of facilities are kept. */
export const sampleDay = ({ world }: Call, date: string): number =>
  daysBetween(greenwichDay(world.sample), date);

/** Each day of a period, also as the figures of facilities are kept. */
export function daysOf(
  call: Call,
  { from, to }: { from: string; to: string },
): { date: string; day: number }[] {
  const count = Math.min(Math.max(daysBetween(from, to), 0), 400);
  return Array.from({ length: count + 1 }, (_, at) => {
    const date = addDays(from, at);
    return { date, day: sampleDay(call, date) };
  });
}
