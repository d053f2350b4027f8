/*
 * Turns stored newborn stays and vitals readings into short English phrases for display. Stored
 * values pass through asText or asNumber before most of the wording, so a missing one becomes a
 * dash, a fallback or a dropped part instead of "undefined". The functions for one stay are
 * independent of each other, while notedIn walks a whole series and carries state from reading to
 * reading.
 */
import type { NicuHistoryStay } from '#areas/registries/services/nicuCalls';
import { counted } from '#core/display/counts';
import { paddedDay } from '#core/display/dates';
import { asNumber, asText, type Fields } from '#core/kit/answers';

/** Why newborns come to the unit. */
export const NEWBORN_COMPLICATIONS = [
  { value: 'prematurity', label: 'Prematurity' },
  { value: 'low_birth_weight', label: 'Low Birth Weight' },
  { value: 'respiratory_distress', label: 'Respiratory Distress' },
  { value: 'infection', label: 'Infection' },
  { value: 'hypoxia', label: 'Hypoxia' },
  { value: 'congenital_anomaly', label: 'Congenital Anomaly' },
  { value: 'jaundice', label: 'Jaundice' },
  { value: 'hypoglycaemia', label: 'Hypoglycaemia' },
  { value: 'birth_asphyxia', label: 'Birth Asphyxia' },
  { value: 'other', label: 'Other' },
] as const;

export const reasonText = (reason: unknown): string => {
  const code = asText(reason);
  const known = NEWBORN_COMPLICATIONS.find(({ value }) => value === code);
  // An unlisted code is shown with its underscores as spaces. The inner || matters: an empty code
  // yields '', which ?? would let through.
  return known?.label ?? (code.replaceAll('_', ' ') || 'Not recorded');
};

const day = (value: unknown) => paddedDay(asText(value), '--');

export function stayDates({ status, admissionDate, dischargeDate, lengthOfStayDays: days }: NicuHistoryStay) {
  const until = status === 'active' ? 'now' : day(dischargeDate);
  // A length of 0 or none leaves out the brackets.
  return `${day(admissionDate)} – ${until}${days ? ` (${counted(days, 'day')})` : ''}`;
}

export function bornText(stay: NicuHistoryStay): string {
  const grams = asNumber(stay.birthWeightGrams) ?? asNumber(stay.admissionWeightGrams);
  const [first, fifth] = [asNumber(stay.apgarScore1), asNumber(stay.apgarScore5)];
  // Absent parts come out as false, undefined, 0 or '' and are filtered away. An APGAR score of 0
  // survives, because it is compared with undefined and sits inside a text.
  const parts = [
    stay.gestationalAgeWeeks && `${stay.gestationalAgeWeeks} wks`,
    grams !== undefined && `${(grams / 1000).toFixed(2)} kg`,
    (first !== undefined || fifth !== undefined) && `APGAR ${first ?? '-'}/${fifth ?? '-'}`,
    asText(stay.deliveryMode).replaceAll('_', ' '),
  ].filter(Boolean);
  return parts.length > 0 ? `Born ${parts.join(' · ')}` : '';
}

interface Noted {
  at: string;
  text: string;
}

/** The notes, and the oxygen whenever it was changed, the newest first: no curve shows them. */
export function notedIn(readings: readonly Fields[]): Noted[] {
  // The last known oxygen, carried along the readings. This works only because they are sorted
  // oldest first before flatMap runs; the list is reversed afterwards.
  let oxygen: number | undefined;
  return readings
    .map(reading => ({ ...reading, at: asText(reading.recordedAt) }) as Fields & { at: string })
    .sort((a, b) => a.at.localeCompare(b.at))
    .flatMap(({ at, notes, fio2Percent }) => {
      // A reading without oxygen takes over the previous value and so counts as unchanged: 30,
      // none, 30, 21 gives lines for the first 30 and for 21.
      const given = asNumber(fio2Percent) ?? oxygen;
      const text = [given !== oxygen && `FiO₂ ${given} %`, asText(notes)].filter(Boolean).join(' · ');
      oxygen = given;
      return text ? [{ at, text }] : [];
    })
    .reverse();
}
