/*
 * Pins the edges of the settings rules: month ends, unusable session times, emptied names and
 * answers with gaps.
 */
import { expect, test } from 'vitest';
import {
  distributionPeriod,
  ownProfileOf,
  profileChanges,
  securityPolicyOf,
  sessionMinutes,
} from './settingsRules';

// One month after 31 January is 31 February, which rolls over by the missing days: to 3 March in
// 2027, to 2 March in the leap year 2028.
test.each([
  ['weekly', '2026-12-31', '2027-01-07'],
  ['monthly', '2027-01-31', '2027-03-03'],
  ['monthly', '2028-01-31', '2028-03-02'],
  ['monthly', '2026-12-15', '2027-01-15'],
])('a %s distribution from %s ends on %s', (frequency, start, end) => {
  expect(distributionPeriod(frequency, start)).toEqual({ periodStart: start, periodEnd: end });
});

// Only leading whole digits count, and anything below 1 becomes 30.
test.each([
  ['45 minutes', 45],
  ['12.7', 12],
  ['0', 30],
  ['', 30],
  ['soon', 30],
  // Everybody would be signed out at once.
  ['-5', 30],
])('the session time %j is %i minutes', (text, minutes) => {
  expect(sessionMinutes(text)).toBe(minutes);
});

// Spaces pass the test for an empty name and are trimmed afterwards, so an empty `fullName` goes
// out.
test('an emptied name is not sent, one of spaces is', () => {
  expect(profileChanges({ username: '', email: 'a@b.c' })).toEqual({ email: 'a@b.c' });
  expect(profileChanges({ username: '  ', email: '' })).toEqual({ fullName: '' });
});

test('what the server leaves out of a profile is off, or as the page knows it', () => {
  const user = { id: '1', name: 'Esther Lavo', email: 'e@x.y', role: '', roles: [] };
  expect(ownProfileOf({ data: { notificationPreferences: { enabled: true } } }, user)).toEqual({
    form: { username: 'Esther Lavo', email: 'e@x.y' },
    avatarKey: '',
    toggles: { notifications: true, twoFactor: false, loginAlerts: false },
  });
  // A role given as bare text, not as a list, counts as no roles.
  expect(securityPolicyOf({ require2faRoles: 'Admin' }).policy.require2faRoles).toEqual([]);
});
