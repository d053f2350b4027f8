import { expect, test } from 'vitest';
import { type HivLabResult, hivPatientOf } from '../services/hivRecords';
import { cd4Y, loadPoints, loadY, timeAxis, weightPoints, weightScale } from './chartRules';

const load = (more: Partial<HivLabResult>) =>
  ({ test: 'viral_load', sampleDate: '2026-05-01', ...more }) as HivLabResult;

test.each([
  [{ belowLimit: true }, 30],
  [{ belowLimit: true, valueNum: 20 }, 20],
  [{ belowLimit: true, valueNum: 200 }, 40],
  [{ valueNum: 3 }, 10],
  [{ valueNum: 12_000 }, 12_000],
])('a viral load %j is drawn at %d', (more, value) => expect(loadPoints([load(more)])[0]?.value).toBe(value));

test('a void result, and one without a value, is drawn nowhere', () =>
  expect(loadPoints([load({ valueNum: 5, voided: true }), load({})])).toEqual([]));

test('viral loads stand by their powers of ten, CD4 counts in a straight line', () => {
  expect([loadY(10), loadY(1_000_000), loadY(5), loadY(9_000_000)]).toEqual([216, 18, 216, 18]);
  expect(loadY(1000)).toBeCloseTo(136.8);
  expect([cd4Y(0, 800), cd4Y(800, 800), cd4Y(400, 800)]).toEqual([216, 18, 117]);
});

test('a single day has an axis too', () => expect(timeAxis([100, undefined], 46, 534).x(100)).toBe(46));

test('weights of 60 and 62 kg stand between 58 and 64', () => {
  const { visits } = hivPatientOf({
    visits: [
      { visitDate: '2026-06-01', weightKg: 62 },
      { visitDate: '2026-01-01', weightKg: 60 },
      { visitDate: '2026-02-01', weightKg: 90, voided: true },
      { visitDate: '2026-03-01' },
    ],
  });
  const points = weightPoints(visits);
  expect(points.map(({ weight }) => weight)).toEqual([60, 62]);
  expect(weightScale(points.map(({ weight }) => weight))).toMatchObject({ low: 58, high: 64 });
});

test('the days of an infant are those that were entered, in every time zone', () => {
  const [infant] = hivPatientOf({
    infants: [
      {
        dob: '2026-05-01T00:00:00.000Z',
        ctxStart: '2026-06-12T00:00:00.000Z',
        tests: [{ kind: 'pcr', sampleDate: '2026-06-13T00:00:00.000Z' }],
        schedule: { steps: [{ key: 'pcr', due: '2026-06-12T00:00:00.000Z' }] },
      },
    ],
  }).infants;
  expect(infant).toMatchObject({
    dob: '2026-05-01',
    ctxStart: '2026-06-12',
    tests: [{ sampleDate: '2026-06-13' }],
    schedule: { steps: [{ due: '2026-06-12' }] },
  });
});
