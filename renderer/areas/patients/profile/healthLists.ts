import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { distinctNames } from '../chart/clinicalTexts';

/** The names in a list; one text may hold several, parted by commas. */
export function namesIn(value: unknown): string[] {
  const all = Array.isArray(value) ? value : asText(isRecord(value) ? value.name : value).split(',');
  return all
    .map(each => (isRecord(each) ? asText(firstOf(each.allergen, each.condition, each.name)) : asText(each)))
    .map(name => name.trim())
    .filter(Boolean);
}

export const allergenOf = (record: Fields): string => asText(firstOf(record.allergen, record.name)).trim();
const conditionOf = (record: Fields): string => asText(firstOf(record.condition, record.name)).trim();

/** Records that were neither resolved nor taken back. */
export const activeRecords = (records: readonly Fields[]): Fields[] =>
  records.filter(record => {
    const state = asText(firstOf(record.clinicalStatus, record.status) ?? 'active').toLowerCase();
    return record.isActive !== false && !record.deletedAt && state === 'active';
  });

export interface ListedAllergy {
  /** None for one that only the record's text names. */
  id?: string;
  name: string;
}

const same = (a: string, b: string) => a.trim().toLowerCase() === b.trim().toLowerCase();

/** The allergies that hold: entries of their own, and what else the record names. */
export function listedAllergies(entries: readonly Fields[], inRecord: readonly string[]): ListedAllergy[] {
  // One that was entered twice stands twice here, so that removing it removes both.
  const own = activeRecords(entries)
    .map(entry => ({ id: idOf(entry), name: allergenOf(entry) }))
    .filter(({ name }) => name);
  const known = entries.map(allergenOf);
  const others = inRecord.filter(name => !known.some(each => same(each, name)));
  return [...own, ...others.map(name => ({ name }))];
}

/**
 * The illnesses of a patient: their records, and what else the patient's own text names. Names may hold commas,
 * so the known ones are taken out of that text before it is split.
 */
export function conditionNames(records: readonly Fields[], inRecord: string): string[] {
  const known = records.map(conditionOf).filter(Boolean);
  const others = known
    .toSorted((a, b) => b.length - a.length)
    .reduce((text, name) => {
      const at = text.toLowerCase().indexOf(name.toLowerCase());
      return at < 0 ? text : text.slice(0, at) + text.slice(at + name.length);
    }, inRecord);
  const left = known.length > 0 ? namesIn(others) : [inRecord];
  return distinctNames([...activeRecords(records).map(conditionOf), ...left]);
}
