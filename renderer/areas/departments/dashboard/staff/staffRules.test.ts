/*
 * Pins the texts that stand for a colleague's access and shift in the staff table, using
 * colleagues built from just the fields each case needs.
 */
import { expect, test } from 'vitest';
import { staffMemberOf } from '#areas/staff/services/staffMember';
import { accessText, type Colleague, shiftText } from './staffRules';

/**
 * A member is attached only when a role is given, so leaving it out stands for somebody without
 * access.
 */
const somebody = (fields: object, memberRole?: string) =>
  ({ ...staffMemberOf({ ...fields }), ...(memberRole && { member: { memberRole } }) }) as Colleague;

test.each([
  [somebody({ role: 'Nurse' }), 'Works in this department'],
  [somebody({ role: 'Pharmacist' }), 'No dashboard access'],
  [somebody({ role: 'Pharmacist' }, 'member'), 'Dashboard access granted'],
  [somebody({ role: 'Receptionist' }, 'department_admin'), 'Department admin'],
])('what somebody is here', (colleague, text) => expect(accessText(colleague)).toBe(text));

test('a shift whose end nobody entered says so, and on a day off nobody has their usual hours', () => {
  // The day is passed in, so the result does not depend on when the test runs.
  const friday = { key: 'friday', index: 4 } as const;
  expect(shiftText(somebody({ startTime: '08:00' }), friday)).toBe('08:00–??:??');
  expect(shiftText(somebody({}), friday)).toBe('Not on shift');
  expect(shiftText(somebody({ startTime: '08:00' }), { key: 'saturday', index: 5 })).toBe('Not on shift');
});
