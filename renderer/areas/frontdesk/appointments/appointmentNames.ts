import { withDoctorTitle } from '#core/display/names';
import {
  type DateValue,
  formatDateTime,
  formatDay,
  formatTime,
  parseMoment,
  toIsoDay,
} from '#core/kit/dates';
import { patientNumber } from '#ui/people/patientFacts';
import { patientBirth } from '#ui/people/patientIdentity';
import type { Appointment } from '../services/appointment';
import { numbersOfNamesakes } from '../shared/namesakes';
import { formatGenderLabel } from '../shared/quick-view/quickViewTexts';

const NOT_ASSIGNED = 'Not Assigned';

/** Whoever sees the patient, with their title. */
export const resolveDoctorName = ({ doctorName }: Pick<Appointment, 'doctorName'>): string =>
  doctorName ? withDoctorTitle(doctorName) : NOT_ASSIGNED;

/** As the server names them; "Not Assigned" where it names nobody. */
export const shownDoctor = ({ doctorName }: Pick<Appointment, 'doctorName'>): string =>
  doctorName || NOT_ASSIGNED;

export const resolvePatientName = ({ patientName }: Pick<Appointment, 'patientName'>): string =>
  patientName || 'Unknown';

/** "Linda Hane · MRN000310": a name alone may be two people's. */
export const whoseAppointment = (appointment: Appointment): string =>
  [resolvePatientName(appointment), patientNumber(appointment)].filter(Boolean).join(' · ');

/** "Bed W-11", where a line has no room for the ward. */
export const bedName = ({ assignedBed }: Appointment): string =>
  formatBedLabel(assignedBed && { ...assignedBed, wardName: '' });

export function formatBedLabel(bed: Appointment['assignedBed']): string {
  if (!bed) return '';
  return [bed.bedNumber ? `Bed ${bed.bedNumber}` : 'Bed', bed.wardName].filter(Boolean).join(' · ');
}

/** Age and sex, which tell two people of one name apart. */
export const personFacts = ({ dateOfBirth, age, gender, patient }: Appointment): string[] => {
  const isKnown = dateOfBirth || age;
  return [
    isKnown ? patientBirth({ ...patient, dateOfBirth, age }) : '',
    gender ? formatGenderLabel(gender) : '',
  ];
};

const personOf = (appointment: Appointment) => {
  const { _id, patientId, veltoId, mrn, callerPhone } = appointment;
  const number = patientNumber({ mrn, veltoId }) || callerPhone;
  return { id: patientId || number || _id, name: resolvePatientName(appointment), number };
};

/** For lists that show names alone: the numbers of those who are called like somebody else in them. */
export const namesakesIn = (rows: readonly Appointment[]) => numbersOfNamesakes(rows, personOf);

/** When it begins, by the workstation's clock. */
export const startOf = ({ scheduledDate }: Pick<Appointment, 'scheduledDate'>): Date | undefined =>
  parseMoment(scheduledDate);

/** Booked for a day and not for an hour: kept as that day's midnight. */
export function isForWholeDay(appointment: { bookingType?: string; scheduledDate: string }): boolean {
  const start = startOf(appointment);
  return appointment.bookingType !== 'timed' && start?.getHours() === 0 && start.getMinutes() === 0;
}

/** "09:30", or "Any time". */
export const hourText = (appointment: Appointment): string =>
  isForWholeDay(appointment) ? 'Any time' : formatTime(startOf(appointment));

interface Booked {
  patientName?: string;
  doctorName?: string;
  startTime?: string;
}

/** "Mary Kila is booked for 5 Mar 2026, 09:30 with Dr. Drew Oala" */
export function bookedText(booking: Booked, bookingType?: string): string {
  const { patientName = 'The patient', doctorName, startTime = '' } = booking;
  const word = isForWholeDay({ scheduledDate: startTime, bookingType }) ? formatDay : formatDateTime;
  return `${patientName} is booked for ${word(startTime as DateValue, 'short')}${doctorName ? ` with ${doctorName}` : ''}`;
}

export const dayOf = (appointment: Appointment): string => {
  const start = startOf(appointment);
  return start ? toIsoDay(start) : '';
};

/** What tells one doctor's appointments from another's. */
export const doctorKeyOf = ({ doctorId, doctorName }: Appointment): string =>
  doctorId || doctorName || NOT_ASSIGNED;
