/*
 * Holds the three wordings of one age side by side, so that a changed limit in one of them shows
 * against the others.
 */
import { expect, test } from 'vitest';
import { indicatorAge, notificationAge, pillAge } from './ageTexts';

/**
 * A fixed local time: 90 minutes earlier is 07:45, and 48 hours earlier is the same clock time on
 * Dec 24.
 */
const now = new Date(2026, 11, 26, 9, 15).getTime();
const seconds = 1000;
const minutes = 60 * seconds;
const hours = 60 * minutes;

test.each([
  [20 * seconds, 'Just now', 'just now', 'Just now'],
  [45 * seconds, '< 1m ago', 'just now', 'Just now'],
  [90 * minutes, /^07:45$/, '1h ago', '1 hour ago'],
  [48 * hours, /^Dec 24 09:15$/, '2d ago', '2 days ago'],
])('%i ms ago, in the words of each place', (age, pill, indicator, notification) => {
  expect(pillAge(now - age, now)).toMatch(pill);
  expect(indicatorAge(now - age, now)).toBe(indicator);
  expect(notificationAge(now - age, now)).toBe(notification);
});

test('a device that never synchronised says so', () => {
  expect([pillAge(null), indicatorAge(null)]).toEqual(['', 'never']);
});
