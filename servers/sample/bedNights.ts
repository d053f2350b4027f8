import type { Sample } from '../kit/sample';
import { wardAt, wardsOfStay } from '../shared/wardsOfStay';
import type { Bed } from './beds';
import type { Encounter } from './encounters';

/** How many lay in a ward at midnight: beds tell only who lies there now. */
export interface BedNight {
  _id: string;
  day: string;
  wardId: string;
  ward: string;
  occupied: number;
  total: number;
  facilityId: string;
}

const NIGHTS = 730;

/** Two years of midnights, each as the stays of then tell it. */
export function bedNights(sample: Sample): BedNight[] {
  const wards = new Map<string, Omit<BedNight, '_id' | 'day' | 'occupied'>>();
  for (const { wardId, wardName: ward, facilityId } of sample.rows<Bed>('ehr/beds'))
    wards.set(wardId, { wardId, ward, facilityId, total: (wards.get(wardId)?.total ?? 0) + 1 });
  const midnights = Array.from({ length: NIGHTS }, (_, ago) => ({
    day: sample.day(-ago - 1),
    end: sample.time(-ago),
  }));
  const stays = sample.rows<Encounter>('ehr/encounters').filter(({ bedId }) => bedId);
  return [...wards.values()].flatMap((ward, at) => {
    const own = stays.filter(stay => wardsOfStay(stay).some(each => each.ward === ward.ward));
    return midnights.map(({ day, end }) => {
      const isThere = (stay: Encounter) =>
        stay.startedAt < end && (stay.endedAt ?? '~') >= end && wardAt(stay, end) === ward.ward;
      return { ...ward, _id: `${at} ${day}`, day, occupied: own.filter(isThere).length };
    });
  });
}
