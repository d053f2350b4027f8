/*
 * Checks how invoices of differing shape become rows, what a payment leaves owed, and how a test
 * gets a readable name.
 */
import { expect, test } from 'vitest';
import { afterPayment, isPayable, labRequestTestName, toLabInvoiceRow } from './labInvoiceRules';

/**
 * Makes a well-formed UUID that differs in its last digit; `last` must be a single digit to keep
 * the length right.
 */
const id = (last: number) => `0b7cfa1e-0000-4000-8000-00000000000${last}`;

test('a row is read from whichever fields an invoice has', () => {
  const row = toLabInvoiceRow({
    _id: 'i1',
    number: 'LAB-1',
    patient: { firstName: 'Mary', lastName: 'Kila', mrn: 'M1' },
    total: '50',
    paidAmount: 80,
    method: 'mobile_money',
    invoiceDate: '2025-03-05T21:07:00',
    lineItems: [{ description: 'Glucose' }],
  });
  // More was paid than the total, 80 against 50, and no balance is given, so the computed balance
  // stops at 0 and not at -30. With no status given, "Invoiced" is the default.
  expect(row).toMatchObject({
    patient: 'Mary Kila',
    patientId: 'M1',
    invoice: 'LAB-1',
    tests: 'Glucose',
    balance: 0,
    paymentMethod: 'Mobile Money',
    status: 'Invoiced',
    dateShort: 'Mar 05, 2025',
    dateTime: '05/03/2025, 09:07 PM',
  });
  // An invoice without a status is payable as long as something is owed, so a total of 0 isn't.
  expect([100, 0].map(totalAmount => isPayable(toLabInvoiceRow({ totalAmount })))).toEqual([true, false]);
  expect(isPayable(toLabInvoiceRow({ status: 'CANCELLED', totalAmount: 100 }))).toBe(false);
});

test('a payment larger than what is owed leaves nothing owed', () => {
  const row = toLabInvoiceRow({ totalAmount: 100, paidAmount: 40 });
  // 100 less 40 leaves 60 owed; paying 20 leaves 40 owed and 60 paid.
  expect(afterPayment(row, 20)).toEqual({ balanceAmount: 40, paidAmount: 60, status: 'PARTIALLY_PAID' });
  expect(afterPayment(row, 500)).toEqual({ balanceAmount: 0, paidAmount: 100, status: 'PAID' });
});

test('an identifier is never shown as the name of a test', () => {
  // Each name here is a UUID, so the answer falls back to the start of the record's own id.
  expect(labRequestTestName({ _id: id(1), testName: id(2), name: id(3) })).toBe('Request #0b7cfa1e…');
  expect(labRequestTestName({ code: { coding: [{ display: 'Glucose' }] } })).toBe('Glucose');
  expect(labRequestTestName({})).toBe('Unknown Test');
});
