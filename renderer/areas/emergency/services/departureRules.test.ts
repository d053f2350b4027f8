import { expect, test } from 'vitest';
import { departureBody, EMPTY_DEPARTURE, isLongStay } from './departureRules';

test('what belongs to another choice is not sent, and nothing that nobody entered', () => {
  const form = {
    ...EMPTY_DEPARTURE,
    outcome: 'discharge',
    diagnosisCategory: 'medical',
    syndrome: 'stroke_cva',
    // Left over from before the category was changed.
    traumaSite: 'chest',
    deadOnArrival: true,
  };
  expect(departureBody(form)).toEqual({
    outcome: 'discharged',
    dispositionDetails: { diagnosisCategory: 'medical', syndrome: 'stroke_cva' },
  });
  expect(departureBody({ ...form, outcome: 'death', diagnosisCategory: 'trauma' })).toEqual({
    outcome: 'deceased',
    dispositionDetails: { diagnosisCategory: 'trauma', traumaSite: 'chest', doa: true },
  });
  expect(departureBody({ ...EMPTY_DEPARTURE, outcome: 'absconded' })).toEqual({
    outcome: 'left_against_medical_advice',
  });
});

test('twelve hours are not long yet, a minute more is', () => {
  const now = Date.parse('2026-03-01T12:00:00Z');
  expect(isLongStay('2026-03-01T00:00:00Z', now)).toBe(false);
  expect(isLongStay('2026-02-28T23:59:00Z', now)).toBe(true);
  expect(isLongStay(undefined, now)).toBe(false);
});
