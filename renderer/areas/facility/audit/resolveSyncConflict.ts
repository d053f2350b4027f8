import { ApiError, isOfflineError } from '#core/http/ApiError';
import { inside, recordOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { offlineSyncService } from '#core/offline/syncEngine';
import { type SyncConflict, syncConflict } from './syncConflicts';

export type ConflictStrategy = 'SERVER_WINS' | 'CLIENT_WINS';

/** What has become of it. `now` is the conflict as the server has it by then, for whoever decides once more. */
export interface Settled {
  /** The dialog closes: there is nothing left to decide in it. */
  isOver: boolean;
  now?: SyncConflict;
  /** Why it was not settled by this press. */
  problem?: string;
}

const codeOf = (error: unknown) => (error instanceof ApiError ? (error.code ?? inside(error.data).code) : '');

/** Settles a conflict online or not at all: nobody may decide about a record that they can't see. */
export async function resolveSyncConflict(id: string, strategy: ConflictStrategy): Promise<Settled> {
  try {
    await offlineSyncService.resolveConflict(id, { strategy });
    return { isOver: true };
  } catch (error) {
    const code = codeOf(error);
    const problem = apiErrorMessage(error, 'Failed to resolve conflict. Please try again.');
    if (code === 'CONFLICT_STALE') {
      const record = await offlineSyncService.getConflictById(id).then(recordOf, () => undefined);
      const now = record && syncConflict(record);
      return now?._id ? { isOver: false, now, problem } : { isOver: true, problem };
    }
    const isUnheard = error instanceof ApiError && (error.isTimeout || error.mayHaveArrived);
    if (code === 'CONFLICT_ALREADY_RESOLVED' || isUnheard) return { isOver: true, problem };
    if (isOfflineError(error) || !navigator.onLine)
      return {
        isOver: false,
        problem:
          'Resolving this conflict requires an internet connection. Please try again once you’re back online.',
      };
    return { isOver: false, problem };
  }
}
