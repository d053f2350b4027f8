import { listen } from '#core/events/windowEvents';
import { Toast } from '#ui/feedback/Toast';

const COUNTS_ONCE =
  'The same was tried before without an answer, and both count as one. If this was a second one, record it again.';

/**
 * Runs what a form sends. Who pressed again in the same form knows that it is the same; who began anew since `begunAt`
 * may have done it a second time, which would be missing without a word.
 */
export async function tellRepeated<T>(begunAt: number, send: () => Promise<T>): Promise<T> {
  const stop = listen('velto:write-repeated', ({ savedAt }) => {
    if (savedAt < begunAt) Toast.warning(COUNTS_ONCE, 0);
  });
  try {
    return await send();
  } finally {
    stop();
  }
}
