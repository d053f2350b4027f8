import { nameWithMark } from '#core/display/babies';
import { asText, firstOf } from '#core/kit/answers';
import { byHospitalClock, type DateValue, type DayStyle, dateOnly, formatDay } from '#core/kit/dates';
import { type PatientLike, patientAge, patientNumber } from './patientFacts';

/** What tells one patient from another, as far as the record has it. */
export interface IdentifiedPatient extends PatientLike {
  gender?: unknown;
  sex?: unknown;
  isDeceased?: unknown;
  /** What others must know, as servers send it with the record. */
  warnings?: unknown;
  /** What is dangerous now, as lists have it. */
  criticalFindings?: unknown;
  /** As servers send it with the record. */
  pregnancy?: unknown;
}

const birthDay = ({ dateOfBirth, dob }: IdentifiedPatient) =>
  dateOnly(firstOf(dateOfBirth, dob) as DateValue);

/** For papers: "12 May 1980", or "about 1980" where the day was reckoned from a stated age. */
export function birthOnPaper(patient: IdentifiedPatient, style: DayStyle): string {
  const born = birthDay(patient);
  return born && patientAge(patient).startsWith('≈')
    ? `about ${born.slice(0, 4)}`
    : formatDay(born, style, '');
}

/** "12 May 1980 (44 y)", "≈ 45 y" for a guess, "Age not known". */
export function patientBirth(patient: IdentifiedPatient): string {
  const age = patientAge(patient);
  const isGuess = age.startsWith('≈');
  const born = birthDay(patient);
  if (!born || isGuess) return age || 'Age not known';
  return `${formatDay(born, 'short')}${age && ` (${age})`}`;
}

const SEXES: Record<string, string> = { m: 'Male', f: 'Female' };

/** The sex in words; what is missing is said. */
export function patientSex({ gender, sex }: IdentifiedPatient): string {
  const text = asText(firstOf(gender, sex)).trim().toLowerCase();
  if (!text || /^(unknown|null|n\/a|-+)$/.test(text)) return 'Sex not recorded';
  return SEXES[text] ?? text[0]!.toUpperCase() + text.slice(1);
}

/** "MRN 004512"; numbers that carry their own letters stay as people read them out. */
export function patientMrn(patient: IdentifiedPatient): string {
  const number = patientNumber(patient);
  return number ? (/^\d/.test(number) ? `MRN ${number}` : number) : 'No MRN yet';
}

/** "Deceased 3 Mar 2026", or an empty text for the living. */
export const patientDeath = ({ isDeceased, deceasedDate }: IdentifiedPatient): string =>
  deceasedDate
    ? `Deceased ${formatDay(byHospitalClock(deceasedDate as DateValue), 'short')}`
    : isDeceased === true
      ? 'Deceased'
      : '';

/** Birth with age, sex and number: always in this order. Twins share all but the place and the minute. */
export const identityFacts = (patient: IdentifiedPatient): string[] => [
  nameWithMark(patientBirth(patient), patient),
  patientSex(patient),
  patientMrn(patient),
];

/** The same while the record is still to come: what a list did not tell is not yet missing. */
export function factsSoFar(patient: IdentifiedPatient): string[] {
  const missing = identityFacts({});
  const known = identityFacts(patient).filter(fact => !missing.includes(fact));
  return known.length > 0 ? known : ['…'];
}
