import { expect, test } from 'vitest';
import { listedPatientOf } from '#areas/nursing/services/listedPatient';
import { activePatientOf } from '../services/activePatient';
import { conditionOf, isInDanger } from './ConditionTag';

test.each([
  [{ condition: 'Stable' }, 'Stable', false],
  [{}, 'Not assessed', false],
  [
    { condition: 'stable', criticalFindings: ['Glucose 2.1 mmol/L', 'SpO₂ 80 %'] },
    'Glucose 2.1 mmol/L · SpO₂ 80 %',
    true,
  ],
  [
    { criticalFindings: ['Glucose 2.1 mmol/L', 'SpO₂ 80 %', 'High risk of suicide, assessed 1 Jan'] },
    'Suicide risk · Glucose 2.1 mmol/L · SpO₂ 80 %',
    true,
  ],
  [{ condition: 'stable', type: 'ED', priority: 'level_1' }, 'Triage 1', true],
  [{ condition: 'stable', type: 'ED', priority: 'level_4' }, 'Stable', false],
  [{ condition: 'critical', isDeceased: true, criticalFindings: ['Glucose 2.1'] }, 'Deceased', false],
])('%o reads "%s"', (row, word, danger) => {
  // The nurses' lists and those of wards and front desk say the same of somebody.
  for (const patient of [listedPatientOf(row), activePatientOf(row)])
    expect([conditionOf(patient).word, isInDanger(patient)]).toEqual([word, danger]);
});
