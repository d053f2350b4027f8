import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { MAINTENANCE_ROUTES, type MaintenanceRoute } from '#areas/maintenance/services/maintenanceRoutes';
import { fillPath } from '#core/kit/paths';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

type Fields = Record<string, unknown>;
type Answer = {
  status: number;
  code?: string;
  message?: string;
  data: Fields & { id: string; number: string };
};
type Person = (route: MaintenanceRoute, ids?: string[], body?: Fields | string) => Promise<Answer>;

let world: TestWorld;
let as: (who: string) => Promise<Person>;

beforeEach(async () => {
  world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  as = async who => {
    const { token } = await world.signIn(who);
    return async (route, ids = [], body = {}) => {
      const [method, path] = MAINTENANCE_ROUTES[route];
      const query = typeof body === 'string' ? body : '';
      const answer = await fetch(world.settings.apiBaseUrl + fillPath(path, ...ids) + query, {
        method: method.toUpperCase(),
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
        ...(method !== 'get' && { body: JSON.stringify(body) }),
      });
      return { ...(await answer.json()), status: answer.status };
    };
  };
});

const TAP = { description: 'Tap runs', location: 'Medical Ward, bathroom 1', departmentName: 'Medical Ward' };
const CARTRIDGE = { name: 'Mixer tap', qty: 4, unit: 'each', unitPrice: 260 };

/** A tap that needs a purchase over the supervisor's limit. */
async function tapWithPurchase(nurse: Person, workshop: Person) {
  const request = (await nurse('createRequest', [], { ...TAP, priority: 'routine' })).data;
  const tom = (await workshop('bootstrap')).data.user as { id: string };
  await workshop('triage', [request.id], { priority: 'urgent', trade: 'Plumbing', inspectorId: tom.id });
  const whole = (await workshop('getRequest', [request.id])).data;
  const [inspection] = whole.inspections as { id: string }[];
  const report = {
    findings: 'Worn out',
    scope: 'New mixers',
    outcome: 'procurement',
    materials: [CARTRIDGE],
  };
  const purchase = (await workshop('completeInspection', [inspection!.id], report)).data
    .procurement as unknown as { id: string };
  return { request, inspection: inspection!, purchase };
}

test('a tap goes its way: reported, inspected, a part bought, repaired, and still a problem', async () => {
  const [nurse, workshop, admin] = [await as('nurse'), await as('maintenance'), await as('admin')];
  const { request, purchase } = await tapWithPurchase(nurse, workshop);
  const road = async () => (await nurse('getRequest', [request.id])).data;
  expect(await road()).toMatchObject({ stage: 'procurement', status: 'waiting_parts', procurements: [] });

  const order = {
    title: 'Fit mixers',
    location: TAP.location,
    priority: 'urgent',
    workRequestId: request.id,
  };
  const issued = (await workshop('issue', [], order)).data;
  expect(issued.status).toBe('waiting_parts');
  expect(await workshop('issue', [], order)).toMatchObject({ code: 'ALREADY_ISSUED' });
  expect(await workshop('startJob', [issued.id])).toMatchObject({ code: 'WAITING_FOR_PARTS' });

  expect((await workshop('sendProcurement', [purchase.id])).data.status).toBe('awaiting_approval');
  expect((await admin('decideProcurement', [purchase.id], { approve: true })).data.status).toBe('approved');
  await workshop('orderProcurement', [purchase.id], { supplierName: 'Ela Hardware' });
  const some = await workshop('receiveGoods', [purchase.id], { lines: [{ id: 'l1', received: 3 }] });
  expect(some.data.status).toBe('part_received');
  const more = await workshop('receiveGoods', [purchase.id], { lines: [{ id: 'l1', received: 3 }] });
  expect(more.code).toBe('MORE_THAN_ORDERED');
  await workshop('receiveGoods', [purchase.id], { lines: [{ id: 'l1', received: 1 }] });

  expect((await road()).stage).toBe('work_order');
  await workshop('startJob', [issued.id]);
  await workshop('completeJob', [issued.id], { workDone: 'Fitted', otherCost: 12.5 });
  expect(await workshop('completeJob', [issued.id], { workDone: 'Again' })).toMatchObject({
    code: 'ALREADY_COMPLETED',
  });
  expect(await road()).toMatchObject({ stage: 'completion', withWho: 'Anna Wari' });

  // The workshop's own notices say which of its lists they are about.
  const told = (await world.records<Fields>('ehr', 'notifications'))
    .filter(({ data }) => !data)
    .map(({ title }) => String(title))
    .filter(title => title.startsWith(`${request.number}:`));
  expect(told.map(title => title.split(': ')[1])).toEqual([
    'somebody comes to look',
    'the work order is issued',
    'parts are ordered',
    'is it fixed?',
  ]);

  await nurse('confirm', [request.id], { fixed: false, note: 'It drips again' });
  expect(await road()).toMatchObject({ stage: 'request', progress: 'Still a problem' });
});

