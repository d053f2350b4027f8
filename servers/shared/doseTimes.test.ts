import { expect, test } from 'vitest';
import { doseTimes, shiftAround } from './doseTimes';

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
