/*
 * Checks that planned doses and shifts keep to the wall clock of a zone, also on days when clocks
 * change. Orders go through doseTimes, the moments that come back are turned into wall time, and
 * whole lists are compared, so an extra dose fails as surely as a missing one. Further tables
 * cover how wording becomes hours, how a single dose keeps one slot, and whether firstAfterToday
 * names the same first dose that doseTimes plans.
 */
import { expect, test } from 'vitest';
import { firstAfterToday } from '#core/clinical/doseHours';
import { minutesOf } from '#core/display/facilityTime';
import { wallTime } from '../kit/query';
import { hourOf } from '../kit/wallClock';
import { doseTimes, shiftAround } from './doseTimes';

// These days last 23 or 25 hours. Ten hours counted on from midnight would give 11:00 in spring
// and 09:00 in autumn, so the hour has to be found on the clock of that day.
test.each([
  ['2026-03-29', 'Europe/London'],
  ['2026-10-25', 'Europe/London'],
  ['2026-09-27', 'Pacific/Auckland'],
  ['2026-04-05', 'Pacific/Auckland'],
])('a dose at ten is one at ten when clocks change: %s, %s', (day, zone) => {
  const order = { _id: 'o1', frequency: 'once_daily' };
  const from = hourOf(day, 0, zone);
  // Hour 24 is the next midnight, which takes in the whole day however long it is. The rest of the
  // list is kept to show that no second dose slips in.
  const [dose, ...more] = doseTimes(order, from, hourOf(day, 24, zone), zone);
  expect([wallTime(dose!.at, zone), more]).toEqual([`${day} 10:00:00`, []]);
  const shift = shiftAround(dose!.at, zone);
  // Both ends are read as wall hours, since the shift is bounded by the clock and not by counting
  // on from midnight.
  expect([shift.from, shift.to].map(moment => wallTime(moment, zone).slice(11, 13))).toEqual(['06', '14']);
});

test('shifts and doses follow the clock of the ward, wherever the server stands', () => {
  const zone = 'Pacific/Port_Moresby'; // ten hours ahead of world time
  // 03:45 in UTC is 13:45 on the ward, in the shift from 06:00 to 14:00. That shift began at 20:00
  // UTC on the day before, so a server going by its own date would choose wrongly.
  const { from, to } = shiftAround(Date.parse('2026-12-31T03:45:00Z'), zone);
  const read = (moment: number) => new Date(moment).toISOString().slice(0, 16);
  expect([from, to].map(read)).toEqual(['2026-12-30T20:00', '2026-12-31T04:00']);
  const order = { _id: 'o1', frequency: 'every_8_hours' };
  // Doses every eight hours fall at 6, 14 and 22, just where shifts meet. Both ends of the window
  // count, so the dose at 14:00, where the next shift begins, is listed too.
  expect(doseTimes(order, from, to + 1, zone).map(({ at }) => read(at))).toEqual([
    '2026-12-30T20:00',
    '2026-12-31T04:00',
  ]);
});

const PLACE = 'Pacific/Port_Moresby';
const wall = (moment: number) => wallTime(moment, PLACE).slice(0, 16);
/** Of a whole week from Friday 1 January 2027, on the ward's clock. */
const inWeek = (order: object) =>
  doseTimes({ _id: 'o1', ...order }, hourOf('2027-01-01', 0, PLACE), hourOf('2027-01-08', 0, PLACE), PLACE);

