// Pacific names are written with and without their glottal marks, accents and macrons. A long one that is copied from a
// screen holds the soft hyphens at which it may part.
const MARKS = /[\p{M}\u00AD'‘’‛ʻʼʽʾʿ`´′]/gu;
const HYPHENS = /[-‐-―]/g;
/** "400 mg" is "400mg". */
const BEFORE_UNIT = /(?<=\d)\s+(?=(?:mg|mcg|µg|g|ml|iu|units?|mmol)(?![a-z\d]))/gi;

/** A text as searches compare it: "Tu'ipulotu", "Tuʻipulotu" and "Tuipulotu" are one name. */
export const searchForm = (text: string): string =>
  text.toLowerCase().normalize('NFD').replace(MARKS, '').replace(HYPHENS, ' ').replace(BEFORE_UNIT, '');

/** Whether two texts are one name, however somebody has typed it; without a name nothing is. */
export function isSameName(a: unknown, b: unknown): boolean {
  const [one, other] = [a, b].map(name => searchForm(String(name ?? '')).trim());
  return one !== '' && one === other;
}

/** What was typed, to be looked for in a `searchForm`. The parts of "VEL-100042" stay together. */
export const typedWords = (typed = ''): string[] =>
  typed
    .replace(BEFORE_UNIT, '')
    .split(/\s+/)
    .map(word => searchForm(word).trim())
    .filter(Boolean);

/** Whether a text holds every typed word, in any order. For long lists, `searchRows` keeps the rows' texts. */
export function holdsTyped(text: string, typed?: string): boolean {
  const words = typedWords(typed);
  if (words.length === 0) return true;
  const form = searchForm(text);
  return words.every(word => form.includes(word));
}
