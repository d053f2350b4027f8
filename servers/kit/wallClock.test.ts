import { afterEach, expect, test, vi } from 'vitest';
import type { Place } from '#servers/shared/roster/records';
import { wardShiftsOf } from '#servers/shared/roster/times';
import { clockThere, dayThere, momentThere, todayOf, yearsFromToday } from './wallClock';

afterEach(() => {
  vi.useRealTimers();
});

const from = (zone: string) => ({ headers: { 'x-timezone': zone } });

test.each([
  ['Pacific/Port_Moresby', '2027-01-01', '08:05'],
  ['Pacific/Apia', '2027-01-01', '11:05'],
  ['Pacific/Honolulu', '2026-12-31', '12:05'],
])('the day is that of the hospital in %s, wherever its server stands', (zone, day, time) => {
  const moment = '2026-12-31T22:05:00.000Z';
  vi.useFakeTimers({ now: new Date(moment) });
  expect([dayThere(from(zone), moment), todayOf(from(zone)), clockThere(from(zone), moment)]).toEqual([
    day,
    day,
    time,
  ]);
  expect(dayThere(from(zone), '2026-12-31')).toBe('2026-12-31');
  // As a form has it, and as a program writes it.
  for (const written of [`${day}T${time}`, moment])
    expect(momentThere(from(zone), written)).toBe(Date.parse(moment));
  expect(yearsFromToday(from(zone), 1)).toBe(day.replace(/^\d+/, year => String(Number(year) + 1)));
});

test('whoever works in the morning of a hospital covers its morning, not the night of its server', () => {
  const shiftDefinition = { timezone: 'Pacific/Port_Moresby' } as Place['shiftDefinition'];
  const early = { shiftStart: '2027-01-05T20:00:00.000Z', shiftEnd: '2027-01-06T04:00:00.000Z' };
  expect(wardShiftsOf({ ...early, shiftDefinition })).toEqual([
    { shiftDate: '2027-01-06', shiftType: 'morning' },
  ]);
});
