import { isOfflineError } from '#core/http/ApiError';
import { markOffline } from '#core/http/exchange';
import { apiErrorMessage } from '#core/kit/errors';

const UNREACHABLE = 'The server cannot be reached. Please check your connection and try again.';

/** The sentence under which a failed step of signing in stays open. */
export function signInErrorMessage(error: unknown, fallback: string): string {
  const marked = markOffline(error);
  if (isOfflineError(marked) && !marked.isTimeout) return UNREACHABLE;
  return apiErrorMessage(marked, fallback);
}
