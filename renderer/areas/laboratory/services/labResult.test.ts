/*
 * Checks how labResultOf reads raw laboratory answers: which flag it draws from the value, its
 * range and its marks, and that differently named fields end in the same record. Each case hands a
 * plain object straight to the reader.
 */
import { expect, test } from 'vitest';
import { labResultOf } from './labResult';

test.each([
  [{ value: 12.5, unit: 'mmol/L', referenceRange: '3.9–6.1' }, 'high'],
  [{ value: '12.5 mmol/L', range: '3.9 - 6.1', isCritical: true }, 'critical high'],
  [{ resultValue: '2', referenceLow: 3, referenceHigh: 5 }, 'low'],
  [{ value: 9, referenceRange: { high: 2 } }, 'high'],
  [{ value: '120/80', referenceRange: '90-140' }, ''],
  [{ value: 'Positive' }, ''],
  [{ value: 'Negative', flag: 'normal' }, 'normal'],
  [{ value: 5, fieldFlags: { Sodium: { abnormal: true } }, testName: 'Sodium' }, 'abnormal'],
  [{ value: 5, flag: 'CRITICAL_LOW' }, 'critical low'],
  [{ value: 5, flag: 'HH' }, 'critical high'],
])('a result %j is "%s"', (sent, flag) => {
  expect(labResultOf(sent).flag).toBe(flag);
});

test('a value is read alike under every name', () => {
  const read = { testName: 'Potassium', value: '6.8', unit: 'mmol/L', referenceRange: '3.5 - 5.1' };
  expect(
    labResultOf({ name: 'Potassium', result: 6.8, units: 'mmol/L', normalRange: '3.5 - 5.1' }),
  ).toMatchObject(read);
  // Unit and range stand only under "result", which names no test here; they are found because it
  // is the single record in fieldFlags.
  const marks = { unit: 'mmol/L', referenceRange: '3.5 - 5.1' };
  expect(
    labResultOf({ test: { name: 'Potassium' }, value: 6.8, fieldFlags: { result: marks } }),
  ).toMatchObject(read);
});
