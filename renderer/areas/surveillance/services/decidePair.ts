import { ApiError, isOfflineError, statusOf } from '#core/http/ApiError';
import { type PatientIdentityPair, patientIdentityPairOf } from './patientIdentityPair';
import { recordInList } from './recordInList';
import { surveillanceApiClient } from './surveillanceApiClient';

const readPair = (id: string, query: object): Promise<PatientIdentityPair | undefined> =>
  recordInList(
    id,
    paging => surveillanceApiClient.getPmiReviewQueue({ ...query, ...paging }, { noOffline: true }),
    patientIdentityPairOf,
    'conflicts',
  );

/** Decisions whose answer was lost: pressed once more they are the same request, which the server knows. */
const unheard = new Map<string, string>();

/**
 * Decides about two records as somebody saw them. Whoever was faster is heard: a merge after a colleague has told the two
 * apart would make two people one.
 */
export async function decidePair(shown: PatientIdentityPair, decision: object): Promise<void> {
  const { _id, status, resolvedAt } = shown;
  const text = JSON.stringify(decision);
  if (unheard.get(_id) !== text) {
    // Most pairs still stand where they stood; the whole queue is read only for the others.
    const same = await readPair(_id, { status });
    const now = same ?? (await readPair(_id, {}));
    if (now && (now.status !== status || now.resolvedAt !== resolvedAt))
      throw new ApiError(
        `${now.resolvedBy || 'Somebody'} has decided about this pair meanwhile: ${now.status.replace(/_/g, ' ')}. Open it again to see it as it is now.`,
        { status: 409 },
      );
  }
  try {
    await surveillanceApiClient.resolvePmiReview(_id, decision);
    unheard.delete(_id);
  } catch (error) {
    if (isOfflineError(error) || (statusOf(error) ?? 0) >= 500) unheard.set(_id, text);
    else unheard.delete(_id);
    throw error;
  }
}
