import { describePolicyError } from '#core/access/policyServices';
import { ApiError, isOfflineError, statusOf } from '#core/http/ApiError';

/** Fails with all that stands in the way, not only with the server's first sentence. */
export async function withPolicyReason<Result>(work: Promise<Result>, offline?: string): Promise<Result> {
  try {
    return await work;
  } catch (error) {
    const isOffline = isOfflineError(error);
    const message = isOffline && offline ? offline : describePolicyError(error);
    throw new ApiError(message, { status: statusOf(error), isOffline });
  }
}
