import { CLOSED_APPOINTMENT_STATUSES } from '#areas/frontdesk/services/appointment';
import { appointmentSeen } from '#areas/frontdesk/services/appointmentSeen';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { dayThere, todayOf } from '../kit/wallClock';
import type { Appointment } from '../sample/appointments';
import type { Encounter } from '../sample/encounters';
import type { StaffMember } from '../sample/staff';
import { followAppointment } from './referrals/followAppointment';

export type AppointmentRow = Appointment & Row;

export const appointmentsOf = (call: Call) => call.table<Appointment>('appointments');

export const statusOf = (text: unknown): string =>
  String(text ?? '')
    .toLowerCase()
    .replace(/[\s-]+/g, '_');

export const isOver = ({ status }: Pick<Appointment, 'status'>): boolean =>
  CLOSED_APPOINTMENT_STATUSES.includes(statusOf(status));

interface Seen extends Pick<Encounter, 'patientId' | 'doctorId'> {
  /** Missing where nobody has chosen one. */
  appointmentId?: unknown;
}

function appointmentOf(call: Call, { patientId, doctorId, appointmentId }: Seen): AppointmentRow | undefined {
  const rows = appointmentsOf(call)
    .by('patientId', patientId)
    .filter(row => row.facilityId === call.facilityId);
  if (appointmentId) return rows.find(row => row._id === appointmentId);
  const department = call.table<StaffMember>('staff').first('userId', doctorId)?.departmentId;
  return appointmentSeen(rows, {
    isToday: row => dayThere(call, row.scheduledDate) === todayOf(call),
    isOwn: row => Boolean(doctorId) && row.providerId === doctorId,
    // Whoever waits for the physiotherapist goes on waiting.
    isOfNobody: row =>
      !row.providerId && (!row.departmentId || !department || row.departmentId === department),
    now: new Date(),
  });
}

/**
 * Whom the doctor has seen waits no more for the appointment that their visit was for, also where the desk never checked them
 * in: left open, they would stand in the queue until somebody notes that they did not come. Another one of the day stays.
 */
export function closeSeen(call: Call, visit: Seen): void {
  const row = appointmentOf(call, visit);
  // Whom the desk has missed meanwhile has come all the same; who was given a later day comes again.
  if (!row || (isOver(row) && statusOf(row.status) !== 'no_show')) return;
  if (dayThere(call, row.scheduledDate) > todayOf(call)) return;
  // Whoever referred them reads that they came.
  followAppointment(call, row, 'seen');
  const completedAt = new Date().toISOString();
  appointmentsOf(call).update(row._id, { status: 'completed', completedAt, isEndedByVisit: true });
}
