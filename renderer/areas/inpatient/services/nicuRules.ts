/*
 * Decides whether a child may come into or remain in the newborn unit, when a baby there needs its
 * next vitals, and how screens word this. `isPastNicuAge` holds the age rule both for new
 * admissions and for present stays. `nicuVitalsDue` works out a state and a moment, which
 * `nicuVitalsDueText` puts into words; give both the same `now`, or the words may not fit the
 * state. Nothing is stored here, and the clock is read just where no `now` is handed in.
 */
import { hoursAndMinutes, shortLength } from '#core/display/lengths';
import { asNumber, asText } from '#core/kit/answers';
import { type DateValue, dateOnly, parseDay, parseMoment, timeNow } from '#core/kit/dates';
import type { NicuAdmission } from './nicuAdmission';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** Reasons for which a baby is looked at more often. */
export const NICU_HIGH_RISK_REASONS: readonly string[] = ['prematurity', 'low_birth_weight'];

export const NICU_DISCHARGE_OUTCOMES = [
  { value: 'home', label: 'Home with mother / family' },
  { value: 'ward', label: 'Move to a ward for continued care' },
  { value: 'transfer', label: 'Transfer to another facility' },
] as const;

export const NICU_AGE_LIMIT_MESSAGE =
  'NICU admits newborns up to 28 days old, or up to 44 weeks post-menstrual age if born premature. Admit this child to the PICU or a paediatric ward.';
const NO_NICU_WARD =
  'No NICU ward is set up. Create a NICU ward and its cots in Beds & Wards (or mark an existing neonatal ward as NICU) before admitting babies to the NICU.';

/**
 * A stay without a status counts as active; any word other than "active", in whatever case, does
 * not.
 */
export const isActiveNicuAdmission = ({ status }: NicuAdmission): boolean =>
  (status || 'active').toLowerCase() === 'active';

/** Whether a child has outgrown the newborn unit; a date of birth that nobody knows doesn't say so. */
export function isPastNicuAge(
  dateOfBirth: DateValue,
  gestationalAgeWeeks?: unknown,
  now: number = timeNow().getTime(),
): boolean {
  const birth = parseDay(dateOnly(dateOfBirth)) ?? parseMoment(dateOfBirth);
  if (!birth) return false;
  // Only completed days count: 28 days and 23 hours are still 28, and within the limit.
  const days = Math.floor((now - birth.getTime()) / DAY);
  if (days <= 28) return false;
  const weeks = asNumber(gestationalAgeWeeks) ?? 0;
  // Only a known birth before 37 weeks extends the limit, by adding the weeks lived: 30 weeks and
  // 90 days make 42.9, still allowed, while 100 days make 44.3. Everybody else is past it already,
  // having lived more than 28 days.
  return weeks > 0 && weeks < 37 ? weeks + days / 7 > 44 : true;
}

/** Why a baby can't come into the newborn unit; nothing when it can. */
export function nicuAdmissionBlocker(
  capacity: { hasNicuWard?: boolean } | null | undefined,
  dateOfBirth: DateValue,
  gestationalAgeWeeks?: unknown,
  now?: number,
): string | undefined {
  // Only a plain `false` blocks. A capacity that is missing or doesn't say goes on to the age
  // check, so a failed look-up doesn't keep a baby out.
  if (capacity?.hasNicuWard === false) return NO_NICU_WARD;
  return isPastNicuAge(dateOfBirth, gestationalAgeWeeks, now) ? NICU_AGE_LIMIT_MESSAGE : undefined;
}

/**
 * Where the birth date is unknown, the admission date stands in: a baby is at least as old as its
 * stay.
 */
export const isNicuStayPastAge = (admission: NicuAdmission, now?: number): boolean =>
  isActiveNicuAdmission(admission) &&
  isPastNicuAge(admission.patient.dateOfBirth || admission.admissionDate, admission.gestationalAgeWeeks, now);

