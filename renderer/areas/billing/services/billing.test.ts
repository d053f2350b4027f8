/*
 * Runs the billing services against a test server and reads the results back through the same
 * services, so that client and server rules are checked together. Most tests take the first charge
 * account or an invoice with money still owed, act on it and compare the sums. Failures are staged
 * through world and lifted with heal. Two patterns return: a write repeated after an unclear
 * failure must count once, and a write that brings along the row its caller last saw must be
 * refused when the server's state has moved on.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { listen } from '#core/events/windowEvents';
import { apiClient } from '#core/http/apiClient';
import { isChangedMeanwhile } from '#core/http/decisions';
import type { Fields } from '#core/kit/answers';
import { minusMoney } from '#core/kit/cents';
import { today } from '#core/kit/dates';
import { db } from '#core/offline/database';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { amountOwed } from './amountOwed';
import { listBillingDoctors } from './billingDoctors';
import { cashierShiftsService } from './cashierShiftsService';
import { chargesService, namedAccounts } from './chargesService';
import { creditNotesService } from './creditNotesService';
import { depositsService, leftOfDeposit } from './depositsService';
import { patientsByEncounter } from './facilityPatients';
import { withNames } from './invoiceNames';
import { invoicingService } from './invoicingService';
import { paymentPlansService } from './paymentPlansService';

/**
 * Replaced before each test, so nothing may hold on to it from one test to the next.
 */
let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startWork('admin'));
});

/**
 * The first of up to five hospital invoices under that tab with more than 20 still owed, which
 * leaves room for the small payments below. The exclamation mark hides a miss: without such an
 * invoice the test breaks at its first use of the row.
 */
const anInvoice = async (status: string) => {
  const { rows } = await invoicingService.getFiltered({ tab: status, source: 'hospital', limit: 5 });
  return rows.find(invoice => (invoice.balanceAmount ?? 0) > 20)!;
};

test('a payment whose answer was lost is made once, however often somebody presses', async () => {
  const invoice = await anInvoice('pending');
  const pay = () => invoicingService.recordPayment(invoice.id, { amount: 10, method: 'cash' });
  // Only one request is cut. The server books the 10 and its answer gets lost, so the caller sees
  // a failure although the money is in.
  await world.fail({ server: 'ehr', mode: 'cut', path: '/payments', times: 1 });
  const changed: unknown[] = [];
  onTestFinished(listen('velto:data-changed', ({ collection }) => void changed.push(collection)));
  await expect(pay()).rejects.toThrow();
  // Whoever gives up here finds on the list that it was paid.
  expect(changed).toContain('invoices');
  const told = vi.fn();
  onTestFinished(listen('velto:write-repeated', told));
  // The same amount and method again: it goes out as the same request, so the paid amount stays 10
  // and does not become 20.
  await pay();
  const paid = await invoicingService.getById(invoice.id);
  expect(paid).toMatchObject({ paidAmount: 10, status: 'partially_paid', totalAmount: invoice.totalAmount });
  // Nothing is left waiting on the device, or a later sync could pay once more.
  expect(await db.syncQueue.count()).toBe(0);
  // Whoever meant a second payment hears that it was none, and makes it now.
  expect(told).toHaveBeenCalledTimes(1);
  // The repeat has been answered, so this press is a new payment: 10 and 10 make 20, and no
  // further repeat is announced.
  await pay();
  expect(await invoicingService.getById(invoice.id)).toMatchObject({ paidAmount: 20 });
  expect(told).toHaveBeenCalledTimes(1);
});

test('an invoice and a charge are written without a connection, and numbered once it is back', async () => {
  const { listInvoices } = await import('../invoices/listInvoices');
  const [account] = await chargesService.listChargeAccounts();
  const { encounterId, patientId } = account!;
  const first = async () => {
    const { rows } = await listInvoices({ page: 1, limit: 20 });
    return rows[0]!;
  };
  const before = await first();
  // Read once while the server is up, because the same list is read again below while it is down.
  await chargesService.listEncounterCharges(encounterId, false);
  await world.fail({ server: 'ehr', mode: 'down' });
  const line = { description: 'Dressing', quantity: 2, unitPrice: 12 };
  // The name in the second argument is what the list shows for the invoice while it waits on this
  // device.
  const made = await invoicingService.create(
    { patientId, lineItems: [line], totalAmount: 24 },
    { patientName: 'Mary Kila' },
  );
  expect(made._isLocal).toBe(true);
  expect(await first()).toMatchObject({ patientName: 'Mary Kila', status: 'pending', totalAmount: 24 });
  await chargesService.postCharge({
    ...line,
    encounterId,
    patientId,
    encounterType: 'inpatient',
    category: 'procedure',
    serviceDate: '2026-01-01',
    payerType: 'patient',
  });
  const charges = async () => {
    const all = await chargesService.listEncounterCharges(encounterId, false);
    return all.filter(({ description }) => description === 'Dressing');
  };
  // 2 at 12 each make 24, worked out on the device while the server is down.
  expect(await charges()).toMatchObject([{ netAmount: 24, _isLocal: true }]);

  await world.heal();
  // An empty queue afterwards shows that both the invoice and the charge went out.
  await apiClient.syncPending({ force: true });
  expect(await db.syncQueue.count()).toBe(0);
  const now = await first();
  expect(now).toMatchObject({ totalAmount: 24, _isLocal: false });
  // The number of this device was never sent.
  expect(now.invoiceNumber).not.toBe(made.invoiceNumber);
  // The new number has the length of one that the server gave earlier.
  expect(now.invoiceNumber.length).toBe(before.invoiceNumber.length);
  expect(await charges()).toMatchObject([{ netAmount: 24, _isLocal: false }]);
});