// Each row has a title, an order and the doses expected in the week. A start on 7 January leaves
// only the last day of the window, so one day's hours are enough to compare. An empty list means
// that the words allow more than one reading or no fixed plan: "At night, after dinner" is one
// dose at 19:00 when the frequency says once daily, but could be one or two when it is custom, so
// nothing is planned.
test.each<[string, object, string[]]>([
  [
    'once a week',
    { frequency: 'custom', instructions: 'Once a week, on Monday. Before breakfast' },
    ['2027-01-04 06:00'],
  ],
  ['on two days', { frequency: 'every Tuesday and Friday' }, ['2027-01-01 10:00', '2027-01-05 10:00']],
  [
    'from the morning of its first day',
    { frequency: 'twice_daily', startDate: '2027-01-07' },
    ['2027-01-07 08:00', '2027-01-07 20:00'],
  ],
  [
    'as many days as were ordered',
    { frequency: 'once_daily', startDate: '2027-01-02', duration: 3, durationUnit: 'days' },
    ['2027-01-02 10:00', '2027-01-03 10:00', '2027-01-04 10:00'],
  ],
  [
    'by the parts of the day',
    { frequency: 'custom', instructions: 'In the morning and at night. With food', startDate: '2027-01-07' },
    ['2027-01-07 08:00', '2027-01-07 22:00'],
  ],
  [
    'once a day, with its hour in the instructions',
    { frequency: 'once_daily', instructions: 'Take it at bedtime', startDate: '2027-01-07' },
    ['2027-01-07 22:00'],
  ],
  [
    'once a day, at any hour but one',
    { frequency: 'once_daily', instructions: 'Not in the evening', startDate: '2027-01-07' },
    ['2027-01-07 10:00'],
  ],
  ...(
    [
      ['once_daily', 'Before breakfast. Do not lie down before lunch', '06'],
      ['once_daily', 'In the evening, not with dinner', '20'],
      ['once_daily', 'With the evening meal', '18'],
      ['once_daily', 'In the evening with dinner', '18'],
      ['once_daily', 'At night, after dinner', '19'],
      ['custom', 'In the morning, before breakfast', '06'],
      ['custom', 'After dinner and at night', '19 22'],
      ['once_daily', 'Before food', '06'],
      ['once_daily', 'With food', '10'],
      ['once_daily', 'On an empty stomach', '10'],
      ['once_daily', 'With or without food', '10'],
      ['custom', 'Before breakfast and dinner. No milk', '06 17'],
      ['twice_daily', 'With food', '07 18'],
      ['custom', 'TDS PC', '08 13 19'],
      ['three times a day after food', '', '08 13 19'],
      ['BD', '', '08 20'],
      ['custom', '1-0-1', '08 20'],
      ['1-1-1 a.c.', '', '06 11 17'],
      ['0-0-1', '', '20'],
      ['twice_daily', 'Morning and midday', '08 12'],
      ['twice_daily', 'Weigh him in the morning', '08 20'],
      ['twice_daily', 'Two hours after food', '08 20'],
      ['three_times_daily', '30 minutes before meals', '06 11 17'],
      ['every_8_hours', 'With food', '06 14 22'],
      ['custom', 'Five times a day. With water', '06 10 14 18 22'],
    ] as const
  ).map(([frequency, instructions, hours]): [string, object, string[]] => [
    `${frequency}, ${instructions}`,
    { frequency, instructions, startDate: '2027-01-07' },
    hours.split(' ').map(hour => `2027-01-07 ${hour}:00`),
  ]),
  [
    'insulin as the meal comes',
    {
      medicationName: 'NovoRapid',
      frequency: 'three_times_daily',
      instructions: 'Before meals',
      startDate: '2027-01-07',
    },
    ['2027-01-07 07:00', '2027-01-07 12:00', '2027-01-07 18:00'],
  ],
  [
    'insulin twice a day, without a word on food',
    { medicationName: 'Mixtard', frequency: 'twice_daily', startDate: '2027-01-07' },
    ['2027-01-07 07:00', '2027-01-07 18:00'],
  ],
  [
    'insulin once a day, at a meal',
    {
      medicationName: 'NovoRapid',
      frequency: 'once_daily',
      instructions: 'Before food',
      startDate: '2027-01-07',
    },
    ['2027-01-07 07:00'],
  ],
  ['one dose or two', { frequency: 'custom', instructions: 'At night, after dinner' }, []],
  [
    'two doses or three',
    { frequency: 'custom', instructions: 'In the morning and at night, after dinner' },
    [],
  ],
  [
    'another dose at night',
    { frequency: 'custom', instructions: '2 tablets in the morning, 1 at night' },
    [],
  ],
  ['doses of several sizes', { frequency: '2-0-1' }, []],
  ['every other night', { frequency: 'every other night' }, []],
  ['every other week', { frequency: 'custom', instructions: 'every other week, on Monday' }, []],
  ['until a day', { frequency: 'custom', instructions: 'once a week until Friday' }, []],
  ['as needed', { frequency: 'every 4 hours (PRN)' }, []],
])('the doses of a week: %s', (_, order, times) => {
  expect(inWeek(order).map(({ at }) => wall(at))).toEqual(times);
});