test('nobody agrees to a purchase that has become another one, and only one decision counts', async () => {
  const [nurse, workshop, admin] = [await as('nurse'), await as('maintenance'), await as('admin')];
  const { purchase } = await tapWithPurchase(nurse, workshop);
  const read = (await workshop('sendProcurement', [purchase.id])).data;
  expect(await workshop('decideProcurement', [purchase.id], { approve: true })).toMatchObject({
    code: 'NOT_APPROVER',
  });

  const dearer = { kind: 'materials', lines: [{ ...CARTRIDGE, unitPrice: 900 }], revision: read.revision };
  expect((await workshop('updateProcurement', [purchase.id], dearer)).data.status).toBe('draft');
  await workshop('sendProcurement', [purchase.id]);
  const late = await admin('decideProcurement', [purchase.id], { approve: true, revision: read.revision });
  expect(late.code).toBe('PURCHASE_CHANGED');

  await admin('decideProcurement', [purchase.id], { approve: false, note: 'Too dear' });
  const second = await admin('decideProcurement', [purchase.id], { approve: true });
  expect(second).toMatchObject({ status: 409, code: 'ALREADY_DECIDED' });
  expect(second.message).toContain('Grace Kila');

  // Sent again as it is, it waits anew: nobody has agreed to it.
  const again = (await workshop('sendProcurement', [purchase.id])).data;
  expect(again).toMatchObject({ status: 'awaiting_approval', decidedAt: null, decidedByName: null });
  const open = { kind: 'materials', lines: [{ ...CARTRIDGE, unitPrice: null }] };
  await workshop('updateProcurement', [purchase.id], open);
  expect((await workshop('sendProcurement', [purchase.id])).code).toBe('PRICE_MISSING');
});

test('a technician asks for a part in the middle of a job; only the supervisor sends it', async () => {
  const { username } = (await world.records<{ username: string; roles: string[] }>('ehr', 'accounts')).find(
    ({ roles }) => roles.includes('maintenance technician'),
  )!;
  const [technician, workshop] = [await as(username), await as('maintenance')];
  const wanted = { kind: 'materials', lines: [CARTRIDGE] };
  const { id } = (await technician('createProcurement', [], wanted)).data;
  expect((await technician('updateProcurement', [id], wanted)).status).toBe(200);
  expect((await technician('sendProcurement', [id])).status).toBe(403);
  const theirs = (await workshop('createProcurement', [], wanted)).data;
  expect((await technician('updateProcurement', [theirs.id], wanted)).status).toBe(403);
  expect((await workshop('sendProcurement', [id])).status).toBe(200);
  const told = (await world.records<Fields>('ehr', 'notifications')).map(({ title }) => title);
  expect(told.filter(title => String(title).endsWith('waits to be sent'))).toHaveLength(1);
});

