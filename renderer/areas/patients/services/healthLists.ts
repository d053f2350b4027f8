import { isEndedAllergy } from '#core/clinical/allergyState';
import { asText, type Fields, firstOf, inside, isRecord, nameIn } from '#core/kit/answers';
import { cleanText } from './patientVisit';

/** The names once each, without regard to case, as they were first written. */
export function distinctNames(names: readonly unknown[]): string[] {
  const found = new Map<string, string>();
  for (const name of names.map(cleanText))
    if (name && !found.has(name.toLowerCase())) found.set(name.toLowerCase(), name);
  return [...found.values()];
}

/** The names in a list; one text may hold several, parted by commas. */
export function namesIn(value: unknown): string[] {
  const all = Array.isArray(value) ? value : nameIn(value).split(',');
  return all
    .map(each => (isRecord(each) ? asText(firstOf(each.allergen, each.condition, each.name)) : asText(each)))
    .map(name => name.trim())
    .filter(Boolean);
}

const conditionOf = (record: Fields): string => asText(firstOf(record.condition, record.name)).trim();

/** Records that are not known to be over; the same words end an illness and an allergy. */
export const activeRecords = (records: readonly Fields[]): Fields[] =>
  records.filter(record => !isEndedAllergy(record));

/** Between commas each name stands whole: "Anaemia" is no part of "Sickle cell anaemia". */
const betweenCommas = (text: string): string => `,${text.replace(/\s*,\s*/g, ',').trim()},`;

function withoutName(text: string, name: string): string {
  const whole = betweenCommas(name);
  const at = text.toLowerCase().indexOf(whole.toLowerCase());
  return at < 0 ? text : text.slice(0, at) + text.slice(at + whole.length - 1);
}

/**
 * The illnesses of a patient: their records, and what else the patient's own text names. Names may hold commas,
 * so the known ones are taken out of that text before it is split.
 */
export function conditionNames(records: readonly Fields[], inRecord: string): string[] {
  const known = records.map(conditionOf).filter(Boolean);
  const others = known.toSorted((a, b) => b.length - a.length).reduce(withoutName, betweenCommas(inRecord));
  const left = known.length > 0 ? namesIn(others) : [inRecord];
  return distinctNames([...activeRecords(records).map(conditionOf), ...left]);
}

/** Whatever says which substances the patient does not bear, besides the records: one list for `allergyState`. */
export const allergiesNamedBy = (
  patient: { allergies?: unknown; clinical?: Fields },
  ...summaries: readonly (Fields | undefined)[]
): unknown[] =>
  [
    patient.allergies,
    inside(patient.clinical).allergies,
    ...summaries.flatMap(summary => [
      summary?.allergies,
      summary?.criticalAllergies,
      inside(summary?.clinicalSummary).allergies,
    ]),
  ].flatMap(source => (Array.isArray(source) ? source : asText(source).split(',')));
