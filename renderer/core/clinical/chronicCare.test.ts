/*
 * Checks which facts alone make a high cardiovascular risk, what is reported when none does, and
 * which glucose values pass for mmol/L.
 */
import { expect, test } from 'vitest';
import { cardiovascularRisk, isGlucoseInMmol } from './chronicCare';

const at = '2026-11-04';
/**
 * The default of 80 stays below the limit of 100, so the systolic value alone decides.
 */
const pressure = (systolic: number, diastolic = 80) => ({ systolic, diastolic, at });

// Limits are tested from both sides: 40 years, 160 and 100 count, while 39, 159 and 99 don't.
test.each([
  ['a diabetic of 40', { age: 40, conditions: ['diabetes_type2'], pressure: pressure(120) }, 'high'],
  ['a diabetic of 39', { age: 39, conditions: ['diabetes_type2'], pressure: pressure(120) }, 'none'],
  ['after a stroke, without a pressure', { conditions: ['stroke'] }, 'high'],
  ['160 systolic', { conditions: ['hypertension'], pressure: pressure(160) }, 'high'],
  ['100 diastolic', { conditions: ['hypertension'], pressure: pressure(140, 100) }, 'high'],
  ['159 over 99', { conditions: ['hypertension'], pressure: pressure(159, 99) }, 'none'],
  ['cholesterol 8', { conditions: [], pressure: pressure(120), cholesterol: { value: 8, at } }, 'high'],
  ['nobody has measured', { conditions: ['hypertension'] }, 'unknown'],
])('%s: %j is %s', (_, facts, band) => expect(cardiovascularRisk(facts).band).toBe(band));

test('no criterion is told as such, and says what it rests on', () => {
  expect(cardiovascularRisk({ conditions: [], pressure: pressure(128) })).toEqual({
    band: 'none',
    reasons: ['Blood pressure 128/80 on 4 Nov 2026', 'Cholesterol not measured'],
    chartWouldRefine: true,
  });
});

// Both bounds are excluded: 39.9 is still taken for mmol/L, 40 counts as mg/dL, and 0 is no
// reading to convert.
test('15 can only be mmol/L', () =>
  expect([15, 39.9, 40, 0].map(isGlucoseInMmol)).toEqual([true, true, false, false]));
