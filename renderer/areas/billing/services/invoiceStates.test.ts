/*
 * Pins down the money rules of billing: rounding, what is owed, when an invoice is late, what may
 * be done with it and where it is listed. Raw records go through `invoiceOf` or `billingPatientOf`
 * first, so the cases also cover how fields are read, not just the rules behind them.
 */
import { expect, test } from 'vitest';
import { minusMoney, percentOfMoney, sumMoney, timesMoney, toCents } from '#core/kit/cents';
import { billingPatientOf } from './facilityPatients';
import { balanceOf, invoiceOf } from './invoiceRecord';
import {
  fitsTab,
  isInvoiceOverdue,
  mayDelete,
  mayEdit,
  mayPay,
  mayRefund,
  NO_EXTERNAL_POLICY,
  takesPaymentsFor,
} from './invoiceStates';

test('money is reckoned in whole cents, halves away from zero', () => {
  expect([1.005, -1.005, 0.285, '12.5', null, 'x'].map(toCents)).toEqual([101, -101, 29, 1250, 0, 0]);
  expect(sumMoney(Array(10).fill(0.1))).toBe(1);
  expect(minusMoney(150.01, 150)).toBe(0.01);
  expect(timesMoney(33.335, 3)).toBe(100.01);
  expect(percentOfMoney(0.35, 10)).toBe(0.04);
});

// The day is fixed at 2026-03-05. A state of `overdue` decides before the due day is looked at,
// hence true for a day in September.
test.each([
  ['pending, due yesterday', { status: 'Pending', dueDate: '2026-03-04T00:00:00.000Z' }, true],
  ['pending, due today', { status: 'pending', dueDate: '2026-03-05T00:00:00.000Z' }, false],
  ['no due day', { status: 'pending' }, false],
  ['said by the server', { status: 'overdue', dueDate: '2026-09-01' }, true],
  ['paid late', { status: 'settled', dueDate: '2026-03-01' }, false],
  ['in instalments', { status: 'on_plan', dueDate: '2026-03-01' }, false],
  ['corrected', { status: 'superseded', dueDate: '2026-03-01' }, false],
])('overdue by the written day: %s', (_, record, expected) => {
  expect(isInvoiceOverdue(invoiceOf(record), '2026-03-05')).toBe(expected);
});

// Without a balance it is reckoned: 100 - 39.9 - 10 = 50.1. One that was sent wins, and is only
// rounded.
test('what was paid already is not asked for again where a server sends no balance', () => {
  expect(balanceOf(invoiceOf({ totalAmount: 100, paidAmount: 39.9, writtenOffAmount: 10 }))).toBe(50.1);
  expect(balanceOf(invoiceOf({ totalAmount: 100, paidAmount: 120, balanceAmount: -20 }))).toBe(-20);
  // As servers reckon that keep amounts with a point: nobody could pay it.
  expect(balanceOf(invoiceOf({ balanceAmount: 0.1 + 0.2 }))).toBe(0.3);
});

/**
 * The pharmacy is enabled but in mode `view`: it is the mode `operation` that opens payments, not
 * `enabled`.
 */
const PAID_HERE = { lab: { enabled: true, mode: 'operation' }, pharmacy: { enabled: true, mode: 'view' } };

test.each([
  // What may be done with it.
  [{ status: 'pending' }, 'pay edit delete'],
  [{ status: 'partially_paid', paidAmount: 5 }, 'pay edit'],
  [{ status: 'partially_written_off', balanceAmount: 12 }, 'pay edit'],
  [{ status: 'partially_written_off', balanceAmount: 0 }, 'edit'],
  [{ status: 'written_off' }, ''],
  [{ status: 'refunded' }, 'delete'],
  [{ status: 'paid', paidAmount: 20 }, 'refund'],
  [{ status: 'superseded', paidAmount: 20 }, ''],
  [{ status: 'cancelled' }, 'edit delete'],
  [{ status: 'pending', deletedAt: '2026-01-01' }, ''],
  [{ status: 'pending', sourceSystem: 'LIS' }, 'pay edit delete'],
  [{ status: 'pending', sourceSystem: 'pharmacy' }, 'edit delete'],
])('%j allows "%s"', (record, expected) => {
  const invoice = invoiceOf(record);
  const allowed = [
    mayPay(invoice, PAID_HERE) && 'pay',
    mayRefund(invoice) && 'refund',
    mayEdit(invoice) && 'edit',
    mayDelete(invoice) && 'delete',
  ];
  // The words follow the order of the array above, so a new case has to list them as pay, refund,
  // edit, delete.
  expect(allowed.filter(Boolean).join(' ')).toBe(expected);
});

// A removed invoice stands under `inactive` alone, not even under `all`. `fitsTab` takes no day,
// so the overdue case needs a date long past.
test.each([
  [{ status: 'paid', balanceAmount: -5 }, 'all paid refund_due'],
  [{ status: 'partial' }, 'all partially_paid'],
  [{ status: 'pending', dueDate: '2020-01-01' }, 'all overdue pending'],
  [{ status: 'paid', deletedAt: '2026-01-01' }, 'inactive'],
])('%j stands under %s', (record, tabs) => {
  const known = ['all', 'paid', 'overdue', 'refund_due', 'partially_paid', 'pending', 'inactive'];
  expect(known.filter(tab => fitsTab(invoiceOf(record), tab))).toEqual(
    known.filter(tab => tabs.split(' ').includes(tab)),
  );
});

test('while nobody knows the rule, other sources are paid where they were written', () => {
  const sources = ['hospital', 'lis', 'pharmacy'] as const;
  expect(sources.filter(source => takesPaymentsFor(source, NO_EXTERNAL_POLICY))).toEqual(['hospital']);
});

// A lone `_id` is read as both patient and visit; as the two are equal, the visit is left empty.
// `pending_discharge` does not begin with an ending word, so that visit still counts.
test.each([
  ['a stay', { _id: 'e1', patientId: 'p1', type: 'IPD', status: 'active', firstName: 'Mary' }, 'p1', 'e1'],
  ['a visit that is over', { _id: 'e1', patientId: 'p1', status: 'completed' }, 'p1', ''],
  ['about to leave', { _id: 'e1', patientId: 'p1', status: 'pending_discharge' }, 'p1', 'e1'],
  ['a patient alone', { _id: 'p1', patientName: 'Mary' }, 'p1', ''],
  ['both inside', { id: 'x', patient: { _id: 'p1' }, encounter: { _id: 'e1' } }, 'p1', 'e1'],
])('whose account it is: %s', (_, row, patientId, encounterId) => {
  expect(billingPatientOf(row)).toMatchObject({ _id: patientId, encounterId });
});