test('work that is sent late is asked about all the same, and not answered by the workshop', async () => {
  const [nurse, workshop] = [await as('nurse'), await as('maintenance')];
  const request = (await nurse('createRequest', [], { ...TAP, priority: 'routine' })).data;
  const job = { title: 'Tap', location: 'Ward', priority: 'routine', workRequestId: request.id };
  const order = (await workshop('issue', [], job)).data;
  const finishedAt = new Date(Date.now() - 5 * 86_400_000).toISOString();
  await workshop('completeJob', [order.id], { workDone: 'New washer', finishedAt });
  expect((await nurse('getRequest', [request.id])).data.stage).toBe('completion');
  expect(await workshop('confirm', [request.id], { fixed: true })).toMatchObject({
    code: 'REQUESTER_ANSWERS',
  });
  expect((await nurse('confirm', [request.id], { fixed: false, note: 'It drips' })).status).toBe(200);
});

test('a part that is on order is not bought twice, and a job takes its parts off the store', async () => {
  const workshop = await as('maintenance');
  const rows = (await workshop('parts')).data.rows as unknown as (Fields & { id: string; balance: number })[];
  const [washer, cartridge] = ['Tap washer, 15 mm', 'Ceramic tap cartridge'].map(
    name => rows.find(each => each.name === name)!,
  );
  const open = (await workshop('reorder', [cartridge!.id])).data;
  expect(open.number).toBe((cartridge!.onOrder as { number: string }).number);
  const first = (await workshop('reorder', [washer!.id])).data;
  expect((await workshop('reorder', [washer!.id])).data.id).toBe(first.id);
  // Of an order that still waits for something else, what has come is used up by now.
  const here = { partId: washer!.id, name: 'Tap washer, 15 mm', qty: 5, received: 5 };
  const lines = [here, { name: 'Hose', qty: 1, received: 0, partId: null }];
  await world.put('ehr', 'maintenance-procurements', [
    { _id: String(first.id), status: 'part_received', lines },
  ]);
  expect((await workshop('reorder', [washer!.id])).data.id).not.toBe(first.id);

  const job = { title: 'Washers', location: 'Laundry', priority: 'routine' };
  const order = (await workshop('issue', [], job)).data;
  const used = [{ partId: washer!.id, qty: 2 }];
  const done = await workshop('completeJob', [order.id], { workDone: 'Done', partsUsed: used });
  expect(done.data.totalCost).toBe(1.6);
  const card = (await workshop('movements', [washer!.id])).data.rows as unknown as Fields[];
  expect(card[0]).toMatchObject({ type: 'issued', quantity: 2, reference: order.number });
  expect(await workshop('move', [washer!.id], { type: 'issued', quantity: -5 })).toMatchObject({
    status: 400,
  });
});

test('what was bought for a request that is cancelled goes into the store', async () => {
  const [nurse, workshop] = [await as('nurse'), await as('maintenance')];
  const balance = async () => {
    const rows = (await workshop('parts')).data.rows as unknown as (Fields & { id: string })[];
    return rows.find(({ name }) => name === 'Tap washer, 15 mm')!;
  };
  const washer = await balance();
  const request = (await nurse('createRequest', [], { ...TAP, priority: 'routine' })).data;
  const lines = [{ partId: washer.id, name: 'Tap washer, 15 mm', qty: 3, unitPrice: 1 }, CARTRIDGE];
  const purchase = (
    await workshop('createProcurement', [], { kind: 'materials', lines, requestId: request.id })
  ).data;
  // All of the washers have come, and the rest was called off.
  const came = (purchase.lines as Fields[]).map((line, at) => ({ ...line, received: at === 0 ? 3 : 0 }));
  await world.put('ehr', 'maintenance-procurements', [
    { _id: purchase.id, status: 'cancelled', lines: came },
  ]);
  expect((await balance()).balance).toBe(washer.balance);
  expect((await workshop('cancelRequest', [request.id], { reason: 'Ward closed' })).status).toBe(200);
  expect((await balance()).balance).toBe(Number(washer.balance) + 3);
});

