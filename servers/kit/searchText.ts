const MARKS = /[\p{M}'‘’‛ʻʼʽʾʿ`´′]/gu;

/** Names are found however their accents, glottal marks and hyphens are written. */
export const searchForm = (text: string): string =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(MARKS, '')
    .replace(/[-‐-―]/g, ' ');

export const typedWords = (typed = ''): string[] =>
  typed
    .split(/\s+/)
    .map(word => searchForm(word).trim())
    .filter(Boolean);

/** Whether a text holds every typed word; `Table.text` keeps the texts of long lists. */
export function holdsTyped(text: string, typed?: string): boolean {
  const words = typedWords(typed);
  if (words.length === 0) return true;
  const form = searchForm(text);
  return words.every(word => form.includes(word));
}

export function isSameName(a: unknown, b: unknown): boolean {
  const [one, other] = [a, b].map(name => searchForm(String(name ?? '')).trim());
  return one !== '' && one === other;
}
