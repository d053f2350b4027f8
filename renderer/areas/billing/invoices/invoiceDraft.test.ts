/*
 * Tests the rules for filling in, checking and sending an invoice, together with the sums of its
 * lines and the choice of its visit. Records go through `invoiceOf` and `encounterOf` first, so
 * the drafts are made from the shape that the screens get. Days are fixed and passed in, which
 * keeps the results the same on any date.
 */
import { expect, test } from 'vitest';
import { encounterOf } from '#areas/frontdesk/services/encounter';
import { invoiceOf } from '../services/invoiceRecord';
import { billTotals, emptyLine, type LineDraft, lineProblem, withConsultation } from '../shared/billLines';
import { checkInvoice, emptyInvoice, invoiceBody, invoiceDraftOf } from './invoiceDraft';
import { visitChoices, visitOptionOf } from './visitOptions';

/**
 * An empty line with only the named parts filled in.
 */
const line = (parts: Partial<LineDraft>) => ({ ...emptyLine(), ...parts });
/**
 * 2 × 50 gives the subtotal of 100 that the first test counts on.
 */
const ward = line({ category: 'accommodation', description: 'Ward', quantity: 2, unitPrice: 50 });

test('discount and tax both count on the subtotal', () => {
  // 10 % tax is 10 and not 9.50, because it is taken from 100 and not from the 95 left after the
  // discount: 100 - 5 + 10 = 105.
  expect(billTotals([ward], 5, 10)).toEqual({ subtotal: 100, discount: 5, tax: 10, total: 105 });
  // 10 % of 0.35 is 0.035, no whole cent. Discount and tax are equal, so they have to cancel out
  // whichever way it is rounded.
  expect(billTotals([line({ unitPrice: 0.35 })], 10, 10).total).toBe(0.35);
});

test.each([
  [{ description: '', unitPrice: '' }, undefined],
  [{ description: 'Dressing', unitPrice: 0 }, undefined],
  [{ description: 'Dressing', unitPrice: '' }, 'Line 2: enter a price of 0 or more.'],
  [{ description: ' ', unitPrice: 5 }, 'Line 2: enter a description.'],
  [{ description: 'Dressing', unitPrice: 5, quantity: 0 }, 'Line 2: quantity must be 1 or more.'],
  [{ description: 'Dressing', unitPrice: -5 }, 'Line 2: enter a price of 0 or more.'],
  // Left by a credit in a corrected invoice.
  [{ description: 'Credit', unitPrice: -5, known: { unitPrice: -5 } }, undefined],
] as const)('a line that was begun is named: %j', (parts, problem) => {
  expect(lineProblem([ward, line(parts)])).toBe(problem);
});

test("the doctor's fee goes where a consultation was left open, and nowhere else", () => {
  const doctor = { name: 'Ruth Kave', consultationFee: 40 };
  const typed = line({ category: 'consultation', description: 'Second opinion' });
  // The first line is still empty and takes the fee; the second has the same category but was
  // typed in, so it stays.
  const [open, kept, other] = withConsultation([emptyLine('consultation'), typed, ward], doctor);
  expect(open).toMatchObject({ unitPrice: 40, description: expect.stringContaining('Ruth Kave') });
  expect([kept, other]).toEqual([typed, ward]);
});

test('an invoice that is changed keeps what this screen does not know, and clears what was emptied', () => {
  const held = invoiceOf({
    _id: 'i1',
    patientId: 'p1',
    invoiceDate: '2026-03-05T00:00:00.000Z',
    dueDate: '2026-03-19',
    encounterId: 'local-1',
    prescribingDoctorId: 'd1',
    taxPercentage: 10,
    discountPercentage: 5,
    paymentMethod: 'insurance',
    insuranceProvider: 'Pacific Life',
    lineItems: [{ _id: 'l1', description: 'Scan', quantity: 1, unitPrice: 80, batch: 'B-7' }],
  });
  const form = { ...invoiceDraftOf(held, 0), doctor: null, discountPercentage: '' as const };
  // Changing from insurance to cash has to clear the insurer. The total is 80 + 10 % tax = 88, as
  // the emptied discount counts as 0.
  const body = invoiceBody({ ...form, paymentMethod: 'cash' }, { isNew: false, number: '' });
  expect(body).toMatchObject({
    prescribingDoctorId: null,
    discountPercentage: 0,
    taxPercentage: 10,
    insuranceProvider: null,
    invoiceDate: '2026-03-05T00:00:00.000Z',
    subtotal: 80,
    totalAmount: 88,
    lineItems: [{ _id: 'l1', batch: 'B-7', netAmount: 80 }],
  });
  // `local-1` is no UUID, so the visit is neither sent nor cleared.
  expect(body.encounterId).toBeUndefined();
});

test.each([
  ['nobody said', { subtotal: 100 }, 15],
  ['without tax', { subtotal: 100, totalAmount: 90, discountPercentage: 10 }, ''],
  ['with tax', { subtotal: 100, totalAmount: 115 }, 15],
  ['named', { subtotal: 100, totalAmount: 115, taxPercentage: 0 }, 0],
])('a bill does not grow by being opened: %s', (_, sums, expected) => {
  // In the second case 100 less 10 % is 90, which is the total: no tax was in it, so none is
  // offered. In the last one a named 0 wins over the rate of 15.
  expect(invoiceDraftOf(invoiceOf(sums), 15).taxPercentage).toBe(expected);
});

test('a new invoice needs a patient and a line, and days that lie in their order', () => {
  const days = { invoiceDate: '2026-03-04', dueDate: '2026-03-01' };
  // The keys come in the order in which `checkInvoice` spreads them.
  expect(Object.keys(checkInvoice({ ...emptyInvoice(10), ...days }, true, '2026-03-05'))).toEqual([
    ...['patient', 'lineItems', 'invoiceDate', 'dueDate'],
  ]);
  // Both days are left empty, which a new invoice may do.
  const whole = { ...emptyInvoice(0), patient: { _id: 'p1' } as never, lineItems: [ward] };
  expect(checkInvoice(whole, true, '2026-03-05')).toEqual({});
  expect(checkInvoice({ ...whole, taxPercentage: 101 }, true, '2026-03-05')).toHaveProperty('taxPercentage');
});

test('the visit that an invoice names can be chosen, even if it is not listed any more', () => {
  const sent = { _id: 'v1', type: 'inpatient', status: 'discharged', startedAt: '2026-03-05' };
  const visit = visitOptionOf(encounterOf(sent));
  // `v0` isn't among the visits and gets a group of its own; `v1` below is listed already and adds
  // none.
  expect(visitChoices([visit], { id: 'v0', type: 'ED' }).map(({ group }) => group)).toEqual([
    ...['Saved', 'Inpatient · 1 record'],
  ]);
  expect(visitChoices([visit], { id: 'v1', type: 'IPD' })).toHaveLength(1);
});
