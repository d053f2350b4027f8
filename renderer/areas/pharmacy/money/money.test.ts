/*
 * Pins the money rules of the pharmacy: cart lines and totals, coverage quotes, payments, refunds,
 * invoice states and changes, claims. Nearly all of it is plain functions fed with small made-up
 * records, with no server or screen. The last test follows an error through inWords, as callers
 * rely on its kind as well as its message.
 */
import { expect, test } from 'vitest';
import { ApiError, isRefusal } from '#core/http/ApiError';
import { inWords } from '../services/pharmacyErrors';
import { billingStatusOf, isOverdueRow, pharmacyBillingRowOf } from './billingRows';
import { claimBatchOf, remittanceProblem, schemeProblem } from './claimRules';
import { invoiceChangesOf } from './EditInvoiceDialog';
import { invoiceSheetOf } from './invoiceSheet';
import { amountProblem, partPayment, paymentProblem, recordedBy, refundProblem } from './paymentRules';
import { coverageQuoteOf, quoteItemsOf, saleTotals, toInvoiceLine } from './saleRules';

test('a line of a cart keeps its medicine, so that its coverage can be asked for', () => {
  // The line has no medicineId and no amount of its own: the first comes from the medicine's _id,
  // the second from 0.35 times 3.
  const item = { id: 'l', medicine: { _id: 'm', name: 'Aspirin', sellingPrice: 0.35 }, quantity: 3 };
  expect(toInvoiceLine(item)).toEqual({
    id: 'l',
    medicineId: 'm',
    description: 'Aspirin',
    qty: 3,
    unit: 0.35,
    amount: 1.05,
  });
  // A quantity of 0 is read as 1, so the quote still asks about one piece.
  expect(quoteItemsOf([toInvoiceLine({ ...item, quantity: 0 })])).toEqual([
    { medicineId: 'm', quantity: 1, unitPrice: 0.35 },
  ]);
});

test.each([
  ['', 0, 'Total 20'],
  ['', 10, 'Subtotal 20, Tax 10% 2, Total 22'],
  [5, 10, 'Subtotal 20, Discount -1, Tax 10% 2, Total 21'],
])('20 with a discount of "%s" and a tax of %d percent: %s', (discount, taxRate, told) => {
  // In the last case discount and tax both count on 20: 5 % is 1 off, 10 % is 2 on top, and 20 - 1
  // + 2 makes 21. Tax on the reduced 19 would give 1.9.
  const totals = saleTotals({ subtotal: 20, totalDiscount: 0, total: 20 }, discount, taxRate);
  expect(totals.map(each => each.join(' ')).join(', ')).toBe(told);
});

test('what a payer leaves out is said with its reason', () => {
  // The empty second exclusion shows both fallbacks, for the name and for the reason. The missing
  // priorAuthRequired has to come out as an empty list.
  const answer = { totalCovered: 8, patientAmount: 2, exclusions: [{ description: 'Vitamin A' }, {}] };
  expect(coverageQuoteOf(answer)).toEqual({
    covered: 8,
    patientShare: 2,
    priorAuthRequired: [],
    exclusions: ['Vitamin A: not covered', 'Item excluded: not covered'],
  });
});

test.each([
  ['', undefined, undefined],
  [0, 0, /Invalid/],
  [-5, -5, /Invalid/],
  [4.5, 4.5, undefined],
  [10, undefined, undefined],
  [50, undefined, undefined],
])('an amount of %s for a balance of 10', (amount, sent, problem) => {
  // Undefined stands for a payment in full: the field is empty, or the amount reaches the balance,
  // as 10 and 50 do. 0 and -5 are below the balance and pass through here, so amountProblem has to
  // be the one to stop them.
  expect(partPayment(amount, 10)).toBe(sent);
  if (problem) expect(amountProblem(amount)).toMatch(problem);
  else expect(amountProblem(amount)).toBeUndefined();
});

test('a payment in full is what was due when the server took it', () => {
  // The newest payment stands first on purpose: the date decides, not the place in the list, so 12
  // is the answer. Without payments the amount that was asked for, 10, is taken.
  const payments = [
    { amount: 12, paidAt: '2026-03-02T09:00:00.000Z' },
    { amount: 40, paidAt: '2026-03-01T09:00:00.000Z' },
  ];
  expect([recordedBy({ payments }, 10), recordedBy({}, 10)]).toEqual([12, 10]);
});

test.each([
  ['partially_paid', 'partial'],
  ['PAID', 'paid'],
  ['unpaid', 'pending'],
  ['Cancelled', 'deleted'],
  ['', 'pending'],
])('the state "%s" is %s', (word, status) => {
  // Case does not matter, "unpaid" must not be taken for "paid", and an empty state counts as
  // pending.
  expect(billingStatusOf(word)).toBe(status);
});

