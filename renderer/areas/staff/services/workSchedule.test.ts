/*
 * Pins down how computeWorkSchedule turns a staff record and a moment into hours, days and
 * wording. Every call passes a fixed day of January 2026, so the results don't hang on the
 * server's clock. The cases go from one pair of times, to blocks per day, to blocks that overlap.
 */
import { expect, test } from 'vitest';
import { computeWorkSchedule } from './workSchedule';

const FIVE = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday'];
const at = (day: number) => new Date(2026, 0, day, 10); // 5 January is a Monday
const block = (startTime: string, endTime: string) => ({ shift: 'custom', startTime, endTime });

test('one pair of times on the working days', () => {
  const staff = { workingDays: FIVE, startTime: '08:00', endTime: '14:00' };
  expect(computeWorkSchedule(staff, at(10))).toMatchObject({
    perDay: 6,
    weekHours: 30,
    worksToday: false,
    lastWorked: 'Yesterday',
  });
  // The end is not later than the start, so it lies on the next day: 480 + 1440 - 1200 = 720
  // minutes, 12 hours.
  expect(computeWorkSchedule({ ...staff, startTime: '20:00', endTime: '08:00' }, at(5)).perDay).toBe(12);
  const unknown = computeWorkSchedule({ workingDays: FIVE }, at(5));
  expect([unknown.perDay, unknown.weekHours, unknown.timing]).toEqual([undefined, undefined, '—']);
});

test('the blocks of each day go before working days', () => {
  const availability = {
    monday: { enabled: true, blocks: [block('08:00', '12:00'), block('18:00', '21:00')] },
  };
  const staff = { workingDays: FIVE, startTime: '08:00', endTime: '14:00', availability };
  expect(computeWorkSchedule(staff, at(7))).toMatchObject({
    days: ['Monday'],
    perDay: 7,
    weekHours: 7,
    lastWorked: '2 days ago',
  });
  // Start and end come from the first and the last block, but the gap between them isn't worked: 4
  // + 3 = 7 hours, not the 13 from 08:00 to 21:00.
  expect(computeWorkSchedule(staff, at(5))).toMatchObject({ start: '08:00', end: '21:00', perDay: 7 });
  const off = computeWorkSchedule(
    { ...staff, availability: { monday: { enabled: false, blocks: [] } } },
    at(5),
  );
  expect([off.days, off.weekHours, off.lastWorked]).toEqual([[], 0, '—']);
});

test('hours that lie in two blocks of a day are worked once', () => {
  const hours = (...blocks: object[]) =>
    computeWorkSchedule({ availability: { monday: { enabled: true, blocks } } }, at(5)).weekHours;
  expect(hours(block('08:00', '16:00'), block('14:00', '18:00'))).toBe(10);
  expect(hours(block('08:00', '18:00'), block('09:00', '12:00'), block('17:00', '19:00'))).toBe(11);
  // Sorted by start, 20:00 to 23:00 gives 3 hours; the night block then adds what follows 23:00, 7
  // more.
  expect(hours(block('22:00', '06:00'), block('20:00', '23:00'))).toBe(10);
});
