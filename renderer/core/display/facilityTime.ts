import { serverNow } from '#core/http/serverTime';
import { type DateValue, isDayOnly, MONTHS, parseMoment, SHORT_MONTHS, toIsoDay } from '#core/kit/dates';
import { formatClock, paddedDay } from './dates';

const WEEKDAYS = 'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'.split(' ');
const DAY_MS = 86_400_000;

/** A clock takes long to make, and lists ask for thousands of times. */
const clocks = new Map<string, Intl.DateTimeFormat | undefined>();

function clockOf(zone = ''): Intl.DateTimeFormat | undefined {
  if (!clocks.has(zone)) {
    const two = '2-digit';
    const parts = {
      year: 'numeric',
      month: two,
      day: two,
      hour: two,
      minute: two,
      hourCycle: 'h23',
    } as const;
    try {
      clocks.set(zone, new Intl.DateTimeFormat('sv-SE', { timeZone: zone || undefined, ...parts }));
    } catch {
      // A zone that this computer does not know: no time is better than one that is hours off.
      clocks.set(zone, undefined);
    }
  }
  return clocks.get(zone);
}

/** What the clock on a wall of the facility shows at a moment. */
export interface WallTime {
  /** "YYYY-MM-DD" */
  day: string;
  /** "HH:MM" */
  time: string;
}

/**
 * Nothing for a text that is no moment, or a zone that is none. Without a zone it is the computer's own. A date without a
 * time is that day in every zone.
 */
export function wallTimeOf(moment: DateValue, zone?: string): WallTime | undefined {
  const date = parseMoment(moment);
  if (date && isDayOnly(moment)) return { day: toIsoDay(date), time: '00:00' };
  const text = date && clockOf(zone)?.format(date);
  const [day = '', time = ''] = text?.split(/[ ,]+/) ?? [];
  return time ? { day, time } : undefined;
}

/** "2:05 PM" on the clock of the facility. */
export const facilityClock = (moment: DateValue, zone?: string): string =>
  formatClock(wallTimeOf(moment, zone)?.time);

/** "05 Mar 2026, 02:30 pm" on the clock of the facility, as papers and a patient's record write a moment. */
export function paddedMoment(moment: DateValue, zone?: string, missing = ''): string {
  const wall = wallTimeOf(moment, zone);
  return wall ? `${paddedDay(wall.day)}, ${formatClock(wall.time).toLowerCase()}` : missing;
}

/** Today and now as the facility has them, whatever this computer is set to. */
export const facilityNow = (zone?: string): WallTime & { minutes: number } => {
  const now = wallTimeOf(serverNow(), zone) ?? wallTimeOf(serverNow())!;
  return { ...now, minutes: minutesOf(now.time) };
};

/** "13:05" as minutes since midnight; what is missing counts 0. */
export function minutesOf(time: string | undefined): number {
  const [hours = '', minutes = ''] = (time ?? '').split(':');
  return (Number.parseInt(hours, 10) || 0) * 60 + (Number.parseInt(minutes, 10) || 0);
}

/** The moment at which a clock of the facility shows a day and a time. */
export function momentAt(day: string, time: string, zone?: string): string {
  const wanted = Date.parse(`${day}T${time}:00Z`);
  if (Number.isNaN(wanted)) return '';
  let moment = wanted;
  // Twice: near a change of the clock the first guess has the offset of the other side.
  for (let tries = 0; tries < 2; tries += 1) {
    const shown = wallTimeOf(moment, zone);
    if (!shown) return '';
    moment += wanted - Date.parse(`${shown.day}T${shown.time}:00Z`);
  }
  return new Date(moment).toISOString();
}

/** Calendar days are read at noon UTC: no zone moves them to the day before. */
function noonOf(day: string | null | undefined): Date | undefined {
  const date = new Date(`${(day ?? '').slice(0, 10)}T12:00:00Z`);
  return Number.isNaN(date.getTime()) ? undefined : date;
}

const isoDay = (date: Date) => date.toISOString().slice(0, 10);
const weekday = (date: Date) => WEEKDAYS[date.getUTCDay()]!;
const monthOf = (date: Date) => MONTHS[date.getUTCMonth()]!;

/** "09:30" on the facility's clock; empty for what is no moment. */
export const formatOpsTime = (moment: string | null | undefined, zone?: string): string =>
  wallTimeOf(moment, zone)?.time ?? '';

/** "Mon 3 Feb", the facility's day of a moment. */
export const formatOpsDay = (moment: string | null | undefined, zone?: string): string =>
  formatOpsDateShort(wallTimeOf(moment, zone)?.day);

/** "Mon 3 Feb" of a calendar day. */
export function formatOpsDateShort(day: string | null | undefined): string {
  const date = noonOf(day);
  return date ? `${weekday(date).slice(0, 3)} ${formatOpsDayMonth(day)}` : '';
}

/** "3 Feb" of a calendar day. */
export function formatOpsDayMonth(day: string | null | undefined): string {
  const date = noonOf(day);
  return date ? `${date.getUTCDate()} ${SHORT_MONTHS[date.getUTCMonth()]}` : '';
}

/** "February 2025" of a month. */
export function formatOpsMonth(month: string): string {
  const date = noonOf(`${month}-01`);
  return date ? `${monthOf(date)} ${date.getUTCFullYear()}` : '';
}

/** "Monday 3 February 2025" of a calendar day. */
export function formatOpsDateLong(day: string | null | undefined): string {
  const date = noonOf(day);
  return date ? `${weekday(date)} ${date.getUTCDate()} ${monthOf(date)} ${date.getUTCFullYear()}` : '';
}

export function addDaysIso(day: string, days: number): string {
  const date = noonOf(day);
  return date ? isoDay(new Date(date.getTime() + days * DAY_MS)) : '';
}

/** The Monday of a day's week. */
export function weekStartIso(day: string): string {
  const date = noonOf(day);
  return date ? addDaysIso(day, -((date.getUTCDay() + 6) % 7)) : '';
}

/** What this computer shows and what the facility's clock does, where they differ. */
export function clocksApart(zone: string | undefined): { here: string; there: string } | undefined {
  const now = serverNow();
  const [here, there] = [wallTimeOf(now), wallTimeOf(now, zone)];
  if (!here || !there || (here.day === there.day && here.time === there.time)) return undefined;
  return { here: here.time, there: there.time };
}

/**
 * Beside a field whose times this computer reads by its own clock: says so where the facility's differs, and is empty
 * where they agree.
 */
export function otherClockNote(zone: string | undefined): string {
  const times = clocksApart(zone);
  return times
    ? `By this computer's clock, which shows ${times.here}. At the facility it is ${times.there}.`
    : '';
}

/** Beside a field whose times are those of the facility's clock: names it where this computer shows another time. */
export function facilityClockNote(zone: string | undefined): string {
  const times = clocksApart(zone);
  return times ? `By the facility's clock, which shows ${times.there} now.` : '';
}
