/*
 * Checks the rules for reporting an absence, the wording of leave and the message after a report,
 * against a fixed day so that the results do not depend on when the tests run.
 */
import { expect, test } from 'vitest';
import { absenceOutcome, checkAbsence, leaveText } from './absenceRules';

const TODAY = '2026-03-02';
const absence = { type: 'sick', startDate: '2026-03-02', endDate: '2026-03-02', note: '' };

// Both ends count: 2 March to 1 April lies 30 days apart and makes 31, which still passes, and one
// day more is refused. Each case changes the valid one-day absence above.
test.each([
  ['today', {}, {}],
  ['from yesterday', { startDate: '2026-03-01' }, {}],
  ['31 days over a change of the clock', { endDate: '2026-04-01' }, {}],
  ['no reason chosen', { type: '' }, { type: /choose/ }],
  ['no end', { endDate: '' }, { endDate: /on or after/ }],
  ['an end before the start', { endDate: '2026-03-01' }, { endDate: /on or after/ }],
  ['two days ago', { startDate: '2026-02-28' }, { startDate: /yesterday onwards/ }],
  ['32 days', { endDate: '2026-04-02' }, { endDate: /31 days/ }],
  ['another reason with a blank note', { type: 'other', note: ' ' }, { note: /saying why/ }],
])('%s', (_, changes, wrong) => {
  const found = checkAbsence({ ...absence, ...changes }, TODAY);
  // Comparing the field names first makes an unexpected complaint fail too, which the loop over
  // the expected ones would miss.
  expect(Object.keys(found)).toEqual(Object.keys(wrong));
  for (const [field, text] of Object.entries(wrong)) expect(found[field as 'note']).toMatch(text as RegExp);
});

// A reason that already begins with its kind is not given that kind again.
test.each([
  ['sick', '', 'Sick'],
  ['sick', 'Can come from noon', 'Sick: Can come from noon'],
  ['study', 'Study Leave — a course', 'Study Leave — a course'],
  ['', 'Study leave: a course', 'Study leave: a course'],
  ['', '', 'Annual leave'],
])('leave of the kind "%s" with the reason "%s" reads "%s"', (leaveType, reason, text) => {
  expect(leaveText({ leaveType, reason })).toBe(text);
});

test('the outcome counts what was freed', () => {
  expect(absenceOutcome(1)).toMatch(/1 of your shifts was freed/);
  expect(absenceOutcome(2)).toMatch(/2 of your shifts were freed/);
  expect(absenceOutcome(0)).toMatch(/no rostered shifts/);
});
