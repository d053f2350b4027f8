import { ApiError } from '#core/http/ApiError';
import { isChangedMeanwhile } from '#core/http/decisions';
import { apiErrorMessage } from '#core/kit/errors';

/**
 * The sentence shown when the server gives none. A function words every failure around the server's reason, which is
 * empty where there is none: "Failed to collect sample: …"
 */
export type FailureWords = string | ((reason: string) => string);

/** What somebody reads where their act has failed. */
export function failureText(failure: unknown, failed?: FailureWords): string {
  if (typeof failed !== 'function') return apiErrorMessage(failure, failed);
  // What a screen says itself, and what tells of a colleague's change, are whole sentences already.
  const isReason = failure instanceof ApiError && !isChangedMeanwhile(failure);
  return isReason ? failed(apiErrorMessage(failure, '')) : apiErrorMessage(failure, failed(''));
}
