import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Fields } from '../kit/table';
import { openWorld, type TestWorld } from '../kit/testWorld';

let world: TestWorld;
beforeEach(async () => {
  world = await openWorld({ sample: true });
});
afterEach(() => world.close());

/** Calls the laboratory's server as somebody who works there. */
async function as(role: string, server: 'ehr' | 'lis' = 'lis') {
  const { token } = await world.signIn(role, server);
  return async (method: string, path: string, body?: object): Promise<{ status: number } & Fields> => {
    const answer = await fetch(`${world.settings.lisApiBaseUrl}${path}`, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    return { ...((await answer.json().catch(() => ({}))) as Fields), status: answer.status };
  };
}

test('a failed control keeps results back until somebody who may takes it on', async () => {
  const [scientist, manager] = [await as('scientist'), await as('laboratory')];
  const runs = await world.records<Fields>('lis', 'qc-runs');
  const { _id: run, equipmentId, testId } = runs.find(each => each.status === 'failed')!;
  const request = (await world.records<Fields>('lis', 'requests')).find(
    each => each.status === 'in_progress',
  )!;
  const result = {
    _id: 'r1',
    requestId: request._id,
    laboratoryId: request.laboratoryId,
    testId,
    status: 'pending',
  };
  await world.put('lis', 'results', [result]);
  const verify = () => scientist('PATCH', '/laboratory/results/r1/verify', {});
  // Where nobody says which instrument it was, it may have been the one that fails.
  for (const instrument of [undefined, equipmentId]) {
    const values = { values: { result: 5 }, equipmentId: instrument };
    await scientist('PATCH', '/laboratory/results/r1/values', values);
    expect(await verify()).toMatchObject({ status: 409, code: 'REPORTING_BLOCKED' });
  }
  // What was found so far would be lost with its sample.
  const samples = await world.records<Fields>('lis', 'samples');
  const { _id: sample } = samples.find(each => each.requestId === request._id)!;
  expect((await scientist('DELETE', `/laboratory/samples/${String(sample)}`)).status).toBe(409);
  const override = `/laboratory/quality-control/runs/${String(run)}/override`;
  expect((await scientist('POST', override, { overrideReason: 'Calibrated' })).status).toBe(403);
  expect((await manager('POST', override, { overrideReason: ' ' })).status).toBe(400);
  // The author is whoever is signed in, not whom the page names.
  const done = await manager('POST', override, { overrideReason: 'Calibrated', overriddenBy: 'x' });
  expect(done.data).toMatchObject({ status: 'overridden', overriddenByName: 'Steven Aopi' });
  expect((await verify()).status).toBe(200);
  // Somebody answered for that value, not for a worse one after it; yesterday's good run, entered late, frees nothing.
  const measurements = (id: unknown) => `/laboratory/quality-control/runs/${String(id)}/measurements`;
  await scientist('POST', measurements(run), { value: 9999 });
  const {
    _id: _,
    id: _id,
    results: _results,
    status: _status,
    overridden: _o,
    ...same
  } = runs.find(each => each._id === run)!;
  const yesterday = new Date(Date.parse(String(same.runDate)) - 86_400_000).toISOString().slice(0, 10);
  const late = await scientist('POST', '/laboratory/quality-control/runs', { ...same, runDate: yesterday });
  await scientist('POST', measurements((late.data as Fields)._id), { value: same.targetMean });
  expect(await verify()).toMatchObject({ status: 409, code: 'REPORTING_BLOCKED' });
  // Nor does a good value of today that waited for a connection.
  const waited = await scientist('POST', '/laboratory/quality-control/runs', same);
  const before = { value: same.targetMean, measuredAt: new Date(Date.now() - 60_000).toISOString() };
  await scientist('POST', measurements((waited.data as Fields)._id), before);
  expect(await verify()).toMatchObject({
    status: 409,
    message: expect.stringMatching(/has failed\. Repeat it/),
  });
  // Repaired, the instrument is free again: not what it had measured before.
  const repaired = await scientist('POST', '/laboratory/quality-control/runs', same);
  await scientist('POST', measurements((repaired.data as Fields)._id), { value: same.targetMean });
  const state = `/laboratory/quality-control/reporting-status?equipmentId=${equipmentId}&testId=${testId}`;
  expect(await scientist('GET', state)).toMatchObject({ data: { blocked: false } });
  expect(await verify()).toMatchObject({ status: 409, message: expect.stringMatching(/Measure it again/) });
  // Whoever goes on in the former run finds another failure.
  await scientist('POST', measurements(run), { value: 9999 });
  expect(await scientist('GET', state)).toMatchObject({ data: { blocked: true } });
  await scientist('POST', measurements((repaired.data as Fields)._id), { value: same.targetMean });
  // Verified before it failed, a result is still here.
  const { facilityId } = await world.signIn('doctor');
  const held = { status: 'completed', requestingFacilityId: facilityId, tests: [{ _id: testId }] };
  await world.put('lis', 'requests', [{ _id: String(request._id), ...held }]);
  const path = `/laboratory/requests/${String(request._id)}`;
  expect(await scientist('PATCH', `${path}/dispatch`, {})).toMatchObject({
    status: 409,
    code: 'REPORTING_BLOCKED',
  });
  expect(await scientist('GET', `${path}/report`)).toMatchObject({ data: { tests: [{ value: 5 }] } });
  const doctor = await as('doctor', 'ehr');
  expect(await doctor('GET', `${path}/report`)).toMatchObject({ data: { tests: [] } });
  const save = async (more?: object) => {
    const measured = { values: { result: 5 }, equipmentId, ...more };
    return (await scientist('PATCH', '/laboratory/results/r1/values', measured)).data as Fields;
  };
  const { resultedAt } = await save();
  expect((await verify()).status).toBe(200);
  // A later hour would free what is found to be wrong afterwards.
  expect((await save({ notes: 'Haemolysed' })).resultedAt).toBe(resultedAt);
});

test('the failed control of a value also keeps back the panels that hold it', async () => {
  const scientist = await as('scientist');
  const [tests, runs, requests] = await Promise.all(
    ['master-tests', 'qc-runs', 'requests'].map(name => world.records<Fields>('lis', name)),
  );
  const idOf = (code: string) => tests!.find(each => each.testCode === code)!._id;
  const { _id: requestId, laboratoryId } = requests!.find(each => each.status === 'in_progress')!;
  const failed = runs!.find(each => each.status === 'failed')!;
  await world.put('lis', 'qc-runs', [
    { ...failed, _id: 'k', testId: idOf('K'), testName: 'Potassium', runDate: '2999-01-01' },
  ]);
  const result = { requestId, laboratoryId, status: 'entered', equipmentId: failed.equipmentId };
  await world.put('lis', 'results', [
    { ...result, _id: 'panel', testId: idOf('UE'), values: { potassium: 4 } },
    {
      ...result,
      _id: 'elsewhere',
      testId: idOf('UE'),
      values: { potassium: 4 },
      equipmentId: 'other',
      doubtedBy: 'k',
    },
    { ...result, _id: 'urea', testId: idOf('UREA'), values: { result: 4 } },
  ]);
  const verify = (id: string) => scientist('PATCH', `/laboratory/results/${id}/verify`, {});
  expect(await verify('panel')).toMatchObject({ status: 409, code: 'REPORTING_BLOCKED' });
  expect((await verify('elsewhere')).status).toBe(200);
  // Told before that it may be wrong, the ward hears what was found on another instrument.
  expect(await world.records<Fields>('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({ title: 'Laboratory result confirmed' }),
  );
  expect((await verify('urea')).status).toBe(200);
});

test('a failed control is told once to whoever got results since the last good one', async () => {
  const scientist = await as('scientist');
  const { user, facilityId } = await world.signIn('doctor');
  const { _id: testId } = (await world.records<Fields>('lis', 'master-tests')).find(
    each => each.testCode === 'K',
  )!;
  const [{ laboratoryId }] = (await world.records<Fields>('lis', 'qc-runs')) as [Fields];
  const at = (hour: number) => `2026-03-02T${hour}:00:00.000Z`;
  const same = { laboratoryId, equipmentId: 'analyser', testId, testName: 'Potassium' };
  const control = { targetMean: 4, targetSd: 0.1, status: 'passed', runDate: '2026-03-02' };
  const good = { value: 4, flagged: false, measuredAt: at(11) };
  await world.put('lis', 'qc-runs', [{ _id: 'k', ...same, ...control, results: [good] }]);
  const sent = { laboratoryId, requestingFacilityId: facilityId, doctorId: user.id, dispatchedAt: at(12) };
  await world.put('lis', 'requests', [
    { _id: 'before', ...sent, patientName: 'Ruth Before' },
    { _id: 'after', ...sent, patientName: 'Eric After' },
  ]);
  const result = { ...same, status: 'verified', values: { result: 4 } };
  await world.put('lis', 'results', [
    { _id: 'r1', ...result, requestId: 'before', resultedAt: at(10) },
    { _id: 'r2', ...result, requestId: 'after', resultedAt: at(12) },
  ]);
  const run = '/laboratory/quality-control/runs/k';
  for (const value of [9, 9]) await scientist('POST', `${run}/measurements`, { value });
  const told = (await world.records<Fields>('ehr', 'notifications')).filter(({ message }) =>
    /^(Ruth Before|Eric After)/.test(String(message)),
  );
  expect(told).toMatchObject([
    {
      recipientUserId: user.id,
      message: 'Eric After: Potassium may be wrong: the control of Potassium has failed',
    },
  ]);
  const { data } = await scientist('GET', `${run}/chart`);
  const { doubted } = data as { doubted: Fields[] };
  expect(doubted.map(({ _id }) => _id)).toContain('r2');
  expect(doubted.map(({ _id }) => _id)).not.toContain('r1');
  // Who opens the report later has read no notice.
  const doctor = await as('doctor', 'ehr');
  for (const [request, isDoubtful] of [
    ['before', false],
    ['after', true],
  ])
    expect((await doctor('GET', `/laboratory/requests/${request}/report`)).data).toMatchObject({
      tests: [{ value: 4, isDoubtful }],
    });

  // Good in another run, it fails once more in the former one: what was found in between is told, too.
  const now = new Date().toISOString();
  const repaired = { _id: 'repaired', ...same, ...control, results: [{ ...good, measuredAt: now }] };
  await world.put('lis', 'qc-runs', [repaired]);
  await world.put('lis', 'requests', [{ _id: 'between', ...sent, patientName: 'Ada Between' }]);
  await world.put('lis', 'results', [{ _id: 'r3', ...result, requestId: 'between', resultedAt: now }]);
  await scientist('POST', `${run}/measurements`, { value: 9 });
  expect(await world.records<Fields>('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({ message: expect.stringMatching(/^Ada Between: Potassium may be wrong/) }),
  );
  // Whoever answers for the values answers to the ward, too.
  const manager = await as('laboratory');
  await manager('POST', `${run}/override`, { overrideReason: 'The control had expired' });
  const confirmed = (await world.records<Fields>('ehr', 'notifications')).filter(
    ({ title }) => title === 'Laboratory result confirmed',
  );
  expect(confirmed.map(({ message }) => String(message).split(':')[0]).sort()).toEqual([
    'Ada Between',
    'Eric After',
  ]);
});

test('work is billed once, and nobody pays more than is owed', async () => {
  const call = await as('scientist');
  const open = (await call('GET', '/laboratory/invoices/billable-requests')).data as Fields[];
  const { id, patientFhirId, tests } = open.find(each => each.status === 'completed')!;
  const [first] = tests as Fields[];
  const invoice = {
    patientFhirId,
    requestIds: [id],
    priceOverrides: [{ requestId: id, testCode: first!.testCode, unitPrice: 0 }],
    taxPercentage: 10,
  };
  // Defined at nothing, a test has no price yet: whoever bills it says what it costs, or that it is free.
  await world.put('lis', 'master-tests', [{ _id: first!._id, price: 0 }]);
  const { priceOverrides: _, ...unpriced } = invoice;
  expect(await call('POST', '/laboratory/invoices', unpriced)).toMatchObject({
    status: 422,
    code: 'PRICE_MISSING',
  });
  const written = await call('POST', '/laboratory/invoices', invoice);
  const others = (tests as Fields[]).slice(1).reduce((sum, { price }) => sum + Number(price), 0);
  const { _id, totalAmount } = written.data as { _id: string; totalAmount: number };
  expect(totalAmount).toBeCloseTo(others * 1.1);
  expect((await call('POST', '/laboratory/invoices', invoice)).status).toBe(409);
  const payments = `/laboratory/invoices/${_id}/payments`;
  const tooMuch = { amount: totalAmount + 1, paymentMethod: 'cash' };
  expect(await call('POST', payments, tooMuch)).toMatchObject({ status: 422 });
});

test('whoever works at the reception takes samples in, and enters no results', async () => {
  const manager = await as('laboratory');
  const body = { email: 'desk@velto.example', firstName: 'Agnes', role: 'RECEPTIONIST' };
  expect((await manager('POST', '/staff/invite', body)).status).toBeLessThan(300);
  const desk = await as('desk');
  const [result] = await world.records<Fields>('lis', 'results');
  expect(await desk('GET', '/laboratory/incoming-requests')).toMatchObject({ status: 200 });
  expect(await desk('PATCH', `/laboratory/results/${result!._id}/verify`, {})).toMatchObject({
    status: 403,
    code: 'NO_RIGHT',
  });
});
