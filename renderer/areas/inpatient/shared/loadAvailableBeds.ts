import { bedOptionOf } from '#ui/clinical/bedChoice';
import { bedManagementService } from '../services/bedManagementService';
import { byBedNumber, isFree } from './bedFacts';

/** The free beds of a ward for a `BedPicker`, without those that somebody was given on this device. */
export async function loadAvailableBeds(wardId: string, signal?: AbortSignal) {
  const beds = await bedManagementService.getBedTiles(wardId, {}, signal);
  return beds
    .filter(isFree)
    .sort(byBedNumber)
    .map(bed => bedOptionOf({ ...bed }));
}