test('an answer about one repair does not close the next, and a department reads no costs', async () => {
  const [nurse, workshop] = [await as('nurse'), await as('maintenance')];
  const request = (await nurse('createRequest', [], { ...TAP, priority: 'routine' })).data;
  const repair = async () => {
    const job = { title: 'Tap', location: 'Ward', priority: 'routine', workRequestId: request.id };
    const order = (await workshop('issue', [], job)).data;
    await workshop('completeJob', [order.id], { workDone: 'New washer', otherCost: 40 });
  };
  await repair();
  const early = new Date().toISOString();
  await nurse('confirm', [request.id], { fixed: false, note: 'It drips' });
  await repair();
  const late = await nurse('confirm', [request.id], { fixed: true, at: early });
  expect(late.code).toBe('REPAIRED_SINCE');
  const shown = (await nurse('getRequest', [request.id])).data;
  expect(shown.status).toBe('completed');
  expect(JSON.stringify(shown)).not.toContain('totalCost');
  await nurse('confirm', [request.id], { fixed: true });
  expect((await nurse('getRequest', [request.id])).data.confirmedByName).toBe('Anna Wari');
});

test('an import keeps its columns where the first cell of a line is empty', async () => {
  const workshop = await as('maintenance');
  const csv = 'Serial,Name,Location\n,"Pump 3, small",Ward A\n';
  const { preview } = (await workshop('importAssets', [], { csv })).data;
  expect(preview).toMatchObject([{ name: 'Pump 3, small', location: 'Ward A', serial: null }]);
});

test('servicing that is called off comes again, and a moved date makes no second job', async () => {
  const workshop = await as('maintenance');
  type Rows = { rows: (Fields & { id: string })[] };
  const open = async () =>
    ((await workshop('listWorkOrders')).data as unknown as Rows).rows.filter(
      ({ kind, status }) => kind === 'servicing' && !/completed|cancelled/.test(String(status)),
    );
  const planOf = async (id: unknown) =>
    ((await workshop('plans')).data as unknown as Rows).rows.find(each => each.id === id)!;
  const [job] = await open();
  const plan = await planOf(job!.planId);
  const today = ((await workshop('bootstrap')).data.today as { date: string }).date;
  await workshop('updatePlan', [plan.id], { ...plan, nextDue: today });
  expect((await open()).filter(({ planId }) => planId === plan.id)).toMatchObject([{ serviceDue: today }]);

  await workshop('cancelJob', [job!.id], { reason: 'No diesel' });
  expect(String((await planOf(plan.id)).nextDue) > today).toBe(true);
});

test('servicing comes by itself a week before, and its plan moves on once it is done', async () => {
  const workshop = await as('maintenance');
  const { rows } = (await workshop('listWorkOrders')).data as unknown as {
    rows: (Fields & { id: string })[];
  };
  const due = rows.find(({ kind, title }) => kind === 'servicing' && String(title).includes('Generator 2'))!;
  await workshop('completeJob', [due.id], { workDone: 'Ran 30 minutes' });
  const plans = (await workshop('plans')).data.rows as unknown as (Fields & { id: string })[];
  const plan = plans.find(({ id }) => id === due.planId)!;
  const today = (await workshop('bootstrap')).data.today as { date: string };
  expect(String(plan.nextDue) > today.date).toBe(true);
  const again = (await workshop('listWorkOrders')).data.rows as unknown as Fields[];
  expect(again.filter(each => each.planId === plan.id && !each.completedAt)).toHaveLength(1);
});

