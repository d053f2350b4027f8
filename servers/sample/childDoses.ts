import type { Sample } from '../kit/sample';
import { birthWeighings } from './births';
import { type Patient, yearsOf } from './patients';

/** The last weight in kilograms of each child that was born here and is still an infant. */
export const infantWeights = (sample: Sample): ReadonlyMap<string, number> =>
  new Map(birthWeighings(sample).map(({ patientId, weight }) => [patientId, weight]));

/** What half of all children weigh. */
export const usualWeight = (years: number): number => 3 + 5 * Math.min(years, 1) + 2 * years;

/** What a child weighs at least. */
export function childWeights(sample: Sample): (patient: Patient) => number {
  const infants = infantWeights(sample);
  return patient => infants.get(patient._id) ?? 0.9 * usualWeight(yearsOf(patient));
}

/** Until then a medicine is given by the weight, and as a syrup where there is one. */
export const isDosedAsChild = (patient: Patient): boolean => yearsOf(patient) < 16;

export const doseByWeight = (perKg: number, kilograms: number): number =>
  Number((perKg * kilograms).toPrecision(2));
