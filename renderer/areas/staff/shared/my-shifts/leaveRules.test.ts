/*
 * Checks the leave form's rules for dates and wording, with a fixed day passed in so that no case
 * depends on the real clock.
 */
import { expect, test } from 'vitest';
import { checkLeaveForm, leaveReason, sickOutcome, USUAL_LEAVE, withStart, withType } from './leaveRules';

const TODAY = '2026-03-10';
const form = (changes = {}) => ({
  code: 'annual',
  startDate: TODAY,
  endDate: TODAY,
  reason: '',
  ...changes,
});

test('only sick leave may begin yesterday; another kind moves both days on', () => {
  const sick = form({ code: 'sick', startDate: '2026-03-09', endDate: '2026-03-09' });
  expect(checkLeaveForm(sick, TODAY)).toEqual({});
  expect(checkLeaveForm({ ...sick, code: 'annual' }, TODAY)).toHaveProperty('startDate');
  // Both days lie before the 10th, the earliest for annual leave, so each is raised to it.
  expect(withType(sick, 'annual', TODAY)).toMatchObject({ startDate: TODAY, endDate: TODAY });
  expect(checkLeaveForm(form({ startDate: '' }), TODAY)).toHaveProperty('startDate');
  expect(checkLeaveForm(form({ endDate: '' }), TODAY)).toHaveProperty('endDate');
});

test('the last day follows the first', () => {
  expect(withStart(form(), '2026-03-12').endDate).toBe('2026-03-12');
});

test('what is asked for stands in the reason, but for annual leave', () => {
  const reasons = [
    form(),
    form({ code: 'study' }),
    form({ code: 'study', reason: ' resuscitation ' }),
    form({ code: 'jury', reason: 'court' }),
  ].map(each => leaveReason(each, USUAL_LEAVE));
  // Annual leave adds no name; "jury" is not in the list, so its code stands in for one, and
  // spaces around the typed words are trimmed.
  expect(reasons).toEqual(['', 'Study leave', 'Study leave: resuscitation', 'jury: court']);
});

test('the ward was told only of shifts that were freed', () => {
  // The count decides the second sentence: zero leaves only the recorded dates.
  expect(sickOutcome(form(), 1)).toMatch(/1 shift was freed and the charge nurse has been told/);
  expect(sickOutcome(form(), 0)).not.toMatch(/told/);
});
