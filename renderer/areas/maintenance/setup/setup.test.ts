/*
 * Checks the plain functions behind the set-up form: what a save sends, what blocks it, and how
 * durations and number prefixes are worked out. The tests of saving and of problems start from one
 * saved form and spread their changes over it. The others call the helpers directly with small
 * values.
 */
import { expect, test } from 'vitest';
import { readSettings } from '../services/maintenanceRecords';
import {
  changedSettings,
  durationOf,
  minutesIn,
  numberWith,
  problemOf,
  setupForm,
  sharedPrefix,
} from './setupForm';

/**
 * It goes through the real reading of settings, so fields left out here take the values that
 * readSettings gives them.
 */
const saved = setupForm(
  readSettings({
    approvalLimit: 500,
    priorities: [{ key: 'urgent', inspectMins: 240, completeMins: 4320 }],
    emails: { monthly: ['a@b.org'] },
  }),
);

test('only what was changed is sent, with the steps that it completes', () => {
  expect(changedSettings({ ...saved, autoCloseDays: 5 }, saved)).toEqual({
    autoCloseDays: 5,
    markDone: ['priorities'],
  });
  // Only one address field differs, yet the whole group of emails is expected, since the three are
  // sent together. The spaces around the comma are dropped.
  expect(changedSettings({ ...saved, approverIds: ['u1'], monthly: 'a@b.org , c@d.org' }, saved)).toEqual({
    approverIds: ['u1'],
    emails: { monthly: ['a@b.org', 'c@d.org'], reminder: [], copyTo: '' },
    markDone: ['priorities', 'approvals'],
  });
});

// The first row changes nothing and so proves that the saved form itself has no problem.
test.each([
  [{}, ''],
  [{ reminder: 'tom@' }, 'not an email address'],
  [{ autoCloseDays: 31 }, '1 to 30 days'],
  [{ approvalLimit: '' as const }, 'Up to which amount'],
  [{ priorities: [{ key: 'urgent', hint: '', inspectMins: 0, completeMins: 60 }] }, 'both of its targets'],
])('%j keeps the form from being saved: "%s"', (changes, problem) => {
  const said = problemOf({ ...saved, ...changes });
  if (problem) expect(said).toContain(problem);
  else expect(said).toBe('');
});

// 90 leaves 30 when divided by 60, so it stays in minutes.
test('a target is shown in the unit in which it is whole', () => {
  const whole = [30, 240, 2880, 90].map(minutes => durationOf(minutes));
  expect(whole.map(({ amount, unit }) => `${amount} ${unit}`)).toEqual([
    '30 minutes',
    '4 hours',
    '2 days',
    '90 minutes',
  ]);
  expect(minutesIn(1.5, 'hours')).toBe(90);
});

// In the second case WO has no prefix and falls back to its key, which WR has taken.
test('two registers never share a prefix, also where one has its usual one', () => {
  const registers = [{ key: 'WR' }, { key: 'WO' }];
  expect(sharedPrefix({ WR: 'W', WO: 'W' }, registers)).toBe('W');
  expect(sharedPrefix({ WR: 'WO', WO: '' }, registers)).toBe('WO');
  expect(sharedPrefix({ WR: '', WO: 'J' }, registers)).toBeUndefined();
});

test('a cleared prefix shows the register’s own', () => {
  expect([
    numberWith('WR 26-0412', 'REQ', 'WR'),
    numberWith('REQ 26-0412', '', 'WR'),
    numberWith(undefined, 'X', 'WR'),
  ]).toEqual(['REQ 26-0412', 'WR 26-0412', '']);
});
