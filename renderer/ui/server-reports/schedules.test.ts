/*
 * Checks how a schedule is put into words and which of its days is sent.
 */
import { expect, test } from 'vitest';
import { scheduleBody, scheduleInWords } from './schedules';

const every = { report: 'menu', at: '07:00', recipients: ['a@b.org', 'c@d.org'] };

// The 11th beside the 22nd guards the endings; weekday 4 is Friday because Monday is 0. A daily
// one ignores its weekday.
test.each([
  [{ cadence: 'monthly', dayOfMonth: 22 }, 'Monthly on the 22nd at 07:00. To a@b.org, c@d.org'],
  [{ cadence: 'monthly', dayOfMonth: 11 }, 'Monthly on the 11th at 07:00. To a@b.org, c@d.org'],
  [{ cadence: 'weekly', dayOfWeek: 4 }, 'Weekly on Friday at 07:00. To a@b.org, c@d.org'],
  [{ cadence: 'daily', dayOfWeek: 4 }, 'Daily at 07:00. To a@b.org, c@d.org'],
])('%o reads "%s"', (rhythm, words) => {
  expect(scheduleInWords({ ...every, ...rhythm })).toBe(words);
});

test('a schedule keeps only the day of its rhythm', () => {
  // Monday is 0, which must arrive as 0 and not be taken for a missing day.
  const both = { ...every, dayOfWeek: 0, dayOfMonth: 5 };
  expect(scheduleBody({ ...both, cadence: 'weekly' })).toMatchObject({ dayOfWeek: 0, dayOfMonth: null });
  expect(scheduleBody({ ...both, cadence: 'daily' })).toMatchObject({ dayOfWeek: null, dayOfMonth: null });
});
