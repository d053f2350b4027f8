import { asNumber, firstOf, inside } from '#core/kit/answers';

/** With grouped digits; what was not told is a dash, and never zero. */
export const countText = (value: number | null | undefined): string =>
  value === null || value === undefined ? '—' : value.toLocaleString();

/** The same of a figure that came as text; any other text stays as it is. */
export const grouped = (text: string): string => asNumber(text)?.toLocaleString('en') ?? text;

/** For a `StatTiles` entry: undefined while it loads, null where it could not be loaded. */
export const tileValue = (
  from: { data: unknown; error: unknown },
  value: number | undefined,
): string | null | undefined =>
  from.data === undefined ? (from.error ? null : undefined) : countText(value);

/** "not reported" as "Not Reported". */
export const capitals = (text: string): string =>
  text.replace(/(^|[\s-])\p{L}/gu, letter => letter.toUpperCase());

/** Where only the identifier of a facility is known, its beginning. */
export const shortId = (id: string): string => (id ? `${id.slice(0, 8)}…` : '—');

/** How many alerts a shortened list is taken from, where the server says so. Cards count those of every state as "total". */
export function alertsInAll(answer: unknown, isOfCards: boolean): number | undefined {
  const root = inside(answer);
  const body = inside(root.data);
  if (isOfCards) return asNumber(firstOf(body.new, body.newCount, root.new, root.newCount));
  return asNumber(firstOf(root.total, inside(root.meta).total, inside(root.pagination).total, body.total));
}
