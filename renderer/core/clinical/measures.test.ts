import { expect, test } from 'vitest';
import { checkMeasure, enteredMeasures, type MeasureField, measureStatus } from './measureRules';
import { checkPressure, vitalMeasures } from './vitalMeasures';

const cvp: MeasureField = { key: 'cvp', label: 'CVP', unit: 'mmHg', typical: [2, 8], hard: [-10, 40] };
const lactate: MeasureField = { key: 'lactate', label: 'Lactate', unit: 'mmol/L', step: 0.1, hard: [0, 30] };

test.each([
  [cvp, ' ', { state: 'empty' }],
  [cvp, '0', { state: 'unusual', message: 'Outside typical 2–8' }],
  [cvp, '-10', { state: 'unusual', value: -10 }],
  [cvp, '-11', { state: 'refused', message: 'Must be −10–40' }],
  [cvp, '4.5', { state: 'unusual', value: 4.5, message: 'Usually a whole number' }],
  [cvp, '4.0', { state: 'fine', value: 4 }],
  [lactate, '1,2', { state: 'fine', value: 1.2 }],
  [lactate, '1.25', { state: 'fine', value: 1.25 }],
  [lactate, '12e1', { state: 'refused', message: 'Must be 0–30' }],
])('%o takes "%s" as %o', (field, text, expected) => {
  expect(checkMeasure(field, text)).toMatchObject(expected);
});

test('what is empty or refused is never sent; a measured 0 is', () => {
  expect(enteredMeasures([cvp, lactate], { cvp: '0', lactate: '' })).toEqual({ cvp: 0 });
  expect(enteredMeasures([cvp, lactate], { cvp: '99', lactate: '38 C' })).toEqual({});
  expect([0, 1, 2].map(entered => measureStatus({ entered, refused: 0 }))).toEqual([
    'Enter at least one value',
    '1 value ready to save',
    '2 values ready to save',
  ]);
});

test('vital signs are judged by age while they are typed', () => {
  const [newborn] = vitalMeasures({ heartRate: 'heartRateBpm' }, 2);
  const [adult] = vitalMeasures(['heartRate']);
  expect(newborn).toMatchObject({ key: 'heartRateBpm', typical: [107, 164] });
  expect([newborn!, adult!].map(field => checkMeasure(field, '148').state)).toEqual(['fine', 'unusual']);
});

test('swapped halves of a blood pressure are noticed, and a felt one needs no second', () => {
  const check = (systolicBP: string, diastolicBP: string) =>
    Object.keys(checkPressure()({ systolicBP, diastolicBP }));
  expect([check('80', '120'), check('60', ''), check('', '40'), check('120', '80')]).toEqual([
    ['diastolicBP'],
    [],
    ['systolicBP'],
    [],
  ]);
});
