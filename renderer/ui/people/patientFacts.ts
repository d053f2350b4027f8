import { ageText, statedAge } from '#core/display/ages';
import { withUnit } from '#core/display/measures';
import { getUserDisplayName, type NamedPerson } from '#core/display/names';
import { asNumber, asText, firstOf } from '#core/kit/answers';
import { ageOf, type DateValue, parseMoment, timeNow } from '#core/kit/dates';

export { patientNumber } from '#core/display/names';

/** What lists know of a patient; servers fill different fields. */
export interface PatientLike extends NamedPerson {
  patientName?: unknown;
  displayName?: unknown;
  mrn?: unknown;
  veltoId?: unknown;
  patientId?: unknown;
  hospitalNumber?: unknown;
  dateOfBirth?: unknown;
  dob?: unknown;
  age?: unknown;
  dateOfBirthEstimated?: unknown;
  isDobEstimated?: unknown;
  isEstimatedAge?: unknown;
  deceasedDate?: unknown;
}

/** A newborn has no first name yet: its whole one says whose baby it is. */
export const patientName = (patient: PatientLike): string =>
  getUserDisplayName({ ...patient, fullName: patient.fullName || patient.displayName }) ||
  asText(patient.patientName).trim() ||
  'Unknown patient';

/** "34 y", for small children "7 mo" or "12 d", "≈ 45 y" where the age is a guess, or an empty text. */
export function patientAge(patient: PatientLike, now = timeNow()): string {
  const born = firstOf(patient.dateOfBirth, patient.dob) as DateValue;
  // The dead grow no older.
  const on = parseMoment(patient.deceasedDate as DateValue) ?? now;
  const years = ageOf(born, on) ?? asNumber(patient.age);
  const isGuess = patient.dateOfBirthEstimated || patient.isDobEstimated || patient.isEstimatedAge;
  // Of a child in its first year the months count, also guessed ones.
  const guessed = years ? withUnit(years, 'y') : ageText(born, on);
  if (isGuess && guessed) return `≈\u00a0${guessed}`;
  return ageText(born, on) || statedAge(patient.age);
}
