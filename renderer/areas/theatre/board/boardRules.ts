import { facilityClock, facilityNow, formatOpsDay, wallTimeOf } from '#core/display/facilityTime';
import { narrowLength } from '#core/display/lengths';
import { formatDay } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import type { TheatreBooking } from '../services/theatreBooking';
import type { EmergencySlotResult, TheatreBoardEntry } from '../services/theatreRecords';
import { BOARD_SECTIONS, type BoardSection, sectionOf } from '../vocabulary';

/** The theatres under their headings, in the fixed order; a heading without any is left out. */
export const bySection = (theatres: readonly TheatreBoardEntry[]): [BoardSection, TheatreBoardEntry[]][] =>
  BOARD_SECTIONS.map((section): [BoardSection, TheatreBoardEntry[]] => [
    section,
    theatres.filter(({ category }) => sectionOf(category) === section),
  ]).filter(([, own]) => own.length > 0);

export function boardFigures(theatres: readonly TheatreBoardEntry[]) {
  const inState = (...states: string[]) => theatres.filter(({ status }) => states.includes(status)).length;
  const running = theatres.filter(each => each.currentBooking).length;
  return {
    theatres: theatres.length,
    inProgress: inState('occupied'),
    available: inState('idle', 'waiting_for_next_patient'),
    closed: inState('closed'),
    cases: theatres.reduce((sum, { cases }) => sum + cases.length, running),
  };
}

const OVER = ['completed', 'cancelled', 'aborted', 'postponed'];

/** What is still to come, and what is over and folds away. */
export function partsOfDay(cases: readonly TheatreBooking[]) {
  return {
    done: cases.filter(({ status }) => OVER.includes(status)),
    open: cases.filter(({ status }) => !OVER.includes(status)),
  };
}

/** "A.B." for a wall that everybody passes. */
export function initialsOf(name: string): string {
  const words = name.split(/\s+/).filter(Boolean);
  const letters = [words[0], words.length > 1 ? words.at(-1) : undefined].flatMap(word => word?.[0] ?? []);
  return letters.length > 0 ? letters.map(letter => `${letter.toUpperCase()}.`).join('') : '--';
}

/** "1h 15m" since something began; nothing where nobody knows when. */
export function elapsedText(since: string, now: number): string {
  const start = Date.parse(since);
  if (Number.isNaN(start)) return '';
  return narrowLength(Math.floor((now - start) / 60_000));
}

const WALL_PAGE = 8;

/** The theatres of one page of the wall, section by section. */
export function wallPage(theatres: readonly TheatreBoardEntry[], page: number) {
  const ordered = bySection(theatres).flatMap(([, own]) => own);
  const pages = Math.max(1, Math.ceil(ordered.length / WALL_PAGE));
  const at = page < pages ? page : 0;
  return { pages, page: at, sections: bySection(ordered.slice(at * WALL_PAGE, (at + 1) * WALL_PAGE)) };
}

/** The hospital's day of a moment; empty where that is today. */
export function otherDay(moment: string, zone?: string): string {
  const day = wallTimeOf(moment, zone)?.day;
  return day === facilityNow(zone).day ? '' : formatDay(day, 'short');
}

/** "Now — theatre free", or when its turn comes. */
export function slotText({ immediate, slottedAt }: EmergencySlotResult, zone?: string): string {
  if (immediate) return 'Now — theatre free';
  if (Number.isNaN(Date.parse(slottedAt))) return 'Queued';
  return [otherDay(slottedAt, zone), facilityClock(slottedAt, zone)].filter(Boolean).join(', ');
}

const STALE_MS = 60_000;

/** "Wed, Mar 5, 02:30:15 PM" on the hospital's clock. */
export function wallClock(now: Date, zone?: string): string {
  const [time, half] = facilityClock(now, zone).split(' ');
  const [weekday, day, month] = formatOpsDay(now.toISOString(), zone).split(' ');
  return `${weekday}, ${month} ${day}, ${time}:${twoDigits(now.getSeconds())} ${half}`;
}

/** How old the picture is, in words; empty while it is fresh. Opened without a line, it may be of yesterday. */
export function staleText(loadedAt: number, isCopy: boolean, now: number): string {
  if (!loadedAt) return isCopy ? 'Data may be stale — nobody knows when it was last updated' : '';
  const age = now - loadedAt;
  if (age <= STALE_MS && !isCopy) return '';
  const seconds = Math.max(0, Math.round(age / 1000));
  if (seconds < 600) return `Data may be stale — last updated ${seconds} seconds ago`;
  const minutes = Math.round(seconds / 60);
  const span = minutes < 120 ? `${minutes} minutes` : `${Math.round(minutes / 60)} hours`;
  return `Data may be stale — last updated ${span} ago`;
}
