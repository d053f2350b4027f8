import {
  ANC_WEEKS,
  fetalHeartAlarm,
  type Gestation,
  gestationOn as gestationBy,
  isRaisedPressure,
  isSeverePressure,
  TERM_DAYS,
  termOf,
} from '#core/clinical/pregnancy';
import { addDays } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import { dayThere } from '../kit/wallClock';
import type { Reading } from '../sample/care';
import type { Patient } from '../sample/patients';
import { numbersInForms } from './formNumbers';
import { latestOf, readingsOf } from './readings';

export { ANC_WEEKS, termOf };

const DAY = 86_400_000;

export interface AncVisit {
  id: string;
  visitDate: string;
  bloodPressureSystolic?: number;
  bloodPressureDiastolic?: number;
  weightKg?: number;
  fetalHeartRateBpm?: number;
  /** When it was written down, or noon of a day before. */
  recordedAt?: string;
  notes?: string;
  nextVisitDate?: string;
}

/** A pregnancy on a department's list, from its registration to six weeks after the birth. */
export interface Pregnancy {
  _id: string;
  enrolmentId: string;
  patientId: string;
  /** active, delivered, terminated */
  status: string;
  lastMenstrualPeriod?: string;
  estimatedDeliveryDate: string;
  gravida?: number;
  para?: number;
  ancVisits: AncVisit[];
  inLabour?: boolean;
  isTwins?: boolean;
  hadCaesarean?: boolean;
  delivery?: { deliveredAt: string; mode: string; pph?: string; estimatedBloodLoss?: number };
  babies?: number;
  stillbirths?: number;
  postnatalObservations?: number;
  /** The entries of the birth register that have ended it. */
  birthIds?: readonly string[];
  closedAt?: string;
  [more: string]: unknown;
}

/** How far a pregnancy is on a day, by the date on which it is due. */
export const gestationOn = (
  { estimatedDeliveryDate }: Pick<Pregnancy, 'estimatedDeliveryDate'>,
  day: string,
): Gestation => gestationBy(estimatedDeliveryDate.slice(0, 10), day.slice(0, 10)) ?? { weeks: 0, days: 0 };

/**
 * The visit that somebody planned; else the first contact of the schedule after the last one that she came to. It stays the
 * next until she comes.
 */
export function nextContactOf(pregnancy: Pregnancy): { week: number; date: string } | undefined {
  const planned = pregnancy.ancVisits.at(-1)?.nextVisitDate;
  if (planned) return { week: gestationOn(pregnancy, planned).weeks, date: planned };
  const last = pregnancy.ancVisits
    .map(({ visitDate }) => gestationOn(pregnancy, visitDate).weeks)
    .sort((a, b) => b - a)[0];
  const week = ANC_WEEKS.find(each => last === undefined || each > last);
  if (week === undefined) return undefined;
  return { week, date: addDays(pregnancy.estimatedDeliveryDate.slice(0, 10), week * 7 - TERM_DAYS) };
}

export const POST_TERM_WEEKS = 42;

interface Pressure {
  /** The day on which it was taken. */
  on: string;
  systolic?: number;
  diastolic?: number;
}

/** What was measured of a mother last, wherever it was: whoever was treated since is in no danger any more. */
export function latestPressure(call: Call, { patientId }: Pregnancy): Pressure | undefined {
  const found = latestOf(readingsOf(call, patientId)).bloodPressure as (Reading & Pressure) | undefined;
  return (
    found && {
      on: dayThere(call, found.recordedAt),
      systolic: found.systolic,
      diastolic: found.diastolic,
    }
  );
}

export interface FetalHeart {
  id: string;
  at: string;
  /** The day on which it was counted. */
  on: string;
  perMinute: number;
}

/** What the ward has written down last of the child's heart, in the chart of labour or any other form. */
export function latestFetalHeart(
  call: Call,
  { patientId, isTwins }: Pick<Pregnancy, 'patientId' | 'isTwins'>,
): FetalHeart | undefined {
  const counts = numbersInForms(call, patientId, 'fetalHeart').flatMap(({ answers, ...count }) =>
    answers.map(perMinute => ({ ...count, perMinute })),
  );
  const newest = counts.at(-1)?.id;
  // Twins stand on one line or on two, as the sheet is made: whoever is in danger.
  const last = counts
    .filter(({ id }, place) => id === newest || (isTwins && place === counts.length - 2))
    .reverse();
  const found = last.find(({ perMinute }) => fetalHeartAlarm(perMinute)) ?? last[0];
  return found && { ...found, at: new Date(found.at).toISOString(), on: dayThere(call, found.at) };
}

/** What was counted last at the clinic or on the ward. */
export function newestFetalHeart(
  ancVisits: readonly AncVisit[],
  inLabour: FetalHeart | undefined,
): FetalHeart | undefined {
  const heard = ancVisits
    .flatMap(({ id, visitDate: on, recordedAt: at = on, fetalHeartRateBpm: perMinute }) =>
      perMinute === undefined ? [] : { id, at, on, perMinute },
    )
    // Of two counts of one day the later one stands last.
    .sort((a, b) => a.on.localeCompare(b.on))
    .at(-1);
  // Whoever comes to the labour ward from the clinic is listened to there once more.
  return inLabour && inLabour.on >= (heard?.on ?? '') ? inLabour : heard;
}

export function pressureFlagOf({ systolic, diastolic }: Omit<Pressure, 'on'>): string | undefined {
  if (isSeverePressure(systolic, diastolic)) return 'Severe blood pressure: treat now';
  return isRaisedPressure(systolic, diastolic) ? 'Raised blood pressure' : undefined;
}

/** Why a pregnancy needs more than the usual care. */
export function riskFlagsOf(
  pregnancy: Pregnancy,
  mother: Patient | undefined,
  today: string,
  { pressure: latest, fetalHeart: inLabour }: { pressure?: Pressure; fetalHeart?: FetalHeart } = {},
): string[] {
  const age = mother ? (Date.now() - Date.parse(mother.dateOfBirth)) / (365.25 * DAY) : undefined;
  // A visit at which nobody measured says nothing of the pressure before it.
  const measured = pregnancy.ancVisits
    .filter(each => each.bloodPressureSystolic || each.bloodPressureDiastolic)
    .sort((a, b) => b.visitDate.localeCompare(a.visitDate))[0];
  const began = addDays(pregnancy.estimatedDeliveryDate.slice(0, 10), -TERM_DAYS);
  const ofThisChild = inLabour && inLabour.on >= began ? inLabour : undefined;
  const heart = fetalHeartAlarm(newestFetalHeart(pregnancy.ancVisits, ofThisChild)?.perMinute);
  const pressure =
    latest && latest.on >= (measured?.visitDate ?? began)
      ? latest
      : { systolic: measured?.bloodPressureSystolic, diastolic: measured?.bloodPressureDiastolic };
  return [
    gestationOn(pregnancy, today).weeks >= POST_TERM_WEEKS && 'Post-term',
    pressureFlagOf(pressure),
    heart && `Fetal heart ${heart.limit}`,
    pregnancy.isTwins && 'Twins',
    pregnancy.hadCaesarean && 'Earlier caesarean',
    age !== undefined && age < 18 && 'Age under 18',
    age !== undefined && age >= 35 && 'Age 35 or more',
    (pregnancy.para ?? 0) >= 5 && 'Five births or more',
  ].filter(flag => typeof flag === 'string');
}
