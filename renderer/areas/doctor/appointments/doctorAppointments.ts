import { type Appointment, isOfDeceased } from '#areas/frontdesk/services/appointment';
import { getUserDisplayName } from '#core/display/names';
import { asNumber, asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { type DateValue, parseMoment, today, toIsoDay } from '#core/kit/dates';

export const APPOINTMENT_DATE_FILTERS = [
  { value: 'today', label: "Today's Appointments" },
  { value: 'upcoming', label: 'Upcoming Appointments' },
  { value: 'previous', label: 'Previous Appointments' },
  { value: 'all', label: 'All Appointments' },
] as const;
export type DateFilter = (typeof APPOINTMENT_DATE_FILTERS)[number]['value'];

const WAITING = 'Waiting';
/** How a doctor reads the states: whoever has not begun waits. */
export const APPOINTMENT_STATUS_LABELS: Readonly<Record<string, string>> = {
  in_progress: 'In Progress',
  inprogress: 'In Progress',
  checked_in: WAITING,
  checkedin: WAITING,
  scheduled: WAITING,
  confirmed: WAITING,
  waiting: WAITING,
  completed: 'Completed',
  cancelled: 'Cancelled',
  no_show: 'No Show',
  noshow: 'No Show',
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

export const statusOf = ({ status }: Pick<Appointment, 'status'>): string =>
  asText(status)
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_');

const CLOSED = ['completed', 'cancelled', 'no_show', 'noshow'];
export const isClosed = (appointment: Appointment): boolean => CLOSED.includes(statusOf(appointment));

/** Nobody waits here any more: it is to be cancelled. */
export const isLeftByDeath = (appointment: Appointment): boolean =>
  isOfDeceased(appointment) && !isClosed(appointment);

/** What comes next for somebody who has an appointment. */
export function nextStep(appointment: Appointment): AppointmentStep | undefined {
  const status = statusOf(appointment);
  const isAlive = !isOfDeceased(appointment);
  if (isAlive && ['', 'scheduled', 'confirmed'].includes(status)) return 'checkIn';
  if (isAlive && ['checked_in', 'checkedin'].includes(status)) return 'start';
  return ['in_progress', 'inprogress'].includes(status) ? 'complete' : undefined;
}

/** "Dr. Ann  Lee" and "ann lee" are one doctor. */
export const normaliseDoctorName = (name: unknown): string =>
  asText(name)
    .replace(/^\s*dr\.?\s+/i, '')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase();

const IDS = ['id', '_id', 'userId', 'doctorId', 'staffId', 'providerId', 'profileUserId'];
const IDENTIFIER = /^[0-9a-f-]{24,36}$/i;

export interface DoctorIdentity {
  ids: ReadonlySet<string>;
  name: string;
}

export const identityOf = (user: Fields): DoctorIdentity => ({
  ids: new Set(IDS.map(field => asText(user[field])).filter(Boolean)),
  name: normaliseDoctorName(user.fullName || user.name || getUserDisplayName(user)),
});

const identifiersOf = (doctor: Fields) =>
  [doctor._id, doctor.id, doctor.userId, doctor.providerId].map(asText).filter(Boolean);

/**
 * With the identifiers that the directory has of this doctor. A name tells whose an appointment is only while no
 * colleague has the same.
 */
export function knownAs(me: DoctorIdentity, doctors: readonly Fields[]): DoctorIdentity {
  const named = doctors.filter(doctor => me.name !== '' && normaliseDoctorName(doctor.name) === me.name);
  const own =
    doctors.find(doctor => identifiersOf(doctor).some(id => me.ids.has(id))) ??
    (named.length === 1 ? named[0] : undefined);
  return {
    ids: new Set([...me.ids, ...(own ? identifiersOf(own) : [])]),
    name: named.length > 1 ? '' : me.name,
  };
}

const doctorsOf = (row: Appointment) => [row.doctor, row.provider, row.assignedDoctor];

/** Whether an appointment is this doctor's: by its identifiers; by the name only where it has none. */
export function isMine(row: Appointment, { ids, name }: DoctorIdentity): boolean {
  const given = doctorsOf(row).flatMap(each =>
    isRecord(each)
      ? [each._id, each.id, each.userId, each.providerId]
      : IDENTIFIER.test(asText(each))
        ? [each]
        : [],
  );
  const own = [row.providerId, row.doctorId, row.assignedDoctorId, ...given].map(asText).filter(Boolean);
  if (own.length > 0) return own.some(id => ids.has(id));
  const names = [
    row.doctorName,
    row.providerName,
    ...doctorsOf(row).flatMap(each => (isRecord(each) ? [each.name, each.fullName] : [each])),
  ];
  return name !== '' && names.some(each => normaliseDoctorName(each) === name);
}

export const momentOf = (row: Appointment): Date | undefined =>
  parseMoment(
    firstOf(row.appointmentDate, row.scheduledDate, row.scheduledAt, row.scheduled_at, row.date) as DateValue,
  );

/** Whether what this device added belongs to the list that is shown. */
export function fitsList(row: Appointment, filter: DateFilter, status: string): boolean {
  if (status !== 'all' && statusOf(row) !== status) return false;
  const moment = momentOf(row);
  if (filter === 'all' || !moment) return true;
  const day = toIsoDay(moment);
  if (filter === 'today') return day === today();
  return filter === 'upcoming' ? day > today() : day < today();
}

const patientIn = ({ patient }: Appointment): Fields => (isRecord(patient) ? patient : {});

export function patientNameOf(row: Appointment): string {
  const patient = patientIn(row);
  const parts = [patient.firstName, patient.lastName].map(asText).filter(Boolean).join(' ');
  return asText(row.patientName) || asText(patient.name) || parts || asText(row.name) || 'Unknown';
}

/** Name, number and birth, as lists of patients read them. */
export function patientOf(row: Appointment): Fields {
  const patient = patientIn(row);
  const { veltoId, mrn } = patient;
  return {
    _id: idOf(patient) || asText(firstOf(row.patientId, row.patient)),
    name: patientNameOf(row),
    mrn,
    veltoId: firstOf(veltoId, row.veltoId),
    dateOfBirth: firstOf(patient.dateOfBirth, patient.dob, row.dateOfBirth),
    age: firstOf(patient.age, row.age),
    gender: patient.gender,
    type: 'OPD',
  };
}

export const pictureOf = (row: Appointment): string | undefined => {
  const patient = patientIn(row);
  const own = [row.avatar, row.profilePhoto, row.profilePicture];
  return (
    asText(firstOf(...own, patient.avatar, patient.profilePhoto, patient.profilePicture, patient.photo)) ||
    undefined
  );
};

const withTitle = (name: string) => (/^dr\.\s?/i.test(name) ? name : `Dr. ${name}`);

export function doctorNameOf(row: Appointment, user: Fields): string {
  const named = doctorsOf(row).map(each => {
    if (!isRecord(each)) return IDENTIFIER.test(asText(each)) ? '' : asText(each);
    return asText(each.name) || asText(each.fullName) || getUserDisplayName(each);
  });
  const name = firstOf(...named, asText(row.providerName), asText(row.doctorName), getUserDisplayName(user));
  return name ? withTitle(name) : 'Unassigned';
}

/** Minutes since somebody came, or as the server says it. */
export function waitOf(row: Appointment, now = Date.now()): number | undefined {
  const text = [row.time, row.waitTime, row.duration].map(asText).find(each => /^\s*\d+\s*min/i.test(each));
  if (text) return Number.parseInt(text, 10);
  const came = parseMoment(row.checkedInAt);
  if (!came || !['checked_in', 'checkedin', 'waiting'].includes(statusOf(row))) return undefined;
  return Math.max(0, Math.floor((now - came.getTime()) / 60_000));
}

export const waitColor = (minutes: number): string =>
  minutes <= 20 ? 'good' : minutes <= 30 ? 'warning' : 'critical';

export function waitText(minutes: number): string {
  if (minutes <= 0) return '0 min';
  const hours = Math.floor(minutes / 60);
  const rest = minutes % 60;
  if (hours === 0) return `${rest} min`;
  return rest === 0 ? `${hours} hr` : `${hours} hr ${rest} min`;
}

const RANKS = [
  ['in_progress', 'inprogress'],
  ['checked_in', 'checkedin'],
];
const rankOf = (row: Appointment) => {
  const at = RANKS.findIndex(statuses => statuses.includes(statusOf(row)));
  return at < 0 ? RANKS.length : at;
};

const USUAL_MINUTES = 30;

export interface QueueEntry {
  appointment: Appointment;
  name: string;
  /** Until their turn, in minutes. */
  wait: number;
}

/** The queue in the order of its turns, each with the time that those before will take. */
export function queueOf(rows: readonly Appointment[], now = Date.now()): QueueEntry[] {
  let ahead = 0;
  return rows
    .filter(row => !isClosed(row) && !isOfDeceased(row))
    .toSorted((a, b) => rankOf(a) - rankOf(b))
    .map((appointment, index) => {
      const wait = index === 0 ? 0 : ahead;
      const minutes = asNumber(firstOf(appointment.durationMinutes, appointment.duration)) || USUAL_MINUTES;
      const began = parseMoment(
        firstOf(appointment.startedAt, appointment.startTime, appointment.updatedAt) as DateValue,
      );
      const isFirstUnderWay = index === 0 && rankOf(appointment) === 0;
      const gone = isFirstUnderWay && began ? Math.floor((now - began.getTime()) / 60_000) : 0;
      ahead += Math.max(0, minutes - Math.max(0, gone));
      return { appointment, name: patientNameOf(appointment), wait };
    });
}