test('a charge that waits counts in the running total, and goes onto the bill', async () => {
  const [account] = await chargesService.listChargeAccounts();
  const { encounterId, patientId, runningTotal } = account!;
  const total = async () => (await chargesService.getEncounterChargeSummary(encounterId)).totalAmount;
  // The summary and the account list are two reads of the same sum, and must agree before the
  // charge is added.
  expect(await total()).toBe(runningTotal);
  await world.fail({ server: 'ehr', mode: 'down' });
  const charge = { description: 'Plaster', quantity: 2, unitPrice: 12, encounterId, patientId };
  const kind = {
    encounterType: 'inpatient',
    category: 'procedure',
    serviceDate: today(),
    payerType: 'patient',
  };
  await chargesService.postCharge({ ...charge, ...kind });
  // The server knows nothing of the 2 at 12 yet, so the 24 has to be added on the device, in the
  // summary as well as in the account list.
  expect(await total()).toBe(runningTotal + 24);
  expect((await chargesService.listChargeAccounts())[0]!.runningTotal).toBe(runningTotal + 24);

  await world.heal();
  // No sync is called here, yet the bill has to contain the charge that was waiting.
  const invoice = await invoicingService.consolidateEncounter(encounterId);
  expect(invoice.lineItems.map(({ description }) => description)).toContain('Plaster');
});

test('money that a colleague took or gave back meanwhile is told before anything is booked', async () => {
  const row = await anInvoice('pending');
  await invoicingService.recordPayment(row.id, { amount: 12, method: 'cash' });
  // The full balance as the row showed it before the 12 was paid.
  const payment = { amount: row.balanceAmount!, method: 'credit_card' };
  // The third argument is the row as the caller last saw it; it still shows the balance without
  // the 12, so the payment is refused.
  await expect(invoicingService.recordPayment(row.id, payment, row)).rejects.toSatisfy(isChangedMeanwhile);
  // Without a row there is nothing to compare, and the rest goes through. With 100 owed this pays
  // 88.
  await invoicingService.recordPayment(row.id, { ...payment, amount: payment.amount - 12 });
  const paid = await invoicingService.readAgain(row);
  // The later payment stands first.
  expect(paid).toMatchObject({ status: 'paid', payments: [{ method: 'credit_card' }, { amount: 12 }] });
  await invoicingService.refund(row.id, { amount: 5, reason: 'Paid too much' }, paid);
  // The row was read before the first refund, so it is out of date by now. The other reason makes
  // this a second refund and not a repeat of the first.
  const again = invoicingService.refund(row.id, { amount: 5, reason: 'Paid by mistake' }, paid);
  await expect(again).rejects.toSatisfy(isChangedMeanwhile);
  // Only one refund was booked. With 100 owed at the start, 12 and 88 were paid and 5 went back,
  // which leaves 95.
  expect((await invoicingService.readAgain(row)).paidAmount).toBe(payment.amount - 5);
});

test('what a patient owes counts what was done and not billed, and each invoice once', async () => {
  const [account] = await chargesService.listChargeAccounts();
  const { patientId, encounterId, runningTotal } = account!;
  const before = await amountOwed(patientId);
  // At least, because the patient may have more unbilled charges than those of this one encounter.
  expect(before.notBilled).toBeGreaterThanOrEqual(runningTotal);
  const { totalAmount } = await invoicingService.consolidateEncounter(encounterId);
  const after = await amountOwed(patientId);
  // The invoice moves the charges from what is not billed to what the hospital is owed, so this
  // part grows by the invoice's total.
  expect(after.hospital).toBeCloseTo((before.hospital ?? 0) + totalAmount!, 2);
  // With its tax: nobody owes more because a bill is written.
  expect(after.total).toBeCloseTo(before.total!, 2);
});

