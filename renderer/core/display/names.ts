import { asText, firstOf } from '#core/kit/answers';

/** The naming fields of a user, a staff member or a patient; each may be missing. */
export interface NamedPerson {
  firstName?: unknown;
  lastName?: unknown;
  fullName?: unknown;
  name?: unknown;
  username?: unknown;
  email?: unknown;
}

/** The fields in which servers give a patient's number. */
export interface NumberedPerson {
  mrn?: unknown;
  veltoId?: unknown;
  hospitalNumber?: unknown;
  patientId?: unknown;
}

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

export const isEmailLike = (value: unknown): boolean => typeof value === 'string' && value.includes('@');

export const emailLocalPart = (value: unknown): string => trimmed(value).split('@')[0]!;

/** The name shown for a person; an e-mail address only as a last resort, and then without its host. */
export function getUserDisplayName(user: NamedPerson | null | undefined, fallback = ''): string {
  const first = trimmed(user?.firstName);
  const last = trimmed(user?.lastName);
  if (first && last) return `${first} ${last}`;
  const candidates = [user?.fullName, user?.name, first, last, user?.username, user?.email, fallback];
  const name = candidates.find(candidate => trimmed(candidate) && !isEmailLike(candidate));
  return trimmed(name) || candidates.map(emailLocalPart).find(Boolean) || '';
}

const DR = /^(?:dr(?:\.\s*|\s+))+/i;
/** Nobody says "Dr. Prof.", and many surgeons are "Mr"; a name that is none has no title. */
const NO_DR = /^(?:prof|professor|a\/?prof|assoc\w*\.? prof\w*|doctor|mrs?|ms|miss|sister|unknown)\b/i;

/** Whether a name brings its title. */
export const hasTitle = (name: string): boolean => DR.test(name) || NO_DR.test(name);

/** "Mary Kila" of "Dr Mary Kila". */
export const withoutDoctorTitle = (name: unknown): string => trimmed(name).replace(DR, '');

/** "Dr. Mary Kila", whether or not the name has brought a title; an address, and nothing, stay what they are. */
export function withDoctorTitle(name: unknown): string {
  const bare = withoutDoctorTitle(name);
  return !bare || NO_DR.test(bare) || isEmailLike(bare) ? bare : `Dr. ${bare}`;
}

/** How servers name records among themselves: nobody reads that out. */
export const INNER_ID = /^[0-9a-f]{8}-[0-9a-f]{4}-|^[0-9a-f]{24}$/i;

/** The number that staff read out: never the record's inner identifier. */
export function patientNumber(patient: NumberedPerson): string {
  const numbers = [patient.mrn, patient.veltoId, patient.hospitalNumber, patient.patientId].map(asText);
  return firstOf(...numbers.filter(number => !INNER_ID.test(number))) ?? '';
}

/** The two letters of an avatar without a picture. */
export function nameInitials(name: unknown): string {
  // Newborns without a name would all be "BO".
  const words = asText(name)
    .trim()
    .replace(/^baby of\s+/i, '')
    .split(/\s+/)
    .filter((word, index) => index === 0 || word !== '&');
  // Spread into characters: a name may begin with a letter that takes two code units.
  const letters = words.length > 1 ? words.slice(0, 2).map(word => [...word][0]) : [...words[0]!].slice(0, 2);
  return letters.join('').toUpperCase() || '?';
}

/**
 * "Orthopaedic" may part between its syllables, with a hyphen, where a column is narrow: not every browser knows them.
 * Shorter words than `from` letters stay whole.
 */
export const partable = (text: string, from = 15): string =>
  text.replace(/\p{L}{11,}/gu, word =>
    word.length < from ? word : word.replace(/(?<=..)[aeiouy](?=[^aeiouy][aeiouy]..)/gi, '$&\u00ad'),
  );
