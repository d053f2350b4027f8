import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Route } from './kit/routes';
import { type Row, Table } from './kit/table';
import { openWorld, type TestWorld } from './kit/testWorld';
import { type RunningServers, serverRoutes, startServers } from './main';
import { harbour, hilltop } from './sample/facilities';

/** Hospitals know each other, and whoever takes somebody in has to find them and where their records lie. */
const MEANT_TO_BE_OPEN = [
  'GET /facilities/:id',
  'GET /facilities/:id/default-laboratory',
  'GET /referrals/lookups/facilities/:facilityId/departments',
  'POST /patients/:id/activate',
  'POST /patients/:id/facilities',
  'GET /patients/:patientId/record-facilities',
  'GET /data-sharing/patients/:patientId/record-locations',
];

let servers: RunningServers;
let world: TestWorld;
const { get, having } = Table.prototype;

// Its own servers: the test looks on in which tables they search for what an address names.
beforeAll(async () => {
  servers = await startServers();
  process.env.VELTO_SERVERS = servers.address;
  world = await openWorld({ sample: true });
});
afterAll(async () => {
  Object.assign(Table.prototype, { get, having });
  await servers.close();
});

test('whoever works in a second hospital, with all rights there, opens no record of the first by its identifier', async () => {
  const { user } = await world.signIn('doctor2');
  const roles = ['doctor', 'admin', 'head nurse', 'senior pharmacist', 'radiologist', 'billing officer'];
  await world.put('ehr', 'accounts', [{ _id: user.id, roles }]);
  const { token, facilityId } = await world.signIn('doctor2');
  expect(facilityId).toBe(hilltop._id);

  let wanted = '';
  const searched = new Map<string, [table: Table, field: string]>();
  const note = (table: unknown, field: string, value: unknown) => {
    const { name } = table as Table;
    if (wanted && value === wanted) searched.set(`${name}.${field}`, [table as Table, field]);
  };
  Table.prototype.get = function (id) {
    note(this, '_id', id);
    return get.call(this, id) as never;
  };
  Table.prototype.having = function (field, value) {
    note(this, field, value);
    return having.call(this, field, value);
  };

  const { apiBaseUrl: ehr, lisApiBaseUrl: lis, pacsApiBaseUrl: pacs } = world.settings;
  const bases: Record<string, string> = { ehr, lis, pacs };
  const ask = async ({ server, method, path }: Route, id: string) => {
    const address = path.replace(/:\w+/, encodeURIComponent(id)).replace(/:\w+/g, 'another');
    const answer = await fetch(bases[server] + address, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: method === 'GET' ? undefined : '{}',
    });
    return { status: answer.status, text: (await answer.text()).replaceAll(id, '') };
  };

  const patients = await world.records('ehr', 'patients');
  const known = new Set(
    [...patients, ...(await world.records('ehr', 'data-sharing'))]
      .filter(each => JSON.stringify(each).includes(hilltop._id))
      .map(each => each.patientId ?? each._id),
  );
  const isOfFirst = (row: Row) => {
    const text = JSON.stringify(row);
    return text.includes(harbour._id) && !text.includes(hilltop._id) && !known.has(row.patientId ?? row._id);
  };
  const stranger = patients.find(isOfFirst)!;

  const open = new Set<string>();
  let tried = 0;
  const nameOf = ({ method, path }: Route) => `${method} ${path}`;
  const isMeant = (route: Route) => MEANT_TO_BE_OPEN.includes(nameOf(route));
  // Some of those take a patient in, who is then known here.
  const routes = (await serverRoutes()).sort((a, b) => Number(isMeant(a)) - Number(isMeant(b)));
  for (const route of routes) {
    if (!bases[route.server] || !route.path.includes(':') || route.who === 'anybody') continue;
    searched.clear();
    wanted = 'nothing-has-this';
    const nothing = await ask(route, wanted);
    wanted = '';
    for (const [table, field] of searched.values()) {
      if (/^_|^accounts$|^access-/.test(table.name)) continue;
      let row = table.all().find(isOfFirst);
      if (!row && field === '_id')
        row = table.add({ _id: `first ${table.name}`, facilityId: harbour._id, patientId: stranger._id });
      const id = [row?.[field]].flat()[0];
      if (typeof id !== 'string') continue;
      tried += 1;
      const { status, text } = await ask(route, id);
      const isSame = status === nothing.status && text === nothing.text;
      if (![403, 404].includes(status) && !isSame) open.add(nameOf(route));
    }
  }
  expect(tried).toBeGreaterThan(900);
  expect([...open].sort()).toEqual(MEANT_TO_BE_OPEN.toSorted());
});

