import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import {
  type DateValue,
  formatDateTime,
  formatDay,
  formatTime,
  parseMoment,
  toIsoDay,
} from '#core/kit/dates';
import { patientAge, patientNumber } from '#ui/people/patientFacts';
import type { SentAppointment } from '../services/appointment';
import { numbersOfNamesakes } from '../shared/namesakes';
import { formatGenderLabel } from '../shared/quick-view/quickViewTexts';

const IDENTIFIER =
  /^([0-9a-f]{24}|[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12})$/i;

/** A name that a person can read; some servers put an identifier in its place. */
const nameFrom = (value: unknown): string => {
  const name = asText(value).trim();
  return IDENTIFIER.test(name) ? '' : name;
};

const fullName = ({ firstName, lastName }: Fields): string =>
  [firstName, lastName].map(asText).join(' ').trim();

function nameOfPerson(person: unknown): string {
  if (!isRecord(person)) return '';
  const { user, userInfo, userData } = person;
  for (const holder of [person, user, userInfo, userData].filter(isRecord)) {
    const name = firstOf(
      ...[holder.name, holder.fullName, holder.displayName, fullName(holder)].map(nameFrom),
    );
    if (name) return name;
  }
  return '';
}

export const NOT_ASSIGNED = 'Not Assigned';

/** Whoever sees the patient, with their title; "Not Assigned" when nobody is named. */
export function resolveDoctorName(appointment: SentAppointment): string {
  const { doctor, provider, assignedDoctor } = appointment;
  const { doctorName, providerName, assignedDoctorName } = appointment;
  const name = firstOf(
    ...[doctor, provider, assignedDoctor].map(nameOfPerson),
    ...[doctorName, providerName, assignedDoctorName, assignedDoctor, provider, doctor].map(nameFrom),
  );
  if (!name || name === NOT_ASSIGNED) return NOT_ASSIGNED;
  return /^dr\b/i.test(name) ? name : `Dr. ${name}`;
}

export const shownDoctor = (appointment: SentAppointment): string =>
  nameFrom(appointment.doctorName) || resolveDoctorName(appointment);

/** For sentences: empty when no doctor is named. */
export function knownDoctor(appointment: SentAppointment): string {
  const name = shownDoctor(appointment);
  return ['Unassigned', NOT_ASSIGNED].includes(name) ? '' : name;
}

export function resolvePatientName(appointment: SentAppointment): string {
  const { patientName, patient, name } = appointment;
  return (
    firstOf(asText(patientName).trim(), nameOfPerson(patient), fullName(appointment), asText(name)) ??
    'Unknown'
  );
}

export function formatBedLabel(bed: unknown): string {
  if (!isRecord(bed)) return '';
  const number = asText(bed.bedNumber);
  const ward = asText(bed.wardName);
  return [number ? `Bed ${number}` : 'Bed', ward].filter(Boolean).join(' · ');
}

/** The number that the patient knows; never an inner identifier. */
export function platformIdOf(appointment: SentAppointment): string {
  const patient = isRecord(appointment.patient) ? appointment.patient : {};
  const { veltoId, patientId, patientID } = appointment;
  const known = [patient.mrn, patient.veltoId, patient.patientId, veltoId, patientId, patientID];
  return known.map(value => asText(value).trim()).find(text => /^VEL[a-z0-9-]+$/i.test(text)) ?? '—';
}

/** Age and sex, which tell two people of one name apart. */
export const personFacts = ({ patient, callerDob, callerGender }: SentAppointment): string[] => {
  const person = isRecord(patient) ? patient : { dateOfBirth: callerDob, gender: callerGender };
  const { dateOfBirth, dob, gender } = person as Fields;
  const born = formatDay(firstOf(dateOfBirth, dob) as DateValue, 'short', '');
  return [born && `${born} (${patientAge(person)})`, gender ? formatGenderLabel(gender) : ''];
};

/** The patient's record, by which other services know them. */
export const patientRecordOf = ({ patientId, patient }: SentAppointment): string =>
  asText(patientId) || (isRecord(patient) ? idOf(patient) : '');

const personOf = (appointment: SentAppointment) => {
  const { veltoId, patient, callerPhone } = appointment;
  const number = patientNumber({ veltoId, ...(isRecord(patient) && patient) }) || asText(callerPhone);
  return {
    id: patientRecordOf(appointment) || number || idOf(appointment),
    name: resolvePatientName(appointment),
    number,
  };
};

/** For lists that show names alone: the numbers of those who are called like somebody else in them. */
export const namesakesIn = (rows: readonly SentAppointment[]) => numbersOfNamesakes(rows, personOf);

/** When it begins, by the workstation's clock. */
export const startOf = ({ startTime, scheduledDate, date }: SentAppointment): Date | undefined =>
  parseMoment(firstOf(startTime, scheduledDate, date));

/** Booked for a day and not for an hour: kept as that day's midnight. */
export function isForWholeDay(appointment: SentAppointment): boolean {
  const start = startOf(appointment);
  return appointment.bookingType !== 'timed' && start?.getHours() === 0 && start.getMinutes() === 0;
}

/** "09:30", or "Any time". */
export const hourText = (appointment: SentAppointment): string =>
  isForWholeDay(appointment) ? 'Any time' : formatTime(startOf(appointment));

/** "Mary Kila is booked for 5 Mar 2026, 09:30 with Dr. Drew Oala" */
export function bookedText(
  booking: Partial<SentAppointment>,
  bookingType?: SentAppointment['bookingType'],
): string {
  const { patientName = 'The patient', startTime } = booking;
  const word = isForWholeDay({ startTime, bookingType }) ? formatDay : formatDateTime;
  const doctor = knownDoctor(booking);
  return `${patientName} is booked for ${word(startTime, 'short')}${doctor && ` with ${doctor}`}`;
}

export const dayOf = (appointment: SentAppointment): string => {
  const start = startOf(appointment);
  return start ? toIsoDay(start) : '';
};

const idIn = (value: unknown): string => (isRecord(value) ? asText(firstOf(value.id, value._id)) : '');

/** What tells one doctor's appointments from another's. */
export const doctorKeyOf = (appointment: SentAppointment): string => {
  const { providerId, doctorId, doctor, provider, doctorName } = appointment;
  const ids = [providerId, doctorId].map(asText);
  return firstOf(...ids, idIn(doctor), idIn(provider), doctorName) ?? resolveDoctorName(appointment);
};

/** The doctor's identifier, or nothing for one who is known by name only. */
export const doctorIdOf = ({ doctorId, providerId, doctor, provider }: SentAppointment): string =>
  firstOf(asText(doctorId), asText(providerId), idIn(doctor), idIn(provider)) ?? '';
