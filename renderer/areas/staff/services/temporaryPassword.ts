/** Without the letters and digits that people take for each other. */
const CLASSES = ['abcdefghijkmnopqrstuvwxyz', 'ABCDEFGHJKLMNPQRSTUVWXYZ', '23456789', '@$!%*?&'];
const ALL = CLASSES.join('');
const LEAST = 8;

/** Somebody's first password: at least one of each class, in an order that nobody can foresee. */
export function generateTemporaryPassword(length = 14): string {
  const words = crypto.getRandomValues(new Uint32Array(2 * Math.max(LEAST, length)));
  let next = 0;
  const below = (count: number) => words[next++]! % count;
  const signs = [
    ...CLASSES,
    ...Array.from({ length: Math.max(LEAST, length) - CLASSES.length }, () => ALL),
  ].map(alphabet => alphabet[below(alphabet.length)]!);
  for (let at = signs.length - 1; at > 0; at--) {
    const other = below(at + 1);
    [signs[at], signs[other]] = [signs[other]!, signs[at]!];
  }
  return signs.join('');
}