test('an invoice is overdue after a month, unless it was paid', () => {
  const row = pharmacyBillingRowOf({
    _id: 'a',
    total: 9,
    paidAmount: 4,
    status: 'partial',
    createdAt: '2026-01-01',
  });
  expect(row.balanceAmount).toBe(5);
  // 35 days after the invoice was made. The second row differs in nothing but its status, so that
  // alone keeps it from being overdue.
  const later = Date.parse('2026-02-05');
  expect([isOverdueRow(row, later), isOverdueRow({ ...row, status: 'paid' }, later)]).toEqual([true, false]);
});

test('an invoice that could not be read owes what the list knows, and is never taken for paid', () => {
  // 12 less the 2 paid leaves 10 due, though the row names no balance itself.
  const row = pharmacyBillingRowOf({ _id: 'a', amount: 12, paidAmount: 2, status: 'partial' });
  expect(invoiceSheetOf(undefined, row)).toMatchObject({
    status: 'partial',
    total: 12,
    balance: 10,
    lines: [],
  });
  // The money outweighs the word: the state says pending, but 12 of 2 × 6 is paid and nothing is
  // due, so the sheet says paid.
  const read = { lineItems: [{ qty: 2, price: 6 }], status: 'pending', paidAmount: 12, balanceAmount: 0 };
  expect(invoiceSheetOf(read, row)).toMatchObject({ status: 'paid', total: 12, subtotal: 12, balance: 0 });
});

test('what was emptied in an invoice is taken away, and both percentages go together', () => {
  // A contact number of blanks counts as emptied and is sent as null; left alone, it is not sent
  // at all. The notes go along in both cases. Emptying the tax sends the discount as 0 too,
  // although it was empty from the start.
  const first = { contactNumber: '123', notes: 'n', taxPercentage: '10', discountPercentage: '' };
  expect(invoiceChangesOf(first, { ...first, contactNumber: ' ' })).toEqual({
    contactNumber: null,
    notes: 'n',
  });
  expect(invoiceChangesOf(first, { ...first, taxPercentage: '' })).toEqual({
    notes: 'n',
    taxPercentage: 0,
    discountPercentage: 0,
  });
});

test('refusals are told in the words of the counter', () => {
  // A known code is looked up first, then the message is searched whatever its case. An error with
  // neither gets the general sentence.
  expect([
    paymentProblem({ data: { code: 'AMOUNT_EXCEEDS_BALANCE' } }),
    paymentProblem({ data: { message: 'Was Already Paid' } }),
    refundProblem({ data: { code: 'NOT_PAID' } }),
    refundProblem(new Error('x')),
  ]).toEqual([
    'Amount exceeds outstanding balance.',
    'This invoice is already paid.',
    'Only paid or partially paid invoices can be refunded.',
    'Failed to process refund. Please try again.',
  ]);
});

test.each([
  ['A', 'a', '', ''],
  ['A', 'a', 100, ''],
  ['A', 'a', 100.5, 'Coverage must be between 0 and 100 %.'],
  ['A', 'a', 'much', 'Coverage must be between 0 and 100 %.'],
  ['A', ' ', 5, 'Enter the scheme name and code.'],
])('a scheme %s with code "%s" and coverage %s', (name, code, coverage, problem) => {
  // An empty string means no problem. Coverage may be left out and 100 is still allowed; a code of
  // blanks counts as missing.
  expect(schemeProblem({ name, code, coverage })).toBe(problem);
});

test('a batch without a number is called by the start of its identifier; a wrong amount is refused', () => {
  expect(claimBatchOf({ _id: '0123456789', claims: [] })).toMatchObject({
    number: '01234567',
    claimCount: 0,
    status: 'draft',
    payer: '—',
  });
  // Both an empty amount and 0 are accepted here; text that is no number is refused.
  expect([remittanceProblem(''), remittanceProblem(0), remittanceProblem('x')]).toEqual([
    ...['', '', 'Enter the amount in figures.'],
  ]);
});

test('a refusal in other words is still one, or the list behind it would stay old', async () => {
  // The first catch rewords the failure and throws it again, the second hands it over as a value
  // to be looked at.
  const told = (failure: ApiError) =>
    Promise.reject(failure)
      .catch(inWords(() => 'Somebody was faster.'))
      .catch((error: unknown) => error);
  const error = await told(new ApiError('Conflict', { status: 409 }));
  expect([isRefusal(error), (error as Error).message]).toEqual([true, 'Somebody was faster.']);
  // A payment whose answer was lost would else be entered a second time.
  const lost = { isOffline: true, mayHaveArrived: true };
  // The flags must outlive the rewording, since they tell that the request may have reached the
  // server.
  expect(await told(new ApiError('No answer', lost))).toMatchObject(lost);
});
