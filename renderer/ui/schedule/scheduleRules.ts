import { addDays, parseDay, toIsoDay } from '#core/kit/dates';
import { monthOf } from '#core/kit/periods';

/** Something that takes its time in a calendar. */
export interface ScheduleEntry {
  id: string;
  title: string;
  start: Date;
  end: Date;
  /** Written in place of the time at which it starts. */
  time?: string;
  /** Under the title: a person, a place. */
  detail?: string;
  /** Whom it is about, where the title may say only what is done: it comes first where there is no room for both. */
  patientName?: string;
  /** Any colour of a stylesheet. */
  color?: string;
  /** What the colour stands for; it is said below the days. */
  kindName?: string;
  /** It is over, or will not take place. */
  faded?: boolean;
  /** A month shows it before all others of its day: what has no room there is only counted. */
  first?: boolean;
}

/** A stretch of a day that lies behind the entries: a shift, opening hours. */
export interface ScheduleBand {
  id: string;
  start: Date;
  end: Date;
  label: string;
  color?: string;
}

export type ScheduleView = 'day' | 'week' | 'month' | 'agenda';

/** How many days a list that begins on a day goes on after it. */
const AGENDA_DAYS = 7;

/** 0 is Sunday, 1 Monday. */
const weekFrom = (day: string, firstWeekday: number): string => {
  const weekday = parseDay(day)?.getDay() ?? firstWeekday;
  return addDays(day, -((weekday - firstWeekday + 7) % 7));
};

const daysFrom = (first: string, count: number): string[] =>
  Array.from({ length: count }, (_, index) => addDays(first, index));

/** The days that a view shows around a day; a month with the days that complete its weeks. */
export function daysOfView(view: ScheduleView, day: string, firstWeekday = 1): string[] {
  if (view === 'day') return [day];
  if (view === 'agenda') return daysFrom(day, AGENDA_DAYS + 1);
  if (view === 'week') return daysFrom(weekFrom(day, firstWeekday), 7);
  const { start, end } = monthOf(day);
  const first = weekFrom(start, firstWeekday);
  const last = addDays(weekFrom(end, firstWeekday), 6);
  const days = [first];
  while (days.at(-1)! < last) days.push(addDays(days.at(-1)!, 1));
  return days;
}

/** The day on which a view opens when one steps on or back. */
export function stepView(view: ScheduleView, day: string, by: 1 | -1): string {
  if (view === 'day') return addDays(day, by);
  if (view === 'week') return addDays(day, 7 * by);
  if (view === 'agenda') return addDays(day, (AGENDA_DAYS + 1) * by);
  const { start, end } = monthOf(day);
  return by > 0 ? addDays(end, 1) : monthOf(addDays(start, -1)).start;
}

const startOf = (day: string): number => parseDay(day)?.getTime() ?? 0;

export const touchesDay = ({ start, end }: { start: Date; end: Date }, day: string): boolean =>
  start.getTime() < startOf(addDays(day, 1)) && (end.getTime() > startOf(day) || toIsoDay(start) === day);

/** Whether a list names an entry under a day: where it starts, and where it still goes on at noon. */
export const belongsTo = ({ start, end }: { start: Date; end: Date }, day: string): boolean =>
  toIsoDay(start) === day || end.getTime() > startOf(day) + 12 * 3_600_000;

/** The entries of a day, earliest first. */
export const entriesOn = <Entry extends ScheduleEntry>(entries: readonly Entry[], day: string): Entry[] =>
  entries
    .filter(entry => touchesDay(entry, day))
    .toSorted((a, b) => a.start.getTime() - b.start.getTime() || b.end.getTime() - a.end.getTime());

const MINUTE = 60_000;
const DAY_MINUTES = 24 * 60;

/** Minutes of the day from which to which something is drawn; what goes on ends with the day. */
export function minutesOn(
  { start, end }: { start: Date; end: Date },
  day: string,
): [from: number, to: number] {
  const midnight = startOf(day);
  const minute = (moment: Date) =>
    Math.min(DAY_MINUTES, Math.max(0, Math.round((moment.getTime() - midnight) / MINUTE)));
  return [minute(start), minute(end)];
}

export interface Placed<Entry> {
  /** One entry, or several that would be too narrow beside each other. */
  entries: readonly Entry[];
  from: number;
  to: number;
  lane: number;
  lanes: number;
}

/** Shorter ones could not be read. */
const SHORTEST = 25;

/**
 * Entries of a day side by side where they overlap. Of a group that needs more lanes than fit, the last lane
 * holds all the rest as one.
 */
export function placeEntries<Entry extends ScheduleEntry>(
  entries: readonly Entry[],
  day: string,
  most = 3,
): Placed<Entry>[] {
  const all = entriesOn(entries, day).map(entry => {
    const [from, to] = minutesOn(entry, day);
    return { entry, from: Math.min(from, DAY_MINUTES - SHORTEST), to: Math.max(to, from + SHORTEST) };
  });
  const placed: Placed<Entry>[] = [];
  let group: typeof all = [];
  let groupEnd = 0;

  const close = () => {
    const ends: number[] = [];
    const lanes = group.map(({ from, to }) => {
      const free = ends.findIndex(end => end <= from);
      const lane = free < 0 ? ends.length : free;
      ends[lane] = to;
      return lane;
    });
    const count = Math.min(most, ends.length);
    const isFull = ends.length > most;
    const rest = isFull ? group.filter((_, at) => lanes[at]! >= most - 1) : [];
    for (const [at, { entry, from, to }] of group.entries()) {
      if (isFull && lanes[at]! >= most - 1) continue;
      placed.push({ entries: [entry], from, to, lane: lanes[at]!, lanes: count });
    }
    if (rest.length > 0) {
      const from = Math.min(...rest.map(each => each.from));
      const to = Math.max(...rest.map(each => each.to));
      placed.push({ entries: rest.map(({ entry }) => entry), from, to, lane: count - 1, lanes: count });
    }
    group = [];
  };

  for (const each of all) {
    if (group.length > 0 && each.from >= groupEnd) close();
    groupEnd = group.length === 0 ? each.to : Math.max(groupEnd, each.to);
    group.push(each);
  }
  if (group.length > 0) close();
  return placed;
}
