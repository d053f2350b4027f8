import { hoursAndMinutes } from '#core/display/lengths';
import { parseMoment, timeNow } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import { type Appointment, CLOSED_APPOINTMENT_STATUSES } from '../../services/appointment';
import { resolvePatientName } from '../appointmentNames';

/** Whoever has a bed is seen there. */
const waits = ({ isDeceased, assignedBed, status }: Appointment) =>
  !isDeceased && !assignedBed && !CLOSED_APPOINTMENT_STATUSES.includes(status);

function rankOf({ status }: Appointment): number {
  if (status === 'in_progress') return 0;
  return status === 'checked_in' ? 1 : 2;
}

const minutesOf = ({ durationMinutes = 30 }: Appointment): number => durationMinutes;

/** What is left of a consultation that is under way. */
function minutesLeft(appointment: Appointment, now: number): number {
  const { startedAt, scheduledDate, updatedAt } = appointment;
  const since = parseMoment(startedAt || scheduledDate || updatedAt);
  const gone = since ? Math.max(0, Math.floor((now - since.getTime()) / 60_000)) : 0;
  return Math.max(0, minutesOf(appointment) - gone);
}

export interface QueuedAppointment extends Appointment {
  /** Expected minutes until it is their turn. */
  waitTimeCalculated: number;
}

/** Who is still to be seen, in their order, and how long each will wait: for their doctor, or for the first who has time. */
export function computeQueueWaits(
  rows: readonly Appointment[],
  now = timeNow().getTime(),
): QueuedAppointment[] {
  const queue = rows.filter(waits).sort((a, b) => rankOf(a) - rankOf(b));
  const doctorOf = ({ doctorId, doctorName }: Appointment) => doctorId || doctorName;
  // Whoever has no doctor yet is seen by one of these, and by nobody else.
  const busyFor = new Map(queue.flatMap(each => (doctorOf(each) ? [[doctorOf(each), 0]] : [])));
  const firstFree = () => [...busyFor].sort(([, a], [, b]) => a - b)[0]?.[0] ?? '';
  return queue.map(appointment => {
    const doctor = doctorOf(appointment) || firstFree();
    const wait = busyFor.get(doctor) ?? 0;
    const isUnderWay = wait === 0 && rankOf(appointment) === 0;
    busyFor.set(doctor, wait + (isUnderWay ? minutesLeft(appointment, now) : minutesOf(appointment)));
    return { ...appointment, waitTimeCalculated: wait };
  });
}

export interface WalkInEntry extends QueuedAppointment {
  name: string;
  waitTime: string;
}

export const waitText = (minutes: number): string => (minutes <= 0 ? 'Now' : `~${hoursAndMinutes(minutes)}`);

export const walkInEntries = (rows: readonly Appointment[], now = timeNow().getTime()): WalkInEntry[] =>
  computeQueueWaits(rows, now).map(entry => ({
    ...entry,
    name: resolvePatientName(entry),
    waitTime: waitText(entry.waitTimeCalculated),
  }));

const ROOM_STATUSES = vocabulary({
  in_use: ['In use', 'info'],
  free: ['Free'],
  maintenance: ['Maintenance'],
  blocked: ['Blocked'],
});

export interface Room {
  id?: string;
  name?: string;
  status?: string;
  occupant?: { doctorName?: string } | null;
  department?: string;
}

export const roomStatusOf = ({ status }: Room): { label: string; color: string } => ({
  label: ROOM_STATUSES.label(status) || 'Unknown',
  color: ROOM_STATUSES.has(status) ? ROOM_STATUSES.color(status) : 'good',
});

export const roomDetail = ({ status, occupant, department }: Room): string =>
  (status === 'in_use' ? occupant?.doctorName : department) || '—';

export interface DepartmentBookings {
  departmentId?: string;
  name?: string;
  count?: number;
}

/** Each department's share of the fullest one, from 0 to 1. */
export function bookingShares(rows: readonly DepartmentBookings[]): number[] {
  const most = Math.max(1, ...rows.map(({ count }) => count ?? 0));
  return rows.map(({ count }) => Math.min(1, (count ?? 0) / most));
}
