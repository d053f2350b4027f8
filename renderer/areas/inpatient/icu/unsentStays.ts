import { idOf } from '#core/kit/answers';
import { isLocalId } from '#core/offline/localIds';
import type { Bed } from '../services/bed';
import { bedManagementService } from '../services/bedManagementService';
import {
  type IcuAdmission,
  type IcuCoverage,
  icuAdmissionOf,
  icuAdmissionsService,
} from '../services/icuAdmissionsService';
import { isAnyPlacementWaiting } from '../services/waitingPlacements';
import { hasLeft } from './stayFacts';

/** One whose bed was given on this device: until that is sent, nothing can be noted or decided of the stay. */
export const isUnsentStay = (stay: IcuAdmission): boolean => isLocalId(idOf(stay));

const stayIn = (
  { waitingKey, patientId, patientName, patientCondition, bedNumber }: Bed,
  wardName: unknown,
) =>
  icuAdmissionOf({
    _id: `local_${waitingKey}`,
    _isLocal: true,
    patientId,
    patientName,
    patient: { condition: patientCondition },
    bedNumber,
    wardName,
  });

/**
 * The stays with whoever was given a bed of these units on this device. Whose patient that is only the server can say:
 * until then everybody who covers the unit sees them.
 */
export async function withUnsentStays(
  stays: readonly IcuAdmission[],
  signal?: AbortSignal,
): Promise<IcuAdmission[]> {
  if (!(await isAnyPlacementWaiting())) return [...stays];
  // Neither look-up may take away the list of those whom the server knows.
  const { units } = await icuAdmissionsService.getMyCoverage(signal).catch((): IcuCoverage => ({}));
  const placed = await Promise.all(
    (units ?? []).map(async ({ id = '', name }) => {
      const beds = await bedManagementService.getBedTiles(id, {}, signal).catch(() => []);
      return beds.filter(({ waitingKey }) => waitingKey).map(bed => stayIn(bed, name));
    }),
  );
  const here = new Set(stays.filter(stay => !hasLeft(stay)).map(({ patientId }) => patientId));
  return [...placed.flat().filter(({ patientId }) => !here.has(patientId)), ...stays];
}