test('nor does a body or a question: another hospital’s doctor takes over no stay, writes on no record and reads none', async () => {
  const stays = await world.records('ehr', 'encounters');
  const shared = JSON.stringify(await world.records('ehr', 'data-sharing'));
  const patients = await world.records('ehr', 'patients');
  const isStranger = ({ patientId }: Row) =>
    !shared.includes(String(patientId)) &&
    !JSON.stringify(patients.find(({ _id }) => _id === patientId)).includes(hilltop._id);
  const stay = stays.find(
    each => each.facilityId === harbour._id && each.status === 'active' && isStranger(each),
  )!;
  const { patientId } = stay;
  const { token, user } = await world.signIn('doctor2');
  const ask = async (path: string, body?: object, method = body ? 'POST' : 'GET') => {
    const answer = await fetch(world.settings.apiBaseUrl + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    return answer.status;
  };
  const refused: [path: string, body?: object][] = [
    ['/encounters/assign-doctor', { entityType: 'admission', entityId: stay._id, doctorId: user.id }],
    ['/medications/orders', { patientId, medicationName: 'Amoxicillin 500 mg' }],
    ['/appointments', { patientId, scheduledDate: new Date().toISOString() }],
    [`/custom-forms/fill/available?touchpoint=ipd.daily&patientId=${patientId}`],
    [`/medications/prescribing/suggestions?icdCode=J18&patientId=${patientId}`],
    [`/clinical-forms/INVESTIGATION_RESULT_SHEET/context?patientId=${patientId}`],
    [`/clinical-forms/INVESTIGATION_RESULT_SHEET/instances?patientId=${patientId}`],
    [`/clinical-forms/INVESTIGATION_RESULT_SHEET/print?patientId=${patientId}`],
    ['/clinical-forms/INVESTIGATION_RESULT_SHEET/instances', { patientId }],
  ];
  for (const [path, body] of refused) expect([path, await ask(path, body)]).toEqual([path, 404]);

  expect(await ask(`/access-control/staff?facilityId=${harbour._id}`)).toBe(403);

  // Nor does anything that is theirs come to lie there.
  expect(await ask('/pharmacy/suppliers', { name: 'Hill Medical' })).toBe(200);
  const supplier = async () =>
    (await world.records('ehr', 'suppliers')).find(each => each.name === 'Hill Medical')!;
  const { _id, facilityId } = await supplier();
  expect(await ask(`/pharmacy/suppliers/${_id}`, { phone: '1', facilityId: harbour._id }, 'PATCH')).toBe(200);
  expect(await supplier()).toMatchObject({ phone: '1', facilityId });

  // Whoever comes in an emergency is taken in, which can be looked up.
  expect(await ask('/emergency', { patientId, chiefComplaint: 'Chest pain' })).toBe(201);
  expect(await ask(`/patients/${patientId}`)).toBe(200);
  const trail = await world.records('ehr', 'activity-log');
  expect(trail.find(each => each.resourceId === patientId && each.userId === user.id)).toMatchObject({
    facilityId: hilltop._id,
    resource: 'Patient of another facility',
  });
});

/** On these screens somebody picks the patient anew. */
const PICKS_PATIENT = ['PATCH /invoicing/invoices/:id', 'PATCH /document-ocr/:id/purpose'];

test('no request turns a record that it names into another patient’s or another hospital’s', async () => {
  const { token, facilityId, user } = await world.signIn('nurse');
  const roles = ['doctor', 'admin', 'head nurse', 'senior pharmacist', 'radiologist', 'billing officer'];
  await world.put('ehr', 'accounts', [{ _id: user.id, roles }]);
  const found = new Set<Table>();
  Table.prototype.get = function (id) {
    if (id === 'nothing-has-this') found.add(this as unknown as Table);
    return get.call(this, id) as never;
  };
  const patients = (await world.records('ehr', 'patients')).filter(
    each => each.facilityId === facilityId && !each.isDeceased,
  );
  const moved = new Set<string>();
  let taken = 0;
  for (const { server, method, path } of await serverRoutes()) {
    if (server !== 'ehr' || ['GET', 'DELETE'].includes(method) || !path.includes(':')) continue;
    const send = async (id: string, body: object) => {
      const address = path.replace(/:\w+/, encodeURIComponent(id)).replace(/:\w+/g, 'another');
      const { ok } = await fetch(world.settings.apiBaseUrl + address, {
        method,
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
        body: JSON.stringify(body),
      });
      if (ok) taken += 1;
    };
    found.clear();
    await send('nothing-has-this', {});
    for (const table of found) {
      const own = table.all().filter(row => row.patientId && row.facilityId === facilityId);
      // One in each state, or most steps would be refused.
      for (const row of new Map(own.map(each => [each.status, each])).values()) {
        const { _id, id, createdAt, updatedAt, status, ...kept } = row;
        const other = patients.find(each => each._id !== row.patientId)!._id;
        const foreign = { patientId: other, facilityId: hilltop._id };
        for (const body of [foreign, { ...kept, ...foreign }]) {
          await send(_id, body);
          const after = get.call(table, _id) as Row | undefined;
          if (after?.patientId === other || after?.facilityId === hilltop._id) moved.add(`${method} ${path}`);
        }
      }
    }
  }
  expect(taken).toBeGreaterThan(300);
  expect([...moved].sort()).toEqual(PICKS_PATIENT.toSorted());
});

test('no change turns a medicine, a stay or a finding into another patient’s', async () => {
  const { token, facilityId } = await world.signIn('doctor');
  const isHere = (each: Row) => each.facilityId === facilityId;
  const orders = (await world.records('ehr', 'orders')).filter(isHere);
  const order = orders.find(each => each.kind === 'medication' && each.status === 'active')!;
  const stays = (await world.records('ehr', 'encounters')).filter(isHere);
  const stay = stays.find(each => each.type === 'IPD' && each.status === 'active')!;
  const [finding] = (await world.records('ehr', 'critical-results')).filter(isHere);
  const other = stays.find(each => ![order, stay, finding].some(row => row?.patientId === each.patientId))!;
  const changed: [table: string, row: Row, path: string, body: object][] = [
    ['orders', order, `/medications/orders/${order._id}`, { notes: 'With food' }],
    ['critical-results', finding!, `/external-diagnostics/items/${finding!._id}/critical-ack`, {}],
    ['encounters', stay, `/inpatient/admissions/${stay._id}/discharge`, { dischargeOutcome: 'discharged' }],
  ];
  for (const [table, row, path, body] of changed) {
    const answer = await fetch(world.settings.apiBaseUrl + path, {
      method: 'PATCH',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ ...body, patientId: other.patientId, facilityId: hilltop._id }),
    });
    expect([path, answer.status]).toEqual([path, 200]);
    const after = (await world.records('ehr', table)).find(({ _id }) => _id === row._id);
    expect(after).toMatchObject({ patientId: row.patientId, facilityId });
  }
});
