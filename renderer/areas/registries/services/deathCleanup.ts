import { localCache } from '#core/cache/localCache';
import { emitDataChanged } from '#core/events/dataChanged';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';

/** Whatever shows somebody who was here. */
export const SHOW_WHO_IS_HERE = [
  ...['deceased', 'beds', 'allocations', 'admissions', 'patients', 'nicu', 'nicu-admissions', 'icu'],
  'morgue-bays',
];
/** Until then a list that was asked for before the death may still arrive. */
const LATE_ANSWERS_MS = 5_000;

const holder = ({ patient, patientId }: Fields) =>
  idOf(isRecord(patient) ? patient : firstOf(patientId, patient));

/** Takes the beds of somebody who has died out of the lists of this device. */
export function releaseLocalBedAllocations(patientId: string): void {
  if (patientId)
    for (const allocation of localCache.getCollection<Fields>('allocations')) {
      if (holder(allocation) !== patientId || asText(allocation.status).toLowerCase() === 'released')
        continue;
      const id = idOf(allocation);
      localCache.deleteItem('allocations', id);
      setTimeout(() => localCache.untrackDeletion('allocations', id), LATE_ANSWERS_MS);
    }
  emitDataChanged(SHOW_WHO_IS_HERE);
}

/** After a death was told. One that waits here has freed nothing yet: somebody could be sent to a bed that is taken. */
export function afterDeath(patientId: string, answer: unknown): void {
  if (isRecord(answer) && answer._offlineQueued) emitDataChanged(SHOW_WHO_IS_HERE);
  else releaseLocalBedAllocations(patientId);
}
