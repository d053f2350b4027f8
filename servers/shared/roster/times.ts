import { momentAt } from '#core/display/facilityTime';
import { SHORT_MONTHS } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import { wallTime } from '#servers/kit/query';
import { hourOf, OWN_ZONE } from '#servers/kit/wallClock';
import type { Place, ShiftTime } from './records';

export const HOUR = 3_600_000;
const DAY = 24 * HOUR;

export const localDay = (date: Date | number | string): string => {
  const at = new Date(date);
  return `${at.getFullYear()}-${twoDigits(at.getMonth() + 1)}-${twoDigits(at.getDate())}`;
};

export function addDays(day: string, days: number): string {
  const [year = 0, month = 1, date = 1] = day.slice(0, 10).split('-').map(Number);
  return localDay(new Date(year, month - 1, date + days));
}

export const daysBetween = (from: string, to: string): string[] => {
  const days: string[] = [];
  for (let day = from.slice(0, 10); day <= to.slice(0, 10) && days.length < 400; day = addDays(day, 1))
    days.push(day);
  return days;
};

export const weekdayOf = (day: string): number => (dayNumber(day) + 4) % 7;
export const isWeekend = (day: string): boolean => weekdayOf(day) % 6 === 0;

/** Monday of the week of a day. */
export const mondayOf = (day: string): string => addDays(day, -((weekdayOf(day) + 6) % 7));
export const weeksBetween = (from: string, to: string): number =>
  Math.round((Date.parse(`${to}T12:00:00Z`) - Date.parse(`${from}T12:00:00Z`)) / (7 * DAY));

/** "11 Jan" */
export const shortDay = (day: string): string =>
  `${Number(day.slice(8, 10))} ${SHORT_MONTHS[Number(day.slice(5, 7)) - 1]}`;

/** "7 Jan", "7 Jan to 9 Jan" */
export const shortDays = ({ startDate, endDate }: { startDate: string; endDate: string }): string =>
  [...new Set([shortDay(startDate), shortDay(endDate)])].join(' to ');

/** Days counted through, to reckon with. */
export const dayNumber = (day: string): number => Math.floor(Date.parse(day.slice(0, 10)) / DAY);

/**
 * A shift belongs to the day on which it begins; an end that is not later is one of the next day. Its times are those of the
 * clock by which it was made.
 */
export function momentsOf(
  day: string,
  { startTime, endTime, timezone }: Pick<ShiftTime, 'startTime' | 'endTime' | 'timezone'>,
) {
  const at = (time: string, on: string) => momentAt(on, time.slice(0, 5), timezone);
  const last = endTime.slice(0, 5) > startTime.slice(0, 5) ? day : addDays(day, 1);
  return { shiftStart: at(startTime, day), shiftEnd: at(endTime, last) };
}

const WARD_SHIFTS = [
  ['morning', 6],
  ['afternoon', 14],
  ['night', 22],
] as const;

/** By the clock of the ward, which may not be that of the server. */
export function wardShiftEnd(
  { shiftDate, shiftType }: { shiftDate: string; shiftType: string },
  zone?: string,
): number {
  const [, hour] = WARD_SHIFTS.find(([type]) => type === shiftType) ?? WARD_SHIFTS[0];
  return hourOf(shiftDate, hour, zone) + 8 * HOUR;
}

/**
 * The shifts of the wards' own clock that a place overlaps. Somebody who works from 07:00 to 19:00 covers beds in the
 * morning and in the afternoon: with one of them alone her patients had nobody for the rest of her shift.
 */
export function wardShiftsOf({
  shiftStart,
  shiftEnd,
  shiftDefinition,
}: Pick<Place, 'shiftStart' | 'shiftEnd' | 'shiftDefinition'>) {
  const zone = shiftDefinition?.timezone || OWN_ZONE;
  const [from, to] = [Date.parse(shiftStart), Date.parse(shiftEnd)];
  const [first = '', last = ''] = [from, to].map(moment => wallTime(moment, zone).slice(0, 10));
  return daysBetween(addDays(first, -1), last).flatMap(shiftDate =>
    WARD_SHIFTS.flatMap(([shiftType, hour]) => {
      const start = hourOf(shiftDate, hour, zone);
      const shared = Math.min(to, start + 8 * HOUR) - Math.max(from, start);
      // A few minutes over, for the handover, are no shift of their own.
      return shared >= HOUR ? [{ shiftDate, shiftType: shiftType as string }] : [];
    }),
  );
}
