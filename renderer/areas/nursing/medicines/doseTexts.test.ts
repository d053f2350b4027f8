import { expect, test } from 'vitest';
import { allergyState } from '#core/clinical/allergyState';
import type { MarDose } from '../services/medicationAdministrationRules';
import { allergyAnswered } from './doseTexts';

test.each([
  ['before', 'Penicillin', '2026-03-01T08:00:00Z', true],
  ['since', 'Penicillin', '2026-03-03T08:00:00Z', false],
  ['since, which says nothing against it', 'Latex', '2026-03-03T08:00:00Z', true],
])('a prescriber has answered an allergy that was written down %s', (_, allergen, createdAt, isAnswered) => {
  const dose = {
    row: { medicationName: 'amoxicillin', facts: { name: 'amoxicillin' } },
    allergyAnswer: { reason: 'Took it last month', by: '', at: '2026-03-02T08:00:00Z' },
  } as MarDose;
  expect(allergyAnswered(dose, allergyState({ entries: [{ allergen, createdAt }] })) !== '').toBe(isAnswered);
});
