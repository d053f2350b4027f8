/*
 * Checks the wording and tone of the overview's figures against the shared default thresholds,
 * mostly at or just beside a limit, where a changed comparison would show first.
 */
import { expect, test } from 'vitest';
import { REPORT_THRESHOLDS } from '../shared/reportThresholds';
import { standings, stillWaiting, whyNoFigure } from './overviewRules';

// A bed occupancy of exactly 85 is already an alert, while a wait of exactly 30 minutes is still
// within its target and only warns.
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

// 1335 minutes are 22 h 15 min. Without a longest wait that part is left out, and with nobody
// waiting, or no count of them, there is no text at all.
test.each([
  [{ seen: 58, waiting: 28, longestWaitMinutes: 1335 }, 'of 58 seen; 28 still wait, up to 22 h 15 min'],
  [{ seen: 58, waiting: 1, longestWaitMinutes: null }, 'of 58 seen; 1 still waits'],
  [{ seen: 58, waiting: 0 }, undefined],
  [{ seen: 58 }, undefined],
])('whoever waits is named beside the wait of those seen: %j', (waits, text) => {
  expect(stillWaiting(waits)).toBe(text);
});

// A null under the name means that the server answered without a figure; a name that is absent
// means it told nothing.
test('a figure that the server left out is no time without any', () => {
  expect(whyNoFigure({ stay: null }, ['stay'])).toMatch(/Nothing to measure/);
  expect(whyNoFigure({}, ['stay'])).toBe('Not reported');
});
