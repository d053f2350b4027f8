/*
 * Checks which meal the kitchen works on: the later of the undelivered meal and the last one whose
 * orders have closed.
 */
import { expect, test } from 'vitest';
import { mealInHand } from './mealInHand';

test.each([
  ['lunch is late, dinner still takes changes', 2, 'lunch', 'lunch'],
  ['nobody signed for lunch, dinner is closed', 3, 'lunch', 'dinner'],
  ['nobody signed for breakfast, dinner is closed', 3, 'breakfast', 'dinner'],
  ['breakfast came early', 1, 'lunch', 'lunch'],
  ['the night before breakfast', 0, 'breakfast', 'breakfast'],
])('%s', (_when, closed, undelivered, expected) => {
  // `closed` counts from breakfast: 2 closes breakfast and lunch, 0 closes none.
  const meals = ['breakfast', 'lunch', 'dinner'].map((meal, at) => ({ meal, cutoffPassed: at < closed }));
  expect(mealInHand(meals, undelivered)).toBe(expected);
});
