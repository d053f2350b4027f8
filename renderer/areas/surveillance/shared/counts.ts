/** With grouped digits; what was not told is a dash, and never zero. */
export const countText = (value: number | null | undefined): string =>
  value === null || value === undefined ? '—' : value.toLocaleString();

/** "1 rule", "2 rules": whoever counts says so. */
export const counted = (count: number, noun: string): string =>
  `${count.toLocaleString()} ${noun}${count === 1 ? '' : 's'}`;

/** For a `StatTiles` entry: undefined while it loads, null where it could not be loaded. */
export const tileValue = (
  from: { data: unknown; error: unknown },
  value: number | undefined,
): string | null | undefined =>
  from.data === undefined ? (from.error ? null : undefined) : countText(value);

export const capital = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);
/** "not reported" as "Not Reported". */
export const capitals = (text: string): string =>
  text.replace(/(^|[\s-])\p{L}/gu, letter => letter.toUpperCase());

/** Where only the identifier of a facility is known, its beginning. */
export const shortId = (id: string): string => (id ? `${id.slice(0, 8)}…` : '—');
