import { expect, test } from 'vitest';
import { REPORT_THRESHOLDS } from '../shared/reportThresholds';
import { standings } from './overviewRules';

test.each([
  ['occupancy', 85, 'alert', 'Above the limit of 85 %'],
  ['occupancy', 70, 'warn', 'Above the warning mark of 70 %'],
  ['emergencyWait', 47, 'alert', 'Above the target of 30 min'],
  ['emergencyWait', 30, 'warn', 'Above the warning mark of 20 min'],
  ['stay', 4.9, 'good', 'Below the warning mark of 5 d'],
  ['roster', 60, 'good', 'Good: 60 % or more'],
  ['collection', 64, 'default', 'Below the good mark of 80 %'],
  ['collection', 59, 'warn', 'Below the warning mark of 60 %'],
] as const)('%s of %d', (kind, value, tone, state) => {
  expect(standings[kind](value, REPORT_THRESHOLDS)).toMatchObject({ tone, state });
});
