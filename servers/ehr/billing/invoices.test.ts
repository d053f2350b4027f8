import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

type Answer = { status: number; code?: string; data: Record<string, unknown> };

let world: TestWorld;
type Ask = (method: string, path: string, body?: object) => Promise<Answer>;
let ask: Ask;
let stay: Record<string, unknown>;

beforeEach(async () => {
  world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const { token, facilityId } = await world.signIn('billing');
  ask = askingAs(token);
  const encounters = await world.records('ehr', 'encounters');
  stay = encounters.find(each => each.status === 'active' && each.facilityId === facilityId)!;
});

const askingAs =
  (token: string): Ask =>
  async (method, path, body) => {
    const response = await fetch(`${world.settings.apiBaseUrl}/invoicing${path}`, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    const text = await response.text();
    return { ...(text ? (JSON.parse(text) as Answer) : { data: {} }), status: response.status };
  };

const invoiced = async (unitPrice: number) => {
  const lineItems = [{ description: 'Consultation', quantity: 1, unitPrice }];
  return (await ask('POST', '/invoices', { patientId: stay.patientId, lineItems })).data;
};
const paymentsOf = async (id: unknown) =>
  (await world.records('ehr', 'payments')).filter(each => each.invoiceId === id);

test('the audit trail says what a service cost before', async () => {
  const [item] = await world.records('ehr', 'fee-schedule');
  const price = Number(item!.standardPrice);
  await ask('PATCH', `/fee-schedule/${item!._id}`, { standardPrice: price + 5 });
  const trail = (await world.records('ehr', 'activity-log')).filter(each => each.resourceId === item!._id);
  expect(trail).toMatchObject([{ changes: [{ oldValue: price, newValue: price + 5 }] }]);
});

test('the charges of a deleted invoice can be billed again, without what was credited', async () => {
  await ask('POST', '/charge-items', { encounterId: stay._id, description: 'Splint', unitPrice: 40 });
  const total = async () => (await ask('GET', `/encounters/${stay._id}/charge-summary`)).data.totalAmount;
  const before = Number(await total());
  const { data: invoice } = await ask('POST', `/encounters/${stay._id}/consolidate`);
  expect(await total()).toBe(0);
  await ask('DELETE', `/invoices/${invoice._id}`);
  expect(await total()).toBe(before);

  const { data: second } = await ask('POST', `/encounters/${stay._id}/consolidate`);
  const splint = (second.lineItems as Record<string, unknown>[]).find(
    ({ description }) => description === 'Splint',
  )!;
  const lineItems = [{ originalLineItemId: splint.id, description: 'Splint', creditAmount: 15 }];
  const { data: note } = await ask('POST', '/credit-notes', { originalInvoiceId: second._id, lineItems });
  await world.put('ehr', 'credit-notes', [{ _id: String(note._id), status: 'approved' }]);
  const { data: applied } = await ask('POST', `/credit-notes/${note._id}/apply`);
  await ask('DELETE', `/invoices/${second._id}`);
  expect(await total()).toBe(0);
  await ask('DELETE', `/invoices/${applied.correctedInvoiceId}`);
  expect(await total()).toBeCloseTo(before - 15);

  const { _id: givenUp } = await invoiced(30);
  await world.put('ehr', 'invoices', [{ _id: String(givenUp), writtenOffAmount: 30, status: 'written_off' }]);
  expect(await ask('DELETE', `/invoices/${givenUp}`)).toMatchObject({ status: 422 });
});

test('an invoice that was written for the wrong patient takes the name of the right one', async () => {
  const { _id } = await invoiced(10);
  const encounters = await world.records('ehr', 'encounters');
  const { patientId } = encounters.find(
    each =>
      each.status === 'active' && each.facilityId === stay.facilityId && each.patientId !== stay.patientId,
  )!;
  const patient = (await world.records('ehr', 'patients')).find(each => each._id === patientId)!;
  const { data } = await ask('PATCH', `/invoices/${_id}`, { patientId });
  expect(data).toMatchObject({ patientId, patientName: patient.fullName, mrn: patient.mrn });
  // A guessed birth date must not be read out at the counter as theirs.
  await world.put('ehr', 'patients', [{ _id: String(patientId), dateOfBirthEstimated: true }]);
  const read = await ask('GET', `/invoices/${_id}`);
  expect(read.data.patient).toMatchObject({ dateOfBirth: patient.dateOfBirth, dateOfBirthEstimated: true });
});

test('a stay without any charge has an account, and its invoice holds the days in bed', async () => {
  const { patientId, facilityId } = stay;
  const came = { startedAt: new Date(Date.now() - 2 * 86_400_000).toISOString(), bedId: 'lone-bed' };
  await world.put('ehr', 'beds', [{ _id: 'lone-bed', dailyRate: 150, facilityId }]);
  await world.put('ehr', 'encounters', [
    { _id: 'lone', type: 'IPD', status: 'active', patientId, facilityId, ...came },
  ]);
  const account = async () => {
    const accounts = (await ask('GET', '/charge-accounts')).data as unknown as Record<string, unknown>[];
    return accounts.find(each => each.encounterId === 'lone');
  };
  expect(await account()).toMatchObject({ runningTotal: 450, chargeCount: 3 });
  expect((await ask('POST', '/encounters/lone/consolidate')).data).toMatchObject({ subtotal: 450 });
  expect(await account()).toBeUndefined();
});

test('a day in bed that was given up is charged again only for whoever says so', async () => {
  const { patientId, facilityId } = stay;
  const lone = { _id: 'lone', type: 'IPD', status: 'active', patientId, facilityId, bedId: 'lone-bed' };
  await world.put('ehr', 'encounters', [lone]);
  const came = (daysAgo: number) => {
    const startedAt = new Date(Date.now() - daysAgo * 86_400_000).toISOString();
    return world.put('ehr', 'encounters', [{ _id: 'lone', startedAt }]);
  };
  const post = async (body = {}) => (await ask('POST', '/encounters/lone/bed-day-charges', body)).data;
  await world.put('ehr', 'beds', [{ _id: 'lone-bed', dailyRate: 150, facilityId }]);
  await came(1);
  expect(await post()).toEqual({ posted: 2, voidedDays: [] });
  const charge = (await world.records('ehr', 'charge-items')).find(each => each.encounterId === 'lone');
  await ask('POST', `/charge-items/${charge!._id}/void`, { reason: 'Lay in the corridor' });
  await came(2);
  expect(await post()).toEqual({ posted: 1, voidedDays: [] });
  expect(await post()).toEqual({ posted: 0, voidedDays: [charge!.bedDay] });
  expect(await post({ alsoVoided: true })).toEqual({ posted: 1, voidedDays: [] });
  expect(await post()).toEqual({ posted: 0, voidedDays: [] });
});

test('what has no price is neither billed nor lost: the office posts it with one', async () => {
  const scan = { encounterId: stay._id, patientId: stay.patientId, facilityId: stay.facilityId };
  const [open] = await world.put('ehr', 'charge-items', [
    { ...scan, description: 'Knee MRI', unitPrice: 0, netAmount: 0, status: 'posted', lacksPrice: true },
  ]);
  for (const step of ['ready-for-invoice', 'consolidate'])
    expect(await ask('POST', `/encounters/${stay._id}/${step}`)).toMatchObject({
      status: 422,
      code: 'PRICE_MISSING',
    });
  await ask('POST', '/charge-items', { encounterId: stay._id, description: 'Knee MRI', unitPrice: 900 });
  await ask('POST', `/charge-items/${open?._id}/void`, { reason: 'Posted with its price' });
  expect(await ask('POST', `/encounters/${stay._id}/consolidate`)).toMatchObject({ status: 201 });
});

test("an insurer's part is named on the invoice, and no deposit of the family pays it", async () => {
  const { _id: invoiceId } = await invoiced(100);
  // An uncle who helps is no insurer.
  const uncle = { payerType: 'guarantor', payerName: 'Peter Kila', coverageAmount: 5 };
  await ask('POST', `/invoices/${invoiceId}/payers`, uncle);
  const insurer = { payerType: 'primary_insurance', payerName: 'Coral Health', coverageAmount: 80 };
  const { data: payer } = await ask('POST', `/invoices/${invoiceId}/payers`, insurer);
  await world.put('ehr', 'invoice-payers', [{ _id: payer._id, claimStatus: 'approved' }]);
  expect((await ask('GET', `/invoices/${invoiceId}`)).data.insuranceProvider).toBe('Coral Health');
  expect(await ask('DELETE', `/invoices/${invoiceId}`)).toMatchObject({ status: 422 });
  const money = { patientId: stay.patientId, amount: 50, paymentMethod: 'cash' };
  const { data: deposit } = await ask('POST', '/advance-deposits', money);
  const applied = await ask('POST', `/advance-deposits/${deposit._id}/apply`, { invoiceId });
  expect(applied.data).toMatchObject({ appliedAmount: 20 });
});

test('what can never be taken off an invoice any more is closed, and waits for nobody', async () => {
  const { _id: invoiceId, lineItems } = await invoiced(100);
  const [line] = lineItems as Record<string, unknown>[];
  const credited = { originalLineItemId: line!.id, description: 'Consultation', creditAmount: 10 };
  const credit = async () =>
    (await ask('POST', '/credit-notes', { originalInvoiceId: invoiceId, lineItems: [credited] })).data;
  const [first, second] = [await credit(), await credit()];
  const approved = [first, second].map(({ _id }) => ({ _id: String(_id), status: 'approved' }));
  await world.put('ehr', 'credit-notes', approved);
  const { data: former } = await ask('POST', '/write-offs', { invoiceId, amount: 5, reason: 'bad_debt' });
  const { data: applied } = await ask('POST', `/credit-notes/${first._id}/apply`);
  const stateOf = async (table: string, { _id }: Record<string, unknown>) =>
    (await world.records('ehr', table)).find(each => each._id === _id)?.status;
  expect(await stateOf('credit-notes', first)).toBe('applied');
  expect(await stateOf('credit-notes', second)).toBe('rejected');
  expect(await stateOf('invoice-write-offs', former)).toBe('rejected');

  const owed = { invoiceId: applied.correctedInvoiceId, amount: 90, reason: 'bad_debt' };
  const { data: writeOff } = await ask('POST', '/write-offs', owed);
  await world.put('ehr', 'invoice-write-offs', [{ _id: String(writeOff._id), status: 'approved' }]);
  await ask('POST', `/invoices/${applied.correctedInvoiceId}/payments`, { amount: 50, method: 'cash' });
  expect(await ask('POST', `/write-offs/${writeOff._id}/apply`)).toMatchObject({ code: 'LESS_IS_OWED' });
  expect(await stateOf('invoice-write-offs', writeOff)).toBe('rejected');

  const deleted = await invoiced(30);
  const whole = { description: 'Consultation', creditAmount: 30 };
  const { data: open } = await ask('POST', '/credit-notes', {
    originalInvoiceId: deleted._id,
    lineItems: [whole],
  });
  expect(await stateOf('credit-notes', open)).toBe('pending_approval');
  await ask('DELETE', `/invoices/${deleted._id}`);
  expect(await stateOf('credit-notes', open)).toBe('rejected');
});

test('no insurer is asked to pay for an invoice that was deleted, and the figures know what insurers refuse', async () => {
  const { _id: invoiceId } = await invoiced(100);
  const insurer = { payerType: 'primary_insurance', payerName: 'Coral Health', coverageAmount: 80 };
  const { data: payer } = await ask('POST', `/invoices/${invoiceId}/payers`, insurer);
  const claims = async () => (await ask('GET', '/claims?search=Coral&limit=200')).data as unknown as object[];
  expect(await claims()).toContainEqual(expect.objectContaining({ payerId: payer._id }));
  await ask('DELETE', `/invoices/${invoiceId}`);
  expect(await claims()).not.toContainEqual(expect.objectContaining({ payerId: payer._id }));
  const { data: other } = await ask('POST', `/invoices/${(await invoiced(50))._id}/payers`, insurer);
  const rejected = async () =>
    ((await ask('GET', '/dashboard-stats')).data.claims as Record<string, number>).rejected;
  const before = Number(await rejected());
  await ask('POST', `/claims/${other._id}/submit`, { claimId: 'C-2' });
  await ask('POST', `/claims/${other._id}/deny`, { denialReason: 'Not covered' });
  expect(await rejected()).toBe(before + 1);
  const gone = { status: 409, code: 'INVOICE_REPLACED' };
  expect(await ask('POST', `/claims/${payer._id}/submit`, { claimId: 'C-1' })).toMatchObject(gone);
  expect(await ask('POST', `/invoices/${invoiceId}/payers`, insurer)).toMatchObject(gone);
});

test('money goes back the way it came, and never for an invoice that another one has replaced', async () => {
  const { _id: id } = await invoiced(100);
  await ask('POST', `/invoices/${id}/payments`, { amount: 30, method: 'cash' });
  await ask('POST', `/invoices/${id}/payments`, { amount: 70, method: 'credit_card' });
  expect(await ask('DELETE', `/invoices/${id}`)).toMatchObject({ status: 422 });
  expect(await ask('POST', `/invoices/${id}/refund`, { amount: 90, reason: 'Not done' })).toMatchObject({
    status: 200,
  });
  const { payments } = (await ask('GET', `/invoices/${id}`)).data;
  expect(payments).toContainEqual(
    expect.objectContaining({ amount: -70, kind: 'refund', notes: 'Not done' }),
  );
  const left = new Map<unknown, number>();
  for (const { method, amount } of await paymentsOf(id))
    left.set(method, (left.get(method) ?? 0) + Number(amount));
  expect([...left]).toEqual(
    expect.arrayContaining([
      ['cash', 10],
      ['credit_card', 0],
    ]),
  );
  await world.put('ehr', 'invoices', [{ _id: String(id), status: 'superseded' }]);
  expect(await ask('POST', `/invoices/${id}/refund`, { amount: 10, reason: 'Not done' })).toMatchObject({
    status: 409,
    code: 'INVOICE_REPLACED',
  });
});

test('what the billing office cannot read is kept: the clinic of a visit, and what was credited', async () => {
  const clinic = (await world.records('ehr', 'departments')).find(
    each => each.confidential && each.facilityId === stay.facilityId,
  )!;
  const there = { _id: String(stay._id), departmentId: clinic._id, department: clinic.name };
  await world.put('ehr', 'encounters', [there]);
  const { patientId, _id: encounterId } = stay;
  const lineItems = [{ description: 'HIV viral load', quantity: 1, unitPrice: 90 }];
  const about = { patientId, encounterId, department: '' };
  const { data: bill } = await ask('POST', '/invoices', { ...about, lineItems });
  const [line] = bill.lineItems as Record<string, unknown>[];
  expect(line!.description).toBe('Confidential information');
  const credited = { originalLineItemId: line!.id, description: line!.description, creditAmount: 30 };
  const credit = { originalInvoiceId: bill._id, lineItems: [credited] };
  const { data: note } = await ask('POST', '/credit-notes', credit);

  const kept = async (table: string, { _id }: Record<string, unknown>) =>
    (await world.records('ehr', table)).find(each => each._id === _id);
  expect(await kept('invoices', bill)).toMatchObject({
    departmentId: clinic._id,
    departmentName: clinic.name,
  });
  expect(await kept('credit-notes', note)).toMatchObject({ lineItems: [{ description: 'HIV viral load' }] });
});

test('whoever may decide on a write-off hears of it, and whoever raised it hears the decision', async () => {
  const { _id: invoiceId } = await invoiced(30);
  const { data: writeOff } = await ask('POST', '/write-offs', { invoiceId, amount: 5, reason: 'bad_debt' });
  const admin = await world.signIn('admin');
  const told = async (title: string) =>
    (await world.records('ehr', 'notifications')).find(each => String(each.title).endsWith(title));
  expect(await told('waits for a decision')).toMatchObject({
    message: expect.stringContaining('5.00 of INV-'),
  });
  const decision = { notes: 'She has paid this morning' };
  await askingAs(admin.token)('POST', `/write-offs/${writeOff._id}/reject`, decision);
  expect(await told('is rejected')).toMatchObject({
    recipientUserId: writeOff.raisedBy,
    message: decision.notes,
  });
});

test('why a drawer was short is read by those who look after the money', async () => {
  const { shift, expectedCash } = (await ask('GET', '/cashier-shifts/current')).data;
  const count = { countedCash: Number(expectedCash) - 5, notes: 'Wrong change' };
  await ask('POST', `/cashier-shifts/${(shift as { _id: string })._id}/close`, count);
  const told = (await world.records('ehr', 'notifications')).filter(each =>
    /Wrong change/.test(`${each.message}`),
  );
  expect(told.map(each => each.title)).toContain('Drawer of James Korua: 5.00 short');

  const colleague = (await world.records('ehr', 'cashier-shifts')).find(each => each.status === 'open')!;
  const left = { countedCash: 150, notes: 'Went home ill' };
  await ask('POST', `/cashier-shifts/${colleague._id}/close`, left);
  expect(await world.records('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({
      recipientUserId: colleague.cashierId,
      title: 'James Korua has closed your shift',
      message: expect.stringContaining('Went home ill'),
    }),
  );
});
