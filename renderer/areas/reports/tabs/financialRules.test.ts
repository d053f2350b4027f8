/*
 * Pins the sums behind the financial tab with small made-up answers: which figure wins when
 * several are given, what counts as past due, and how slices and months are named and ordered.
 */
import { expect, test } from 'vitest';
import { agingSums, billingTotals, mixSlices, monthRows } from './financialRules';

// 1500 of 2000 gives 75, but a rate of 12 from the server wins over it. With nothing billed even a
// told rate of 0 is dropped. Pending money stands in for what is outstanding when no other name is
// given.
test('the collection rate is the server’s, else what was collected of what was billed', () => {
  expect(billingTotals({ totalBilled: 2000, collected: 1500 }).rate).toBe(75);
  expect(billingTotals({ totalBilled: 2000, collected: 1500, collectionRate: 12 }).rate).toBe(12);
  expect(billingTotals({ totalBilled: 0, collectionRate: 0 }).rate).toBe(null);
  expect(billingTotals({ pending: 30 })).toEqual({
    billed: null,
    outstanding: 30,
    pastDue: null,
    rate: null,
  });
});

test('what is current is not past due', () => {
  const buckets = [
    { name: 'Current', amount: 100 },
    { name: '1 – 30', amount: 50 },
    { name: '90+', amount: 25 },
  ];
  expect(agingSums(buckets)).toEqual({ total: 175, pastDue: 75, current: 100 });
});

// Colours go by place in the answer: "b" stands second and "c" third, and they keep those colours
// although "a" falls out and "c" with 9 moves ahead of "b" with 5.
test('a service that earned nothing is no slice, and the others keep their colours', () => {
  const slices = mixSlices({
    buckets: [{ category: 'a' }, { serviceLine: 'b', total: 5 }, { name: 'c', value: 9 }],
  });
  expect(slices.map(({ name, colour }) => [name, colour])).toEqual([
    ['c', '#059669'],
    ['b', '#7C3AED'],
  ]);
});

test('a month has its year behind it', () => {
  const money = { revenue: 1, writeOffs: 0, credits: 0 };
  expect(
    monthRows([
      { month: 'Mar', year: '2025', ...money },
      { month: 'April', year: '', ...money },
    ]),
  ).toMatchObject([{ x: 'Mar 25' }, { x: 'April' }]);
});
