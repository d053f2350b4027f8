import { timeNow, today } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import type { BookingType, DoctorAvailability, DoctorSession } from '../services/appointment';

/** Times are "HH:MM" on this workstation's clock; servers may add seconds. */
const clockOf = (time: string | undefined): string => (time ?? '').slice(0, 5);

const minutesOf = (time: string): number => {
  const [hours = 0, minutes = 0] = time.split(':').map(Number);
  return hours * 60 + minutes;
};

const timeOf = (minutes: number): string => {
  const inDay = ((minutes % 1440) + 1440) % 1440;
  return `${twoDigits(Math.floor(inDay / 60))}:${twoDigits(inDay % 60)}`;
};

export const clockNow = (now = timeNow()): string => timeOf(now.getHours() * 60 + now.getMinutes());

/** Negative when To is the earlier one; nothing when either is missing. */
export const minutesBetween = (from: string | undefined, to: string | undefined): number | undefined =>
  from && to ? minutesOf(to) - minutesOf(from) : undefined;

const LONGEST_SESSION = 960;

/**
 * How long a session lasts. One that ends before it begins goes on over midnight; where that would make it
 * longer than any session, the times were mixed up and say nothing.
 */
export function sessionMinutes(from: string | undefined, to: string | undefined): number | undefined {
  const minutes = minutesBetween(from, to) ?? 0;
  const span = minutes < 0 ? minutes + 1440 : minutes;
  return span > 0 && (minutes > 0 || span <= LONGEST_SESSION) ? span : undefined;
}

/** Goes round the clock: 23:45 and 30 minutes are 00:15. */
export const addMinutesToTime = (time: string, minutes: number): string => timeOf(minutesOf(time) + minutes);

/** When the working block ends in which (or before the end of which) somebody is seen; else an hour later. */
export function sessionEndFor(time: string, blocks: readonly DoctorSession[]): string {
  const known = blocks
    .map(({ startTime, endTime }) => ({ start: clockOf(startTime), end: clockOf(endTime) }))
    .filter(({ start, end }) => start && end);
  const around = known.find(({ start, end }) => start <= time && end > time);
  const [next] = known
    .map(({ end }) => end)
    .filter(end => end > time)
    .sort();
  return around?.end ?? next ?? addMinutesToTime(time, 60);
}

export interface SessionCard {
  id: string;
  label: string;
  start: string;
  end: string;
  hours: string;
  /** It has ended already today. */
  passed: boolean;
}

function partOfDay(time: string): string {
  if (time < '12') return 'Morning';
  if (time < '17') return 'Afternoon';
  return time < '21' ? 'Evening' : 'Night';
}

export function sessionCards(
  day: Pick<DoctorAvailability, 'sessions'> | undefined,
  date: string,
  now = timeNow(),
): SessionCard[] {
  return (day?.sessions ?? []).flatMap(({ id, startTime, endTime }, index) => {
    const [start, end] = [clockOf(startTime), clockOf(endTime)];
    if (!start || !end) return [];
    // A session over midnight ends tomorrow.
    const passed = date === today() && end > start && clockNow(now) >= end;
    const label = passed ? `${partOfDay(start)} · Passed` : partOfDay(start);
    return { id: id ?? `${start}-${end}-${index}`, label, start, end, hours: `${start}–${end}`, passed };
  });
}

/** The times that a booking gets from a session: from now on when it is under way. */
export function timesInSession(
  { start, end }: Pick<SessionCard, 'start' | 'end'>,
  date: string,
  bookingType: BookingType,
  minutes = 30,
  now = timeNow(),
): { time: string; toTime: string } {
  const clock = clockNow(now);
  // What goes on over midnight does not end today.
  const isUnderWay = date === today() && clock > start && (clock < end || end < start);
  const time = isUnderWay ? clock : start;
  return { time, toTime: bookingType === 'timed' ? addMinutesToTime(time, minutes) : end };
}
