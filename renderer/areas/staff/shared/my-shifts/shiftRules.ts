import { counted } from '#core/display/counts';
import { wallTimeOf } from '#core/display/facilityTime';
import { hoursAndMinutes } from '#core/display/lengths';
import {
  addDays,
  type DateValue,
  daysBetween,
  formatTime,
  parseDay,
  parseMoment,
  toIsoDay,
} from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { shortDay, weekdayAndDay } from '../../roster/rosterRules';

/** As much of a shift as these rules read; both the roster and its attendance fit. */
export interface TimedShift {
  shiftDate?: string;
  shiftStart?: string;
  shiftEnd?: string;
  attendance?: ClockTimes;
  shiftDefinition?: { timezone?: string };
}

export interface ClockTimes {
  status?: string;
  clockInAt?: string;
  clockOutAt?: string;
  workedHours?: number;
  lateMinutes?: number;
}

interface NamedShift {
  shiftDefinition?: { label?: string; code?: string; colour?: string };
  unitName?: string;
  unitType?: string;
}

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const WEEK = 7 * 24 * HOUR;
/** People may clock in so long before their shift starts. */
const CLOCK_OPENS = 2 * HOUR;
/** Further ahead, nobody counts the hours. */
const COUNTED_DOWN = 48 * HOUR;

const DEFAULT_SHIFT_COLOUR = '#0EA5E9';
const UNIT_WORDS: Record<string, string> = { theatre: 'Theatre', department: 'Department' };

export const shiftName = ({ shiftDefinition }: NamedShift, fallback = 'Shift'): string =>
  shiftDefinition?.label || shiftDefinition?.code || fallback;
export const shiftPlace = ({ unitName, unitType = '' }: NamedShift): string =>
  unitName || (UNIT_WORDS[unitType] ?? 'Ward');
export const shiftColour = ({ shiftDefinition }: NamedShift): string =>
  shiftDefinition?.colour || DEFAULT_SHIFT_COLOUR;

/** "Sat 9 Jan" */
export function dateLabel(value: DateValue): string {
  const date = parseDay(value);
  return date ? weekdayAndDay(toIsoDay(date)) : '';
}

/** The day to which a shift belongs: that on which it begins, also for a night. */
export const dayOf = ({ shiftDate = '', shiftStart }: TimedShift): string =>
  shiftDate.slice(0, 10) || addDays(shiftStart, 0);

/** A moment of a shift by the clock of its facility, whatever zone this computer is set to. */
export function shiftClock({ shiftDefinition }: TimedShift, at: DateValue): string {
  const wall = shiftDefinition?.timezone ? wallTimeOf(at, shiftDefinition.timezone) : undefined;
  return formatTime(wall ? `${wall.day}T${wall.time}` : at, '');
}

export const shiftTimes = (shift: TimedShift, between = '–'): string =>
  [shift.shiftStart, shift.shiftEnd]
    .map(at => shiftClock(shift, at))
    .filter(Boolean)
    .join(between);

/** "Sat 9 Jan · Night" */
export const describeShift = (shift: (TimedShift & NamedShift) | undefined): string =>
  shift ? `${dateLabel(dayOf(shift))} · ${shiftName(shift, 'shift')}` : 'a shift';

/** The day of a moment by the clock of a shift's facility: a computer in another time zone may have another one. */
export const dayThere = ({ shiftDefinition }: TimedShift, at: DateValue): string =>
  wallTimeOf(at, shiftDefinition?.timezone)?.day ?? '';

export const isOfToday = (shift: TimedShift, now: Date): boolean => dayOf(shift) === dayThere(shift, now);

/** "today", "tomorrow", "yesterday", else the date. */
function relativeDayLabel(shift: TimedShift, at: DateValue, now: Date): string {
  const day = dayThere(shift, at);
  const days = daysBetween(dayThere(shift, now), day);
  return { 0: 'today', 1: 'tomorrow', [-1]: 'yesterday' }[days] ?? dateLabel(day);
}

/** "45 min", "2 h", "1 h 30 min" */
export const formatMinutes = (minutes: number): string => hoursAndMinutes(minutes);

/** "7.5 h", "8 h", below one hour in minutes. */
export function formatHours(hours: number | undefined): string {
  if (hours === undefined) return '—';
  if (hours > 0 && hours < 1) return `${Math.max(1, Math.round(hours * 60))} min`;
  return `${hours.toFixed(1).replace(/\.0$/, '')} h`;
}

const instant = (value: DateValue) => parseMoment(value)?.getTime() ?? Number.NaN;

/** How long a shift is rostered for; `undefined` where that is not known. */
export function rosteredHours({ shiftStart, shiftEnd }: TimedShift): number | undefined {
  const hours = (instant(shiftEnd) - instant(shiftStart)) / HOUR;
  return hours > 0 ? hours : undefined;
}

