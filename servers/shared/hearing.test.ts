/*
 * Pins down how hearing thresholds become an average, a grade and a type of loss for each ear and
 * a verdict on the pair, and how middle ear readings become a type and an explanation. Each case
 * feeds plain numbers to `audiogramSummary` or `middleEarOf` and checks only the properties it
 * names.
 */
import { expect, test } from 'vitest';
import { audiogramSummary, middleEarOf } from './hearing';

/**
 * Levels go to the frequencies in ascending order; with three, 4000 Hz has no key at all, which
 * the test of an incomplete ear relies on.
 */
const at = (...levels: number[]) =>
  Object.fromEntries(
    [500, 1000, 2000, 4000].slice(0, levels.length).map((hertz, index) => [hertz, levels[index]!]),
  );

// Halves round up: 15, 10, 10 and 15 average 12.5, so `pta` is 13. The last ear has no bone
// levels, and its row leaves `type` unchecked.
test.each([
  [at(15, 10, 10, 15), at(10, 10, 10, 10), { pta: 13, grade: 'normal', type: '' }],
  [at(45, 40, 35, 40), at(10, 10, 15, 15), { pta: 40, grade: 'moderate', type: 'conductive' }],
  [at(45, 50, 55, 60), at(45, 50, 50, 60), { pta: 53, grade: 'moderately_severe', type: 'sensorineural' }],
  [at(65, 70, 70, 75), at(35, 40, 45, 45), { pta: 70, grade: 'severe', type: 'mixed' }],
  [at(20, 20, 20, 20), {}, { pta: 20, grade: 'mild' }],
])('an ear is graded by four frequencies', (air, bone, found) => {
  const { ears } = audiogramSummary({ right: { air, bone } }) as { ears: { right: object } };
  expect(ears.right).toMatchObject(found);
});

test('a deaf ear whose test the other one may have heard has no type until it was masked', () => {
  const ears = {
    right: { air: at(10, 10, 15, 10) },
    left: { air: at(60, 65, 70, 75), bone: at(10, 10, 15, 15) },
  };
  // Both calls get the same levels, so only the masking flag can change the outcome.
  const leftOf = (masked: boolean) => (audiogramSummary(ears, masked).ears as { left: object }).left;
  expect(leftOf(false)).toMatchObject({ type: '', needsMasking: true });
  expect(leftOf(true)).toMatchObject({ type: 'conductive' });
});

test('an ear that was tested at three frequencies has no average, and nothing is said of both', () => {
  const summary = audiogramSummary({ right: { air: at(10, 10, 10) }, left: { air: at(60, 60, 60, 60) } });
  expect(summary).toMatchObject({ grade: undefined, asymmetric: false });
  // The key itself has to be absent: a `pta` that is present but undefined would fail here.
  expect((summary.ears as { right: object }).right).not.toHaveProperty('pta');
});

test('ears that differ by 15 dB call for a referral; the better one gives the grade', () => {
  const both = (left: number) =>
    audiogramSummary({ right: { air: at(10, 10, 10, 10) }, left: { air: at(left, left, left, left) } });
  // Against 10 dB on the right, 25 differs by exactly 15 and counts, while 20 differs by 10 and
  // does not.
  expect(both(25)).toMatchObject({ asymmetric: true, grade: 'normal' });
  expect(both(20).asymmetric).toBe(false);
});

// The second and third ears differ in pressure alone, which turns A into C. A canal volume by
// itself gives no type.
test.each([
  [{ flat: true }, 'B'],
  [{ peakPressure: -10, peakCompliance: 0.7 }, 'A'],
  [{ peakPressure: -200, peakCompliance: 0.7 }, 'C'],
  [{ peakPressure: 0, peakCompliance: 0.2 }, 'As'],
  [{ ecv: 1 }, undefined],
])('%o is type %s', (ear, type) => {
  expect(middleEarOf(ear).type).toBe(type);
});

test.each([
  [4, 'A perforation, or an open grommet'],
  [30, 'Fluid in the middle ear'],
])('a flat ear with a canal of 1.7 ml, at %i years', (years, found) => {
  // Volume and flatness stay the same, so age alone decides between the two explanations.
  expect(middleEarOf({ flat: true, ecv: 1.7 }, years).interpretation).toBe(found);
});
