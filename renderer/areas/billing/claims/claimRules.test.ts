import { expect, test } from 'vitest';
import type { InvoicePayer } from '../services/invoicePayersService';
import { claimActions, coverageOf, mayBringMoney, splitOf } from './claimRules';

const payer = (parts: Partial<InvoicePayer>) =>
  ({ payerType: 'primary_insurance', claimStatus: '', coverageAmount: 160, ...parts }) as InvoicePayer;

test('the cover is an amount and a share, whichever was typed', () => {
  const expected = { coverageAmount: 160, coveragePercentage: 80 };
  expect(coverageOf(200, 80, 'percent')).toEqual(expected);
  expect(coverageOf(200, 160, 'amount')).toEqual(expected);
  expect(coverageOf(0, 10, 'amount').coveragePercentage).toBe(0);
});

test.each([
  // What is covered, what falls short of it, what the patient pays of 200.
  [{}, 160, 0, 40],
  [{ claimStatus: 'partially_approved', approvedAmount: 120 }, 120, 40, 80],
  [{ claimStatus: 'rejected', approvedAmount: 120 }, 0, 160, 200],
  [{ claimStatus: 'appeal_won' }, 160, 0, 40],
  [{ payerType: 'patient' }, 0, 0, 200],
])('%j covers %d', (parts, covered, shortfall, copay) => {
  expect(splitOf(200, [payer(parts)])).toMatchObject({ covered, shortfall, copay });
  expect(mayBringMoney(payer(parts))).toBe(covered > 0);
});

test.each([
  ['', 'submit'],
  ['submitted', 'approve partial reject delayed'],
  ['delayed', 'approve partial reject'],
  ['rejected', 'appeal'],
  ['appealed', 'resolve'],
  ['approved', ''],
  ['partially_approved', ''],
  ['sent to the moon', ''],
])('a claim that is "%s" leads to "%s"', (claimStatus, actions) => {
  expect(claimActions(payer({ claimStatus })).join(' ')).toBe(actions);
  expect(claimActions(payer({ claimStatus, payerType: 'corporate' }))).toEqual([]);
});