test('charges become an invoice; a deposit pays a part of it, instalments the rest, interest and all', async () => {
  const [account] = await chargesService.listChargeAccounts();
  const { patientId, encounterId } = account!;
  const invoice = await invoicingService.consolidateEncounter(encounterId);
  // The running total matches the subtotal; the total may hold tax on top.
  expect(invoice).toMatchObject({ patientId, subtotal: account!.runningTotal, status: 'pending' });

  const { id } = await depositsService.collectDeposit({ patientId, amount: 7.5, paymentMethod: 'cash' });
  await depositsService.applyDepositToInvoice(id, invoice.id);
  const { balanceAmount: principal = 0 } = await invoicingService.getById(invoice.id);
  // What the deposit leaves over is the principal that the plan is made for.
  expect(principal).toBeCloseTo((invoice.totalAmount ?? 0) - 7.5, 2);

  await paymentPlansService.saveInterestPolicy({ enabled: true, rate: 12 });
  const terms = { invoiceId: invoice.id, installmentCount: 3, frequency: 'monthly', startDate: '2026-01-31' };
  const preview = await paymentPlansService.previewPaymentPlan(terms);
  // February has no 31st, so its date falls back to the 28th. March is the 31st again: the dates
  // count from the start date, not from the one before.
  expect(preview.schedule.map(row => row.dueDate)).toEqual(['2026-01-31', '2026-02-28', '2026-03-31']);
  // 12 per cent a year is 1 per cent a month, so three months make 3 per cent of the principal.
  expect(preview.interestAmount).toBeCloseTo(principal * 0.03, 1);
  await paymentPlansService.createPaymentPlan(terms);
  const { rows } = await paymentPlansService.listPaymentPlans({ invoiceId: invoice.id });
  const [plan] = rows;
  const [first] = plan!.installments;
  const early = { paymentMethod: 'cash', paymentDate: '2026-01-30', notes: 'Brought by her brother' };
  // Pays 1 of the first instalment, and brings along the instalment as it was read, with nothing
  // paid on it.
  await paymentPlansService.recordInstallmentPayment(plan!.id, first!.id, { ...early, amount: 1 }, first);
  // The payment keeps the day it was made, not the day it was entered, and appears on the invoice
  // ahead of the deposit.
  expect(await paymentPlansService.getPaymentPlan(plan!.id)).toMatchObject({
    installments: [{ paidAt: '2026-01-30' }, {}, {}],
    invoice: { payments: [{ at: '2026-01-30', notes: 'Brought by her brother' }, { isDeposit: true }] },
  });
  const late = { ...early, amount: first!.amount };
  // Brings the same instalment along, which does not know of the 1 paid since; paying it in full
  // now would take 1 too much.
  const second = paymentPlansService.recordInstallmentPayment(plan!.id, first!.id, late, first);
  await expect(second).rejects.toSatisfy(isChangedMeanwhile);
  // The plan is read afresh, so each instalment is paid by what is still missing: the first by its
  // amount less 1, the others in full.
  for (const each of (await paymentPlansService.getPaymentPlan(plan!.id)).installments)
    await paymentPlansService.recordInstallmentPayment(plan!.id, each.id, {
      amount: minusMoney(each.amount, each.paidAmount),
      paymentMethod: 'cash',
      paymentDate: '2026-01-31',
    });
  expect(await paymentPlansService.getPaymentPlan(plan!.id)).toMatchObject({ status: 'completed' });
  // The instalments included interest, yet the invoice ends at exactly 0.
  expect(await invoicingService.getById(invoice.id)).toMatchObject({ status: 'paid', balanceAmount: 0 });
});

test('a deposit given back in part keeps what was collected, and only the rest can be used', async () => {
  const [account] = await chargesService.listChargeAccounts();
  const { patientId, encounterId } = account!;
  const money = { patientId, encounterId, amount: 50, paymentMethod: 'cash' };
  const { id } = await depositsService.collectDeposit(money);
  // Taken after the deposit was collected, so the 50 is already in it.
  const before = (await chargesService.getEncounterChargeSummary(encounterId)).depositAmount ?? 0;
  const first = (await depositsService.listDeposits({ patientId })).rows.find(each => each.id === id)!;
  await depositsService.refundDeposit(id, { amount: 20 }, first);
  // Carries the deposit as it was before the 20 went back, and is refused. The same 10 without
  // that row goes through below.
  const late = depositsService.refundDeposit(id, { amount: 10, reason: 'for the taxi' }, first);
  await expect(late).rejects.toSatisfy(isChangedMeanwhile);
  await depositsService.refundDeposit(id, { amount: 10, reason: 'left early' });
  const find = async () =>
    (await depositsService.listDeposits({ patientId })).rows.find(deposit => deposit.id === id)!;
  // 50 less 20 and 10 leaves 20, while the amount itself stays at the 50 collected.
  expect(leftOfDeposit(await find())).toBe(20);
  expect(await find()).toMatchObject({ amount: 50, status: 'collected' });
  expect((await chargesService.getEncounterChargeSummary(encounterId)).depositAmount).toBe(before - 30);
  // One cent more than what is left.
  await expect(depositsService.refundDeposit(id, { amount: 20.01 })).rejects.toThrow();
  const invoice = await invoicingService.consolidateEncounter(encounterId);
  // Only the remaining 20 goes onto the invoice, not the 50 once collected.
  expect(await depositsService.applyDepositToInvoice(id, invoice.id)).toMatchObject({ appliedAmount: 20 });
});

