import { asText } from '#core/kit/answers';
import { ageOf, formatDay, timeNow } from '#core/kit/dates';
import type { Patient } from '../../services/patient';
import { gender } from '../../vocabulary';

/** One hit, with what tells people of one name apart. */
export interface PatientMatch {
  /** The record's identifier, for the server. */
  id: string;
  name: string;
  veltoId: string;
  dateOfBirth: string;
  age?: number;
  gender: string;
  village: string;
  phoneLast4: string;
  isDeceased: boolean;
}

/** The part that is a calendar date, whatever midnight it was sent with. */
const dayOf = (value: unknown) => /^\d{4}-\d{2}-\d{2}/.exec(asText(value))?.[0] ?? asText(value);

/** Completed years; none for a date that cannot be read or that nobody living was born on. */
export function ageInYears(dateOfBirth: unknown, today = timeNow()): number | undefined {
  const age = ageOf(dayOf(dateOfBirth), today);
  return age !== undefined && age < 150 ? age : undefined;
}

export function toPatientMatch(patient: Patient): PatientMatch | undefined {
  const { _id: id, firstName, middleName, lastName, name, dateOfBirth } = patient;
  if (!id) return undefined;
  return {
    id,
    name:
      (firstName && [firstName, middleName, lastName].filter(Boolean).join(' ')) || name || 'Unnamed patient',
    veltoId: patient.veltoId || patient.mrn,
    dateOfBirth: formatDay(dayOf(dateOfBirth), 'short', ''),
    age: ageInYears(dateOfBirth),
    gender: gender.label(patient.gender),
    village: patient.village || patient.city,
    phoneLast4: patient.phoneNumber.replace(/\D/g, '').slice(-4),
    isDeceased: patient.isDeceased,
  };
}

/** Patients whom only this device knows cannot have documents yet. */
export const matchesIn = (patients: readonly Patient[]): PatientMatch[] =>
  patients
    .filter(each => !each._isLocal && !('_syncedAt' in each))
    .flatMap(each => toPatientMatch(each) ?? []);

const plain = (name: string) => name.trim().toLowerCase();

/** The names, in plain writing, that several of the hits have. */
export function sharedNames(matches: readonly PatientMatch[]): ReadonlySet<string> {
  const names = matches.map(match => plain(match.name));
  return new Set(names.filter((name, place) => names.indexOf(name) !== place));
}

export const hasSharedName = (match: PatientMatch, shared: ReadonlySet<string>) =>
  shared.has(plain(match.name));

export function matchDetails(match: PatientMatch): string {
  const { dateOfBirth, age, phoneLast4 } = match;
  return [
    match.veltoId,
    dateOfBirth && `DOB ${dateOfBirth}${age === undefined ? '' : ` (${age})`}`,
    match.gender,
    match.village,
    phoneLast4 && `phone …${phoneLast4}`,
    match.isDeceased && 'Deceased',
  ]
    .filter(Boolean)
    .join(' · ');
}