// 11:31 UTC is 21:31 on the ward. A start on the same day names no hour, so the time of
// prescribing stands; a later day gives 10:00. The last order is older than the window and is
// still listed, because a single dose is held only against the window's end.
test.each<[string, object, string[]]>([
  ['now', { createdAt: '2027-01-01T11:31:00Z', startDate: '2027-01-01' }, ['2027-01-01 21:31']],
  ['on a later day', { createdAt: '2027-01-01T11:31:00Z', startDate: '2027-01-03' }, ['2027-01-03 10:00']],
  ['days ago, and nobody gave it', { createdAt: '2026-12-30T11:31:00Z' }, ['2026-12-30 21:31']],
])('a single dose is planned once: %s', (_, order, times) => {
  const slots = inWeek({ frequency: 'stat', ...order });
  expect(slots.map(({ at }) => wall(at))).toEqual(times);
  // A changed start must not offer it a second time.
  expect(slots.map(({ slotId }) => slotId)).toEqual(['o1.once']);
});

// The last column is the day and hour of the first dose when it comes after today, and undefined
// when one is still ahead today or no hour is planned. Once daily at 10:00, ordered at 10:01,
// begins tomorrow; twice daily, ordered at 15:00, still has its 20:00 dose.
test.each([
  [{ frequency: 'once_daily' }, '09:59', undefined],
  [{ frequency: 'once_daily' }, '10:01', { day: '2027-01-02', hour: 10 }],
  [{ frequency: 'once_daily', instructions: 'Before breakfast' }, '09:00', { day: '2027-01-02', hour: 6 }],
  [{ frequency: 'twice_daily' }, '15:00', undefined],
  [{ frequency: 'stat' }, '23:00', undefined],
  [{ frequency: 'prn' }, '23:00', undefined],
  [{ frequency: 'custom', instructions: 'once a week, on Monday' }, '23:00', { day: '2027-01-04', hour: 10 }],
  [{ frequency: 'custom', instructions: 'once a week, on Friday' }, '09:00', undefined],
  [{ frequency: 'custom', instructions: 'once a week, on Friday' }, '11:00', { day: '2027-01-08', hour: 10 }],
  [{ frequency: 'custom', instructions: 'every 72 hours' }, '11:00', undefined],
])('whoever orders %j at %s reads when it begins', (order, time, begins) => {
  // The zone is UTC throughout, so the minutes given to firstAfterToday and this moment of
  // prescribing are the same time.
  const ordered = `2027-01-01T${time}:00Z`;
  expect(firstAfterToday(order, '2027-01-01', minutesOf(time))).toEqual(begins);
  if (!begins) return;
  const day = 24 * 3_600_000;
  // The window opens a day before the order, so an earlier dose would show up here if createdAt
  // did not hold it back. Eight days reach the farthest case, the Friday after at 10:00.
  const [first] = doseTimes(
    { _id: 'o', startDate: '2027-01-01', createdAt: ordered, ...order },
    Date.parse(ordered) - day,
    Date.parse(ordered) + 8 * day,
    'UTC',
  );
  const hour = String(begins.hour).padStart(2, '0');
  expect(wallTime(first!.at, 'UTC')).toBe(`${begins.day} ${hour}:00:00`);
});
