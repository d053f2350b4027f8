/** A diagnosis that the server recognised in a free text. */
export interface DetectedDiagnosis {
  id?: string;
  name?: string;
  icdCode?: string;
  /** The words that it was found by. */
  matchedText?: string;
  /** "partial" and "spelling" are only guesses. */
  match?: string;
  /** The text says that the patient does not have it. */
  negated?: boolean;
  certainty?: string;
}

export type ClassifiedDiagnosis = DetectedDiagnosis & { state: 'new' | 'selected' | 'absent' };

interface Chosen {
  label: string;
  icdCode?: string | null;
}

const plain = (text: string | null | undefined) => (text ?? '').trim().toLowerCase();

export const isLooseMatch = ({ match }: DetectedDiagnosis): boolean =>
  match === 'partial' || match === 'spelling';

export const findOptionByLabel = <T extends Chosen>(options: readonly T[], text: string): T | null =>
  (plain(text) && options.find(({ label }) => plain(label) === plain(text))) || null;

export function classifyDetectedDiagnoses(
  detected: readonly DetectedDiagnosis[],
  chosen: readonly Chosen[],
): ClassifiedDiagnosis[] {
  const codes = new Set(chosen.map(({ icdCode }) => plain(icdCode)).filter(Boolean));
  const names = new Set(chosen.map(({ label }) => plain(label)).filter(Boolean));
  return detected.map(each => ({
    ...each,
    state: each.negated
      ? 'absent'
      : codes.has(plain(each.icdCode)) || names.has(plain(each.name))
        ? 'selected'
        : 'new',
  }));
}

export interface PossibleMatches {
  /** As it was first written. */
  word: string;
  items: ClassifiedDiagnosis[];
}

/** Guesses by the word that they were made for; once one of them is chosen, the word is answered. */
export function groupPossibleMatches(entries: readonly ClassifiedDiagnosis[]): PossibleMatches[] {
  const groups = new Map<string, PossibleMatches & { isAnswered?: boolean }>();
  for (const entry of entries.filter(isLooseMatch)) {
    const key = plain(entry.matchedText);
    const group = groups.get(key) ?? { word: entry.matchedText ?? '', items: [] };
    groups.set(key, group);
    if (entry.state === 'selected') group.isAnswered = true;
    if (entry.state === 'new') group.items.push(entry);
  }
  return [...groups.values()].filter(({ isAnswered, items }) => !isAnswered && items.length > 0);
}
