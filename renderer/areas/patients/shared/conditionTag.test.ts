/*
 * Checks which fact wins when a patient has several: death hides critical findings, while findings
 * or triage 1 replace the stored condition and triage 4 does not.
 */
import { expect, test } from 'vitest';
import { conditionOf } from './ConditionTag';

// Of four findings three are shown and the last is counted as +1; the suicide risk moves from
// third place to the front.
test.each([
  [{}, 'Not assessed', 'neutral'],
  [{ condition: 'stable' }, 'Stable', 'info'],
  [{ condition: 'Critical' }, 'Critical', 'critical'],
  [{ condition: 'guarded' }, 'Guarded', 'warning'],
  [{ condition: 'stable', triage: 'level_1' }, 'Triage 1', 'critical'],
  [{ condition: 'stable', triage: 'level_4' }, 'Stable', 'info'],
  [
    { condition: 'stable', criticalFindings: ['Glucose 2.1 mmol/L', 'SpO₂ 84 %'] },
    'Glucose 2.1 mmol/L · SpO₂ 84 %',
    'critical',
  ],
  [
    { criticalFindings: ['Glucose 2.1 mmol/L', 'SpO₂ 84 %', 'High risk of suicide', 'Potassium 6.9 mmol/L'] },
    'Suicide risk · Glucose 2.1 mmol/L · SpO₂ 84 % · +1 critical',
    'critical',
  ],
  [{ condition: 'critical', isDeceased: true, criticalFindings: ['K 7.1'] }, 'Deceased', 'neutral'],
])('%j reads "%s"', (facts, word, color) => expect(conditionOf(facts)).toEqual({ word, color }));
