/*
 * Checks how roles are sorted into groups and which licences are reported, in what order and with
 * what summary.
 */
import { expect, test } from 'vitest';
import { staffMemberOf } from '../services/staffMember';
import { licenceEntries, licenceSummary, staffCategoryOf } from './staffGroups';

// 'Department Admin' has to match as a whole, so 'Lab Admin' falls to the laboratory and plain
// 'Admin' to support staff.
test.each([
  ['Head Nurse', 'nurses'],
  ['Department Admin', 'department_admins'],
  ['Lab Admin', 'laboratory'],
  ['Admin', 'support_staff'],
  ['Front Desk', 'receptionists'],
  ['Physician', 'doctors'],
  ['', 'support_staff'],
])('%s is listed among %s', (role, group) => expect(staffCategoryOf({ role })).toBe(group));

test('licences that have run out come first, those of 30 days are in, those of 31 are not', () => {
  // Months count from 0, so this is 1 March 2026 at nine, local time.
  const now = new Date(2026, 2, 1, 9);
  // `on(30)` is 31 March, the last day still reported.
  const on = (day: number) => new Date(2026, 2, 1 + day, 9).toISOString();
  const staff = [
    { _id: 'month', licenseExpiryDate: on(30) },
    { _id: 'later', licenseExpiryDate: on(31) },
    { _id: 'gone', licenseExpiryDate: on(-1) },
    { _id: 'today', licenseExpiryDate: '2026-03-01' },
    { _id: 'long gone', license: { expiryDate: on(-9) } },
    { _id: 'week', licenseExpiryDate: on(7) },
    { _id: 'left', licenseExpiryDate: on(-1), status: 'inactive' },
    { _id: 'unread', licenseExpiryDate: 'soon' },
  ].map(staffMemberOf);
  // Two drop out besides 'later': 'left' is inactive and 'unread' has no readable date.
  const entries = licenceEntries(staff, now);
  expect(entries.map(({ person, daysLeft }) => [person._id, daysLeft])).toEqual([
    ['long gone', -9],
    ['gone', -1],
    ['today', 0],
    ['week', 7],
    ['month', 30],
  ]);
  expect(licenceSummary(entries)).toEqual(['2 licenses expired', '3 expiring soon']);
});
