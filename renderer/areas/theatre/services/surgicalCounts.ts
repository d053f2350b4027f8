import type { SurgicalCount } from './theatreRecords';

/** What somebody says who counts fewer than before although nothing was lost. */
export const MISCOUNTED = 'An earlier number was wrong, nothing is missing';

export interface JudgedCount {
  count: SurgicalCount;
  /** How many had to be there; undefined where the numbers are not all there. */
  due?: number;
  /** "1 missing", "2 too many"; empty for a count that fits. */
  gap: string;
}

const gapText = (gap: number) => (gap < 0 ? `${-gap} missing` : `${gap} too many`);

/**
 * Each count beside those before it, the oldest first. What was there once has to be there at the end: whoever starts anew
 * from a smaller number has not found what was missing.
 */
export function judgedCounts(counts: readonly SurgicalCount[]): JudgedCount[] {
  const known = new Map<string, number>();
  return counts
    .toSorted((a, b) => a.recordedAt.localeCompare(b.recordedAt))
    .map(count => {
      const { countType, initialCount, addedCount, finalCount, isCorrect, discrepancy } = count;
      if (initialCount === undefined || finalCount === undefined)
        return { count, gap: isCorrect === false ? 'Does not fit' : '' };
      const total = initialCount + (addedCount ?? 0);
      const before = discrepancy.startsWith(MISCOUNTED) ? 0 : (known.get(countType) ?? 0);
      const due = Math.max(total, before);
      known.set(countType, Math.max(due, finalCount));
      return { count, due, gap: finalCount === due ? '' : gapText(finalCount - due) };
    });
}

export const newestCounts = (counts: readonly SurgicalCount[]): Map<string, JudgedCount> =>
  new Map(judgedCounts(counts).map(each => [each.count.countType, each]));

/** The types of which something is missing, or too much there, by their newest count. */
export const openCountTypes = (counts: readonly SurgicalCount[]): string[] =>
  [...newestCounts(counts)].flatMap(([type, { gap }]) => (gap ? [type] : []));
