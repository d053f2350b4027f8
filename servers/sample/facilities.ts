/*
 * Makes the five facility records of the sample and lists them. One helper fills in what they
 * share, and each record then states only what sets it apart. All of it runs once, top to bottom,
 * when the module loads, so the order of the constants matters: the pharmacy and the clinic read
 * the id of the harbour hospital and must stand below it.
 */
import { sampleId } from '../kit/sample';

/**
 * The given fields are spread last, so they win over the defaults: the pharmacy turns 'hospital'
 * into 'pharmacy' and the empty parent into the harbour's id. The spread is shallow, so passing
 * settings would replace the whole block, not merge into it.
 */
const facility = (key: string, fields: { name: string } & Record<string, unknown>) => {
  const _id = sampleId('facility', key);
  return {
    _id,
    id: _id,
    facilityId: _id,
    organizationType: 'hospital',
    country: 'Papua New Guinea',
    countryCode: 'PG',
    currency: 'PGK',
    timezone: 'Pacific/Port_Moresby',
    hasBirthManagement: true,
    hasDeathManagement: true,
    isActive: true,
    parentFacilityId: '',
    createdAt: '2023-02-01T00:00:00.000Z',
    settings: {
      billing: { currency: 'PGK', taxRate: 10 },
      system: { sessionTimeout: 30, require2fa: false },
      appointments: { slotDuration: 30, advanceBookingDays: 60, allowOverlapping: false },
      patient: { mrnPrefix: 'MRN', enableDuplicateCheck: true },
    },
    ...fields,
  };
};

export const LABORATORY_ID = sampleId('laboratory', 'harbour');
/**
 * Worked out from the same kind and key that the pharmacy is made with below. The harbour needs
 * this id and the pharmacy needs the harbour's, so reading it from the pharmacy here would throw.
 * Change the key in both places.
 */
const PHARMACY_ID = sampleId('facility', 'pharmacy');

/** Where nearly everything of the sample happens. */
export const harbour = facility('harbour', {
  name: 'Harbour General Hospital',
  email: 'office@harbour.example',
  phone: '+675 321 0000',
  address: '12 Ela Beach Road, Port Moresby, Papua New Guinea',
  latitude: -9.4805,
  longitude: 147.1537,
  regionCode: 'NCD',
  districtCode: 'MSB',
  levelScheme: 'PNG',
  serviceLevel: 6,
  defaultLaboratoryId: LABORATORY_ID,
  linkedPharmacyId: PHARMACY_ID,
});

/** The other end of referrals and shared records. */
export const hilltop = facility('hilltop', {
  name: 'Hilltop District Hospital',
  email: 'office@hilltop.example',
  phone: '+675 532 0000',
  address: '4 Kundiawa Road, Goroka, Papua New Guinea',
  latitude: -6.0835,
  longitude: 145.3868,
  regionCode: 'EHP',
  districtCode: 'GKA',
  levelScheme: 'PNG',
  serviceLevel: 4,
  defaultLaboratoryId: LABORATORY_ID,
});

export const pharmacy = facility('pharmacy', {
  name: 'Harbour Pharmacy',
  organizationType: 'pharmacy',
  email: 'office@pharmacy.example',
  phone: '+675 321 0044',
  address: '14 Ela Beach Road, Port Moresby, Papua New Guinea',
  latitude: -9.4808,
  longitude: 147.1541,
  hasBirthManagement: false,
  hasDeathManagement: false,
  parentFacilityId: harbour._id,
});

/** Takes over what the hospital's own pharmacy has run out of. */
export const waterfront = facility('waterfront', {
  name: 'Waterfront Pharmacy',
  organizationType: 'pharmacy',
  email: 'office@waterfront.example',
  phone: '+675 320 1188',
  address: '2 Champion Parade, Port Moresby, Papua New Guinea',
  latitude: -9.4729,
  longitude: 147.1509,
  hasBirthManagement: false,
  hasDeathManagement: false,
});

/**
 * Only births are switched off here; deaths keep the default of true.
 */
export const clinic = facility('clinic', {
  name: 'Waigani Family Clinic',
  organizationType: 'clinic',
  email: 'office@waigani.example',
  phone: '+675 325 1100',
  address: '3 Waigani Drive, Port Moresby, Papua New Guinea',
  latitude: -9.4302,
  longitude: 147.1835,
  hasBirthManagement: false,
  parentFacilityId: harbour._id,
});

/**
 * A new facility has to be added here as well, or readers of the list miss it.
 */
export const facilities = [harbour, hilltop, pharmacy, clinic, waterfront];