test('each report of the catalogue is made, and strangers to the workshop get none', async () => {
  const { token } = await world.signIn('maintenance');
  const { MAINTENANCE_REPORT_CATALOGUE } = await import('#areas/maintenance/services/maintenanceWords');
  const made = await Promise.all(
    MAINTENANCE_REPORT_CATALOGUE.map(async ({ key }) => {
      const path = fillPath(MAINTENANCE_ROUTES.reportPdf[1], key);
      const answer = await fetch(world.settings.apiBaseUrl + path, {
        headers: { authorization: `Bearer ${token}` },
      });
      return (await answer.text()).slice(0, 5);
    }),
  );
  expect(new Set(made)).toEqual(new Set(['%PDF-']));
  const nurse = await as('nurse');
  expect((await nurse('reportCsv', ['monthly'])).status).toBe(403);
  expect((await nurse('listRequests')).status).toBe(403);
});

test('papers tell an emergency from a dripping tap, and add hours up as people do', async () => {
  const workshop = await as('maintenance');
  const { token } = await world.signIn('maintenance');
  const paper = async (report: string) => {
    const path = fillPath(MAINTENANCE_ROUTES.reportCsv[1], report);
    const headers = { authorization: `Bearer ${token}` };
    return (await fetch(world.settings.apiBaseUrl + path, { headers })).text();
  };
  const reported = { description: 'Pump stops', location: 'Men’s Ward', priority: 'emergency' };
  const emergencies = async () => {
    const [, row = ''] = /^Emergency,(.*)$/m.exec(await paper('monthly')) ?? [];
    const [requests, inspected = ''] = row.split(',');
    return [requests, ...inspected.split(' of ')].map(Number);
  };
  const [count = 0, inTime = 0, judged = 0] = await emergencies();
  const logged = { ...reported, requestedByName: 'Anna Wari', source: 'phone' };
  const request = (await workshop('logRequest', [], logged)).data;
  const open = await paper('open-jobs');
  expect(open).toContain('Pump stops,Emergency,');
  expect(open.split('\n').find(row => row.startsWith('WO '))).toContain(',Emergency,');

  const tom = (await workshop('bootstrap')).data.user as { id: string };
  await workshop('triage', [request.id], { priority: 'emergency', inspectorId: tom.id });
  const [inspection] = (await workshop('getRequest', [request.id])).data.inspections as { id: string }[];
  const report = { findings: 'Fuse', scope: 'New fuse', outcome: 'work_order' };
  await workshop('completeInspection', [inspection!.id], report);
  expect(await emergencies()).toEqual([count + 1, inTime + 1, judged + 1]);

  for (const hours of [0.1, 0.2]) {
    const job = { title: 'Bulb', location: 'Chapel', priority: 'routine' };
    const { id } = (await workshop('issue', [], job)).data;
    await workshop('completeJob', [id], { workDone: 'Changed', hours, otherCost: hours });
  }
  expect(await paper('costs')).toContain('Chapel,2,0.3,0.3');
});

test('an emergency that was given to somebody who does not go there comes back to the supervisor', async () => {
  const workshop = await as('maintenance');
  const reported = { description: 'Pump stops', location: 'Men’s Ward', priority: 'emergency' };
  const by = { requestedByName: 'Anna Wari', source: 'phone' };
  const { workers } = (await workshop('bootstrap')).data as unknown as { workers: { id: string }[] };
  const texts = async () =>
    ((await workshop('dashboard')).data.attention as { text: string }[]).map(({ text }) => text).join('|');
  const sent = async (minutesAgo: number) => {
    const receivedAt = new Date(Date.now() - minutesAgo * 60_000).toISOString();
    const request = (await workshop('logRequest', [], { ...reported, ...by, receivedAt })).data;
    await workshop('triage', [request.id], { inspectorId: workers[0]!.id });
    return request;
  };
  const [early, late] = [await sent(5), await sent(120)];
  expect(await texts()).not.toContain(early.number);
  expect(await texts()).toContain(`${late.number}: emergency, not inspected yet`);
  const [inspection] = (await workshop('getRequest', [late.id])).data.inspections as { id: string }[];
  await workshop('startInspection', [inspection!.id]);
  expect(await texts()).not.toContain(late.number);
});
