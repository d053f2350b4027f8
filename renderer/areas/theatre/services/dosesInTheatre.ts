import type { TheatreDose } from '#areas/nursing/services/medicationAdministrationRules';
import { wordedDose } from '#core/clinical/medicineFacts';
import { momentAt, wallTimeOf } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import { parseMoment, timeNow } from '#core/kit/dates';
import { hasBegun } from './bookingStates';
import type { TheatreBooking } from './theatreBooking';
import type { AnaesthesiaAgent } from './theatreRecords';

const HOUR = 3_600_000;
/** What somebody had during an operation matters to each dose of the day after it. */
const RECENT_MS = 24 * HOUR;

export interface TheatreMedicines {
  booking: TheatreBooking;
  /** Empty where nobody has written them down yet; undefined where they could not be read. */
  agents?: AnaesthesiaAgent[];
}

/** An hour, "09:40", on the day of a moment, by the clock of the hospital. */
const hourOfDay = (day: Date, hour: string, zone?: string): Date =>
  new Date(momentAt(wallTimeOf(day, zone)?.day ?? '', hour, zone));

const begunAt = ({ anaesthesiaStartTime, actualStartTime, scheduledStart }: TheatreBooking) =>
  parseMoment(anaesthesiaStartTime || actualStartTime || scheduledStart);

/** As much as two clocks may differ by. */
const AHEAD_MS = 5 * 60_000;

/**
 * When a dose was given: its record holds the hour alone. It lies between four hours before the anaesthesia began and
 * the same hour of the next day. Nothing where that is still to come: the hour was mistyped.
 */
export function momentOfDose(
  time: string,
  booking: TheatreBooking,
  zone?: string,
  now: Date = serverNow(),
): Date | undefined {
  const [hour] = /^\d\d:\d\d/.exec(time) ?? [];
  const begun = begunAt(booking);
  if (!hour || !begun) return undefined;
  const earliest = new Date(begun.getTime() - 4 * HOUR);
  const first = hourOfDay(earliest, hour, zone);
  const at = first < earliest ? hourOfDay(new Date(earliest.getTime() + 24 * HOUR), hour, zone) : first;
  // An hour that no clock shows, "24:10", is no moment either.
  return at.getTime() <= now.getTime() + AHEAD_MS ? at : undefined;
}

export function recentOperations(
  bookings: readonly TheatreBooking[],
  now = timeNow().getTime(),
): TheatreBooking[] {
  return bookings.filter(({ status, actualStartTime, actualEndTime, scheduledStart }) => {
    const last = parseMoment(actualEndTime || actualStartTime || scheduledStart)?.getTime();
    return hasBegun(status) && (status === 'in_progress' || (last !== undefined && now - last < RECENT_MS));
  });
}

/** Before when everything was given: nobody lies on the table for a day, though many an operation is never ended. */
function lastMomentOf(booking: TheatreBooking, now: Date): Date | undefined {
  const ended = parseMoment(booking.actualEndTime || booking.outOfTheatreTime);
  const begun = begunAt(booking);
  return ended ?? (begun && new Date(Math.min(now.getTime(), begun.getTime() + 24 * HOUR)));
}

/** What was given in theatre dose by dose, for whoever gives the next one. One without a time was given before the operation ended. */
export const dosesInTheatre = (
  operations: readonly TheatreMedicines[],
  zone?: string,
  now: Date = serverNow(),
): TheatreDose[] =>
  operations.flatMap(({ booking, agents = [] }) =>
    agents.flatMap(({ drug, dose, time }) => {
      const known = momentOfDose(time, booking, zone);
      const at = known ?? lastMomentOf(booking, now);
      if (!at) return [];
      return {
        name: drug,
        dose: wordedDose(dose),
        at: at.toISOString(),
        ...(!known && { isTimeUnknown: true }),
      };
    }),
  );
