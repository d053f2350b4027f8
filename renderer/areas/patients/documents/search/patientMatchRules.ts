import { asText, type Fields, firstOf, listOf } from '#core/kit/answers';
import { ageOf, formatDay } from '#core/kit/dates';
import { PLATFORM_PATIENT_ID_PATTERN } from '../../services/patientRecord';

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
export function ageInYears(dateOfBirth: unknown, today = new Date()): number | undefined {
  const age = ageOf(dayOf(dateOfBirth), today);
  return age !== undefined && age < 150 ? age : undefined;
}

const capitalised = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

export function toPatientMatch(entry: Fields): PatientMatch | undefined {
  // Some lists carry the platform ID in `patientId`, and others the visit's identifier in `id`.
  const id = [entry.patientId, entry._id, entry.id]
    .map(value => asText(value).trim())
    .find(value => value && !PLATFORM_PATIENT_ID_PATTERN.test(value));
  if (!id) return undefined;
  const names = [entry.firstName, entry.middleName, entry.lastName].map(asText).filter(Boolean).join(' ');
  const born = firstOf(entry.dateOfBirth, entry.dob);
  return {
    id,
    name: asText(firstOf(entry.name, entry.patientName, names)).trim() || 'Unnamed patient',
    veltoId: asText(firstOf(entry.veltoId, entry.mrn)),
    dateOfBirth: formatDay(dayOf(born), 'short', ''),
    age: ageInYears(born),
    gender: capitalised(asText(entry.gender)),
    village: asText(firstOf(entry.village, entry.patientVillage, entry.city)),
    phoneLast4: asText(firstOf(entry.phone, entry.phoneNumber)).replace(/\D/g, '').slice(-4),
    isDeceased: entry.isDeceased === true,
  };
}

/** The hits of an answer. Patients whom only this device knows cannot have documents yet. */
export const matchesIn = (answer: unknown): PatientMatch[] =>
  listOf(answer, 'patients')
    .filter(entry => !entry._isLocal && !entry._syncedAt)
    .flatMap(entry => toPatientMatch(entry) ?? []);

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
