import { parseDay, weekdayName } from '#core/kit/dates';
import type { DoctorAvailability } from './appointment';

/** A doctor whose hours nobody has entered is not said to be away. */
const isNonWorkingDay = (day: DoctorAvailability | undefined): boolean =>
  day?.isWorkingDay === false && day.hasSchedule !== false;

/** Why a doctor cannot be booked on a day, or nothing. */
export function doctorAvailabilityMessage(
  day: DoctorAvailability | undefined,
  doctorName: string | undefined,
  date: string | undefined,
): string | undefined {
  if (!day || !date) return undefined;
  const name = doctorName || 'This doctor';
  const instead = '— please pick a different doctor or date.';
  if (day.isOnLeave) {
    const parts = date.split('-');
    const shown = parts.length === 3 ? parts.reverse().join(' / ') : '';
    const reason = day.leaveReason ? ` (${day.leaveReason})` : '';
    return `${name} is on leave on ${shown}${reason} ${instead}`;
  }
  const asked = parseDay(date);
  if (!asked || !isNonWorkingDay(day)) return undefined;
  return `${name} does not work on ${weekdayName(asked)}s ${instead}`;
}
