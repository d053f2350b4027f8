/*
 * Adds up beds from the list of wards, and turns to the overviews only when the ward request fails
 * or lists nothing. The two overviews are then asked together. A failed request for intensive care
 * is absorbed and its figures are sought in the general overview, whereas a failure of the general
 * one rejects the whole call.
 */
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import {
  asNumber,
  asText,
  expectKnown,
  expectList,
  type Fields,
  firstOf,
  numberOf,
  recordOf,
} from '#core/kit/answers';

export interface BedStats {
  totalBeds: number;
  bedsOccupied: number;
  icuBeds: number;
  icuBedsLeft: number;
}

function ofWards(wards: readonly Fields[]): BedStats {
  const stats = { totalBeds: 0, bedsOccupied: 0, icuBeds: 0, icuBedsLeft: 0 };
  for (const ward of wards) {
    const total = numberOf(ward.totalBeds, ward.total, ward.capacity);
    const occupied = numberOf(ward.occupiedBeds, ward.occupied);
    stats.totalBeds += total;
    stats.bedsOccupied += occupied;
    // Beds of every ward are in the totals by now; only intensive care goes on to the two ICU
    // figures.
    if (asText(firstOf(ward.type, ward.wardType)).toLowerCase() !== 'icu') continue;
    const left = asNumber(firstOf(ward.availableBeds, ward.available));
    stats.icuBeds += total;
    // A stated number of free beds wins, even 0. Otherwise it is worked out: 10 beds with 4 taken
    // leave 6, and more patients than beds leave 0, so one overfull ward takes nothing from
    // another.
    stats.icuBedsLeft += left ?? Math.max(0, total - occupied);
  }
  return stats;
}

/** How many beds there are and how many are taken; fails where nothing could say it. */
export async function getBedStats(signal?: AbortSignal): Promise<BedStats> {
  const wards = await bedManagementService.getWards({}, signal).then(
    answer => ({ list: expectList(expectKnown(answer), 'wards') }),
    (error: unknown) => ({ error, list: undefined }),
  );
  if (wards.list?.length) return ofWards(wards.list);
  // Without the overview nobody knows how many beds there are, whatever intensive care says of its own.
  const [all, icu] = await Promise.all([
    bedManagementService.getOverview({}, signal).then(answer => recordOf(expectKnown(answer))),
    bedManagementService.getIcuOverview({}, signal).then(
      answer => recordOf(expectKnown(answer)),
      () => undefined,
    ),
  ]);
  return {
    totalBeds: numberOf(all?.totalBeds, all?.total),
    bedsOccupied: numberOf(all?.bedsOccupied, all?.occupiedBeds, all?.occupied),
    icuBeds: numberOf(icu?.totalBeds, icu?.total, all?.icuBeds),
    icuBedsLeft: numberOf(icu?.available, icu?.availableBeds, icu?.bedsLeft, all?.icuBedsLeft),
  };
}
