/*
 * Validates a list of swaps in one load and hands out the result by swap id. A swap whose own
 * check failed reports that error, while the others keep their answers.
 */
import { useLoaded } from '#ui/data/useLoaded';
import { ROSTERS, rosterService, type ShiftSwap } from '../services/rosterService';

export interface SwapCheck {
  data?: Awaited<ReturnType<typeof rosterService.validateSwap>>;
  error: unknown;
  loading: boolean;
}

/** What the rules say to swaps: asked for together, since each answer that comes alone pushes the next swap away. */
export function useSwapChecks(swaps: readonly ShiftSwap[]) {
  const ids = swaps.map(({ _id }) => _id);
  const checks = useLoaded({
    view: [ids],
    when: ids.length > 0,
    load: async signal => {
      const answers = await Promise.allSettled(ids.map(id => rosterService.validateSwap(id, signal)));
      const [first] = answers;
      // The load as a whole fails only when each check was rejected, and then with the first
      // reason. One success out of three still gives a map, with two errors in it.
      if (first?.status === 'rejected' && answers.every(({ status }) => status === 'rejected'))
        throw first.reason;
      return new Map(ids.map((id, at) => [id, answers[at]!]));
    },
    changes: [ROSTERS],
  });
  return {
    from: checks,
    of(swapId: string): SwapCheck {
      const answer = checks.data?.get(swapId);
      if (answer?.status === 'fulfilled') return { data: answer.value, error: undefined, loading: false };
      const error = answer ? answer.reason : checks.error;
      return { error, loading: !error };
    },
  };
}
