import { apiErrorMessage } from '#core/kit/errors';

/** What came of several steps at once: those that failed are never hidden by the others. */
export function bulkOutcome(
  results: readonly PromiseSettledResult<unknown>[],
  done: string,
): { kind: 'info' | 'error'; text: string } {
  const failure = results.find(each => each.status === 'rejected');
  if (!failure) return { kind: 'info', text: done };
  const succeeded = results.filter(each => each.status === 'fulfilled').length;
  const why = apiErrorMessage(failure.reason, 'Some could not be ended.');
  return { kind: 'error', text: `${succeeded} of ${results.length} ended. ${why}` };
}
