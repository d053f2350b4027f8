/*
 * Checks typed coordinates in two steps: positionProblem rejects missing or out-of-range numbers,
 * and outsideOf compares a position with the country's box.
 */
import { expect, test } from 'vitest';
import { outsideOf, positionProblem } from './positionRules';

test.each([
  ['', '', /valid decimal/],
  [-6, '', /valid decimal/],
  [90, -180, undefined],
  [90.0001, 0, /−90 to 90/],
  [0, -181, /−180 to 180/],
] as const)('latitude %s, longitude %s', (latitude, longitude, problem) => {
  const said = positionProblem({ latitude, longitude });
  if (problem) expect(said).toMatch(problem);
  else expect(said).toBeUndefined();
});

test('a place outside the country is asked about, its edge is inside', () => {
  expect(outsideOf('PG', { latitude: -12, longitude: 140.8 })).toBeUndefined();
  expect(outsideOf('PG', { latitude: -12.01, longitude: 147 })).toBe('Papua New Guinea');
  // No box is kept for FJ, so nothing can be said against the position.
  expect(outsideOf('FJ', { latitude: 50, longitude: 10 })).toBeUndefined();
});
