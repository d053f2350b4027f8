import { expect, test } from 'vitest';
import {
  addDaysIso,
  clocksApart,
  formatOpsDateLong,
  formatOpsDateShort,
  formatOpsDay,
  formatOpsTime,
  momentAt,
  weekStartIso,
} from './facilityTime';

const PORT_MORESBY = 'Pacific/Port_Moresby';

test('times are those on the facility’s wall, also where its day has begun already', () => {
  expect(formatOpsTime('2025-01-01T23:30:00Z', PORT_MORESBY)).toBe('09:30');
  expect(formatOpsDay('2025-01-01T23:30:00Z', PORT_MORESBY)).toBe('Thu 2 Jan');
  expect([
    formatOpsTime(''),
    formatOpsTime('soon'),
    formatOpsTime('2025-01-01T00:00:00Z', 'Moon/Base'),
  ]).toEqual(['', '', '']);
});

test.each([
  ['2025-01-02', '00:15', PORT_MORESBY, '2025-01-01T14:15:00.000Z'],
  // The night in which the clock goes back, and the one in which it goes forward.
  ['2025-10-26', '06:00', 'Europe/Berlin', '2025-10-26T05:00:00.000Z'],
  ['2025-03-30', '06:00', 'Europe/Berlin', '2025-03-30T04:00:00.000Z'],
])('%s %s in %s', (day, time, zone, moment) => {
  expect(momentAt(day, time, zone)).toBe(moment);
});

test('a computer in another time zone than the hospital is told, and no other', () => {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
  expect(clocksApart(timeZone)).toBeUndefined();
  // A day apart from each other: this computer shows the time of one of them at most.
  expect([clocksApart('Etc/GMT+12'), clocksApart('Etc/GMT-11')].some(Boolean)).toBe(true);
});

test('calendar days stay what they are, and weeks begin on Monday', () => {
  expect(formatOpsDateShort('2025-03-30T00:00:00.000Z')).toBe('Sun 30 Mar');
  expect(formatOpsDateLong('2025-02-03')).toBe('Monday 3 February 2025');
  expect(formatOpsDateShort('')).toBe('');
  expect([weekStartIso('2025-02-09'), weekStartIso('2025-02-03')]).toEqual(['2025-02-03', '2025-02-03']);
  expect(addDaysIso('2025-01-06', -7)).toBe('2024-12-30');
});
