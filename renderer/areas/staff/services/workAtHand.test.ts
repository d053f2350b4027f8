/*
 * Checks the sentence about work that would be with nobody, and which tasks count as open and in
 * what order.
 */
import { expect, test } from 'vitest';
import { leftBehindText, openTasks } from './workAtHand';

const NONE = { patients: [], appointments: 0, beds: 0, tasks: 0, shifts: 0 };

// A count of 0 is left out of the sentence, while undefined is named as not counted.
test.each([
  [
    { ...NONE, patients: [{ encounterId: 'a', type: 'IPD' as const, name: 'Mary Kila' }], appointments: 3 },
    '1 patient and 3 coming appointments will be with nobody.',
  ],
  [{ ...NONE, beds: 7, tasks: 1, shifts: 4 }, '7 beds, 1 open task and 4 coming shifts will be with nobody.'],
  [{ ...NONE, tasks: 2 }, '2 open tasks will be with nobody.'],
  [NONE, 'They have no patients, beds, open tasks or coming shifts.'],
  [
    { ...NONE, tasks: undefined, shifts: 1 },
    '1 coming shift will be with nobody. What they have of these could not be counted: tasks.',
  ],
])('%j: %s', (left, text) => expect(leftBehindText(left)).toBe(text));

test('who leaves a task that was missed or declined leaves it to somebody else, and no finished one', () => {
  const tasks = ['pending', 'noted', 'completed', 'skipped', 'declined'].map(status => ({
    title: status,
    status,
  }));
  // Returned tasks come first and keep their order among themselves, so noted stays before
  // declined although pending was listed ahead of both.
  expect(openTasks(tasks).map(({ status }) => status)).toEqual(['noted', 'declined', 'pending']);
});
