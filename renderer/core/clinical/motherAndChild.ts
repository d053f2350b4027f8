/** A girl of fifteen may have a child herself. */
const CHILDREN: readonly [named: RegExp, until: number][] = [
  [/newborn|neonat|\bbab(?:y|ies)\b|infant|fo?etal|fo?etus/i, 12],
  [/\bchild(?:ren)?\b|p(?:a)?ediatric/i, 18],
];
const MOTHER = /\bmother|\bmaternal/i;

/** A form may ask for mother and child: whether a part of it speaks of the other one; nothing where it doesn't say. */
export function isOfOther(name: string, years: number): boolean | undefined {
  const until = CHILDREN.find(([named]) => named.test(name))?.[1];
  const isOfMother = MOTHER.test(name);
  if (isOfMother === (until !== undefined)) return undefined;
  return isOfMother ? years < 12 : years >= until!;
}
