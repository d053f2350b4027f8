import { expect, test } from 'vitest';
import { asksForVital, vitalsIn } from './vitalsInForms';

test.each([
  ['Pulse (bpm)', 152, { 'heart-rate': 152 }],
  ['Heart rate', '48', { 'heart-rate': 48 }],
  ['SpO2 %', 82, { 'oxygen-saturation': 82 }],
  ['SpO₂', 82, { 'oxygen-saturation': 82 }],
  ['Oxygen saturation', 0, undefined],
  ['Temp. °C', 34.2, { temperature: 34.2 }],
  ['Temperature', 104, { temperature: 40 }],
  ['Respiratory rate', 38, { 'respiratory-rate': 38 }],
  ['Systolic BP', 70, { systolic: 70 }],
])('a number for "%s"', (label, answer, found) => {
  const field = { label, type: 'number' };
  expect(asksForVital(field, 'Observations')).toBe(true);
  expect(vitalsIn(answer, field)).toEqual(found);
});

test('a pressure is typed as it is said, and what asks for something else is none', () => {
  const pressure = { label: 'BP', type: 'text' };
  expect(asksForVital(pressure)).toBe(true);
  expect(['84/50 lying', 'not done'].map(answer => vitalsIn(answer, pressure))).toEqual([
    { systolic: 84, diastolic: 50 },
    undefined,
  ]);
  for (const label of ['Fetal heart rate', 'Pulse deficit', 'Fridge temperature', 'Highest temperature'])
    expect(asksForVital({ label, type: 'number' }), label).toBe(false);
  const pulse = { label: 'Pulse', type: 'number' };
  expect(asksForVital(pulse, 'Newborn')).toBe(false);
  expect(asksForVital(pulse, 'At the scene')).toBe(false);
});
