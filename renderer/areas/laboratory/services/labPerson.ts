import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, firstOf, inside, isRecord } from '#core/kit/answers';

const IDENTIFIER = /^FHIR-|^(\w+\/)?([0-9a-f]{8}-[0-9a-f-]{27}|[0-9a-f]{24})$/i;
export const isIdentifier = (text: string): boolean => IDENTIFIER.test(text.trim());

/** The first of these that names somebody: a text, or a record with a name. An identifier is no name. */
export function nameIn(...values: unknown[]): string {
  for (const value of values) {
    const name = isRecord(value)
      ? getUserDisplayName(value) || asText(firstOf(value.display, value.text))
      : asText(value);
    if (name.trim() && !isIdentifier(name)) return name.trim();
  }
  return '';
}

/** Whose a request, a sample or a result is, as far as the laboratory's servers tell it. */
export interface LabPerson {
  name: string;
  /** Every number that came with it; some are identifiers that nobody reads. */
  numbers: readonly string[];
  /** The hospital's number, which stands on wristbands. */
  mrn: string;
  dateOfBirth: string;
  /** Reckoned from an age that somebody stated. */
  dateOfBirthEstimated: boolean;
  age: string;
  gender: string;
  avatar: string;
  isDeceased: boolean;
  deceasedDate: string;
}

export function labPersonOf(record: Fields): LabPerson {
  const patient = inside(record.patient);
  const text = (...values: unknown[]) => asText(firstOf(...values)).trim();
  const numbers = [patient.mrn, patient.veltoId, patient.patientMrn, record.veltoId, record.patientMrn]
    .map(number => asText(number).trim())
    .filter(Boolean);
  return {
    name: nameIn(record.patientName, record.patient, record.patientDisplay, record.subject),
    numbers: [...new Set(numbers)],
    mrn: numbers.find(number => /^MRN/i.test(number)) ?? text(patient.mrn, record.patientMrn),
    dateOfBirth: text(patient.dateOfBirth, patient.dob, record.dateOfBirth, record.patientDateOfBirth),
    dateOfBirthEstimated: [patient, record].some(each => each.dateOfBirthEstimated === true),
    age: text(patient.age, record.patientAge),
    gender: text(patient.gender, patient.sex, record.patientGender, record.gender),
    avatar: text(patient.profilePhoto, patient.avatar, patient.profilePicture, record.patientAvatar),
    isDeceased: patient.isDeceased === true || record.isDeceased === true,
    deceasedDate: text(patient.deceasedDate, record.deceasedDate),
  };
}
