/*
 * Makes patient records for babies born at the facility in the last ten weeks, driven by a fixed
 * table of deliveries. Each delivery picks one mother and one time, and an inner loop then makes
 * its babies, who take surname, village and linkedMotherId from her. Record numbers count up from
 * `first`, so the caller must keep 15 numbers free from there on.
 */
import { placeAmongSiblings } from '#core/display/babies';
import { type Sample, sampleId } from '../kit/sample';
import { harbour } from './facilities';
import type { Patient } from './patients';
import { FEMALE, MALE } from './words';

/** Days ago, how many babies, and whether they have names by now. */
const DELIVERIES: readonly [days: number, babies: number, named: boolean][] = [
  [1, 1, false],
  [2, 2, false],
  [3, 1, true],
  [5, 1, false],
  [8, 2, false],
  [11, 1, true],
  [16, 1, true],
  [23, 1, true],
  [30, 2, true],
  [41, 1, true],
  [52, 1, true],
  [68, 1, true],
];

/** Healthy babies of the last weeks, who went home with their mothers. Twins share all but their place and minute. */
export function childrenBornHere(
  sample: Sample,
  grown: readonly Patient[],
  { first, years }: { first: number; years: (patient: Patient) => number },
): Patient[] {
  const dice = sample.dice('born here');
  const mothers = grown.filter(
    each =>
      each.gender === 'female' &&
      each.facilityId === harbour._id &&
      !each.isDeceased &&
      years(each) > 18 &&
      years(each) < 42,
  );
  const babies: Patient[] = [];
  for (const [index, [days, count, named]] of DELIVERIES.entries()) {
    // Wraps round, so a short list repeats: among 20 mothers, deliveries 0 and 4 both take the one
    // at index 3.
    const mother = mothers[(index * 5 + 3) % mothers.length]!;
    // Minutes stop at 40 so that the second twin, 14 minutes on, still falls within the hour, at
    // 54 at most.
    const [hour, minute] = [dice.int(1, 21), dice.int(0, 40)];
    for (let order = 1; order <= count; order++) {
      const _id = sampleId('born here', `${index} ${order}`);
      const gender = dice.chance(0.5) ? 'female' : 'male';
      const firstName = named ? dice.pick(gender === 'female' ? FEMALE : MALE) : '';
      // Empty for a single baby, so birthOrderInSet stays undefined, which births takes as the
      // sign of a single birth.
      const place = count > 1 ? { birthOrderInSet: order, numberOfBirths: count } : {};
      const called = [`Baby of ${mother.fullName}`, placeAmongSiblings(place)].filter(Boolean).join(', ');
      const fullName = named ? `${firstName} ${mother.lastName}` : called;
      // With `first` at 100 the first baby gets VEL-100100, MRN000101 and NH40003700.
      const number = first + babies.length;
      const bornAt = sample.time(-days, hour, minute + order * 7);
      babies.push({
        _id,
        id: _id,
        patientId: _id,
        firstName,
        lastName: mother.lastName,
        fullName,
        name: fullName,
        veltoId: `VEL-${String(100_000 + number)}`,
        mrn: `MRN${String(1 + number).padStart(6, '0')}`,
        nhid: `NH${String(40_000_000 + number * 37)}`,
        gender,
        dateOfBirth: `${sample.day(-days)}T00:00:00.000Z`,
        bornAt,
        bornInFacility: true,
        linkedMotherId: mother._id,
        ...place,
        village: mother.village,
        allergies: [],
        chronicConditions: '',
        condition: '',
        patientType: 'infant',
        isActive: true,
        isDeceased: false,
        isUnknownPatient: false,
        facilityId: harbour._id,
        currentFacilityIds: [harbour._id],
        createdAt: bornAt,
        updatedAt: bornAt,
      });
    }
  }
  return babies;
}
