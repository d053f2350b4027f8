/*
 * Follows a nurse's flag on its way to the doctor: built as a notification, parsed back, filtered
 * to the open ones, and labelled with an age and a position. The cases pass plain objects and
 * fixed moments, so no result depends on a server or on the current time.
 */
import { expect, test } from 'vitest';
import {
  activePatientFlags,
  buildPatientFlagNotification,
  formatPagerPosition,
  formatTimeAgo,
  parsePatientFlag,
} from './patientFlags';

/**
 * The reason has outer blanks and 250 letters, so that one value exercises both the trimming and
 * the cut at 200 in the message.
 */
const details = {
  doctorUserId: 'd1',
  patientId: 'a1b2-c3',
  patientName: 'Mary Kila',
  reason: `  ${'x'.repeat(250)} `,
  flaggedByName: 'Ruth Morea',
  flaggedAt: '2026-03-05T10:00:00Z',
};

test('what a nurse sends is what the doctor reads', () => {
  const sent = buildPatientFlagNotification(details);
  expect(sent.message).toBe(`Ruth Morea flagged Mary Kila: ${'x'.repeat(200)}`);
  const { doctorUserId, reason, ...known } = details;
  // Only the message is cut: `data.reason` brings back all 250 letters, and `_id` serves where
  // `id` is absent.
  expect(parsePatientFlag({ ...sent, _id: 'n1' })).toMatchObject({
    ...known,
    id: 'n1',
    reason: reason.trim(),
  });
});

test('a flag without its details is read from its words', () => {
  const title = 'Patient Flagged — Urgent Review';
  const message = 'Ruth Morea flagged Mary Kila: short of breath: worse';
  const flag = parsePatientFlag({ id: 7, title, message, actionUrl: ' /patients/a1-b2/ ' });
  expect(flag).toMatchObject({
    id: '7',
    patientId: 'a1-b2',
    flaggedByName: 'Ruth Morea',
    reason: 'short of breath: worse',
  });
  // The link pattern is anchored at its end, so a query string yields no patient id, yet the flag
  // still parses.
  expect(parsePatientFlag({ id: 7, title, message, actionUrl: '/patients/a1?x=1' })?.patientId).toBeNull();
  expect(parsePatientFlag({ id: 7, title: 'Result ready', message })).toBeNull();
  expect(parsePatientFlag({ title, message })).toBeNull();
});

test('only what nobody has dealt with is active, the newest first', () => {
  const flag = (id: string, flaggedAt: string | undefined, more: object = {}) => ({
    id,
    data: { kind: 'patient_flag', flaggedAt },
    ...more,
  });
  const flags = activePatientFlags(
    [
      flag('undated', undefined),
      flag('old', '2026-03-05T08:00:00Z'),
      flag('new', '2026-03-05T10:00:00Z'),
      flag('read', '2026-03-05T11:00:00Z', { isRead: true }),
      flag('done', '2026-03-05T11:00:00Z', { isActioned: true }),
      flag('9', '2026-03-05T11:00:00Z'),
      { id: 'other', title: 'Result ready' },
    ],
    [9],
  );
  // '9' is missing because the dismissed number 9 is compared as text; the undated flag sorts
  // below the dated ones.
  expect(flags.map(({ id }) => id)).toEqual(['new', 'old', 'undated']);
});

test.each([
  [-5, 'just now'],
  [1, '1 minute ago'],
  [59, '59 minutes ago'],
  [60, '1 hour ago'],
  [47 * 60, 'yesterday'],
  [48 * 60, '2 days ago'],
])('%i minutes are "%s"', (minutes, text) => {
  // A value of -5 puts the moment five minutes after `now`.
  const now = Date.parse('2026-03-05T10:00:00Z');
  expect(formatTimeAgo(now - minutes * 60_000, now)).toBe(text);
});

test('a pager stands only where there are several', () => {
  expect([formatPagerPosition(0, 1), formatPagerPosition(1, 3)]).toEqual([null, '2 of 3']);
});
