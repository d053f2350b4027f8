import { expect, test } from 'vitest';
import { isPastUse, isTooLate, keepsUntil } from './bloodKeeping';

test('a component keeps from the day of the donation on, and until its last day is over', () => {
  const cells = { component: 'packed_red_cells', collectionDate: '2026-11-20T00:00:00.000Z' };
  expect(keepsUntil(cells)).toBe('2027-01-01');
  const doubts = ['2027-01-01', '2027-06-01'].map(expiryDate => isTooLate({ ...cells, expiryDate }));
  expect(doubts).toEqual([false, true]);
  expect(isTooLate({ ...cells, component: 'granulocytes', expiryDate: '2055-01-01' })).toBe(false);
  expect(['2026-12-30', '2026-12-31'].map(expiryDate => isPastUse({ expiryDate }, '2026-12-31'))).toEqual([
    true,
    false,
  ]);
});
