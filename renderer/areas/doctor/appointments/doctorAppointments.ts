import {
  type Appointment,
  CLOSED_APPOINTMENT_STATUSES,
  type DoctorAvailability,
} from '#areas/frontdesk/services/appointment';
import { getUserDisplayName, withDoctorTitle, withoutDoctorTitle } from '#core/display/names';
import { serverNow } from '#core/http/serverTime';
import { asText, type Fields } from '#core/kit/answers';
import { parseMoment, timeNow, today, toIsoDay } from '#core/kit/dates';

export const APPOINTMENT_DATE_FILTERS = [
  { value: 'today', label: "Today's Appointments" },
  { value: 'upcoming', label: 'Upcoming Appointments' },
  { value: 'previous', label: 'Previous Appointments' },
  { value: 'all', label: 'All Appointments' },
] as const;
export type DateFilter = (typeof APPOINTMENT_DATE_FILTERS)[number]['value'];

/** As the front desk says it: whoever has only booked does not wait in the corridor. */
export const APPOINTMENT_STATUS_LABELS: Readonly<Record<string, string>> = {
  in_progress: 'In Progress',
  checked_in: 'Checked in',
  scheduled: 'Scheduled',
  confirmed: 'Confirmed',
  waiting: 'Waiting',
  completed: 'Completed',
  cancelled: 'Cancelled',
  no_show: 'No Show',
  paused: 'Paused',
};

export const STATUS_FILTERS = [
  { value: 'all', label: 'All statuses' },
  { value: 'scheduled', label: 'Scheduled' },
  { value: 'checked_in', label: 'Checked in' },
  { value: 'in_progress', label: 'In progress' },
  { value: 'completed', label: 'Completed' },
  { value: 'cancelled', label: 'Cancelled' },
  { value: 'no_show', label: 'No show' },
];

/** The state that each step leads to. */
export const APPOINTMENT_ACTION_STATUS = {
  checkIn: 'checked_in',
  start: 'in_progress',
  complete: 'completed',
} as const;
export type AppointmentStep = keyof typeof APPOINTMENT_ACTION_STATUS;

export const isClosed = ({ status }: Pick<Appointment, 'status'>): boolean =>
  CLOSED_APPOINTMENT_STATUSES.includes(status);

/** Nobody waits here any more: it is to be cancelled. */
export const isLeftByDeath = (appointment: Pick<Appointment, 'status' | 'isDeceased'>): boolean =>
  appointment.isDeceased && !isClosed(appointment);

/** What comes next for somebody who has an appointment. */
export function nextStep({
  status,
  isDeceased,
}: Pick<Appointment, 'status' | 'isDeceased'>): AppointmentStep | undefined {
  if (!isDeceased && ['', 'scheduled', 'confirmed'].includes(status)) return 'checkIn';
  if (!isDeceased && status === 'checked_in') return 'start';
  return status === 'in_progress' ? 'complete' : undefined;
}

/** "Dr. Ann  Lee" and "ann lee" are one doctor. */
export const normaliseDoctorName = (name: unknown): string =>
  withoutDoctorTitle(name).replace(/\s+/g, ' ').toLowerCase();

const IDS = ['id', '_id', 'userId', 'doctorId', 'staffId', 'providerId', 'profileUserId'];

export interface DoctorIdentity {
  ids: ReadonlySet<string>;
  name: string;
}

export const identityOf = (user: Fields): DoctorIdentity => ({
  ids: new Set(IDS.map(field => asText(user[field])).filter(Boolean)),
  name: normaliseDoctorName(user.fullName || user.name || getUserDisplayName(user)),
});

type KnownDoctor = Pick<DoctorAvailability, '_id' | 'doctorId' | 'name'>;
const identifiersOf = ({ _id, doctorId }: KnownDoctor) => [_id, doctorId].filter(Boolean);

/**
 * With the identifiers that the directory has of this doctor. A name tells whose an appointment is only while no
 * colleague has the same.
 */
export function knownAs(me: DoctorIdentity, doctors: readonly KnownDoctor[]): DoctorIdentity {
  const named = doctors.filter(doctor => me.name !== '' && normaliseDoctorName(doctor.name) === me.name);
  const own =
    doctors.find(doctor => identifiersOf(doctor).some(id => me.ids.has(id))) ??
    (named.length === 1 ? named[0] : undefined);
  return {
    ids: new Set([...me.ids, ...(own ? identifiersOf(own) : [])]),
    name: named.length > 1 ? '' : me.name,
  };
}

