import { ALLERGY_FAMILIES, COMBINATIONS, STAND_ALONE } from './allergyFamilies';
import { OTHER_NAMES } from './medicineNames';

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
  // "ORS" is no plural of "or".
  [/(?<=...)s$/, ''],
  [/ph/g, 'f'],
  [/y/g, 'i'],
  [/([a-z])\1/g, '$1'],
  [/e$/, ''],
];

/** Behind a name it means that it is inhaled, alone it is isoniazid. */
const INHALED = 'inh';

/** A name as it was written, in words in which spellings agree: "Amoxycillin" and "amoxicillins" are one. */
export const writtenWords = (name: string): string[] =>
  name
    .normalize('NFKD')
    .replace(/[\u0300-\u036f'’]/g, '')
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter(word => word !== '' && !BESIDE.has(word))
    .filter((word, at) => at === 0 || word !== INHALED)
    .map(word => NAMES_ALIKE.reduce((text, [from, to]) => text.replace(from, to), word));

/** A medicine with its other names: "furosemide=frusemide=Lasix". */
const named = (entry: string) => entry.trim().split('=');

/** A product is what it holds: one medicine, or a combination that has a name of its own. */
function contentOf(product: string): string[] {
  const [brand = '', held = ''] = product.split(':');
  const parts = held.split('+').map(part => part.trim());
  const isWhole = (all: readonly string[]) =>
    all.length === parts.length && parts.every(part => all.includes(part));
  const medicine =
    parts.length > 1 ? Object.keys(COMBINATIONS).find(name => isWhole(COMBINATIONS[name]!)) : parts[0];
  return medicine ? [medicine, brand.trim()] : [];
}

interface Names {
  /** The usual name of a medicine for each that it has, both in words. */
  usual: Map<string, readonly string[]>;
  /** As they are written, by the usual one. */
  others: Map<string, readonly string[]>;
  /** The usual one as it is written. */
  written: Map<string, string>;
}

function readNames(): Names {
  const products = ALLERGY_FAMILIES.split('\n').flatMap(family => (family.split('|')[4] ?? '').split(';'));
  const found: Names = { usual: new Map(), others: new Map(), written: new Map() };
  for (const [medicine = '', ...others] of [
    ...OTHER_NAMES.split('\n').map(named),
    ...STAND_ALONE.split(/[,\n]/).map(named),
    ...products.map(contentOf),
  ]) {
    const words = writtenWords(medicine);
    const own = words.join(' ');
    found.others.set(own, [...(found.others.get(own) ?? []), ...others]);
    found.written.set(own, medicine);
    // The usual name, too: "isophane" within "insulin isophane" is no name by itself.
    for (const name of others.length > 0 ? [medicine, ...others] : []) {
      const key = writtenWords(name).join(' ');
      if (!found.usual.has(key)) found.usual.set(key, words);
    }
  }
  return found;
}

let table: Names | undefined;
const names = (): Names => {
  table ??= readNames();
  return table;
};
const LONGEST = 5;

function inUsualNames(words: readonly string[]): string[] {
  const { usual: known } = names();
  for (let length = Math.min(words.length, LONGEST); length > 0; length -= 1)
    for (let at = 0; at + length <= words.length; at += 1) {
      const usual = known.get(words.slice(at, at + length).join(' '));
      if (usual)
        return [...inUsualNames(words.slice(0, at)), ...usual, ...inUsualNames(words.slice(at + length))];
    }
  return [...words];
}

const read = new Map<string, readonly string[]>();

/**
 * A medicine's name as whole words, the usual one for each that it has: "Frusemide" and "Lasix" are furosemide. Words are
 * never compared in part, or an allergy to sulfa would speak against magnesium sulfate.
 */
export function medicineWords(name: string): readonly string[] {
  const known = read.get(name);
  if (known) return known;
  const words = inUsualNames(writtenWords(name));
  // A pharmacy's queue asks for the same names thousands of times.
  if (read.size > 5_000) read.clear();
  read.set(name, words);
  return words;
}

export const medicineKey = (name: string): string => medicineWords(name).join(' ');

/** What else people call a medicine: "frusemide" and "Lasix" for furosemide. */
export const otherNames = (medicine: string): readonly string[] =>
  names().others.get(medicineKey(medicine)) ?? [];

/** The names of a table that a text holds, the longest first; no word counts twice. */
export function namesWithin<T>(text: string, named: ReadonlyMap<string, T>): T[] {
  const words = [...medicineWords(text)];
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

/** "Lantus 20 units, insulin glargine", for rules that look for a word: a brand tells none of what it holds. */
export const withUsualNames = (text: string): string =>
  [text, ...namesWithin(text, names().written)].join(', ');
