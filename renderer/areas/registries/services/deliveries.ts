import type { Birth } from './birth';
import { registryService } from './registryService';

const DAY_MS = 86_400_000;

/** What others have registered of the same delivery. */
export async function othersOfDelivery(motherId: string, moment: string): Promise<Birth[]> {
  const outcomes = await registryService.getMotherOutcomes(motherId);
  return outcomes.filter(
    other => Math.abs(Date.parse(other.bornAt) - Date.parse(moment)) < DAY_MS && !other.raw._isLocal,
  );
}

/**
 * What a colleague has registered the first babies of a delivery under. One that was taken for the only one becomes one of
 * several, or nothing would tell the two apart.
 */
export async function joinDelivery(others: readonly Birth[], own: string): Promise<string> {
  const known = others.find(({ groupId }) => groupId)?.groupId;
  if (known) return known;
  for (const { _id, isStillbirth } of others) {
    const update = isStillbirth ? registryService.updateStillbirth : registryService.updateBirth;
    await update(_id, { isMultipleBirth: true, multipleDeliveryGroupId: own }).catch(() => {});
  }
  return own;
}
