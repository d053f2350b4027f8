/*
 * Checks until when blood may be used and when a component can still be made of whole blood, with
 * fixed days so that the clock plays no part.
 */
import { expect, test } from 'vitest';
import { isPastUse, isTooLate, keepsUntil, splitRefusal } from './bloodKeeping';

test('a component keeps from the day of the donation on, and until its last day is over', () => {
  // 42 days from 20 November: 10 reach the 30th, 31 more the end of December, and the last is 1
  // January.
  const cells = { component: 'packed_red_cells', collectionDate: '2026-11-20T00:00:00.000Z' };
  expect(keepsUntil(cells)).toBe('2027-01-01');
  const doubts = ['2027-01-01', '2027-06-01'].map(expiryDate => isTooLate({ ...cells, expiryDate }));
  expect(doubts).toEqual([false, true]);
  // A component without a known span has no limit to exceed, so even 2055 passes.
  expect(isTooLate({ ...cells, component: 'granulocytes', expiryDate: '2055-01-01' })).toBe(false);
  expect(['2026-12-30', '2026-12-31'].map(expiryDate => isPastUse({ expiryDate }, '2026-12-31'))).toEqual([
    true,
    false,
  ]);
});

test.each([
  ['platelets', '2026-12-30', '', undefined],
  ['fresh_frozen_plasma', '2026-11-28', '', /fresh blood only/],
  ['packed_red_cells', '2026-11-28', '2027-01-09', /until 2027-01-02/],
  ['packed_red_cells', '2026-11-28', '2027-01-02', undefined],
])('%s of blood taken on %s, kept until %s', (component, collectionDate, expiryDate, refusal) => {
  const found = splitRefusal(
    { collectionDate, expiryDate: '2027-01-02' },
    { component, expiryDate },
    '2026-12-31',
  );
  if (refusal) expect(found).toMatch(refusal);
  else expect(found).toBeUndefined();
});
