import { expect, test } from 'vitest';
import { type BreachForm, breachStepErrors, EMPTY_BREACH } from './breachRules';

const errors = (step: number, form: Partial<BreachForm>) =>
  breachStepErrors(step, { ...EMPTY_BREACH, ...form });

test('each step names what it lacks', () => {
  expect(
    errors(0, { breachType: 'Other', severity: 'low', discoveredAt: '2026-12-31', facility: '  ' }),
  ).toEqual({ facility: 'Required', dataCategories: 'Select at least one' });
  const scope = {
    recordsType: 'Mixed',
    dataSensitivityLevel: 'Internal',
    scopeDescription: 'x',
    incidentDescription: 'y',
  };
  expect(errors(1, { ...scope, affectedRecords: 0 })).toEqual({});
  expect(errors(1, scope)).toEqual({ affectedRecords: 'Required (0 or more)' });
  expect(errors(1, { ...scope, affectedRecords: -1 })).toEqual({ affectedRecords: 'Required (0 or more)' });
  expect(Object.keys(errors(2, {}))).toEqual(['containmentStatus', 'actionInitiatedDate', 'actionsTaken']);
  expect(errors(3, {})).toEqual({});
});
