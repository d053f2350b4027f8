import { inOtherWords } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';

/** Says what failed before the server's own words: "Failed to add stock item: No such department". */
export async function worded<T>(problem: string, sending: Promise<T>): Promise<T> {
  try {
    return await sending;
  } catch (failure) {
    throw inOtherWords(failure, `${problem}: ${apiErrorMessage(failure, 'Unknown error')}`);
  }
}
