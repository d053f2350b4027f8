import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import type { DiagnosisOption } from './diagnosisOption';

/** One illness in a person's list. The identifier is that of its stored record, where it has one. */
export interface ListedDiagnosis {
  id?: string;
  name: string;
  code?: string;
}

const same = (name: string) => name.trim().toLowerCase();

export const holds = (list: readonly ListedDiagnosis[], name: string, { coded = false } = {}): boolean =>
  list.some(each => same(each.name) === same(name) && (!coded || Boolean(each.code)));

/** The list with one more, unless it is there. An entry without a code gets the one that was picked now. */
export function withDiagnosis(list: readonly ListedDiagnosis[], added: ListedDiagnosis): ListedDiagnosis[] {
  if (!added.name.trim()) return [...list];
  if (!holds(list, added.name)) return [...list, { ...added, name: added.name.trim() }];
  return list.map(each =>
    same(each.name) === same(added.name) && !each.code && added.code ? { ...each, code: added.code } : each,
  );
}

export const withoutDiagnosis = (list: readonly ListedDiagnosis[], name: string): ListedDiagnosis[] =>
  list.filter(each => same(each.name) !== same(name));

export const listedFromOption = ({ label, icdCode }: DiagnosisOption): ListedDiagnosis => ({
  name: label,
  ...(icdCode && { code: icdCode }),
});

/** The list as the condition records of a patient give it. */
export const listedFromRecords = (records: readonly Fields[]): ListedDiagnosis[] =>
  records
    .map(record => ({
      id: idOf(record),
      name: asText(firstOf(record.condition, record.name)).trim(),
      code: asText(record.icdCode) || undefined,
    }))
    .filter(each => each.name);

/** What saving has to do, entry by entry; what nobody touched is in none of the lists. */
export function diagnosisChanges(before: readonly ListedDiagnosis[], after: readonly ListedDiagnosis[]) {
  const codeOf = new Map(before.map(each => [each.id, each.code]));
  const kept = new Set(after.map(each => each.id).filter(Boolean));
  return {
    removed: before.filter(each => each.id && !kept.has(each.id)),
    added: after.filter(each => !each.id),
    coded: after.filter(each => each.id && each.code && !codeOf.get(each.id)),
  };
}

/** Where a server takes the names as one text, commas part them: those within a name become slashes. */
export const diagnosisText = (list: readonly ListedDiagnosis[]): string =>
  list.map(each => each.name.replace(/\s*,\s*/g, ' / ')).join(', ');
