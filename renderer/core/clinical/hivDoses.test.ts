/*
 * Checks the HIV doses in two ways: that `infantDoses` gives the expected lines, and that
 * `orderConcerns` has nothing to ask about them or about the bands of `HIV_DOSES`. A changed dose
 * or a stricter check can therefore fail here, even if each looks right by itself.
 */
import { expect, test } from 'vitest';
import { HIV_DOSES, infantDoses } from './hivDoses';
import { orderConcerns } from './medicineChecks';

// The duration is what remains until day 42, or until day 84 in the second stretch: at 50 days 84
// - 50 = 34. That stretch has fixed doses, so its row needs no birth weight.
test.each([
  ['nvp', 3.1, 0, ['nevirapine 15 mg for 42']],
  ['nvp', 2.2, 10, ['nevirapine 10 mg for 32']],
  ['nvp', 1.6, 0, ['nevirapine 3.2 mg for 42']],
  ['azt_nvp', 3.1, 0, ['nevirapine 15 mg for 42', 'zidovudine 15 mg for 42']],
  ['azt_nvp', undefined, 50, ['nevirapine 20 mg for 34', 'zidovudine 60 mg for 34']],
  ['nvp', 3.1, 60, []],
  ['nvp', undefined, 3, []],
  ['none', 3.1, 3, []],
])('%s for a baby of %s kg at %i days', (prophylaxis, kg, ageDays, expected) => {
  const { lines } = infantDoses(prophylaxis, kg, ageDays);
  expect(
    lines.map(each => `${each.medicationName} ${each.dosage} ${each.dosageUnit} for ${each.duration}`),
  ).toEqual(expected);
  // The check wants today's weight, not that at birth, so 25 g a day are added: 3 kg at 50 days
  // becomes 4.25 kg.
  const weightKg = (kg ?? 3) + ageDays * 0.025;
  expect(lines.flatMap(line => orderConcerns(line, { ageDays, weightKg }))).toEqual([]);
});

test('no dose that the clinic orders by weight is one that its own check asks about', () => {
  // A band is tried at its lowest weight, where its fixed dose is the most per kilogram.
  const asked = Object.entries(HIV_DOSES).flatMap(([medicationName, bands]) =>
    bands.flatMap(([kg, dosage, dosageUnit, strength, frequency = 'once_daily']) => {
      // A rough age to fit the weight: 3 kg gives 90 days, 10 kg 1120 and 35 kg 5120.
      const ageDays = kg >= 50 ? 12_000 : Math.max(90, (kg - 3) * 160);
      const line = { medicationName, dosage, dosageUnit, strength, frequency, route: 'oral' };
      return orderConcerns(line, { ageDays, weightKg: kg }).map(
        ({ message }) => `${medicationName} ${kg} kg: ${message}`,
      );
    }),
  );
  expect(asked).toEqual([]);
});
