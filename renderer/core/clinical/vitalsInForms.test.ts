import { expect, test } from 'vitest';
import { asksForVital, vitalsIn } from './vitalsInForms';

test.each([
  ['Pulse (bpm)', 152, { 'heart-rate': 152 }],
  ['HR, bpm', '48', { 'heart-rate': 48 }],
  ['Radial pulse', 152, { 'heart-rate': 152 }],
  ['SpO2 %', 82, { 'oxygen-saturation': 82 }],
  ['SpO₂ on room air', 82, { 'oxygen-saturation': 82 }],
  ['Oxygen saturation', 0, undefined],
  ['Temp. °C', 34.2, { temperature: 34.2 }],
  ['Temperature (oC)', 34.2, { temperature: 34.2 }],
  ['Temperature', 104, { temperature: 40 }],
  ['Resp. rate /min', 38, { 'respiratory-rate': 38 }],
  ['Systolic BP', 70, { systolic: 70 }],
  ['Blood pressure (systolic)', 70, { systolic: 70 }],
])('a number for "%s"', (label, answer, found) => {
  const field = { label, type: 'number' };
  expect(asksForVital(field, 'Observations')).toBe(true);
  expect(vitalsIn(answer, field)).toEqual(found);
});

test('a pressure is typed as it is said, and what asks for something else is none', () => {
  const pressure = { label: 'BP', type: 'text' };
  expect(asksForVital(pressure)).toBe(true);
  expect(['84/50 lying', 'not done', '12/05'].map(answer => vitalsIn(answer, pressure))).toEqual([
    { systolic: 84, diastolic: 50 },
    undefined,
    undefined,
  ]);
  for (const label of [
    'Fetal heart rate',
    'Pulse (target)',
    'Pulse pressure',
    'Air temperature',
    'Highest temperature',
    'Sat',
  ])
    expect(asksForVital({ label, type: 'number' }), label).toBe(false);
  const pulse = { label: 'Pulse', type: 'text' };
  expect(['82 regular', '60-100', 'good'].map(answer => vitalsIn(answer, pulse))).toEqual([
    { 'heart-rate': 82 },
    undefined,
    undefined,
  ]);
  for (const part of ['At the scene', 'Call the doctor if', 'Ventilator settings', 'Targets'])
    expect(asksForVital(pulse, part), part).toBe(false);
});
