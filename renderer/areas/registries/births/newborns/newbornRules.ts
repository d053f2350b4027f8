import type { NewbornLevel, NicuAdmission } from '#areas/inpatient/services/nicuAdmission';
import { isActiveNicuAdmission, nicuVitalsDue } from '#areas/inpatient/services/nicuRules';
import { nicuValues } from '#areas/inpatient/shared/newborn';
import { warningInWords } from '#core/clinical/patientWarnings';
import { patientNumber } from '#core/display/names';
import { asNumber, asText, firstOf } from '#core/kit/answers';
import { dateOnly, formatDateTime, formatDay, parseMoment, timeNow, today } from '#core/kit/dates';
import { getApgarStatus } from '../../services/birthRules';

const WORDS: Readonly<Record<NewbornLevel, string>> = {
  stable: 'Stable',
  warning: 'Warning',
  critical: 'Critical',
};

export interface NewbornState {
  level?: NewbornLevel;
  /** "Critical", "Stable at birth", "Not judged yet". */
  text: string;
  /** What the word rests on. */
  from: string;
  /** Nobody has looked since the birth. */
  isOfBirth?: boolean;
}

/** How a baby in the unit is. What nobody has judged there is known from its birth at most, and says so. */
export function newbornState(stay: NicuAdmission): NewbornState {
  const { judged, apgar: scores, criticalResults } = stay;
  if (criticalResults.length > 0) {
    const from = `${warningInWords(criticalResults.join(', '))}; nobody has taken note`;
    return { level: 'critical', text: 'Critical result', from };
  }
  const critical = nicuValues(stay).filter(({ isCritical }) => isCritical);
  // Whoever has called a baby stable has not seen these.
  if (critical.length > 0 && judged !== 'critical') {
    const at = formatDateTime(asText(stay.latestVitals.recordedAt));
    const before = judged && `; judged ${judged} by the unit`;
    return { level: 'critical', text: 'Critical values', from: `${critical[0]!.text}, ${at}${before ?? ''}` };
  }
  if (judged) {
    const from = stay.judgedAt ? `Judged ${formatDateTime(stay.judgedAt)}` : 'As the unit has judged it';
    return { level: judged, text: WORDS[judged], from };
  }
  const level = getApgarStatus(scores);
  if (!level) return { text: 'Not judged yet', from: 'Nobody has judged this baby in the unit' };
  const shown = [scores.one, scores.five].map(score => score ?? '–').join(' / ');
  return {
    level,
    text: `${WORDS[level]} at birth`,
    from: `Apgar ${shown} at birth; not judged since`,
    isOfBirth: true,
  };
}

export const NICU_CARD_FILTERS = ['all', 'due', 'stable', 'warning', 'critical'] as const;
export type NicuCardFilter = (typeof NICU_CARD_FILTERS)[number];

export const needsVitals = (stay: NicuAdmission, now?: number): boolean =>
  nicuVitalsDue(stay, now).state !== 'ok';

export const fitsNicuFilter = (stay: NicuAdmission, filter: NicuCardFilter, now?: number): boolean => {
  if (filter === 'all') return true;
  return filter === 'due' ? needsVitals(stay, now) : newbornState(stay).level === filter;
};

/** Those in the unit now; a stay without a baby is an entry that nobody can act on. */
export const presentStays = (stays: readonly NicuAdmission[]): NicuAdmission[] =>
  stays.filter(
    stay =>
      isActiveNicuAdmission(stay) &&
      Boolean(stay.patientId || stay.patient.name || patientNumber(stay.patient)),
  );

/** In kilograms: the latest weighing, with its day, else that of the birth. */
export function newbornWeight(stay: NicuAdmission): { kg?: number; from: string } {
  const { weightGrams, weighedAt, recordedAt } = stay.latestVitals;
  const latest = asNumber(weightGrams);
  const grams = latest ?? stay.birthWeightGrams ?? stay.admissionWeightGrams;
  if (grams === undefined) return { from: '' };
  const day = latest === undefined ? '' : dateOnly(asText(firstOf(weighedAt, recordedAt)));
  const isOfBirth = latest === undefined || (day !== '' && day === dateOnly(stay.patient.dateOfBirth));
  return {
    kg: grams / 1000,
    from: isOfBirth ? 'at birth' : day === today() ? 'today' : formatDay(day, 'short', ''),
  };
}

/** "31 wks"; empty where nobody has told. */
export const weeksAtBirth = ({ gestationalAgeWeeks: weeks }: NicuAdmission): string =>
  weeks ? `${weeks}\u00a0wks` : '';

const DAY_MS = 86_400_000;

/** "Day 2": the first 24 hours are day 1. */
export function dayInUnit(stay: NicuAdmission, now = timeNow().getTime()): string {
  const since = parseMoment(stay.admissionDate);
  const days = since ? Math.floor((now - since.getTime()) / DAY_MS) : -1;
  return days < 0 ? '' : `Day ${days + 1}`;
}

/** "HR 142 · SpO₂ 97%, at 04:10": a value says when it was taken. */
export function feedLine({ latestVitals }: NicuAdmission): string {
  const { heartRateBpm, oxygenSaturationPercent, recordedAt } = latestVitals;
  const [rate, oxygen] = [asNumber(heartRateBpm), asNumber(oxygenSaturationPercent)];
  if (rate === undefined && oxygen === undefined) return 'No reading yet';
  const at = asText(recordedAt);
  return `HR: ${rate ?? '--'} • SpO₂: ${oxygen === undefined ? '--' : `${oxygen}%`}${at && `, ${formatDateTime(at).replaceAll(' ', '\u00a0')}`}`;
}
