import type { TheatreDose } from '#areas/nursing/services/medicationAdministrationRules';
import { wordedDose } from '#core/clinical/medicineFacts';
import { parseMoment } from '#core/kit/dates';
import { hasBegun } from './bookingStates';
import { operatingTheatresService } from './operatingTheatresService';
import type { TheatreBooking } from './theatreBooking';
import type { AnaesthesiaAgent } from './theatreRecords';

/** What somebody had during an operation matters to each dose of the day after it. */
const RECENT_MS = 24 * 3_600_000;

export interface TheatreMedicines {
  booking: TheatreBooking;
  /** Empty where nobody has written them down yet; undefined where they could not be read. */
  agents?: AnaesthesiaAgent[];
}

/**
 * When a dose was given: its record holds the hour alone. It lies between four hours before the anaesthesia began and
 * the same hour of the next day.
 */
export function momentOfDose(time: string, booking: TheatreBooking): Date | undefined {
  const [, hours, minutes] = /^(\d\d):(\d\d)/.exec(time) ?? [];
  const { anaesthesiaStartTime, actualStartTime, scheduledStart } = booking;
  const begun = parseMoment(anaesthesiaStartTime || actualStartTime || scheduledStart);
  if (!hours || !minutes || !begun) return undefined;
  const earliest = new Date(begun.getTime() - 4 * 3_600_000);
  const at = new Date(earliest);
  at.setHours(Number(hours), Number(minutes), 0, 0);
  if (at < earliest) at.setDate(at.getDate() + 1);
  return at;
}

export function recentOperations(bookings: readonly TheatreBooking[], now = Date.now()): TheatreBooking[] {
  return bookings.filter(({ status, actualStartTime, actualEndTime, scheduledStart }) => {
    const last = parseMoment(actualEndTime || actualStartTime || scheduledStart)?.getTime();
    return hasBegun(status) && (status === 'in_progress' || (last !== undefined && now - last < RECENT_MS));
  });
}

/** What a patient was given in theatre lately: no order of the ward knows of it. */
export async function givenInTheatre(patientId: string, signal?: AbortSignal): Promise<TheatreMedicines[]> {
  const recent = recentOperations(await operatingTheatresService.getBookingsOfPatient(patientId, signal));
  return Promise.all(
    recent.map(async booking => {
      try {
        const record = await operatingTheatresService.getAnaesthesiaByBooking(booking._id, signal);
        return { booking, agents: record?.agents.filter(({ drug }) => drug) ?? [] };
      } catch {
        return { booking };
      }
    }),
  );
}

/** The same dose by dose, for whoever gives the next one. One without a time was given before the operation ended. */
export const dosesInTheatre = (operations: readonly TheatreMedicines[]): TheatreDose[] =>
  operations.flatMap(({ booking, agents = [] }) =>
    agents.flatMap(({ drug, dose, time }) => {
      const known = momentOfDose(time, booking);
      const at = known ?? parseMoment(booking.actualEndTime);
      if (!at) return [];
      return {
        name: drug,
        dose: wordedDose(dose),
        at: at.toISOString(),
        ...(!known && { isTimeUnknown: true }),
      };
    }),
  );
