/*
 * Checks that the word shown for a patient and the decision whether they are in danger agree for
 * the same row.
 */
import { expect, test } from 'vitest';
import { conditionOf } from '#areas/patients/shared/ConditionTag';
import { listedPatientOf } from '../services/listedPatient';
import { isInDanger } from './inDanger';

// Critical findings and triage 1 override a stable condition, triage 4 does not, and death
// outranks both a critical condition and findings.
test.each([
  [{ condition: 'Stable' }, 'Stable', false],
  [{}, 'Not assessed', false],
  [
    { condition: 'stable', criticalFindings: ['Glucose 2.1 mmol/L', 'SpO₂ 80 %'] },
    'Glucose 2.1 mmol/L +1',
    true,
  ],
  [{ condition: 'stable', type: 'ED', priority: 'level_1' }, 'Triage 1', true],
  [{ condition: 'stable', type: 'ED', priority: 'level_4' }, 'Stable', false],
  [{ condition: 'critical', isDeceased: true, criticalFindings: ['Glucose 2.1'] }, 'Deceased', false],
])('%o reads "%s"', (row, word, danger) => {
  const patient = listedPatientOf(row);
  expect([conditionOf(patient).word, isInDanger(patient)]).toEqual([word, danger]);
});
