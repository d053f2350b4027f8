import { ApiError, isOfflineError, statusOf } from '#core/http/ApiError';
import { createUuid } from '#core/offline/offlineWrites';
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

/** What is sent of a decision; the three dialogs word it in their own ways. */
export type PairDecision = { notes?: string; note?: string } & (
  | { action: 'accept' | 'reject' | 'defer'; resolution?: string }
  | { decision: 'accepted' | 'rejected' }
  | { chosenVersion: string; resolutionNote?: string }
);
const STATUS_AFTER = { accept: 'accepted', reject: 'rejected', defer: 'deferred' };
function statusAfter(decision: PairDecision): string {
  if ('chosenVersion' in decision) return 'resolved';
  return 'decision' in decision ? decision.decision : STATUS_AFTER[decision.action];
}

/** Decisions whose answer was lost: what the pair shows then may be this very one. */
const unheard = new Map<string, string>();

/**
 * Decides about two records as somebody saw them. Whoever was faster is heard: a merge after a colleague has told the two
 * apart would make two people one.
 */
export async function decidePair(shown: PatientIdentityPair, decision: PairDecision): Promise<void> {
  const { _id, status, resolvedAt } = shown;
  const text = JSON.stringify(decision);
  // Most pairs still stand where they stood; the whole queue is read only for the others.
  const now = (await readPair(_id, { status })) ?? (await readPair(_id, {}));
  if (now && (now.status !== status || now.resolvedAt !== resolvedAt)) {
    // The answer was lost, and the decision stands.
    if (unheard.get(_id) === text && now.status === statusAfter(decision)) return;
    throw new ApiError(
      `${now.resolvedBy || 'Somebody'} has decided about this pair meanwhile: ${now.status.replace(/_/g, ' ')}. Open it again to see it as it is now.`,
      { status: 409 },
    );
  }
  try {
    // Rejected, put off, rejected again: the third is no repetition of the first, which would be answered and not done.
    await surveillanceApiClient.resolvePmiReview(_id, decision, createUuid());
    unheard.delete(_id);
  } catch (error) {
    if (isOfflineError(error) || (statusOf(error) ?? 0) >= 500) unheard.set(_id, text);
    else unheard.delete(_id);
    throw error;
  }
}