export interface ShiftFacts {
  canClockIn: boolean;
  /** When clocking in opens, while it does not yet. */
  opensAt?: Date;
  canClockOut: boolean;
  /** It has not begun, and nobody has clocked in. */
  isAhead: boolean;
  canCallOff: boolean;
  isOver: boolean;
}

/** What can be done about a shift now. */
export function factsOf(shift: TimedShift, now: Date): ShiftFacts {
  const { clockInAt, clockOutAt, status } = shift.attendance ?? {};
  const [start, end, at] = [instant(shift.shiftStart), instant(shift.shiftEnd), now.getTime()];
  const opens = start - CLOCK_OPENS;
  return {
    canClockIn: !clockInAt && status !== 'no_show' && at >= opens && at <= end,
    opensAt: !clockInAt && at < opens ? new Date(opens) : undefined,
    canClockOut: Boolean(clockInAt) && !clockOutAt,
    isAhead: start > at && !clockInAt,
    canCallOff: !clockInAt && end > at,
    isOver: clockOutAt ? true : !clockInAt && end < at,
  };
}

/** "Clock in opens tomorrow at 04:00" */
export const opensText = (opensAt: Date, now: Date, shift: TimedShift = {}): string =>
  `Clock in opens ${relativeDayLabel(shift, opensAt, now)} at ${shiftClock(shift, opensAt)}`;

const inOrder = <Shift extends TimedShift>(shifts: readonly Shift[]) =>
  shifts.toSorted((a, b) => instant(a.shiftStart) - instant(b.shiftStart));

/** Whoever is still clocked in is at work, however late it has become. */
export const upcomingShifts = <Shift extends TimedShift>(shifts: readonly Shift[], now: Date): Shift[] =>
  inOrder(shifts).filter(shift => !factsOf(shift, now).isOver);

/**
 * The shift that the clock belongs to: the one at work now, else the next. One that was left without clocking out must
 * not keep anybody from clocking into today's.
 */
export function nextShift<Shift extends TimedShift>(shifts: readonly Shift[], now: Date): Shift | undefined {
  const coming = upcomingShifts(shifts, now);
  const isAtWork = (shift: Shift) => factsOf(shift, now).canClockOut;
  return (
    coming.findLast(shift => isAtWork(shift) && instant(shift.shiftEnd) > now.getTime()) ??
    coming.find(shift => factsOf(shift, now).canClockIn) ??
    coming.findLast(isAtWork) ??
    coming[0]
  );
}

export const nextShiftHeading = (shift: TimedShift, now: Date): string =>
  shift.attendance?.clockInAt || instant(shift.shiftStart) <= now.getTime()
    ? 'On now'
    : `Next shift · ${capital(relativeDayLabel(shift, dayOf(shift), now))}`;

/** "Starts in 19 min", "Ends in 3 h"; nothing for what is far ahead or over. */
export function nextShiftTiming(shift: TimedShift, now: Date): string {
  const [start, end, at] = [instant(shift.shiftStart), instant(shift.shiftEnd), now.getTime()];
  const span = (milliseconds: number) => formatMinutes(Math.max(1, Math.round(milliseconds / MINUTE)));
  if (shift.attendance?.clockInAt) return end > at ? `Ends in ${span(end - at)}` : 'Shift ended';
  if (at < start) return start - at <= COUNTED_DOWN ? `Starts in ${span(start - at)}` : '';
  return at < end ? `Started ${span(at - start)} ago` : '';
}

export interface ShiftWeek<Shift> {
  label: string;
  shifts: Shift[];
  /** "3 shifts · 24 h" */
  sum: string;
}

const mondayOf = (value: DateValue) => {
  const day = parseDay(value);
  return day ? parseDay(addDays(day, -((day.getDay() + 6) % 7))) : undefined;
};

function weekLabel(day: string, now: string): string {
  const monday = mondayOf(day);
  const index = Math.round(((monday?.getTime() ?? 0) - (mondayOf(now)?.getTime() ?? 0)) / WEEK);
  if (index <= 0) return 'This week';
  return index === 1 ? 'Next week' : `Week of ${monday ? shortDay(toIsoDay(monday)) : ''}`;
}

const totalHours = (shifts: readonly TimedShift[]) =>
  shifts.reduce((sum, shift) => sum + (rosteredHours(shift) ?? 0), 0);

/** Shifts in their order, week by week from Monday. */
export function byWeek<Shift extends TimedShift>(shifts: readonly Shift[], now: Date): ShiftWeek<Shift>[] {
  const weeks: { label: string; shifts: Shift[] }[] = [];
  for (const shift of shifts) {
    const label = weekLabel(dayOf(shift), dayThere(shift, now));
    const last = weeks.at(-1);
    if (last?.label === label) last.shifts.push(shift);
    else weeks.push({ label, shifts: [shift] });
  }
  return weeks.map(week => ({
    ...week,
    sum: `${counted(week.shifts.length, 'shift')} · ${formatHours(totalHours(week.shifts))}`,
  }));
}