test('what a server only says yes to has happened: nobody is led to do it again', async () => {
  const [account] = await chargesService.listChargeAccounts();
  const { patientId, encounterId } = account!;
  // Each POST now gets a bare yes, without the record that the services otherwise read from the
  // answer.
  await world.fail({
    server: 'ehr',
    method: 'POST',
    mode: 'status',
    status: 200,
    body: { success: true, message: 'Saved' },
  });
  // Amount and patient come from what was sent; the number, which only the server could give,
  // stays empty.
  const deposit = await depositsService.collectDeposit({ patientId, amount: 50, paymentMethod: 'cash' });
  expect(deposit).toMatchObject({ amount: 50, patientId, depositNumber: '' });
  expect(await invoicingService.consolidateEncounter(encounterId)).toMatchObject({ invoiceNumber: '' });
  expect(await cashierShiftsService.closeCashierShift('shift', 50)).toBeUndefined();
  // A page of somebody else is no yes.
  await world.failOnly({ server: 'ehr', method: 'POST', mode: 'nonsense' });
  // An answer that cannot be understood must fail, or a payment would seem made that nobody
  // booked.
  await expect(invoicingService.recordPayment('invoice', { amount: 5, method: 'cash' })).rejects.toThrow();
});

test('an invoice that names department and doctor by their records alone can still be read', async () => {
  const invoice = await anInvoice('pending');
  const [department] = await world.records<Fields>('ehr', 'departments');
  const [doctor] = await listBillingDoctors();
  // Both names are emptied and only the ids remain, so the names have to come from the department
  // and doctor records.
  const names = { departmentName: '', departmentId: String(department!._id), doctorName: '' };
  const nameless = { ...invoice, ...names, prescribingDoctorId: doctor!.id };
  expect(await withNames(nameless)).toMatchObject({
    departmentName: department!.name,
    doctorName: doctor!.name,
  });
});

test('an account that its server knows by the visit alone still says whose it is', async () => {
  const [known] = await chargesService.listChargeAccounts();
  // The encounter is all that is left to find the patient by.
  const nameless = { ...known!, patientId: '', patientName: '', mrn: '' };
  expect(namedAccounts([nameless], await patientsByEncounter())).toMatchObject([
    { patientName: known!.patientName, patientId: known!.patientId, mrn: known!.mrn },
  ]);
});

test('a credit makes a corrected invoice that keeps what was paid, and leaves the former one closed', async () => {
  const invoice = await invoicingService.getById((await anInvoice('partially_paid')).id);
  const [line] = invoice.lineItems;
  // Takes 1 off a single line. Approval and then application follow below, and only after that is
  // the invoice looked at.
  await creditNotesService.raiseCreditNote({
    originalInvoiceId: invoice.id,
    reason: 'billing_error',
    lineItems: [{ originalLineItemId: line!.id, description: line!.description, creditAmount: 1 }],
  });
  const { rows } = await creditNotesService.list({ invoiceId: invoice.id });
  await creditNotesService.approve(rows[0]!.id, '');
  await creditNotesService.apply(rows[0]!.id);
  // The former invoice keeps its record but asks for no money, so the balance is not owed twice.
  expect(await invoicingService.getById(invoice.id)).toMatchObject({
    status: 'superseded',
    balanceAmount: 0,
  });
  const later = await invoicingService.getAll({ search: invoice.patient.mrn as string, limit: 50 });
  // The corrected invoice has an id of its own, so it is found by the patient's number and a
  // subtotal that is 1 lower.
  const corrected = later.rows.find(each => each.subtotal === (invoice.subtotal ?? 0) - 1);
  expect(corrected).toMatchObject({ paidAmount: invoice.paidAmount, patientId: invoice.patientId });
});

test('somebody who is called otherwise by now is found and shown by that name', async () => {
  const row = await anInvoice('pending');
  // Changes the patient's record alone; the invoice was written under the former name.
  await world.put('ehr', 'patients', [
    { _id: row.patientId, firstName: 'Wenona', lastName: 'Kalolo', fullName: 'Wenona Kalolo' },
  ]);
  const found = await invoicingService.getFiltered({ search: 'Wenona Kalolo' });
  expect(found.rows.find(({ id }) => id === row.id)?.patientName).toBe('Wenona Kalolo');
});
