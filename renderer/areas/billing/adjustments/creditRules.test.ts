import { expect, test } from 'vitest';
import { invoiceOf } from '../services/invoiceRecord';
import {
  blankCredit,
  correctedTotal,
  creditBody,
  creditLinesOf,
  creditProblem,
  withCreditQuantity,
} from './creditRules';

const invoice = invoiceOf({
  _id: 'i1',
  subtotal: 70,
  discountAmount: 7,
  taxAmount: 7,
  totalAmount: 70,
  lineItems: [
    { id: 'a', description: 'Gauze', quantity: 4, unitPrice: 2.5, netAmount: 10 },
    { id: 'b', description: 'Scan', quantity: 1, unitPrice: 60, netAmount: 60 },
    { id: 'c', description: 'Credit: Tape', quantity: 1, unitPrice: -5, netAmount: -5 },
  ],
});
const [gauze, scan] = creditLinesOf(invoice) as [
  ReturnType<typeof blankCredit>,
  ReturnType<typeof blankCredit>,
];

test('pieces that are credited bring their price, never more than were charged', () => {
  expect(withCreditQuantity(gauze, 3)).toMatchObject({ creditQty: 3, creditAmount: 7.5 });
  expect(withCreditQuantity(gauze, 9)).toMatchObject({ creditQty: 4, creditAmount: 10 });
  expect(correctedTotal(invoice, [withCreditQuantity(gauze, 2)])).toBe(65);
});

test.each([
  ['nothing', [gauze, scan], /^Enter a credit qty or amount/],
  ['more than the line', [{ ...gauze, creditAmount: 10.01 }], /^Credit for "Gauze" cannot exceed/],
  ['no word', [gauze, { ...blankCredit(), creditAmount: 5 }], /^Line 2 has a credit amount but no/],
  [
    'more than the invoice',
    [
      { ...scan, creditAmount: 60 },
      { ...blankCredit(), description: 'Sorry', creditAmount: 10.5 },
    ],
    /Reduce the credits by \D*0\.50/,
  ],
] as const)('what is refused: %s', (_, lines, problem) => {
  expect(creditProblem(invoice, lines)).toMatch(problem);
});

test('of two lines that read alike it says which is which, as the invoice counts them', () => {
  const hidden = { description: 'Confidential information', quantity: 1, unitPrice: 90 };
  const lineItems = [{ description: 'Gauze' }, { id: 'a', ...hidden }, { id: 'b', ...hidden }];
  expect(creditLinesOf(invoiceOf({ lineItems })).map(({ mark }) => mark)).toEqual(['', 'Line 2', 'Line 3']);
});

test('only credited lines are sent, and no credit is credited', () => {
  expect(creditLinesOf(invoice).map(line => line.description)).toEqual(['Gauze', 'Scan']);
  const lines = [gauze, { ...scan, creditAmount: 20 }];
  expect(creditProblem(invoice, lines)).toBeUndefined();
  expect(creditBody(lines)).toEqual([{ originalLineItemId: 'b', description: 'Scan', creditAmount: 20 }]);
});
