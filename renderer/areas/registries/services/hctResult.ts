/** What each test of a session has shown, in the order in which they were done. */
export const HCT_TESTS = ['test1Result', 'test2Result', 'test3Result'] as const;

export type HctOutcome = 'positive' | 'negative' | 'indeterminate';

const counts = (result: unknown) => result === 'reactive' || result === 'non_reactive';

/**
 * What the tests say together: a first one that doesn't react is negative, three that react are positive and never fewer,
 * and a disagreement is neither. Undefined as long as another test is needed; an invalid one is done again.
 */
export function hctOutcomeOf(results: readonly unknown[]): HctOutcome | undefined {
  const valid = results.filter(counts).slice(0, HCT_TESTS.length);
  if (valid[0] === 'non_reactive') return 'negative';
  if (valid.includes('non_reactive')) return 'indeterminate';
  return valid.length === HCT_TESTS.length ? 'positive' : undefined;
}

/** An indeterminate result is tested again after so many days. */
export const HCT_REPEAT_DAYS = 14;
