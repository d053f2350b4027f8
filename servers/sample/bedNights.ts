import type { Sample } from '../kit/sample';
import type { Bed } from './beds';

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
const WEEK = 7;

/** Two years of nights that lead to the beds of today: fuller in the rainy months, emptier at weekends. */
export function bedNights(sample: Sample): BedNight[] {
  const wards = new Map<string, Omit<BedNight, '_id' | 'day'>>();
  for (const { wardId, wardName: ward, patientId, facilityId } of sample.rows<Bed>('ehr/beds')) {
    const known = wards.get(wardId) ?? { wardId, ward, occupied: 0, total: 0, facilityId };
    wards.set(wardId, {
      ...known,
      total: known.total + 1,
      occupied: known.occupied + (patientId ? 1 : 0),
    });
  }
  const dice = sample.dice('bed nights');
  return [...wards.values()].flatMap((ward, at) =>
    Array.from({ length: NIGHTS }, (_, index) => {
      const ago = index + 1;
      const season = 0.14 * Math.sin((ago / 365) * 2 * Math.PI) + (ago % WEEK < 2 ? -0.06 : 0.03);
      const usual = ward.occupied * (1 + season) + (dice.next() - 0.5) * Math.sqrt(ward.total) * 0.7;
      const day = sample.day(-ago);
      return {
        ...ward,
        _id: `${at} ${day}`,
        day,
        occupied: Math.min(ward.total, Math.max(0, Math.round(usual))),
      };
    }),
  );
}
