import { asText } from './answers';

/** "severe pain" as "Severe pain"; what follows stays as it is. */
export const capital = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** What everybody knows by its letters, however a code writes it. */
const LETTERS =
  /\b(?:anc|ccu|ct|ecg|ed|gp|hdu|hiv|icd|icu|id|im|iop|ipd|iv|mdt|mri|mrn|muac|nicu|opd|picu|pph|sti|tb)\b/gi;
export const withLetters = (words: string): string =>
  words.replace(LETTERS, letters => letters.toUpperCase()).replace(/\bx ray\b/gi, 'X-ray');

/** A code as people read it: "self_pay", "self-pay" and "selfPay" are "Self pay". */
export function inWords(code: unknown): string {
  const words = asText(code)
    .replace(/(?<=[a-z])(?=[A-Z][a-z])/g, ' ')
    .replace(/[\s_-]+/g, ' ')
    .trim();
  // Abbreviations such as "ICU" stay as they are; a whole code in capitals is none.
  const isShouted = words.length > 4 && words === words.toUpperCase();
  const small = isShouted ? words.toLowerCase() : words.replace(/\b[A-Z][a-z]+/g, word => word.toLowerCase());
  return capital(withLetters(small));
}

/** A label within a sentence: "Root canal" as "root canal"; "HIV" stays. */
export const inSentence = (label: string): string =>
  /^[A-Z]{2}/.test(label) ? label : label.charAt(0).toLowerCase() + label.slice(1);

/** "front_desk" as "Front Desk". */
export const inCapitals = (code: unknown): string =>
  withLetters(asText(code).replaceAll('_', ' ')).replace(/(^|\s)\S/g, letter => letter.toUpperCase());

/** Letters and digits alone, to compare names that are written a little differently. */
export const lettersIn = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();

/** A text as it is compared: without its capitals, and blanks around it. */
export const plainText = (value: unknown): string => asText(value).trim().toLowerCase();

/** Whether two texts say the same, whoever typed them: "Surgery " is "surgery". */
export const isSameText = (one: unknown, other: unknown): boolean => plainText(one) === plainText(other);

/** What was typed with commas between: "Surgery, , Outpatients" is two. */
export const typedList = (text: string): string[] =>
  text
    .split(',')
    .map(part => part.trim())
    .filter(Boolean);

/** What a `Select` offers, from a table of words by their codes. */
export const choicesOf = (words: Readonly<Record<string, string>>) =>
  Object.entries(words).map(([value, label]) => ({ value, label }));

/** 7 as "07". */
export const twoDigits = (number: number): string => String(number).padStart(2, '0');

/** Rows by the time at which they happened, the latest on top; those without a time come last. */
export function newestFirst<Row>(rows: readonly Row[], moment: (row: Row) => unknown): Row[] {
  const timed = rows.map(row => {
    const value = moment(row);
    const at = value instanceof Date ? value.getTime() : Date.parse(asText(value));
    return { row, at: Number.isNaN(at) ? Number.NEGATIVE_INFINITY : at };
  });
  return timed.sort((a, b) => (a.at === b.at ? 0 : b.at - a.at)).map(({ row }) => row);
}

/** The list with the entry at `from` standing at `to`; the same list where one of them is none of its places. */
export function movedTo<Row>(rows: readonly Row[], from: number, to: number): readonly Row[] {
  if (from === to || !(from in rows) || !(to in rows)) return rows;
  const next = [...rows];
  next.splice(to, 0, ...next.splice(from, 1));
  return next;
}

export const EMAIL_ADDRESS_SHAPE = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;
export const looksLikeEmail = (text: string): boolean => EMAIL_ADDRESS_SHAPE.test(text);
