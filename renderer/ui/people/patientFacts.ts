import { getUserDisplayName, type NamedPerson } from '#core/display/names';
import { asNumber, asText, firstOf } from '#core/kit/answers';
import { ageInMonths, type DateValue, dateOnly, parseDay, parseMoment } from '#core/kit/dates';

export { patientNumber } from '#core/display/names';

/** What lists know of a patient; servers fill different fields. */
export interface PatientLike extends NamedPerson {
  patientName?: unknown;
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

export const patientName = (patient: PatientLike): string =>
  getUserDisplayName(patient) || asText(patient.patientName).trim() || 'Unknown patient';

/** "34 y", for small children "7 mo" or "12 d", "≈ 45 y" where the age is a guess, or an empty text. */
export function patientAge(patient: PatientLike, now = new Date()): string {
  const born = firstOf(patient.dateOfBirth, patient.dob) as DateValue;
  // The dead grow no older.
  const on = parseMoment(patient.deceasedDate as DateValue) ?? now;
  const months = ageInMonths(born, on);
  const years = months === undefined ? asNumber(patient.age) : Math.floor(months / 12);
  if (years === undefined) return asText(patient.age);
  if (patient.dateOfBirthEstimated || patient.isDobEstimated || patient.isEstimatedAge) return `≈ ${years} y`;
  if (months === undefined || months >= 24) return `${years} y`;
  if (months > 0) return `${months} mo`;
  const days = (parseDay(on)!.getTime() - parseDay(dateOnly(born))!.getTime()) / 86_400_000;
  // A change of the clock makes a day longer or shorter.
  return `${Math.round(days)} d`;
}
