import { serverNow } from '#core/http/serverTime';
import { asText, firstOf, idOf, isRecord } from '#core/kit/answers';
import { parseMoment, toIsoDay } from '#core/kit/dates';
import { normalizeRoleName } from '#core/kit/roles';
import { isLocalId } from '#core/offline/localIds';
import { isOfDeceased, type SentAppointment } from '../services/appointment';

/** "Checked In", "checked-in" and "checked_in" are one state. */
export const normaliseAppointmentStatus = (
  appointment: Pick<SentAppointment, 'status'> | null | undefined,
): string =>
  asText(appointment?.status)
    .toLowerCase()
    .replace(/[\s-]+/g, '_');

/** Nothing more can happen to these; "noshow" is how older servers write it. */
export const CLOSED_APPOINTMENT_STATUSES: readonly string[] = [
  'completed',
  'cancelled',
  'no_show',
  'noshow',
  'rescheduled',
];

export const CHECK_IN_ROLES: readonly string[] = ['admin', 'super_admin', 'receptionist'];

export function canCheckInPatients(user: { role?: unknown; roles?: unknown }): boolean {
  const roles = [user.role, ...(Array.isArray(user.roles) ? user.roles : [])];
  return roles.some(role => CHECK_IN_ROLES.includes(normalizeRoleName(role).replace(/[\s-]+/g, '_')));
}

/** Still open, though its patient has died: somebody has to cancel it. */
export const isLeftByDeath = (appointment: SentAppointment): boolean =>
  isOfDeceased(appointment) && !CLOSED_APPOINTMENT_STATUSES.includes(normaliseAppointmentStatus(appointment));

/** Booked without a connection and refused later: it exists on this device only. */
export const isRefusedBooking = (appointment: SentAppointment): boolean =>
  appointment._syncFailed === true && isLocalId(idOf(appointment));

/** What may be done with an appointment now. The server has the last word. */
export interface AppointmentActions {
  checkIn: boolean;
  start: boolean;
  complete: boolean;
  notAvailable: boolean;
  noShow: boolean;
  /** Give a bed. */
  assign: boolean;
  reschedule: boolean;
  cancel: boolean;
  delete: boolean;
}

interface ActionOptions {
  canCheckIn?: boolean;
  canAssignBeds?: boolean;
  now?: Date;
}

/** Where the appointment stands in time, under any of the names that servers use. */
export const momentOfAppointment = (appointment: SentAppointment): Date | undefined =>
  parseMoment(
    firstOf(
      appointment.appointmentDate,
      appointment.scheduledDate,
      appointment.startTime,
      appointment.date,
    ) as string | undefined,
  );

function isOnLaterDay(appointment: SentAppointment, now: Date): boolean {
  const moment = momentOfAppointment(appointment);
  return moment !== undefined && toIsoDay(moment) > toIsoDay(now);
}

export function getAppointmentActions(
  appointment: SentAppointment,
  { canCheckIn = false, canAssignBeds = false, now = serverNow() }: ActionOptions = {},
): AppointmentActions {
  const status = normaliseAppointmentStatus(appointment);
  const isHeld = !isRefusedBooking(appointment);
  const isOpen = isHeld && !CLOSED_APPOINTMENT_STATUSES.includes(status);
  const isOneOf = (...statuses: string[]) => isHeld && statuses.includes(status);
  const isAlive = !isOfDeceased(appointment);
  const waits = isAlive && isOneOf('scheduled', 'pending', 'checked_in');
  return {
    checkIn:
      canCheckIn && isAlive && isOneOf('', 'scheduled', 'confirmed') && !isOnLaterDay(appointment, now),
    start: isAlive && isOneOf('checked_in'),
    complete: isOneOf('in_progress'),
    notAvailable: waits,
    noShow: waits,
    assign: canAssignBeds && isAlive && isOpen && !appointment.assignedBed,
    reschedule: waits || (isAlive && status === 'confirmed'),
    cancel: isOpen,
    delete: true,
  };
}

/** Whatever names the doctor of an appointment, without a title of our own. */
export function doctorNameOf(appointment: SentAppointment): string {
  const doctor = isRecord(appointment.doctor) ? appointment.doctor : {};
  return asText(firstOf(appointment.doctorName, doctor.name)).trim();
}

/** "Dr. Mary Kila"; a name that brings its title keeps it. */
export function withDoctorTitle(name: string): string {
  const text = name.trim();
  return !text || /^dr/i.test(text) ? text : `Dr. ${text}`;
}
