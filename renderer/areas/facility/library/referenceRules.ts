import { asText, type Fields, isRecord, listOf } from '#core/kit/answers';
import { PLAIN_CSV, toCsv } from '#ui/files/csv';
import { searchRows } from '#ui/table/registerRules';
import type { Column } from '#ui/table/tableRules';
import type { ClinicalReferenceItem, ReferenceKind } from './referenceItems';

type Item = ClinicalReferenceItem;

export const STATUS_FILTERS = [
  { value: 'all', label: 'All statuses' },
  { value: 'needs review', label: 'Needs review' },
  { value: 'unused', label: 'Unused' },
  { value: 'retired', label: 'Retired' },
];

export interface ReferenceFilters {
  search: string;
  status: string;
  withoutCode: boolean;
  duplicates: boolean;
}
export const NO_FILTERS: ReferenceFilters = {
  search: '',
  status: 'all',
  withoutCode: false,
  duplicates: false,
};

/** The other entry of which one may be a second, and why. */
export interface DuplicateNote {
  other: string;
  reason: string;
}

/** Possible duplicates by the identifier of the entry. */
export function duplicatesIn(health: Fields | undefined): ReadonlyMap<string, DuplicateNote> {
  const pairs = listOf<unknown>(health?.duplicates).filter(isRecord);
  return new Map(
    pairs.map(({ id, _id, otherName, other, reason }) => [
      asText(id) || asText(_id),
      { other: asText(otherName) || asText(other), reason: asText(reason) },
    ]),
  );
}

const searchedIn = ({ name, code, snomedCode }: Item) => `${name}\n${code}\n${snomedCode}`;

export function filterItems(
  items: readonly Item[],
  kind: ReferenceKind,
  { search, status, withoutCode, duplicates }: ReferenceFilters,
  notes: ReadonlyMap<string, DuplicateNote>,
): readonly Item[] {
  const hasStatus = (item: Item) =>
    status === 'all' ||
    (status === 'unused' ? Number(item.inUse) === 0 : item.status.toLowerCase() === status);
  const isDiagnosis = kind === 'diagnoses';
  return searchRows(items, search, searchedIn).filter(
    item =>
      hasStatus(item) &&
      !(isDiagnosis && withoutCode && item.code) &&
      !(isDiagnosis && duplicates && !notes.has(item._id)),
  );
}

const csvColumns: Pick<Column<Item>, 'title' | 'value'>[] = [
  { title: 'ID', value: row => row._id },
  { title: 'Name', value: row => row.name },
  { title: 'ICD Code', value: row => row.code },
  { title: 'SNOMED Code', value: row => row.snomedCode },
  { title: 'Status', value: row => row.status },
  { title: 'In Use', value: row => row.inUse },
];
export const referenceCsv = (items: readonly Item[]): string => toCsv(items, csvColumns, PLAIN_CSV);

/** "Chest pain" gives "CHEPAI". */
export const categoryCodeOf = (name: string): string =>
  name
    .toUpperCase()
    .replace(/[^A-Z0-9 ]/g, '')
    .split(/ +/)
    .map(word => word.slice(0, 3))
    .join('')
    .slice(0, 8);

export interface ReferenceForm {
  name: string;
  code: string;
  snomedCode: string;
  sortOrder: number | string;
}

export const formOf = (item: Item | undefined): ReferenceForm => ({
  name: item?.name ?? '',
  code: item?.code ?? '',
  snomedCode: item?.snomedCode ?? '',
  sortOrder: item?.sortOrder ?? '',
});

/** What is sent of the form. Of an entry that is there already, an emptied field is taken away. */
export function bodyOf(kind: ReferenceKind, form: ReferenceForm, isNew: boolean): Fields {
  const name = form.name.trim();
  const typed = form.code.trim();
  const code = kind === 'categories' ? typed || categoryCodeOf(name) : typed;
  const order = String(form.sortOrder).trim();
  const fields: Fields = {
    [kind === 'diagnoses' ? 'icdCode' : 'code']: code || null,
    ...(kind === 'diagnoses' && { snomedCode: form.snomedCode.trim() || null }),
    sortOrder: order === '' ? null : Number(order),
  };
  const given = Object.entries(fields).filter(([, value]) => !isNew || value !== null);
  return { name, ...Object.fromEntries(given) };
}

export interface LibraryChange {
  name: string;
  kind: string;
  at: string;
}
