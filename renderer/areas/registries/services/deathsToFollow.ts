import { keptItem } from '#core/cache/keptItem';
import { statusOf } from '#core/http/ApiError';
import { asText } from '#core/kit/answers';
import { getServerIdForLocalId } from '#core/offline/database';
import { getFacilityId } from '#core/session/facilityContext';
import { getCurrentUser } from '#core/session/sessionStore';
import { deathCalls } from './deathCalls';

/** Of this facility: another one would say that it knows no such death. */
const followed = () =>
  keptItem<string[]>(
    `velto_deaths_to_follow_${asText(getCurrentUser()?.id)}_${getFacilityId() ?? ''}`,
    stored => (Array.isArray(stored) ? stored.map(asText) : []),
  );

/** Beds and stays of somebody whose death waits here stay theirs until its server knows of it. */
export const followLater = (localId: string): void => void followed().write([...followed().read(), localId]);

let isUnderWay = false;

/** Ends what those still hold whose death has been sent since. */
export async function followDeaths(): Promise<void> {
  const kept = followed();
  const waiting = kept.read();
  if (isUnderWay || waiting.length === 0) return;
  isUnderWay = true;
  try {
    for (const localId of waiting) {
      const drop = () => void kept.write(kept.read().filter(id => id !== localId));
      try {
        if (!(await getServerIdForLocalId(localId))) continue;
        const death = await deathCalls.getDeath(localId);
        drop();
        const { completeDeceasedCleanup, detailsOf } = await import('./deathFollowUps');
        await completeDeceasedCleanup(death.patientId, detailsOf(death));
      } catch (error) {
        // A registration that was taken back has nothing to follow; the others are tried again with the next change.
        if (statusOf(error) === 404) drop();
      }
    }
  } finally {
    isUnderWay = false;
  }
}
