import { idOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { fetchEligibleReviewers } from '../../services/documentReviewService';
import { useIsOnline } from '../drafts/connection';
import { refreshReviewQueue } from '../drafts/reviewQueue';

/** The documents that wait for review, and who may be asked to review them. */
export function useReviewQueue(user: StoredSessionUser) {
  const online = useIsOnline();
  const queue = useLoaded({
    choice: [idOf(user)],
    view: [online],
    load: async () => {
      const { items, isFromDevice } = await refreshReviewQueue(user);
      // That would look as if there were none.
      if (isFromDevice && items.length === 0)
        throw new Error('There is no connection, and no document is kept on this device.');
      return items;
    },
  });
  const reviewers = useLoaded({
    choice: [idOf(user)],
    when: queue.data?.some(item => !item.offline && item.permissions.canAssign) ?? false,
    load: fetchEligibleReviewers,
  });
  return { queue, reviewers };
}

export type ReviewQueue = ReturnType<typeof useReviewQueue>;