/**
 * `lastAt` is empty where the count starts from the admission, and `dueAt` is missing just when
 * the state is `unknown`.
 */
export interface NicuVitalsDue {
  intervalHours: 2 | 3;
  /** Moments in milliseconds. */
  lastAt?: number;
  dueAt?: number;
  state: 'unknown' | 'ok' | 'due' | 'overdue';
}

/** When a baby has to be looked at again: every two hours where the risk is high, else every three. */
export function nicuVitalsDue(admission: NicuAdmission, now: number = timeNow().getTime()): NicuVitalsDue {
  const { gestationalAgeWeeks: weeks, admissionWeightGrams: grams } = admission;
  // One sign is enough, and an unknown age or weight is none. The limits themselves are not high
  // risk: 37 weeks and 2500 g keep the three hours.
  const isHighRisk =
    (weeks !== undefined && weeks < 37) ||
    (grams !== undefined && grams < 2500) ||
    NICU_HIGH_RISK_REASONS.includes(admission.admissionReason.toLowerCase());
  const intervalHours = isHighRisk ? 2 : 3;
  const lastAt = parseMoment(asText(admission.latestVitals.recordedAt))?.getTime();
  // Before the first reading the time runs from the admission, so a baby never measured becomes
  // overdue as well.
  const from = lastAt ?? parseMoment(admission.admissionDate)?.getTime();
  if (from === undefined) return { intervalHours, state: 'unknown' };
  const dueAt = from + intervalHours * HOUR;
  // At the very moment it is `due`, and `overdue` only after it. With three hours and a reading
  // 160 min ago, 20 min are left, hence `due`; exactly 30 min left also counts as that.
  const state = now > dueAt ? 'overdue' : dueAt - now <= 30 * MINUTE ? 'due' : 'ok';
  return { intervalHours, lastAt, dueAt, state };
}

/** "just now", "40 min", "2 h 5 min", "2 d". */
export function formatNicuDuration(milliseconds: number): string {
  // The sign is dropped because overdue times arrive negative; the caller's words say which way it
  // goes.
  const minutes = Math.round(Math.abs(milliseconds) / MINUTE);
  if (minutes < 1) return 'just now';
  // Hours and minutes are kept below 2880 min: 2825 reads "47 h 5 min", 3000 reads "2 d".
  return minutes < 2 * 24 * 60 ? hoursAndMinutes(minutes) : shortLength(minutes);
}

export function nicuVitalsDueText(due: NicuVitalsDue | undefined, now: number = timeNow().getTime()): string {
  if (!due || due.state === 'unknown' || due.dueAt === undefined) return 'Vitals: no reading yet';
  const time = formatNicuDuration(due.dueAt - now);
  if (due.state === 'overdue') return `Vitals overdue ${time}`;
  return due.state === 'due' ? `Vitals due in ${time}` : `Next vitals in ${time}`;
}

export function nicuDischargeSummary(outcome: string, wardName = '', notes = ''): string {
  const sentences: Record<string, string> = {
    home: 'Discharged home with mother / family.',
    ward: wardName ? `Moved to ${wardName} for continued care.` : 'Moved to a ward for continued care.',
    transfer: 'Transferred to another facility.',
  };
  // `hasOwn` keeps an outcome such as "toString" from reaching what objects inherit; an unknown
  // outcome adds no sentence, and the notes stand alone.
  const sentence = Object.hasOwn(sentences, outcome) ? sentences[outcome] : '';
  return [sentence, notes.trim()].filter(Boolean).join(' ');
}

/** The present stay of a baby whose birth was registered, by the birth or by the child. */
export const findActiveNicuAdmissionForBirth = (
  { _id, childPatientId }: { _id: string; childPatientId: string },
  admissions: readonly NicuAdmission[],
): NicuAdmission | undefined =>
  admissions.find(
    admission =>
      isActiveNicuAdmission(admission) &&
      ((_id !== '' && admission.birthRegistryId === _id) ||
        (childPatientId !== '' && admission.patientId === childPatientId)),
  );
