/*
 * Sorts one day's appointments into the lines of a queue and writes the short texts beside them.
 * The list of rows passes through the day, then an optional filter for one doctor and hour, and
 * comes out ordered by standing and by moment of joining, with numbers for those still open. The
 * other functions work on one appointment or filter at a time. Nothing is kept between calls, and
 * the current time is a default argument, so a caller can pass a fixed one.
 */
import { formatTime, parseMoment, timeNow } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import type { Appointment } from '../../services/appointment';
import { type AppointmentActions, isLeftByDeath, isRefusedBooking } from '../../shared/appointmentRules';
import { APPOINTMENT_STATUSES } from '../../vocabulary';
import type { Operation } from '../appointmentActions';
import { bedName, dayOf, doctorKeyOf, isForWholeDay, shownDoctor, startOf } from '../appointmentNames';

/** On a board everything that has not begun is still to come. */
export function boardStatusOf(appointment: Appointment): { label: string; color: string } {
  if (isRefusedBooking(appointment)) return { label: 'Not booked', color: 'critical' };
  if (isLeftByDeath(appointment)) return { label: 'Deceased', color: 'neutral' };
  const { status } = appointment;
  // A pending appointment and a status the vocabulary does not know are both shown as scheduled.
  const code = APPOINTMENT_STATUSES.has(status) && status !== 'pending' ? status : 'scheduled';
  return { label: APPOINTMENT_STATUSES.label(code), color: APPOINTMENT_STATUSES.color(code) };
}

/** One doctor's appointments of one hour, chosen on the schedule. */
export interface QueueFilter {
  doctorKey: string;
  doctorName: string;
  hour: number;
  day: string;
}

type Standing = 'open' | 'done' | 'dropped';

export interface QueueEntry {
  appointment: Appointment;
  standing: Standing;
  /** "#1", or "—" for whoever no longer waits. */
  position: string;
}

const STANDINGS: Record<string, Standing> = {
  completed: 'done',
  no_show: 'dropped',
  cancelled: 'dropped',
  rescheduled: 'dropped',
};
/**
 * The place in this list is the first sort key, so finished and dropped rows come after everyone
 * still open.
 */
const ORDER: readonly Standing[] = ['open', 'done', 'dropped'];

const isBookedFor = (day: string) => (appointment: Appointment) => dayOf(appointment) === day;

/**
 * A requeue moment wins over the booking moment. Without a readable date the row gets infinity and
 * goes to the end of its group.
 */
const joinedAt = ({ requeuedAt, createdAt, scheduledDate }: Appointment): number =>
  parseMoment(requeuedAt || createdAt || scheduledDate)?.getTime() ?? Number.POSITIVE_INFINITY;

/** First come, first served: whoever was not there when called waits behind those who booked before that. */
export function queueEntries(rows: readonly Appointment[], day: string, filter?: QueueFilter): QueueEntry[] {
  // Refusal and death outweigh the status, and a status missing from STANDINGS counts as open.
  const standingOf = (row: Appointment) =>
    isRefusedBooking(row) || isLeftByDeath(row) ? 'dropped' : (STANDINGS[row.status] ?? 'open');
  const own = rows.filter(isBookedFor(day)).filter(row => {
    // A filter chosen for another day is ignored, so changing the day shows the whole queue again.
    if (filter?.day !== day) return true;
    return doctorKeyOf(row) === filter.doctorKey && startOf(row)?.getHours() === filter.hour;
  });
  // Counted after sorting and for open rows alone: two open rows and one completed give #1, #2 and
  // a dash.
  let place = 0;
  return own
    .map(appointment => ({ appointment, standing: standingOf(appointment), at: joinedAt(appointment) }))
    .sort((a, b) => ORDER.indexOf(a.standing) - ORDER.indexOf(b.standing) || a.at - b.at)
    .map(({ appointment, standing }) => ({
      appointment,
      standing,
      position: standing === 'open' ? `#${++place}` : '—',
    }));
}

const QUICK: readonly Exclude<Operation, 'cancel' | 'createPatient'>[] = [
  'checkIn',
  'start',
  'complete',
  'notAvailable',
  'noShow',
];

/** What can be done on the board itself; who is confirmed is checked in from the details. */
export const quickOperations = (appointment: Appointment, allowed: AppointmentActions): Operation[] =>
  QUICK.filter(
    operation => allowed[operation] && (operation !== 'checkIn' || appointment.status === 'scheduled'),
  );

export function ageText(since: string | undefined, now = timeNow().getTime()): string {
  const moment = parseMoment(since);
  if (!moment) return '';
  // Rounded down below an hour, but to the nearest unit above: 89 minutes give 1h, 90 give 2h. A
  // moment in the future reads "just now".
  const minutes = Math.floor((now - moment.getTime()) / 60_000);
  if (minutes < 1) return 'just now';
  if (minutes < 60) return `${minutes}m ago`;
  return minutes < 1440 ? `${Math.round(minutes / 60)}h ago` : `${Math.round(minutes / 1440)}d ago`;
}

/** The line under the name: the doctor, and since when the appointment stands. */
export function queueDetail(appointment: Appointment, now = timeNow().getTime()): string {
  const booked = ageText(appointment.createdAt, now);
  return [
    bedName(appointment),
    shownDoctor(appointment),
    appointment.requeuedAt && 'requeued',
    booked && `booked ${booked}`,
  ]
    .filter(Boolean)
    .join(' · ');
}

export const expectedAt = (appointment: Appointment): string => {
  const start = startOf(appointment);
  return start && !isForWholeDay(appointment) ? `Exp. ${formatTime(start)}` : '—';
};

export const filterLabel = ({ doctorName, hour }: QueueFilter): string =>
  `${doctorName} · ${twoDigits(hour)}:00–${twoDigits(hour + 1)}:00`;
