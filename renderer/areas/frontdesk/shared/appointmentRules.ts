/*
 * Decides from an appointment's status, its patient's death, its date and the user's roles which
 * buttons the desk may offer. The functions keep no state. getAppointmentActions combines the
 * smaller checks, and its caller passes the answer of canCheckInPatients in as an option.
 */
import { serverNow } from '#core/http/serverTime';
import { formatDateTime, parseMoment, toIsoDay } from '#core/kit/dates';
import { normalizeRoleName } from '#core/kit/roles';
import { isRefusedEntry } from '#core/offline/localIds';
import { type Appointment, CLOSED_APPOINTMENT_STATUSES } from '../services/appointment';

export const CHECK_IN_ROLES: readonly string[] = ['admin', 'super_admin', 'receptionist'];

export function canCheckInPatients(user: { role?: unknown; roles?: unknown }): boolean {
  const roles = [user.role, ...(Array.isArray(user.roles) ? user.roles : [])];
  // Runs of spaces and hyphens become one underscore, so a normalized "super-admin" still matches
  // super_admin.
  return roles.some(role => CHECK_IN_ROLES.includes(normalizeRoleName(role).replace(/[\s-]+/g, '_')));
}

/** "from 3 Jan 2027, 09:00: the doctor is away"; empty for one that nobody has moved. */
export const movedText = ({ rescheduledFrom, rescheduleReason }: Appointment): string =>
  rescheduledFrom && [`from ${formatDateTime(rescheduledFrom)}`, rescheduleReason].filter(Boolean).join(': ');

type State = Pick<Appointment, 'status' | 'isDeceased'>;

/** Still open, though its patient has died: somebody has to cancel it. */
export const isLeftByDeath = ({ isDeceased, status }: State): boolean =>
  isDeceased && !CLOSED_APPOINTMENT_STATUSES.includes(status);

/** Booked without a connection and refused later: it exists on this device only. */
export const isRefusedBooking = (appointment: Pick<Appointment, '_id' | '_syncFailed'>): boolean =>
  isRefusedEntry(appointment);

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
  /**
   * The moment that decides what "today" is; left out, it comes from serverNow().
   */
  now?: Date;
}

/**
 * Compares days, not hours: at 09:00, an appointment for 17:00 today is not later. A date that
 * cannot be read counts as not later, so it holds nothing back.
 */
function isOnLaterDay({ scheduledDate }: Appointment, now: Date): boolean {
  const moment = parseMoment(scheduledDate);
  return moment !== undefined && toIsoDay(moment) > toIsoDay(now);
}

/**
 * Both permissions default to false, so a caller that forgets them hides the action. For example,
 * a living patient's "scheduled" visit of tomorrow gives notAvailable and reschedule, but neither
 * checkIn nor noShow.
 */
export function getAppointmentActions(
  appointment: Appointment,
  { canCheckIn = false, canAssignBeds = false, now = serverNow() }: ActionOptions = {},
): AppointmentActions {
  const { status } = appointment;
  const isHeld = !isRefusedBooking(appointment);
  const isOpen = isHeld && !CLOSED_APPOINTMENT_STATUSES.includes(status);
  // Includes isHeld, so a refused booking matches no status here.
  const isOneOf = (...statuses: string[]) => isHeld && statuses.includes(status);
  const isAlive = !appointment.isDeceased;
  const waits = isAlive && isOneOf('scheduled', 'pending', 'checked_in');
  return {
    checkIn:
      canCheckIn && isAlive && isOneOf('', 'scheduled', 'confirmed') && !isOnLaterDay(appointment, now),
    start: isAlive && isOneOf('checked_in'),
    complete: isOneOf('in_progress'),
    notAvailable: waits,
    noShow: waits && !isOnLaterDay(appointment, now),
    assign: canAssignBeds && isAlive && isOpen && !appointment.assignedBed,
    reschedule: waits || (isAlive && status === 'confirmed'),
    cancel: isOpen,
    delete: true,
  };
}