/** Whether an appointment is this doctor's: by its identifiers; by the name only where it has none. */
export function isMine(
  { doctorIds, doctorName }: Pick<Appointment, 'doctorIds' | 'doctorName'>,
  { ids, name }: DoctorIdentity,
): boolean {
  if (doctorIds.length > 0) return doctorIds.some(id => ids.has(id));
  return name !== '' && normaliseDoctorName(doctorName) === name;
}

export const momentOf = ({ scheduledDate }: Pick<Appointment, 'scheduledDate'>): Date | undefined =>
  parseMoment(scheduledDate);

/** Whether what this device added belongs to the list that is shown. */
export function fitsList(row: Appointment, filter: DateFilter, status: string): boolean {
  if (status !== 'all' && row.status !== status) return false;
  const moment = momentOf(row);
  if (filter === 'all' || !moment) return true;
  const day = toIsoDay(moment);
  if (filter === 'today') return day === today();
  return filter === 'upcoming' ? day > today() : day < today();
}

export const patientNameOf = ({ patientName }: Pick<Appointment, 'patientName'>): string =>
  patientName || 'Unknown';

/** Name, number and birth, as lists of patients read them. */
export const patientOf = (row: Appointment): Fields => ({
  _id: row.patientId,
  name: patientNameOf(row),
  mrn: row.mrn,
  veltoId: row.veltoId,
  dateOfBirth: row.dateOfBirth,
  age: row.age,
  gender: row.gender,
  type: 'OPD',
});

export function doctorNameOf({ doctorName }: Pick<Appointment, 'doctorName'>, user: Fields): string {
  const name = doctorName || getUserDisplayName(user);
  return withDoctorTitle(name) || 'Unassigned';
}

/** Minutes since somebody came, or as the server says it where it does not tell when that was. */
export function waitOf(row: Appointment, now = serverNow().getTime()): number | undefined {
  const came = parseMoment(row.checkedInAt);
  if (!came) return row.waitMinutes;
  if (!['checked_in', 'waiting'].includes(row.status)) return undefined;
  return Math.max(0, Math.floor((now - came.getTime()) / 60_000));
}

/** By how long they were kept waiting: nobody is late for whom the time of the appointment has not come yet. */
export function waitColor(row: Appointment, now = serverNow().getTime()): string {
  const due = row.isWalkIn ? undefined : momentOf(row)?.getTime();
  const minutes = Math.min(waitOf(row, now) ?? 0, due === undefined ? Infinity : (now - due) / 60_000);
  return minutes <= 20 ? 'good' : minutes <= 30 ? 'warning' : 'critical';
}

export function waitText(minutes: number): string {
  if (minutes <= 0) return '0 min';
  const hours = Math.floor(minutes / 60);
  const rest = minutes % 60;
  if (hours === 0) return `${rest} min`;
  return rest === 0 ? `${hours} hr` : `${hours} hr ${rest} min`;
}

const RANKS = ['in_progress', 'checked_in'];
const rankOf = ({ status }: Pick<Appointment, 'status'>) =>
  RANKS.includes(status) ? RANKS.indexOf(status) : RANKS.length;

const USUAL_MINUTES = 30;

export interface QueueEntry {
  appointment: Appointment;
  name: string;
  /** Until their turn, in minutes. */
  wait: number;
}

/** The queue in the order of its turns, each with the time that those before will take. */
export function queueOf(rows: readonly Appointment[], now = timeNow().getTime()): QueueEntry[] {
  let ahead = 0;
  return rows
    .filter(row => !isClosed(row) && !row.isDeceased)
    .toSorted((a, b) => rankOf(a) - rankOf(b))
    .map((appointment, index) => {
      const wait = index === 0 ? 0 : ahead;
      const minutes = appointment.durationMinutes || USUAL_MINUTES;
      const began = parseMoment(appointment.startedAt || appointment.scheduledDate || appointment.updatedAt);
      const isFirstUnderWay = index === 0 && rankOf(appointment) === 0;
      const gone = isFirstUnderWay && began ? Math.floor((now - began.getTime()) / 60_000) : 0;
      ahead += Math.max(0, minutes - Math.max(0, gone));
      return { appointment, name: patientNameOf(appointment), wait };
    });
}
