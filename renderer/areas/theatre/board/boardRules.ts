import type { TheatreBooking } from '../services/theatreBooking';
import type { TheatreBoardEntry } from '../services/theatreRecords';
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
  const minutes = Math.max(0, Math.floor((now - start) / 60_000));
  return minutes >= 60 ? `${Math.floor(minutes / 60)}h ${minutes % 60}m` : `${minutes}m`;
}

export const WALL_PAGE = 8;

/** The theatres of one page of the wall, section by section. */
export function wallPage(theatres: readonly TheatreBoardEntry[], page: number) {
  const ordered = bySection(theatres).flatMap(([, own]) => own);
  const pages = Math.max(1, Math.ceil(ordered.length / WALL_PAGE));
  const at = page < pages ? page : 0;
  return { pages, page: at, sections: bySection(ordered.slice(at * WALL_PAGE, (at + 1) * WALL_PAGE)) };
}
