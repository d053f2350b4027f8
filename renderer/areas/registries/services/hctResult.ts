import { ageInMonths, type DateValue, parseDay } from '#core/kit/dates';

/** What each test of a session has shown, in the order in which they were done. */
export const HCT_TESTS = ['test1Result', 'test2Result', 'test3Result'] as const;

export type HctOutcome = 'positive' | 'negative' | 'indeterminate';

const OWN_FROM_MONTHS = 18;

/** Until then the antibodies that a test finds may be the mother's: only a PCR tells whether the child has HIV. */
export const hasOwnAntibodies = (dateOfBirth: DateValue, testedOn: DateValue): boolean =>
  (ageInMonths(dateOfBirth, parseDay(testedOn)) ?? OWN_FROM_MONTHS) >= OWN_FROM_MONTHS;

/**
 * What the tests say together: a first one that doesn't react is negative, three that react are positive and never fewer,
 * and a disagreement is neither. Undefined as long as another test is needed; an invalid one is done again.
 */
export function hctOutcomeOf(results: readonly unknown[], isOwn = true): HctOutcome | undefined {
  const last = HCT_TESTS.findIndex((_, at) => results[at] !== 'reactive');
  if (last < 0) return isOwn ? 'positive' : 'indeterminate';
  // What stands behind a test that failed was done for another reason, and says nothing yet.
  if (results[last] !== 'non_reactive') return undefined;
  return last === 0 ? 'negative' : 'indeterminate';
}

/** An indeterminate result is tested again after so many days. */
export const HCT_REPEAT_DAYS = 14;
