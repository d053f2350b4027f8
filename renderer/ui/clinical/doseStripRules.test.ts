import { expect, test } from 'vitest';
import { doseLabels } from './doseStripRules';

const dose = (id: string, at: number | undefined, text: string) => ({ id, at, text });
/** Five pixels a minute on a strip of 600. */
const read = (...doses: ReturnType<typeof dose>[]) =>
  doseLabels(doses, at => (at ?? 0) * 5, 600).map(({ texts, left }) => [texts.join(' + '), left]);

test('each dose can be read: those close to each other stand in one label', () => {
  const close = [dose('a', 10, '150 mg'), dose('b', 11, '50 mg'), dose('c', 12, '30 mg')];
  expect(read(...close, dose('d', 60, '20 mg'))).toEqual([
    ['150 + 50 + 30 mg', 50],
    ['20 mg', 300],
  ]);
  expect(read(dose('a', 10, '1 g'), dose('b', 11, '500 mg'))).toEqual([['1 g + 500 mg', 50]]);
  // At the right edge it moves in, and takes along what it would cover.
  const [last, ...more] = read(dose('a', 105, '100 mg'), dose('b', 118, '100 mg'));
  expect([last![0], more]).toEqual(['100 + 100 mg', []]);
});
