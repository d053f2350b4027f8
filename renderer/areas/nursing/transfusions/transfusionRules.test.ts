import { expect, test } from 'vitest';
import { bloodText, questionOf, stateOf, stepsOf } from './transfusionRules';

test.each([
  [{}, 'issued', ['start', 'return', 'reaction']],
  [
    { status: 'ISSUED', transfusionStartedAt: '2026-03-05T08:00:00Z' },
    'in-progress',
    ['complete', 'reaction'],
  ],
  [{ status: 'transfused', transfusionStartedAt: '2026-03-05T08:00:00Z' }, 'transfused', ['reaction']],
  [{ status: 'quarantined' }, 'quarantined', ['reaction']],
])('%o is %s', (record, state, steps) => {
  expect([stateOf(record), stepsOf(record)]).toEqual([state, steps]);
});

test('a question names the unit and the patient', () => {
  const record = {
    transfusionRequest: { patientNameSnapshot: 'Mary Kila' },
    bloodUnit: { unitNumber: 'BU-1' },
  };
  expect(questionOf('start', record)).toBe('Start transfusing unit BU-1 for Mary Kila?');
  expect(questionOf('start', {})).toBe('Start transfusing this unit?');
  const blood = { bloodUnit: { bloodGroup: 'O_NEG', component: 'packed_red_cells' } };
  expect(bloodText(blood, 'A+')).toBe('Unit: O- Packed Red Cells · Patient: A+');
  expect(bloodText(blood, undefined)).toMatch(/Patient: blood group not recorded$/);
});
