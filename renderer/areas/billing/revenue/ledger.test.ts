/*
 * Checks the ledger export as the text a spreadsheet will open, and the wording of the age groups;
 * no server or screen takes part.
 */
import { expect, test } from 'vitest';
import { invoiceOf } from '../services/invoiceRecord';
import { ledgerCsv } from './ledger';
import { ageText } from './revenueRules';

test('the ledger is six tables; a name runs nothing in a spreadsheet, money stays a number', () => {
  const invoice = {
    _id: 'i1',
    invoiceNumber: 'INV-1',
    status: 'paid',
    invoiceDate: '2026-03-05T00:00:00.000Z',
  };
  const invoices = [
    invoiceOf({ ...invoice, patientName: '=HYPERLINK("x")', totalAmount: 0.1, balanceAmount: -5 }),
    invoiceOf({ ...invoice, patientName: 'Mary "May" Kila', totalAmount: 0.2 }),
    // Replaced by the one before it.
    invoiceOf({ ...invoice, status: 'superseded', totalAmount: 7 }),
  ];
  const text = ledgerCsv({ invoices, deposits: [], writeOffs: [], creditNotes: [], plans: [] });
  expect(text.split('\n\n').map(table => table.split('\n')[0])).toEqual([
    ...['REVENUE SUMMARY', 'INVOICES', 'ADVANCE DEPOSITS', 'WRITE-OFFS', 'CREDIT NOTES', 'PAYMENT PLANS'],
  ]);
  // 0.1 and 0.2 make 0.30 without a binary remainder, and the superseded 7 is left out.
  expect(text).toContain('"Total Invoiced","0.30"');
  // The guard puts an apostrophe before the equals sign, and the inner quotes are doubled.
  expect(text).toContain(`"INV-1","'=HYPERLINK(""x"")","paid"`);
  // Money skips the guard, so a leading minus gets no apostrophe in front.
  expect(text).toContain('"-5.00"');
  expect(text).toContain('"Mary ""May"" Kila"');
});

test.each([
  ['Current', 'Current'],
  ['31 – 60', '31–60 days'],
  ['90+', '90+ days'],
  ['31-60 days', '31-60 days'],
])('what is owed since "%s" reads "%s"', (name, text) => {
  expect(ageText(name)).toBe(text);
});
