import type { Page } from '#core/kit/answers';
import { searchForm, typedWords } from '#core/kit/searchText';

/** Values that narrow nothing. */
const isOpen = (value: unknown) =>
  value === undefined || value === null || value === '' || value === false || value === 'all';

/** The filters that narrow something, as they are sent. */
export function setFilters<Filters extends object>(filters: Filters): Partial<Filters> {
  return Object.fromEntries(
    Object.entries(filters).filter(([, value]) => !isOpen(value)),
  ) as Partial<Filters>;
}

export const isSame = (a: object, b: object): boolean => JSON.stringify(a) === JSON.stringify(b);

/** Whether all that a tile stands for is chosen now. */
export const holds = <Filters extends object>(filters: Filters, wanted: Partial<Filters>): boolean =>
  Object.entries(wanted).every(([name, value]) => isSame([filters[name as keyof Filters]], [value]));

const texts = new WeakMap<object, WeakMap<object, string>>();

/** What is searched in a row: put together once, not at every letter that is typed. */
function searchableText<Row>(row: Row, textOf: (row: Row) => string): string {
  if (typeof row !== 'object' || row === null) return searchForm(textOf(row));
  const known = texts.get(textOf) ?? new WeakMap<object, string>();
  texts.set(textOf, known);
  const text = known.get(row) ?? searchForm(textOf(row));
  known.set(row, text);
  return text;
}

/** Rows that hold every typed word somewhere. */
export function searchRows<Row>(
  rows: readonly Row[],
  typed: string,
  textOf: (row: Row) => string,
): readonly Row[] {
  const words = typedWords(typed);
  if (words.length === 0) return rows;
  return rows.filter(row => {
    const text = searchableText(row, textOf);
    return words.every(word => text.includes(word));
  });
}

/**
 * What a list says that was cut off by the server: a search in it that finds nothing proves nothing. Without
 * a total, a full list means that there may be more.
 */
export function cutText({ rows, total }: Page<unknown>, limit: number, which = 'first'): string {
  const count = rows.length.toLocaleString('en');
  if (total !== undefined && total > rows.length)
    return `Only the ${which} ${count} of ${total.toLocaleString('en')} are here. Search and filters look among these.`;
  if (total === undefined && rows.length >= limit)
    return `Only the ${which} ${count} are here, and there may be more. Search and filters look among these.`;
  return '';
}

/** How many rows the pages go through; servers without a total offer one more while pages come back full. */
export function pagesOf({ rows, total }: Page<unknown>, page: number, size: number) {
  if (total !== undefined) return { total };
  const known = (page - 1) * size + rows.length;
  return rows.length < size ? { total: known } : { total: known + 1, more: true };
}
