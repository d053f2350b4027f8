import { createUuid } from '#core/offline/uuid';
import { isOfflineError } from './ApiError';
import { apiClient } from './apiClient';
import { checkDecision, type DecidedOn, forgetSent, newestDecision } from './decisions';

/**
 * For several writes that are one decision: looks at all their records before the first is sent, and fails where one
 * of them is another by now. Facts name a record by its identifier: `${id}.status`. Each write is then given the answer
 * as its `decidedOn`: what has to wait for a connection is looked at again with all the others.
 */
export async function needUnchanged(decidedOn: DecidedOn): Promise<DecidedOn> {
  const key = createUuid();
  const newest = newestDecision(decidedOn);
  try {
    await checkDecision(newest, key, address => apiClient.request(address));
    return { ...newest, isLookedAt: true };
  } catch (error) {
    if (!isOfflineError(error)) throw error;
    return newest;
  } finally {
    forgetSent(key);
  }
}
