import { DERIVED_FIELD_CODES } from './formRules';

const LONGEST = 40;

/** Codes that the record itself fills in, or that belong to standard blocks. */
export const RESERVED_CODE_PATTERN = new RegExp(`^(?:std_.*|${DERIVED_FIELD_CODES.join('|')})$`);

/** Words that a formula reads as its own, and names that every record has already. */
const UNREADABLE = new Set(['and', 'or', 'not', 'true', 'false', '__proto__', 'constructor']);

const isReserved = (code: string) => RESERVED_CODE_PATTERN.test(code) || UNREADABLE.has(code);

/** The code that a label gives by itself: "Pain at rest?" is `pain_at_rest`. */
export function codeFrom(label: string): string {
  const plain = label
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '');
  // A formula would read "2nd" as a number.
  const named = /^\d/.test(plain) ? `_${plain}` : plain || 'question';
  return named.slice(0, LONGEST).replace(/_$/, '');
}

const numbered = (base: string, number: number): string =>
  number === 1 ? base : `${base.slice(0, LONGEST - String(number).length - 1)}_${number}`;

function firstFree(base: string, isTaken: (code: string) => boolean): string {
  for (let number = 1; ; number += 1) {
    const code = numbered(base, number);
    if (!isTaken(code)) return code;
  }
}

/** The first code of its kind that nobody has: `pain`, then `pain_2`. */
export const freeCode = (base: string, taken: ReadonlySet<string>): string =>
  firstFree(base, code => taken.has(code) || isReserved(code));
/** The same for choices, which no formula reads as names. */
export const freeValue = (base: string, taken: ReadonlySet<string>): string =>
  firstFree(base, value => taken.has(value));

/** Whether a code is still the one that its label gave, and nobody has typed another. */
export function followsLabel(code: string, label: string): boolean {
  const base = codeFrom(label);
  const number = Number(/_(\d+)$/.exec(code)?.[1] ?? 1);
  return code === base || code === numbered(base, number);
}

/** A code as somebody types it: other characters than a–z, 0–9 and "_" become "_". */
export const typedCode = (text: string): string => text.toLowerCase().replace(/[^a-z0-9_]/g, '_');

/** Why a typed code can't be taken, or an empty text. */
export function codeProblem(
  code: string,
  { taken, retired = new Set() }: { taken: ReadonlySet<string>; retired?: ReadonlySet<string> },
): string {
  if (!code) return 'A question needs a code.';
  if (code.length > LONGEST) return `A code has at most ${LONGEST} characters.`;
  if (/^\d/.test(code)) return 'A code begins with a letter, or formulas could not read it.';
  if (isReserved(code)) return `“${code}” is kept for what the record fills in by itself.`;
  if (taken.has(code)) return `Another question has the code “${code}”.`;
  if (retired.has(code)) return `“${code}” belonged to a question of an earlier version.`;
  return '';
}
