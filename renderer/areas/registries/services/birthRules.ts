import { isUuid } from '#core/http/readPaths';
import { serverNow } from '#core/http/serverTime';
import { asNumber, asText, type Fields, isRecord } from '#core/kit/answers';
import { createUuid } from '#core/offline/uuid';
import { hospitalMoment } from '#core/session/sessionStore';

const DAY_MS = 86_400_000;
/** Clocks on walls and workstations differ. */
const CLOCK_PLAY_MS = 300_000;

export const WEIGHT_GRAMS_HINT = 'Weight is in grams (200–8000), e.g. 2800.';
export const BIRTH_PAGE_SIZE = 20;

/** How a baby was born, as registers keep it. */
const DELIVERY_MODE_CODES = [
  'normal',
  'caesarean',
  'caesarean_elective',
  'caesarean_emergency',
  'assisted',
  'assisted_vacuum',
  'assisted_forceps',
  'other',
] as const;
export type DeliveryMode = (typeof DELIVERY_MODE_CODES)[number];

/** Whole grams of a newborn; a weight in kilograms, or any other slip, is none. */
export function gramsOrNull(value: unknown): number | null {
  const grams = Math.round(asNumber(value) ?? 0);
  return grams >= 200 && grams <= 8000 ? grams : null;
}

export function normalizeGender(value: unknown): 'male' | 'female' | 'other' | 'unknown' {
  const word = asText(value).trim().toLowerCase();
  return word === 'male' || word === 'female' || word === 'other' ? word : 'unknown';
}

/** A way of delivery from a label, a code or free text; nothing for a blank. */
export function normalizeDeliveryMode(value: unknown): DeliveryMode | undefined {
  const text = asText(value).trim().toLowerCase();
  if (!text) return undefined;
  const known = DELIVERY_MODE_CODES.find(code => code === text);
  if (known) return known;
  const isCaesarean = /c-|caes|section/.test(text);
  if (isCaesarean && text.includes('elective')) return 'caesarean_elective';
  if (isCaesarean && text.includes('emergency')) return 'caesarean_emergency';
  if (isCaesarean || text.includes('c ')) return 'caesarean';
  if (text.includes('vacuum')) return 'assisted_vacuum';
  if (text.includes('forcep')) return 'assisted_forceps';
  if (/vag|normal/.test(text)) return 'normal';
  return text.includes('assist') ? 'assisted' : 'other';
}

export function normalizeBirthOutcome(value: unknown): 'live_birth' | 'stillbirth' | 'neonatal_death' {
  const text = asText(value).toLowerCase();
  if (text.includes('still')) return 'stillbirth';
  return text.includes('death') ? 'neonatal_death' : 'live_birth';
}

export interface ApgarScores {
  one?: number;
  five?: number;
}

/** The scores after one and after five minutes, from the record or the birth that it names. */
export function readApgarScores(record: Fields): ApgarScores {
  const places = [record.birthRegistry, record.birth, record].filter(isRecord);
  const scoreOf = (...names: string[]) =>
    places.flatMap(place => names.map(name => asNumber(place[name]))).find(score => score !== undefined);
  // Older registrations hold both in one text: "8/9".
  const [one, five] = asText(record.apgarScore).split('/').map(asNumber);
  return {
    one: scoreOf('apgarScore1', 'apgar1') ?? one,
    five: scoreOf('apgarScore5', 'apgar5') ?? five,
  };
}

/** How a baby was right after birth; nothing where nobody has scored it. */
export function getApgarStatus({ one, five }: ApgarScores): 'critical' | 'warning' | 'stable' | undefined {
  const score = five ?? one;
  if (score === undefined) return undefined;
  if (score <= 3) return 'critical';
  return score <= 6 ? 'warning' : 'stable';
}

const OF_STILLBIRTHS = [
  'classification',
  'maceration',
  'dateOfDelivery',
  'infantFirstName',
  'infantLastName',
];

export function isStillbirthRecord(record: Fields): boolean {
  const number = asText(record.registrationNumber).toUpperCase();
  if (number.startsWith('SB')) return true;
  if (number.startsWith('BR')) return false;
  return record.recordType === 'stillbirth' || OF_STILLBIRTHS.some(name => asText(record[name]) !== '');
}

/** The moment of a day and a time as they were typed, by the hospital's clock, in ISO; empty where they name none. */
export const combineDateTime = (day: string, time: string): string => hospitalMoment(day, time || '00:00');

/** A birth of more than a day ago has to say why it is registered late. */
export const isBackDated = (moment: string, now: number = serverNow().getTime()): boolean =>
  moment !== '' && now - Date.parse(moment) > DAY_MS;

export const isInFuture = (moment: string, now: number = serverNow().getTime()): boolean =>
  moment !== '' && Date.parse(moment) - now > CLOCK_PLAY_MS;

/** Why somebody can't be named as the one who attended a birth; nothing when they can. */
export const checkAttendingClinician = (clinicianId: string): string | undefined =>
  isUuid(clinicianId) ? undefined : 'Please select an attending clinician.';

/** "Baby 1" … of a delivery: one name for all, made before the first is sent, or a late answer would part them. */
export const newDeliveryGroup = (): string => createUuid();
