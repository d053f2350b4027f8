import type { LocalItemMarkers } from '#core/cache/localCache';
import { getUserDisplayName } from '#core/display/names';
import { asNumber, asText, type Fields, idOf, isRecord, recordsIn } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { code, flag, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';

/** Nothing more can happen to these. */
export const CLOSED_APPOINTMENT_STATUSES: readonly string[] = [
  'completed',
  'cancelled',
  'no_show',
  'rescheduled',
];

export type BookingType = 'timed' | 'queue';
export type Reminder = 'EMAIL' | 'SMS';

/** What a booking sends. */
export interface NewAppointment {
  /** The patient's record, not the platform ID. */
  patientId: string;
  /** The start, in UTC. */
  scheduledDate: string;
  type: string;
  /** Seen without a prior booking. */
  isWalkIn: boolean;
  durationMinutes: number;
  bookingType?: BookingType;
  facilityId?: string;
  /** The facility's name. */
  clinic?: string;
  /** The doctor's user. */
  providerId?: string;
  /** The session of the doctor's day that was chosen. */
  providerScheduleId?: string;
  /** A name, or from some forms the identifier. */
  department?: string;
  departmentId?: string;
  reasonForVisit?: string;
  mode?: string;
  patientCity?: string;
  patientEmail?: string;
  paymentMethod?: string;
  reminderPreferences?: Reminder[];
}

/** Somebody who booked by telephone and may not be a patient yet. */
export interface CallBooking {
  callerFirstName: string;
  callerLastName: string;
  callerGender: string;
  callerDob: string;
  callerPhone: string;
  /** "+" and digits. */
  callerPhoneCountryCode: string;
  callerVillage?: string;
  callerEmail?: string;
  providerId: string;
  providerScheduleId?: string;
  scheduledDate: string;
  bookingType: BookingType;
  durationMinutes: number;
  department: string;
  clinic: string;
  paymentMethod?: string;
  reminderPreferences?: Reminder[];
  facilityId?: string;
}

const IDENTIFIER = /^([0-9a-f]{24}|[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12})$/i;
/** The number on the patient's card: people read it, the servers' paths take none of them. */
const isCardNumber = (value: string) => /^VEL/i.test(value);

const nameFrom = (value: unknown): string => {
  const name = asText(value).trim();
  return IDENTIFIER.test(name) ? '' : name;
};

/** Servers hold a person as a name, or as a record whose name may stand in the account. */
function nameOfPerson(person: unknown): string {
  if (!isRecord(person)) return nameFrom(person);
  const { user, userInfo, userData } = person;
  for (const holder of [person, user, userInfo, userData].filter(isRecord)) {
    const { firstName, lastName, name, fullName, displayName } = holder;
    const found =
      nameFrom(getUserDisplayName({ firstName, lastName, name, fullName })) || nameFrom(displayName);
    if (found) return found;
  }
  return '';
}

const NO_NAMES = ['Not Assigned', 'Unassigned'];
const DOCTORS = ['doctor', 'provider', 'assignedDoctor'];
const DOCTOR_NAMES = ['doctorName', 'providerName', 'assignedDoctorName'];
const DOCTOR_IDS = ['providerId', 'doctorId', 'assignedDoctorId', 'doctorID', 'assignedProviderId'];

const doctorNameIn = (appointment: Fields): string =>
  [...DOCTOR_NAMES, ...DOCTORS]
    .map(name => nameOfPerson(appointment[name]))
    .find(name => name !== '' && !NO_NAMES.includes(name)) ?? '';

/** Every identifier that is given for the doctor: of the account, the staff record or a profile. */
function doctorIdsIn(appointment: Fields): string[] {
  const given = DOCTORS.map(name => appointment[name]).flatMap(person =>
    isRecord(person)
      ? [person.userId, person._id, person.id, person.staffId, person.providerId].map(asText)
      : [asText(person)].filter(id => IDENTIFIER.test(id)),
  );
  const known = Array.isArray(appointment.doctorIds) ? appointment.doctorIds.map(asText) : [];
  const ids = [...DOCTOR_IDS.map(name => asText(appointment[name])), ...given, ...known];
  const isInner = (id: string) => IDENTIFIER.test(id);
  // Some servers put a name where the identifier belongs.
  return [...new Set([...ids.filter(isInner), ...ids.filter(Boolean)])];
}

const patientIn = (appointment: Fields): Fields =>
  [appointment.patient, appointment.patientId].find(isRecord) ?? {};

function patientNameIn(appointment: Fields): string {
  const { callerFirstName: firstName, callerLastName: lastName } = appointment;
  return (
    nameFrom(appointment.patientName) ||
    nameOfPerson(patientIn(appointment)) ||
    getUserDisplayName({ firstName: appointment.firstName, lastName: appointment.lastName }) ||
    nameFrom(appointment.name) ||
    getUserDisplayName({ firstName, lastName })
  );
}

/** The patient's record, by which other services know them; a number on a card names none. */
function patientIdIn(appointment: Fields): string {
  const { patient, patientId, patientID } = appointment;
  const ids = [isRecord(patient) ? idOf(patient) : '', idOf(patientId), patientID, patient].map(asText);
  return ids.find(id => id !== '' && !isCardNumber(id)) ?? '';
}

const cardNumberIn = (appointment: Fields): string => {
  const { mrn, veltoId, patientId } = patientIn(appointment);
  const numbers = [
    veltoId,
    mrn,
    patientId,
    appointment.veltoId,
    appointment.patientId,
    appointment.patientID,
  ];
  return numbers.map(value => asText(value).trim()).find(isCardNumber) ?? '';
};

/** The first field that holds a moment: some servers send the hour alone under one of these names. */
const moment =
  (...names: string[]) =>
  (record: Fields): string =>
    names.map(name => asText(record[name])).find(value => parseMoment(value) !== undefined) ?? '';

const SPELT: Readonly<Record<string, string>> = {
  noshow: 'no_show',
  checkedin: 'checked_in',
  inprogress: 'in_progress',
};
const status = code('status');
const type = code('type', 'appointmentType');
const marked = flag('isWalkIn');
const inOneWord = (words: string) => words.trim().replace(/[\s-]+/g, '_');

/** In small letters and one spelling: "Checked In", "checked-in" and "checkedin" are "checked_in". */
export function normaliseAppointmentStatus(appointment: Fields): string {
  const word = inOneWord(status(appointment));
  return SPELT[word] ?? word;
}

/** What is said of the wait in words, as "20 min". */
function waitIn({ time, waitTime, duration, waitMinutes }: Fields): number | undefined {
  const told = [time, waitTime, duration].map(asText).find(each => /^\s*\d+\s*min/i.test(each));
  return told ? Number.parseInt(told, 10) : asNumber(waitMinutes);
}

/** What screens know of an appointment, and under which names servers send it. */
export const appointmentOf = recordReader(
  'appointment',
  {
    patientId: patientIdIn,
    patientName: patientNameIn,
    /** As far as the appointment brings the record along. */
    patient: patientIn,
    veltoId: cardNumberIn,
    mrn: text('patient.mrn', 'mrn'),
    dateOfBirth: text('patient.dateOfBirth', 'patient.dob', 'dateOfBirth', 'dob', 'callerDob'),
    /** As somebody stated it, where no day of birth is known. */
    age: text('patientAge', 'patient.age', 'age'),
    gender: text('patient.gender', 'gender', 'callerGender'),
    picture: text(
      ...['patientAvatar', 'avatar', 'profilePhoto', 'profilePicture', 'picture'],
      ...['avatar', 'profilePhoto', 'profilePicture', 'photo'].map(name => `patient.${name}`),
    ),
    isDeceased: appointment => {
      const { isDeceased, deceasedDate } = patientIn(appointment);
      return [isDeceased, appointment.isDeceased].includes(true) || Boolean(deceasedDate);
    },
    /** The doctor's user, which bookings name. */
    doctorId: appointment => doctorIdsIn(appointment)[0] ?? '',
    doctorIds: doctorIdsIn,
    /** Without a title of ours; empty when nobody is named. */
    doctorName: doctorNameIn,
    nurseId: reference('nurseId', 'nurse'),
    status: normaliseAppointmentStatus,
    type,
    mode: code('mode', 'appointmentMode'),
    /** "timed", or "queue" for who waits for their turn. */
    bookingType: code('bookingType'),
    isWalkIn: appointment => marked(appointment) || /^walk_?in$/.test(inOneWord(type(appointment))),
    /** A call-in booking whose caller is not yet a patient. */
    isProvisional: flag('isProvisional'),
    callerFirstName: text('callerFirstName'),
    callerLastName: text('callerLastName'),
    callerPhone: text('callerPhone'),
    callerPhoneCountryCode: text('callerPhoneCountryCode'),
    callerVillage: text('callerVillage'),
    /** When the desk made the caller a patient. */
    confirmedAt: text('confirmedAt'),
    /** The start, in UTC. */
    scheduledDate: moment(
      ...['startTime', 'scheduledDate', 'scheduledAt', 'scheduled_at', 'appointmentDate'],
      ...['scheduledTime', 'startDate', 'date'],
    ),
    endTime: moment('endTime', 'toTime'),
    /** The hour in words, of an appointment whose start is no moment. */
    appointmentTime: text('appointmentTime', 'scheduledTime', 'time', 'startTime'),
    durationMinutes: number('durationMinutes', 'duration'),
    waitMinutes: waitIn,
    department: text('department.name', 'department', 'departmentName'),
    departmentId: reference('departmentId', 'department._id', 'department.id'),
    clinic: text('clinic.name', 'clinic'),
    facilityId: reference('facilityId', 'facility'),
    room: text('roomNumber', 'room.name', 'room'),
    assignedBed: ({ assignedBed }) =>
      isRecord(assignedBed)
        ? { bedNumber: asText(assignedBed.bedNumber), wardName: asText(assignedBed.wardName) }
        : undefined,
    /** By which people speak of it. */
    number: text('appointmentNumber'),
    reasonForVisit: text('reasonForVisit', 'reason', 'notes'),
    /** What was done or advised. */
    notes: text('notes', 'treatmentAdvised'),
    /** Written down as it was completed. */
    condition: text('condition'),
    treatmentAdvised: text('treatmentAdvised'),
    patientInstructions: text('patientInstructions'),
    /** As it was said when it was booked. */
    paymentMethod: text('paymentMethod'),
    reminders: ({ reminderPreferences }): string[] =>
      Array.isArray(reminderPreferences) ? reminderPreferences.map(asText) : [],
    email: text('patientEmail', 'callerEmail'),
    createdAt: text('createdAt', 'bookedAt'),
    checkedInAt: text('checkedInAt'),
    startedAt: text('startedAt'),
    requeuedAt: text('requeuedAt'),
    /** When it was to be before somebody moved it, and why they did. */
    rescheduledFrom: moment('rescheduledFrom'),
    rescheduleReason: text('rescheduleReason'),
    updatedAt: text('updatedAt'),
  },
  'queue',
  'schedule',
);
export interface Appointment extends RecordBy<typeof appointmentOf>, Omit<LocalItemMarkers, '_id' | 'id'> {}

/** A stretch of a doctor's working day, "HH:MM" to "HH:MM". */
export interface DoctorSession {
  id?: string;
  startTime?: string;
  endTime?: string;
}

const nameOfDoctor = text('name', 'fullName', 'doctorName');

/** One doctor on one day. */
export const doctorAvailabilityOf = recordReader('doctor', {
  /** The doctor's account, which appointments name; `_id` is the staff record. */
  doctorId: reference('doctorId', 'userId', 'providerId', 'user', 'id', '_id'),
  name: (doctor): string => nameOfDoctor(doctor) || getUserDisplayName(doctor),
  specialization: text('specialty', 'specialization'),
  departmentId: reference('departmentId', 'department._id', 'department.id'),
  facilityId: reference('facilityId', 'facility'),
  date: text('date'),
  status: text('status'),
  isOnLeave: flag('isOnLeave'),
  leaveReason: text('leaveReason'),
  /** Where nobody says otherwise, the doctor is there. */
  isWorkingDay: ({ isWorkingDay }) => isWorkingDay !== false,
  /** False for a doctor whose hours nobody has entered: that says nothing about the day. */
  hasSchedule: ({ hasSchedule }) => hasSchedule !== false,
  sessions: ({ sessions }): DoctorSession[] => recordsIn(sessions),
  patientsToday: number('patientsToday', 'appointmentsToday', 'booked'),
});
export type DoctorAvailability = RecordBy<typeof doctorAvailabilityOf>;

/** What a write answers: the appointment as far as the server told, and whether it only waits on this device. */
export const writtenAppointment = (answer: unknown): Appointment => ({
  ...appointmentOf.written(answer),
  ...(isRecord(answer) && answer._offlineQueued === true && { _offlineQueued: true }),
});
