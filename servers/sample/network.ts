/*
 * Builds the sample's directories of places that a patient can be referred to, inside the network
 * and outside it. networkPlaces joins three facilities taken from ./facilities to the rows of
 * OTHERS and fills the gaps by rule: a missing tier gets a default, departments follow from the
 * tier, and free beds are diced. outsidePlaces makes its rows through one helper and needs no
 * sample. facilityName stands apart and searches the facilities list alone.
 */
import { type Sample, sampleId } from '../kit/sample';
import { clinic, facilities, harbour, hilltop } from './facilities';

/** A facility of the network, as the directory of referrals lists it. */
export interface NetworkPlace {
  _id: string;
  name: string;
  organizationType: string;
  countryCode: string;
  phone: string;
  latitude: number;
  longitude: number;
  tier?: number;
  /** Guessed from the kind of facility, since nobody has given it a level. */
  tierEstimated?: boolean;
  /** The departments that take referrals, where the directory knows more than the facility's own list. */
  departmentNames?: string[];
  bedsTotal?: number;
  bedsAvailable?: number;
}

/**
 * Read by position. Latitude and longitude are both plain numbers, so the compiler would not
 * notice if a row had them swapped.
 */
type Place = [name: string, tier: number | undefined, latitude: number, longitude: number, beds: number];

/** Nobody signs in there: the two hospitals of the sample work alone. */
const OTHERS: Place[] = [
  ['National Referral Hospital', 7, -9.4657, 147.1967, 900],
  ['Coral Bay Provincial Hospital', 5, -10.312, 150.4587, 180],
  ['Blue Mountain Provincial Hospital', 5, -5.8581, 144.2306, 210],
  ['Highlands Regional Hospital', 6, -6.7155, 146.9999, 420],
  ['River Bend District Hospital', 4, -7.9632, 145.7719, 60],
  ['Morning Star Health Centre', 3, -9.0786, 143.2096, 18],
  ['Palm Island Health Centre', 3, -8.7672, 148.2318, 12],
  ['Sunrise Community Health Post', 2, -8.9667, 146.8167, 0],
  ['Saint Clare Mission Hospital', undefined, -4.2028, 152.1639, 90],
];

/**
 * Keyed by tier. Tier 2 has no entry, so the health post gets an empty list through the fallback
 * in networkPlaces.
 */
const DEPARTMENTS: Record<number, string[]> = {
  3: ['Outpatients'],
  4: ['Outpatients', 'Internal Medicine', 'Surgery'],
  5: ['Outpatients', 'Internal Medicine', 'Surgery', 'Paediatrics', 'Obstetrics & Gynaecology'],
  6: ['Outpatients', 'Internal Medicine', 'Surgery', 'Paediatrics', 'Orthopaedics', 'Eye Clinic'],
  7: ['Cardiology', 'Neurosurgery', 'Oncology', 'Surgery', 'Internal Medicine', 'Paediatrics'],
};

export function networkPlaces(sample: Sample): NetworkPlace[] {
  const dice = sample.dice('network');
  const own = [harbour, hilltop, clinic].map(place => {
    // The cast switches off the compiler's check of these fields: one renamed in ./facilities
    // would arrive here as undefined without an error.
    const { _id, name, organizationType, countryCode, phone, latitude, longitude, serviceLevel } =
      place as unknown as NetworkPlace & { serviceLevel?: number };
    const tier = serviceLevel ?? 2;
    const place_ = { _id, name, organizationType, countryCode, phone, latitude, longitude, tier };
    // These three carry neither beds nor department names; both fields are optional in
    // NetworkPlace.
    return { ...place_, tierEstimated: serviceLevel === undefined };
  });
  // The row's position makes the phone number (row 1: 10,000 + 731 gives +675 4107310) and decides
  // which draw of the dice it gets. A row added at the end leaves the others as they are; one put
  // in between shifts those after it.
  const others = OTHERS.map(([name, tier, latitude, longitude, bedsTotal], index) => {
    // Saint Clare has no tier, so it counts as 4, is marked as estimated and gets the three
    // departments of that level.
    const level = tier ?? 4;
    return {
      _id: sampleId('facility', name),
      name,
      organizationType: 'hospital',
      countryCode: 'PG',
      phone: `+675 4${String(10_000 + index * 731)}0`,
      latitude,
      longitude,
      tier: level,
      tierEstimated: tier === undefined,
      departmentNames: DEPARTMENTS[level] ?? [],
      bedsTotal,
      bedsAvailable: Math.round(bedsTotal * dice.next() * 0.3),
    };
  });
  return [...own, ...others];
}

/** Outside the network: verified ones for all, and one that a hospital has added itself. */
export interface OutsidePlace {
  _id: string;
  name: string;
  /** Listed: the authority knows it, and has not looked at it yet. */
  kind: 'verified' | 'private' | 'listed';
  isOverseas: boolean;
  countryCode: string;
  estimatedTier?: number;
  specialties: string[];
  email?: string;
  phone?: string;
  address?: string;
  facilityId?: string;
}

/**
 * Overseas is worked out from the country code, so the two cannot contradict each other.
 */
const outside = (name: string, countryCode: string, estimatedTier: number, specialties: string[]) => ({
  _id: sampleId('outside facility', name),
  name,
  kind: 'verified' as const,
  isOverseas: countryCode !== 'PG',
  countryCode,
  estimatedTier,
  specialties,
});

/**
 * The last entry spreads the helper's result first and then sets its own kind; the other way
 * round, 'verified' would win.
 */
export const outsidePlaces = (): OutsidePlace[] => [
  outside('Southern Cross Heart Institute, Brisbane', 'AU', 7, [
    'Cardiac surgery',
    'Cardiology',
    'Vascular surgery',
    'Rehabilitation',
  ]),
  outside('Harbour Bridge Cancer Centre, Sydney', 'AU', 7, ['Oncology', 'Radiotherapy']),
  outside('Long White Cloud Kidney Unit, Auckland', 'NZ', 6, ['Dialysis', 'Transplantation']),
  outside('Saint Joseph Private Clinic', 'PG', 4, ['Orthopaedics', 'Imaging']),
  {
    ...outside('Bomana Road Eye Surgery', 'PG', 3, ['Ophthalmology']),
    kind: 'private',
    facilityId: harbour._id,
  },
];

/**
 * An unknown id gives an empty string, never undefined.
 */
export const facilityName = (id: string): string => facilities.find(each => each._id === id)?.name ?? '';
