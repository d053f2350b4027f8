/*
 * Builds the patient records of people who died in the hospital from a short list of days since
 * death and age. diedHere turns each pair into a full record: its place in the list decides the
 * id, the numbers, the ward and the odd cases, and one shared dice gives the rest. The records
 * carry the flag that isSampleDead reads, by which encounters leaves these patients out of the
 * ordinary visits and gives them a last one that ends with their death.
 */
import { type Sample, sampleId } from '../kit/sample';
import { harbour } from './facilities';
import type { Patient } from './patients';
import { soFar } from './soFar';
import { ALLERGENS, FAMILY, FEMALE, MALE, PLACES } from './words';

/** Of whom the hospital has a record: the days since they died, and the years that they lived. */
const DEAD =
  // Nobody has registered the first two.
  (
    '0:71 1:58 ' +
    '1:75 1:47 2:0 2:63 3:34 3:81 4:29 4:66 5:52 5:44 6:78 7:39 8:69 9:57 ' +
    '12:73 14:61 17:26 19:84 23:50 28:68 33:42 41:77 48:55 56:36 64:70 75:62 88:49 102:80 117:31 130:65'
  )
    .split(' ')
    .map(each => each.split(':').map(Number) as [days: number, years: number]);

/**
 * encounters looks diedIn up among the wards by name; a name without a match there becomes an
 * emergency visit instead of a stay.
 */
const WARDS = ['Medical Ward', 'Surgical Ward', 'Emergency', 'Intensive Care Unit'];

export const isSampleDead = (patient: object): boolean =>
  (patient as { diedHere?: boolean }).diedHere === true;

/** People who died in the hospital lately. */
export function diedHere(sample: Sample, first: number): Patient[] {
  const dice = sample.dice('died here');
  return DEAD.map(([days, years], index) => {
    const _id = sampleId('died here', index);
    const gender = dice.chance(0.5) ? 'female' : 'male';
    const isNewborn = years === 0;
    // The ninth pair, 4:29, is the unidentified man. A pair put in before it would hand this role
    // to somebody else.
    const isUnknown = index === 8;
    const firstName = isUnknown ? 'Unidentified' : dice.pick(gender === 'female' ? FEMALE : MALE);
    const lastName = isUnknown ? 'Man' : dice.pick(FAMILY);
    const fullName = `${firstName} ${lastName}`;
    const number = first + index;
    // 00:20 today can still lie ahead just after midnight, hence soFar; on the other days whatever
    // hour is drawn is past.
    const deceasedDate =
      days === 0 ? soFar(sample.time(0, 0, 20)) : sample.time(-days, dice.int(1, 22), dice.int(0, 59));
    const bornAt = new Date(Date.parse(deceasedDate) - 5 * 3_600_000).toISOString();
    // For 1:58 this is 1 + 58 * 365 = 21,171 days before today, and 10 to 340 more.
    const born = isNewborn ? sample.day(-days) : sample.day(-days - years * 365 - dice.int(10, 340));
    return {
      _id,
      id: _id,
      patientId: _id,
      firstName,
      lastName,
      fullName,
      name: fullName,
      veltoId: `VEL-${String(100_000 + number)}`,
      mrn: `MRN${String(1 + number).padStart(6, '0')}`,
      nhid: `NH${String(40_000_000 + number * 37)}`,
      gender: isUnknown ? 'male' : gender,
      dateOfBirth: `${born}T00:00:00.000Z`,
      ...(isNewborn && { bornAt }),
      village: dice.pick(PLACES),
      city: 'Port Moresby',
      country: 'Papua New Guinea',
      nationality: 'Papua New Guinean',
      emergencyContactName: isUnknown ? undefined : `${dice.pick(FEMALE)} ${lastName}`,
      emergencyContactRelationship: isUnknown ? undefined : 'child',
      emergencyContactPhone: isUnknown ? undefined : String(72_000_000 + index * 113),
      allergies: index % 6 === 3 ? [dice.pick(ALLERGENS)[0]] : [],
      chronicConditions: '',
      condition: '',
      patientType: isNewborn ? 'infant' : 'adult',
      isActive: true,
      isDeceased: true,
      deceasedDate,
      diedHere: true,
      diedIn: WARDS[index % WARDS.length],
      isUnknownPatient: isUnknown,
      facilityId: harbour._id,
      currentFacilityIds: [harbour._id],
      createdAt: isNewborn ? bornAt : sample.time(-days - 40, 9),
      updatedAt: deceasedDate,
    };
  });
}
