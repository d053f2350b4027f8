/** Said beside a medicine's name, and no part of it. */
const BESIDE = new Set([
  'allergy',
  'allergies',
  'allergic',
  'to',
  'drug',
  'drugs',
  'tablet',
  'tablets',
  'the',
]);

const NAMES_ALIKE: readonly [RegExp, string][] = [
  [/ph/g, 'f'],
  [/y/g, 'i'],
  [/([a-z])\1/g, '$1'],
  [/s$/, ''],
  [/e$/, ''],
];

/**
 * A medicine's name as whole words in which spellings agree: "Amoxycillin" and "amoxicillins" are one. Words are
 * never compared in part, or an allergy to sulfa would speak against magnesium sulfate.
 */
export const medicineWords = (name: string): string[] =>
  name
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter(word => word !== '' && !BESIDE.has(word))
    .map(word => NAMES_ALIKE.reduce((text, [from, to]) => text.replace(from, to), word));

export const medicineKey = (name: string): string => medicineWords(name).join(' ');

/** The names of a table that a text holds, the longest first; no word counts twice. */
export function namesWithin<T>(text: string, named: ReadonlyMap<string, T>): T[] {
  const words = medicineWords(text);
  const found: T[] = [];
  for (let length = Math.min(words.length, 6); length > 0; length -= 1)
    for (let at = 0; at + length <= words.length; at += 1) {
      const known = named.get(words.slice(at, at + length).join(' '));
      if (known === undefined) continue;
      found.push(known);
      // A mark that no name holds: what stood on both sides does not become one name.
      words.splice(at, length, '|');
    }
  return found;
}
