/*
 * Checks the sentence about the work somebody would leave behind: singular and plural, zeros left
 * out, and nothing left at all.
 */
import { expect, test } from 'vitest';
import { leftBehindText } from './workAtHand';

// A missing count isn't 0: the last case has no `tasks`, and the text has to say so.
test.each([
  [{ beds: 7, tasks: 1, shifts: 4 }, '7 beds, 1 open task and 4 coming shifts will be with nobody.'],
  [{ beds: 0, tasks: 2, shifts: 0 }, '2 open tasks will be with nobody.'],
  [{ beds: 0, tasks: 0, shifts: 0 }, 'They have no beds, open tasks or coming shifts.'],
  [
    { beds: 0, shifts: 1 },
    '1 coming shift will be with nobody. What they have of these could not be counted: tasks.',
  ],
])('%j: %s', (left, text) => expect(leftBehindText(left)).toBe(text));
