import { addMonths } from '#core/kit/dates';
import { momentAt, wallTime } from './query';
import type { Call } from './routes';

const HOUR = 3_600_000;
export const OWN_ZONE = Intl.DateTimeFormat().resolvedOptions().timeZone;

type Asking = Pick<Call, 'headers'>;

/** Hospitals work by the clock on their wall, and servers run in any time zone. */
export const zoneOf = ({ headers }: Asking): string => headers['x-timezone'] || OWN_ZONE;

/** A moment as the hospital's clock shows it, for what reads the hours of a `Date`. */
export const onTheWall = (call: Asking, moment = new Date()): Date =>
  new Date(wallTime(moment, zoneOf(call)).replace(' ', 'T'));

type Moment = Date | number | string;

/**
 * "2026-12-31", the hospital's day of a moment: what "today" is, and "once a day", and when a month ends. Nine in the
 * morning may still be yesterday in Greenwich. A date without a time stays as it is.
 */
export const dayThere = (call: Asking, moment: Moment = Date.now()): string =>
  typeof moment === 'string' && moment.length === 10
    ? moment
    : wallTime(new Date(moment), zoneOf(call)).slice(0, 10);

export const todayOf = (call: Asking): string => dayThere(call);

/** The same day some years later, until which something holds. */
export const yearsFromToday = (call: Asking, years: number): string => addMonths(todayOf(call), 12 * years);

/** "14:05" on the hospital's clock. */
export const clockThere = (call: Asking, moment: Moment): string =>
  wallTime(new Date(moment), zoneOf(call)).slice(11, 16);

/** When something was, in milliseconds: forms hold "2026-12-31T14:05" as it was typed, by the hospital's clock. */
export const momentThere = (call: Asking, written: unknown): number =>
  /T\d\d:\d\d$/.test(String(written))
    ? momentAt(Date.parse(`${String(written)}Z`), zoneOf(call))
    : Date.parse(String(written));

const moments = new Map<string, number>();
/** An hour of a calendar day there, by the clock on the wall. */
export function hourOf(day: string, hour: number, zone = OWN_ZONE): number {
  const key = `${day} ${hour} ${zone}`;
  // Boards ask for the same few hours for each medicine.
  const known = moments.get(key);
  if (known !== undefined) return known;
  if (moments.size > 5_000) moments.clear();
  const moment = momentAt(Date.parse(`${day}T00:00:00Z`) + hour * HOUR, zone);
  moments.set(key, moment);
  return moment;
}
