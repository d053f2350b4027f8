import { keptItem } from '#core/cache/keptItem';
import { inside } from '#core/kit/answers';
import { followClock } from '#core/kit/dates';

/**
 * How far the servers' clock is ahead of this device's, as their answers tell. A workstation whose clock is wrong
 * by a day would else take everybody's appointments for missed.
 */
let ahead: number | undefined;

/** Without a line, a page that is loaded anew has nobody to ask, and doses are reckoned from what it takes for now. */
const lastTold = keptItem('velto_clock_ahead', stored => {
  const { ahead: told, at } = inside(stored);
  return typeof told === 'number' && typeof at === 'number' ? { ahead: told, at } : { ahead: 0, at: 0 };
});
let kept: { ahead: number; at: number } | undefined;

/** Somebody may have set the clock right since: then the difference of last week is the mistake. */
const HOLDS_MS = 72 * 3_600_000;
const readKept = () => {
  kept ??= lastTold.read();
  return Math.abs(Date.now() - kept.at) < HOLDS_MS ? kept.ahead : 0;
};

/** The header counts whole seconds, and an answer takes its time; closer than that nobody can know. */
const PRECISION_MS = 2_000;
const MINUTE = 60_000;

export function noteServerTime(headers: Headers): void {
  const told = Date.parse(headers.get('Date') ?? '');
  if (Number.isNaN(told)) return;
  const difference = told - Date.now();
  // An answer that was long on its way tells of an earlier time than it is, never of a later one.
  if (ahead === undefined || difference > ahead || ahead - difference > PRECISION_MS) ahead = difference;
  // Written anew every now and then, or it would run out while it is right.
  if (Math.abs(ahead - readKept()) < MINUTE && Date.now() - (kept?.at ?? 0) < HOLDS_MS / 12) return;
  if (Math.abs(ahead) < MINUTE && readKept() === 0) return;
  kept = { ahead, at: Date.now() };
  lastTold.write(kept);
}

/** In milliseconds; 0 for a clock that is right, and on a device that no server has ever told. */
export const serverAhead = (): number => {
  const known = ahead ?? readKept();
  return Math.abs(known) <= PRECISION_MS ? 0 : known;
};

/** A moment in milliseconds that this device's clock has told, such as `loadedAt`: to show it, or to compare it with now. */
export const byServers = (at: number): number => at + serverAhead();

/** Now by the servers' clock: for deciding about other people, such as who did not come. */
export const serverNow = (): Date => new Date(byServers(Date.now()));

followClock(serverNow);
