export interface TextPart {
  text: string;
  differs: boolean;
}

const lettersOf = (text: string) => [...text.normalize('NFC')];
const isSame = (a: string | undefined, b: string | undefined) =>
  a !== undefined && b !== undefined && a.toLowerCase() === b.toLowerCase();

/** More would keep the page waiting, and nobody compares such texts by their letters. */
const MOST_STEPS = 250_000;

/** The places of the letters that the other text has too, in the same order. */
function sharedPlaces(text: readonly string[], other: readonly string[]): Set<number> {
  // An equal end stays whole, or a number with its country's code would lose letters all over.
  let end = 0;
  while (isSame(text.at(-1 - end), other.at(-1 - end))) end++;
  const [here, there] = [text.length - end, other.length - end];
  const found = new Set<number>();
  for (let at = here; at < text.length; at++) found.add(at);
  if (here * there > MOST_STEPS) return found;

  const lengths = Array.from({ length: here + 1 }, () => new Array<number>(there + 1).fill(0));
  for (let i = here - 1; i >= 0; i--)
    for (let j = there - 1; j >= 0; j--)
      lengths[i]![j] = isSame(text[i], other[j])
        ? lengths[i + 1]![j + 1]! + 1
        : Math.max(lengths[i + 1]![j]!, lengths[i]![j + 1]!);
  for (let i = 0, j = 0; i < here && j < there; ) {
    if (isSame(text[i], other[j])) {
      found.add(i++);
      j++;
    } else if (lengths[i + 1]![j]! >= lengths[i]![j + 1]!) i++;
    else j++;
  }
  return found;
}

/**
 * The text in parts, so that the letters which only it has can be marked. Two texts that have little in common are
 * simply two texts; `alike` marks them whole, for where somebody took them for the same.
 */
export function differingLetters(text: string, other: string, alike = false): TextPart[] {
  const [letters, others] = [lettersOf(text), lettersOf(other)];
  const shared = sharedPlaces(letters, others);
  if (shared.size < Math.min(letters.length, others.length) * 0.8 || others.length === 0)
    return text ? [{ text, differs: alike && others.length > 0 }] : [];
  const parts: TextPart[] = [];
  letters.forEach((letter, at) => {
    const [last, differs] = [parts.at(-1), !shared.has(at)];
    if (last?.differs === differs) last.text += letter;
    else parts.push({ text: letter, differs });
  });
  return parts;
}
