/*
 * Turns patients and differences between paper and record into single lines of text for the
 * patient card. These are pure functions without state; parts that are missing are either dropped
 * or shown as a dash.
 */
import { formatDay } from '#core/kit/dates';
import type { PaperDifference, PatientCheck, PossiblePatient } from '../../../services/documentReviewRecord';

/**
 * Drops undefined and empty parts before joining, so a missing middle name leaves no double space.
 */
const named = (...names: (string | undefined)[]) => names.filter(Boolean).join(' ');

export function patientLine(patient: NonNullable<PatientCheck['patient']>): string {
  // Birth date and gender keep their place with a dash when unknown; the other parts vanish
  // together with their separator. Cutting the date to ten characters leaves the day of an ISO
  // time: "1980-05-01T00:00:00Z" becomes "1980-05-01".
  const { firstName, middleName, lastName, mrn, dateOfBirth, gender, village, phoneLast4 } = patient;
  return [
    named(firstName, middleName, lastName),
    mrn,
    `DOB ${dateOfBirth ? formatDay(dateOfBirth.slice(0, 10)) : '—'}`,
    gender || '—',
    village,
    phoneLast4 && `phone …${phoneLast4}`,
  ]
    .filter(Boolean)
    .join(' · ');
}

/**
 * Unlike in patientLine, an unknown birth date is left out here.
 */
export const candidateLine = ({ firstName, lastName, mrn, dateOfBirth }: PossiblePatient): string =>
  named(firstName, lastName, mrn && `(${mrn})`, dateOfBirth && `DOB ${formatDay(dateOfBirth.slice(0, 10))}`);

/**
 * The label falls back to the field's name, and a side without a value shows a dash.
 */
export const hardDifference = ({ label, field, onPaper, onRecord }: PaperDifference): string =>
  `${label ?? field}: paper ${onPaper ?? '—'}, record ${onRecord ?? '—'}`;

export const softDifferences = (differences: readonly PaperDifference[]): string =>
  differences
    .map(
      ({ label, field, onPaper, onRecord }) => `${label ?? field} — paper “${onPaper}”, record “${onRecord}”`,
    )
    .join('; ');
