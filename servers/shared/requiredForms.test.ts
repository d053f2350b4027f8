import { expect, test } from 'vitest';
import type { Call } from '../kit/routes';
import { type Entry, entryInTheWay } from './requiredForms';

test('what is due once a day is due again on the next morning of the hospital', () => {
  const call = { headers: { 'x-timezone': 'Pacific/Port_Moresby' } } as unknown as Call;
  const wednesday = { _id: 'wednesday', submittedAt: '2026-12-30T01:00:00.000Z' } as Entry;
  const inTheWay = (at: string) => entryInTheWay(call, [wednesday], 'once_per_day', 'stay', at)?._id;
  // 23:30 of the same day, and 08:00 of the next, which is still Wednesday in Greenwich.
  expect([inTheWay('2026-12-30T13:30:00.000Z'), inTheWay('2026-12-30T22:00:00.000Z')]).toEqual([
    'wednesday',
    undefined,
  ]);
});
