import { beforeEach, expect, test } from 'vitest';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

let world: TestWorld;
beforeEach(async () => {
  world = await openWorld({ sample: true });
});

async function person(as: string) {
  const { token, facilityId, user } = await world.signIn(as);
  const ask = async (method: string, path: string, body?: object) => {
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
    const answer = await fetch(world.settings.apiBaseUrl + path, {
      method,
      headers,
      body: JSON.stringify(body),
    });
    return { status: answer.status, ...(await answer.json()) };
  };
  return { facilityId, id: user.id, ask };
}

test('a right that was taken away is gone at once, and the trail tells who took it', async () => {
  const [admin, nurse] = [await person('admin'), await person('nurse')];
  const path = `/access-control/staff/${nurse.id}/permissions`;
  const permissions = [{ permissionId: 'appointment:read', granted: false }];
  expect((await nurse.ask('PUT', path, { permissions })).status).toBe(403);
  await admin.ask('PUT', path, { permissions });
  const { data } = await nurse.ask('GET', '/access-control/my-permissions');
  expect(data.effectivePermissions).not.toContainEqual(expect.objectContaining({ id: 'appointment:read' }));
  const told = await admin.ask('GET', path);
  expect(told.data.rolePermissions).toContainEqual(expect.objectContaining({ id: 'appointment:read' }));

  const trail = await admin.ask('GET', `/activity-log?resource=Staff%20access&limit=1`);
  expect(trail.data).toMatchObject([
    {
      summary: 'Anna Wari',
      user: { name: 'Grace Kila' },
      changes: [{ field: 'Open Appointments', oldValue: 'as the role has it', newValue: 'denied' }],
    },
  ]);
  const flagged = (await admin.ask('GET', '/activity-log?flagged=true')).data as { flagged?: boolean }[];
  expect(new Set(flagged.map(event => event.flagged))).toEqual(new Set([true]));
  expect((await nurse.ask('GET', '/activity-log')).status).toBe(403);
  expect((await admin.ask('PUT', `/access-control/staff/${admin.id}/permissions`, {})).status).toBe(403);
});

test('records that were opened in an emergency are looked at afterwards: whose, by whom and why', async () => {
  const [admin, doctor, nurse] = [await person('admin'), await person('doctor'), await person('nurse')];
  const [patient] = await world.records('ehr', 'patients');
  const reason = 'Collapsed in the corridor';
  const opened = { action: 'breakglass_view', isBreakglass: true, reason };
  await doctor.ask('POST', '/activity-log', {
    ...opened,
    // Nobody keeps their own visit from being looked at, or lays it to another record.
    flagged: false,
    patientId: 'somebody else',
    resourceType: 'Patient',
    resourceId: patient!._id,
  });
  await nurse.ask('POST', '/nurse/overview/emergency-access', { patientId: patient!._id, reason });
  const { data } = await admin.ask('GET', `/activity-log?flagged=true&patientId=${patient!._id}&limit=2`);
  const whose = { ...opened, patient: { name: patient!.fullName } };
  expect(data).toMatchObject([
    { ...whose, user: { name: 'Anna Wari' }, metadata: { nurseReachAction: 'break_glass' } },
    { ...whose, user: { name: 'Daniel Okuk' } },
  ]);
});

test('the trail tells what a bed cost before', async () => {
  const admin = await person('admin');
  const [bed] = (await world.records('ehr', 'beds')).filter(each => Number(each.dailyRate) > 0);
  await admin.ask('PATCH', `/bed-management/beds/${bed!._id}`, { dailyRate: 555 });
  const { data } = await admin.ask('GET', '/activity-log?resource=Price&limit=1');
  expect(data).toMatchObject([{ changes: [{ oldValue: bed!.dailyRate, newValue: 555 }] }]);
});

test('the trail tells who took a ward or a department away', async () => {
  const admin = await person('admin');
  const made = await admin.ask('POST', '/departments', { name: 'Travel Clinic' });
  await admin.ask('DELETE', `/departments/${made.data._id}`);
  const gone = await admin.ask('GET', '/activity-log?resource=Department&action=delete&limit=1');
  expect(gone.data).toMatchObject([{ summary: 'Travel Clinic', user: { name: 'Grace Kila' } }]);
  const ward = { name: 'Burns Ward', type: 'general' };
  const { data } = await admin.ask('POST', '/bed-management/wards', ward);
  await admin.ask('DELETE', `/bed-management/wards/${data._id}`);
  const trail = await admin.ask('GET', '/activity-log?resource=Ward&limit=2');
  expect(trail.data).toMatchObject([
    { action: 'delete', summary: 'Burns Ward, 0 beds', user: { name: 'Grace Kila' } },
    { action: 'create', summary: 'Burns Ward' },
  ]);
});

