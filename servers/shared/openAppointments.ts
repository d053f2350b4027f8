import { CLOSED_APPOINTMENT_STATUSES } from '#areas/frontdesk/services/appointment';
import { isStillHere } from '#areas/frontdesk/services/stillHere';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { dayThere, todayOf } from '../kit/wallClock';
import type { Appointment } from '../sample/appointments';
import { followAppointment } from './referrals/followAppointment';

export type AppointmentRow = Appointment & Row;

export const appointmentsOf = (call: Call) => call.table<Appointment>('appointments');

export const statusOf = (text: unknown): string =>
  String(text ?? '')
    .toLowerCase()
    .replace(/[\s-]+/g, '_');

export const isOver = ({ status }: Pick<Appointment, 'status'>): boolean =>
  CLOSED_APPOINTMENT_STATUSES.includes(statusOf(status));

const hasBegun = ({ status }: Appointment): boolean =>
  ['in_progress', 'paused', 'checked_in'].includes(statusOf(status));

/**
 * Whom the doctor has seen waits no more for this appointment, also where the desk never checked them in: left open, they
 * would stand in the queue until somebody notes that they did not come. Another one of the day stays.
 */
export function closeSeen(call: Call, patientId: string, doctorId: string, { isBegunToo = true } = {}): void {
  const [seen] = appointmentsOf(call)
    .by('patientId', patientId)
    .filter(row => !isOver(row) && row.providerId === doctorId && row.facilityId === call.facilityId)
    // Whoever came before midnight is seen after it.
    .filter(row => dayThere(call, row.scheduledDate) === todayOf(call) || isStillHere(row, new Date()))
    .sort(
      (a, b) => Number(hasBegun(b)) - Number(hasBegun(a)) || a.scheduledDate.localeCompare(b.scheduledDate),
    );
  if (!seen || (hasBegun(seen) && !isBegunToo)) return;
  // Whoever referred them reads that they came.
  followAppointment(call, seen, 'start');
  appointmentsOf(call).update(seen._id, { status: 'completed', completedAt: new Date().toISOString() });
}
