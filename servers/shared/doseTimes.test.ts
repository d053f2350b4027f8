import { expect, test } from 'vitest';
import { wallTime } from '../kit/query';
import { hourOf } from '../kit/wallClock';
import { doseTimes, shiftAround } from './doseTimes';

test.each([
  ['2026-03-29', 'Europe/London'],
  ['2026-10-25', 'Europe/London'],
  ['2026-09-27', 'Pacific/Auckland'],
  ['2026-04-05', 'Pacific/Auckland'],
])('a dose at ten is one at ten when clocks change: %s, %s', (day, zone) => {
  const order = { _id: 'o1', frequency: 'once_daily' };
  const from = hourOf(day, 0, zone);
  const [dose, ...more] = doseTimes(order, from, hourOf(day, 24, zone), zone);
  expect([wallTime(dose!.at, zone), more]).toEqual([`${day} 10:00:00`, []]);
  const shift = shiftAround(dose!.at, zone);
  expect([shift.from, shift.to].map(moment => wallTime(moment, zone).slice(11, 13))).toEqual(['06', '14']);
});

test('shifts and doses follow the clock of the ward, wherever the server stands', () => {
  const zone = 'Pacific/Port_Moresby'; // ten hours ahead of world time
  const { from, to } = shiftAround(Date.parse('2026-12-31T03:45:00Z'), zone);
  const read = (moment: number) => new Date(moment).toISOString().slice(0, 16);
  expect([from, to].map(read)).toEqual(['2026-12-30T20:00', '2026-12-31T04:00']);
  const order = { _id: 'o1', frequency: 'every_8_hours' };
  expect(doseTimes(order, from, to + 1, zone).map(({ at }) => read(at))).toEqual([
    '2026-12-30T20:00',
    '2026-12-31T04:00',
  ]);
});