test('a conflict is settled once, and on what the record holds by now', async () => {
  const admin = await person('admin');
  const list = await admin.ask('GET', '/offline-sync/conflicts/facility');
  const conflict = list.data.find((each: { entityType: string }) => each.entityType === 'Patient');
  const path = `/offline-sync/conflicts/${conflict._id}`;
  await world.put('ehr', 'patients', [
    {
      ...(await recordOf('patients', conflict.entityId)),
      phoneNumber: '70001111',
      chronicConditions: 'HIV infection',
      occupation: 'HIV counsellor',
    },
  ]);
  // The front desk's device knew neither.
  const unread = { chronicConditions: 'Asthma', occupation: 'Confidential information' };
  const { _id, clientData } = conflict;
  await world.put('ehr', 'offline-sync/conflicts', [{ _id, clientData: { ...clientData, ...unread } }]);
  const wins = { strategy: 'CLIENT_WINS' };
  expect(await admin.ask('POST', `${path}/resolve`, wins)).toMatchObject({
    status: 409,
    code: 'CONFLICT_STALE',
  });
  expect((await admin.ask('GET', path)).data.serverData.phoneNumber).toBe('70001111');
  expect((await admin.ask('POST', `${path}/resolve`, wins)).data).toMatchObject({
    status: 'RESOLVED',
    applyOutcome: 'applied',
    resolvedBy: { name: 'Grace Kila' },
  });
  expect(await recordOf('patients', conflict.entityId)).toMatchObject({
    phoneNumber: '70004444',
    chronicConditions: 'Asthma, HIV infection',
    occupation: 'HIV counsellor',
  });
  expect(await admin.ask('POST', `${path}/resolve`, wins)).toMatchObject({
    status: 409,
    code: 'CONFLICT_ALREADY_RESOLVED',
  });
});

const recordOf = async (table: string, id: string) =>
  (await world.records('ehr', table)).find(each => each._id === id);

test('prescriptions stay where they wait when a hospital gives up its pharmacy', async () => {
  const [admin, doctor] = [await person('admin'), await person('doctor')];
  const { facilityId } = admin;
  await world.put('ehr', 'patients', [{ _id: 'ada', fullName: 'Ada Low', facilityId }]);
  const order = { kind: 'medication', status: 'pending', patientId: 'ada', doctorId: doctor.id, facilityId };
  await world.put(
    'ehr',
    'orders',
    ['Amoxicillin', 'Ibuprofen'].map(medicationName => ({
      ...order,
      _id: medicationName,
      medicationName,
      createdAt: new Date().toISOString(),
    })),
  );
  const waiting = async () => (await admin.ask('GET', '/pharmacy/linked-pharmacy/waiting')).data;
  const { linked } = await waiting();
  expect(linked.movable).toBeGreaterThan(0);
  await admin.ask('DELETE', `/facilities/${admin.facilityId}/linked-pharmacy`);
  expect(await waiting()).toEqual({ linked: null, elsewhere: [linked], unrouted: 0 });
  const back = await admin.ask('POST', '/pharmacy/linked-pharmacy/waiting/return', {
    pharmacyId: linked.pharmacyId,
  });
  expect(back.data).toEqual({ returned: linked.movable, total: linked.movable });
  expect(await waiting()).toEqual({ linked: null, elsewhere: [], unrouted: 0 });
  const told = (await world.records('ehr', 'notifications')).filter(each => each.patientId === 'ada');
  expect(told.filter(each => each.recipientUserId === doctor.id)).toMatchObject([
    { message: expect.stringMatching(/^Ada Low: Amoxicillin, Ibuprofen: /) },
  ]);
});

test('modules are changed by the super admin alone', async () => {
  const [admin, owner] = [await person('admin'), await person('superadmin')];
  const off = { state: 'disabled', reason: 'No staff' };
  expect((await admin.ask('PUT', '/facility-features/me/research', off)).status).toBe(403);
  expect((await owner.ask('PUT', '/facility-features/me/research', off)).data.features).toContainEqual(
    expect.objectContaining({ featureKey: 'research', state: 'disabled' }),
  );
});

test('what the settings say is obeyed: the limit of discounts, outside bills, letterheads', async () => {
  const [admin, cashier] = [await person('admin'), await person('billing')];
  const [patient] = await world.records('ehr', 'patients');
  const facility = `/facilities/${admin.facilityId}`;
  await admin.ask('PATCH', `${facility}/discount-approval-threshold`, { discountApprovalThreshold: 15 });
  const bill = (discountPercentage: number) => ({
    patientId: patient!._id,
    discountPercentage,
    lineItems: [{ description: 'Consultation', quantity: 1, unitPrice: 100, category: 'consultation' }],
  });
  expect((await cashier.ask('POST', '/invoicing/invoices', bill(15))).status).toBe(201);
  expect(await cashier.ask('POST', '/invoicing/invoices', bill(16))).toMatchObject({
    status: 403,
    code: 'DISCOUNT_NEEDS_APPROVAL',
  });
  expect((await admin.ask('POST', '/invoicing/invoices', bill(16))).status).toBe(201);

  const fromLaboratory = async () =>
    (await cashier.ask('GET', '/invoicing/invoices?source=lis&limit=5')).total as number;
  expect(await fromLaboratory()).toBeGreaterThan(0);
  const policy = { lab: { enabled: false, mode: 'view' }, pharmacy: { enabled: true, mode: 'view' } };
  await admin.ask('PUT', '/invoicing/external-invoice-policy', policy);
  expect(await fromLaboratory()).toBe(0);

  // Papers name the number that somebody who works there has mended.
  await cashier.ask('PATCH', `${facility}/contact-details`, { contactPhone1: '325 7000' });
  expect((await cashier.ask('GET', facility)).data).toMatchObject({ phone: '+675 325 7000' });

  const [form] = (await admin.ask('GET', '/clinical-forms')).data;
  await admin.ask('PUT', `/clinical-forms/settings/${form.formCode}`, {
    letterheadName: 'Harbour Maternity',
  });
  const context = await admin.ask(
    'GET',
    `/clinical-forms/${form.formCode}/context?patientId=${patient!._id}`,
  );
  expect(context.data.letterhead.name).toBe('Harbour Maternity');
});
