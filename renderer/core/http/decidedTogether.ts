import { recordOf } from '#core/kit/answers';
import { createUuid } from '#core/offline/uuid';
import { isOfflineError } from './ApiError';
import { apiClient } from './apiClient';
import { checkDecision, type Facts, forgetSent, newestDecision } from './decisions';

/**
 * For several writes that are one decision: looks at all their records before the first is sent, and fails where one
 * of them is another by now. Facts name a record by its identifier: `${id}.status`. Without a connection there is
 * nothing to look at, and each write answers for itself.
 */
export async function needUnchanged(
  addresses: readonly string[],
  facts: Facts,
  by?: readonly string[],
): Promise<void> {
  const key = createUuid();
  const read = () =>
    Promise.all(addresses.map(async address => recordOf(await apiClient.request(address)) ?? {}));
  try {
    await checkDecision(newestDecision({ read: addresses.join(' '), facts, by }), key, read);
  } catch (error) {
    if (!isOfflineError(error)) throw error;
  } finally {
    forgetSent(key);
  }
}
