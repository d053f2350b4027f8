/*
 * Pins down the rules of quality control that screens rely on: when a value is far off, where the
 * chart puts it, how runs are filtered, and what is sent for a new one. It calls the functions
 * directly, without rendering or a server.
 */
import { expect, test } from 'vitest';
import { isFarOff } from '../services/qualityControlService';
import { controlChart, fitsRun, newRunOf, type QcRunForm, runDay } from './qcRules';

const measured = (...values: number[]) => values.map(value => ({ value }));

// The limit is two deviations and the edge itself still passes: 5 + 2 × 0.5 = 6 is fine, 6.01 is
// not, and 3.9 lies below 4. Without a deviation, or with 0, nothing is far off.
test.each([
  [6, 5, 0.5, false],
  [6.01, 5, 0.5, true],
  [3.9, 5, 0.5, true],
  [99, 5, 0, false],
  [99, 5, undefined, false],
])('%d around %d by %d is far off: %s', (value, targetMean, targetSd, expected) => {
  expect(isFarOff(value, { targetMean, targetSd })).toBe(expected);
});

// The mean sits at y 92 and 3.5 deviations above it at 16, so one deviation is about 21.7 high.
// The value 8 is six deviations up: 92 - 130.3 gives -38. A deviation of 0 must not divide by
// zero; all lines then fall together.
test('a chart stretches from 3.5 deviations below the target to as many above', () => {
  const { points, lines } = controlChart({ results: measured(5, 6.75, 8), targetMean: 5, targetSd: 0.5 });
  expect(points.map(({ x, y }) => [x, Math.round(y)])).toEqual([
    [52, 92],
    [308, 16],
    // Beyond the range it is drawn beyond the range.
    [564, -38],
  ]);
  expect(lines.map(({ label }) => label).join(' ')).toBe('+3SD +2SD +1SD Mean -1SD -2SD -3SD');
  const flat = controlChart({ results: measured(5), targetMean: 5, targetSd: 0 });
  expect(new Set(flat.lines.map(({ y }) => y)).size).toBe(1);
  expect(flat.points[0]?.x).toBe(52);
});

// Points without a number give undefined, which the flatMap drops. No target is passed, so the
// chart must also cope without one.
test('eleven points name only the first and the last', () => {
  const { points } = controlChart({ results: measured(...Array.from({ length: 11 }, () => 5)) });
  expect(points.flatMap(({ number }) => number ?? [])).toEqual([1, 11]);
});

// The level is compared without regard to case, and a run without a level does not turn up under
// 'low'.
test('an overridden run is found as one, whatever its status says', () => {
  const run = { status: 'failed', overridden: true, level: 'High' };
  expect(fitsRun(run, { level: 'high', status: 'overridden' })).toBe(true);
  expect(fitsRun({ ...run, overridden: false }, { level: 'all', status: 'overridden' })).toBe(false);
  expect(fitsRun({ status: 'passed' }, { level: 'low', status: 'all' })).toBe(false);
});

test('a run keeps the written day, and names nobody whose identifier the server cannot read', () => {
  const form: QcRunForm = {
    equipmentId: 'e1',
    testId: 't1',
    testName: 'Glucose',
    lotNumber: 'L1',
    level: 'normal',
    targetMean: '5.5',
    targetSd: 0.3,
    runDate: '2026-03-01',
    shift: 'night',
    notes: '',
  };
  // The name 'steven' is no UUID, so performedBy has to be absent, not merely empty.
  const run = newRunOf(form, undefined, 'steven');
  expect(run).toMatchObject({ targetMean: 5.5, runDate: '2026-03-01T00:00:00.000Z' });
  expect(run).not.toHaveProperty('performedBy');
  expect(runDay({ ...run })).toBe('01/03/2026');
});
