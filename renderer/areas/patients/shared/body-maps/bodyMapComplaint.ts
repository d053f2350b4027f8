/**
 * Sorts a visit into a burn map, an injury map or none, by an exact category first and otherwise
 * by words in both texts.
 */
const BURN = /\b(burns?|burned)\b|\b(scald|flame)|\bfire\b|electrocut/i;
const INJURY = new RegExp(
  [
    'trauma|injur|lacerat|fractur|accident|assault|gunshot',
    '\\b(wound|crush|bruis)',
    '\\b(falls?|fallen|fell|rta|mva|stab(bed|bing|s)?|gsw|bites?|bitten|cuts?)\\b',
  ].join('|'),
  'i',
);

/** Which body map fits what somebody came with; null when none does. */
export function classifyBodyMapKind(category: unknown, complaint: unknown): 'burn' | 'injury' | null {
  const kind = String(category ?? '').toLowerCase();
  if (kind === 'burns') return 'burn';
  if (kind === 'trauma') return 'injury';
  const text = `${category ?? ''} ${complaint ?? ''}`;
  // Burns go first: "burn after a fall" gives 'burn' although INJURY matches too.
  if (BURN.test(text)) return 'burn';
  return INJURY.test(text) ? 'injury' : null;
}
