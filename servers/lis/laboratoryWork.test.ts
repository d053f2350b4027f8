/*
 * Runs the laboratory API and the health record API against a sample world and checks what the one
 * does to the records of the other. A test signs in, drives a laboratory request or result over
 * HTTP, then reads the stored records of 'lis' or 'ehr' to see the effects that no reply shows:
 * notifications, critical results, charges, orders. Fixtures go straight into the stores where no
 * call is needed to make them. World and scientist are shared variables, renewed before each test,
 * so tests do not see one another's changes. Within a test the order of calls matters, because a
 * request moves through states and refuses steps that come too early or twice.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Held, openWorld, type SignedIn, type TestWorld } from '../kit/testWorld';
import { masterTestId } from '../sample/laboratory';

let world: TestWorld;
let scientist: SignedIn;

// The world has to be open before anybody can sign in to it. The scientist belongs to this world
// alone, so a token kept from an earlier test would be of no use here.
beforeEach(async () => {
  world = await openWorld({ sample: true });
  scientist = await world.signIn('scientist', 'lis');
});
afterEach(() => world.close());

/**
 * Crossing with Record<string, never> lets a property of data be handed on as whatever type the
 * caller needs, without a cast. Where the reply is a list, the tests have to cast through unknown
 * instead.
 */
type Reply = { status: number; data: Held & Record<string, never>; message?: string };

/**
 * A refusal does not throw: the status comes back for the test to compare, so a setup call whose
 * reply is ignored can fail unnoticed until a later expectation. The default for who is read at
 * call time, which is why it is the scientist of the running test.
 */
async function ask(method: string, path: string, body?: object, who = scientist): Promise<Reply> {
  // A call without a body passes undefined on, which fetch needs for GET, as it throws when a GET
  // carries a body.
  const response = await fetch(world.settings.lisApiBaseUrl + path, {
    method,
    headers: { authorization: `Bearer ${who.token}`, 'content-type': 'application/json' },
    body: body && JSON.stringify(body),
  });
  const { data, message } = await response.json();
  return { status: response.status, data, message };
}

/**
 * Reads the store and not the API, so it also sees requests that the scientist may no longer open.
 * The result is asserted to exist: without a match, the test breaks at the first property it
 * reads.
 */
const find = async (fits: (request: Held) => boolean) =>
  (await world.records('lis', 'requests')).find(each => fits(each))!;

test('a request goes from the ward to the doctor, and each step happens once', async () => {
  const doctor = await world.signIn('doctor');
  const [patient] = await world.records('ehr', 'patients');
  const ordered = await fetch(`${world.settings.apiBaseUrl}/patients/${patient!._id}/lab-orders`, {
    method: 'POST',
    headers: { authorization: `Bearer ${doctor.token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ testCodes: ['K'], priority: 'stat' }),
  });
  // The order in the health records and the request in the laboratory share this id, so one value
  // serves for both sides down to the end of the test.
  const { _id } = (await ordered.json()).data;
  const at = `/laboratory/requests/${_id}`;
  const phlebotomist = await world.signIn('phlebotomist', 'lis');
  // The phlebotomist is signed in to the laboratory but may not approve. The 409 on the next line
  // shows that the refused call also left the request unapproved.
  expect((await ask('PATCH', `${at}/approve`, {}, phlebotomist)).status).toBe(403);
  expect((await ask('POST', `${at}/collect-sample`, { barcode: 'x', sampleType: 'Serum' })).status).toBe(409);
  await ask('PATCH', `${at}/approve`, {});
  const sample = { barcode: 'LAB1', sampleType: 'Serum' };
  expect((await ask('POST', `${at}/collect-sample`, sample)).data).toMatchObject({
    status: 'sample_collected',
  });
  // The barcode differs, so this is a second sample and not the first one sent again. It is
  // refused because the request has already moved on to sample_collected.
  expect((await ask('POST', `${at}/collect-sample`, { ...sample, barcode: 'LAB2' })).status).toBe(409);

  // The results exist once the sample is collected. One test code was ordered, so the first entry
  // is the potassium result.
  const [result] = (await ask('GET', `${at}/results`)).data as unknown as Held[];
  const saved = await ask('PATCH', `/laboratory/results/${result!._id}/values`, { values: { result: 6.8 } });
  expect(saved.data).toMatchObject({
    isCritical: true,
    fieldFlags: { result: { isCritical: true, flag: 'CRITICAL HIGH' } },
  });
  // The critical result on the ward's side carries the id of the laboratory result; the
  // acknowledgement below is addressed with that same id.
  expect(await world.records('ehr', 'critical-results')).toContainEqual(
    expect.objectContaining({ _id: result!._id, doctorId: doctor.user.id, value: '6.8 mmol/L' }),
  );
  // The ward acts on it, and has to hear at once that it was a slip.
  const takeNote = () =>
    fetch(`${world.settings.apiBaseUrl}/dashboard/alerts/${result!._id}/acknowledge`, {
      method: 'PATCH',
      headers: { authorization: `Bearer ${doctor.token}` },
    });
  await takeNote();
  const value = (found: number) =>
    ask('PATCH', `/laboratory/results/${result!._id}/values`, { values: { result: found } });
  await value(4.1);
  expect(await world.records('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({
      recipientUserId: doctor.user.id,
      title: 'Corrected laboratory result',
      message: expect.stringMatching(/Potassium 4.1 mmol\/L \(6.8 mmol\/L was wrong\)/),
    }),
  );
  // The second round needs 6.8 back in place and acknowledged anew, so that 2.1 replaces a value
  // on which the ward has acted. The message then has to name 6.8 as wrong although 2.1 is no
  // normal value either.
  await value(6.8);
  // Dangerous in another way, it is no effect of what was done against the first one.
  await takeNote();
  await value(2.1);
  expect(await world.records('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({ message: expect.stringMatching(/Potassium 2.1 .*\(6.8 mmol\/L was wrong\)/) }),
  );
  // 6.8 is also the value that the report and the chart are compared with at the end, so it has to
  // be the last one saved.
  await value(6.8);
  // Verified and saved again, it is no finished order any more.
  await ask('PATCH', `/laboratory/results/${result!._id}/verify`, {});
  await value(6.8);
  expect((await world.records('ehr', 'orders')).find(each => each._id === _id)?.status).toBe('in_progress');

  // At this point the value was saved after its verification and nobody was told by telephone.
  // Dispatch is refused in that state and goes through after the two calls below.
  expect((await ask('PATCH', `${at}/dispatch`, {})).status).toBe(409);
  const call = { notifiedTo: 'Sister Kila', method: 'phone', notes: 'Insulin is being drawn up' };
  await ask('POST', `/laboratory/results/${result!._id}/notify-doctor`, call);
  await ask('PATCH', `/laboratory/results/${result!._id}/verify`, {});
  expect((await ask('PATCH', `${at}/dispatch`, { method: 'fhir' })).status).toBe(200);
  // A repeated dispatch answers 400 with a message, unlike the 409 for a step that comes too
  // early.
  const again = await ask('PATCH', `${at}/dispatch`, { method: 'fhir' });
  expect([again.status, again.message]).toEqual([400, 'This result was already dispatched']);
  // The doctor's own token opens the report, looked up by the id of the order and not by one of
  // the laboratory.
  const report = await ask('GET', `/laboratory/reports/by-fhir/${_id}`, undefined, doctor);
  // Used twice, for the report and for the chart, so both have to show the same value, flag and
  // record of the call.
  const found = { testName: 'Potassium', value: 6.8, flag: 'critical', criticalNotification: call };
  expect(report.data.tests).toMatchObject([found]);
  // Sent twice, it was done once.
  const charged = (await world.records('ehr', 'charge-items')).filter(each => each.sourceId === `${_id} K`);
  expect(charged).toMatchObject([{ category: 'laboratory', description: 'Potassium', status: 'posted' }]);
  // The patient's chart reads its latest results there.
  const history = `${world.settings.apiBaseUrl}/patient-medical-history/${patient!._id}/lab-results`;
  const chart = await fetch(history, { headers: { authorization: `Bearer ${doctor.token}` } });
  expect((await chart.json()).data[0]).toMatchObject(found);
});

test('whoever takes the blood of a walk-in reads the allergies that the counter has asked for', async () => {
  const [like] = await world.records('lis', 'requests');
  const [walkIn] = await world.put('lis', 'patients', [
    { firstName: 'Ana', lastName: 'Vagi', dateOfBirth: '1990-04-05', allergies: ['Latex'] },
  ]);
  // A sample request is copied with another id and patient, so everything else about it stays
  // plausible. The patient exists only in the laboratory's store.
  await world.put('lis', 'requests', [{ ...like, _id: 'walk-in', patientId: walkIn!._id }]);
  const { data } = await ask('GET', '/laboratory/requests/walk-in/patient');
  expect(data).toMatchObject({ name: 'Ana Vagi', allergies: ['Latex'] });
});

/**
 * The walk-in as the laboratory registers them. Each row below changes some of these fields in the
 * health record, so a row shows just what differs between the two.
 */
const SIONE = { firstName: 'Sione', lastName: "Tu'ipulotu", dateOfBirth: '1990-05-01', gender: 'male' };
test.each([
  ['the family name first, without its mark', { ...SIONE, firstName: 'Tuipulotu', lastName: 'SIONE' }, 200],
  ['a guessed age', { ...SIONE, dateOfBirth: '1988-01-01', dateOfBirthEstimated: true }, 200],
  ['another name, and the same card', { ...SIONE, firstName: 'John', nationalId: 'NID 40-118' }, 200],
  ['the father of the same name', { ...SIONE, dateOfBirth: '1961-02-03' }, 422],
  ['the wife, who has the same phone', { ...SIONE, firstName: 'Ana', gender: 'female' }, 422],
])('results of a walk-in come into no record of another person: %s', async (_, record, status) => {
  const phoneNumber = '70001122';
  await world.put('ehr', 'patients', [{ ...record, _id: 'known', veltoId: 'VEL-7', phoneNumber }]);
  const walkIn = { ...SIONE, phoneNumber, nationalId: 'NID40118' };
  const { _id } = (await ask('POST', '/laboratory/patients', walkIn)).data;
  // A bare request is enough here: the test only follows whose patientId it carries.
  await world.put('lis', 'requests', [{ _id: 'asked', patientId: _id }]);
  const linked = await ask('PATCH', `/laboratory/patients/${_id}`, { veltoId: 'VEL-7' });
  expect(linked.status).toBe(status);
  // A link that is accepted moves the existing request from the laboratory's patient to the health
  // record. On 422 the request stays where it was, so a refusal may not leave half of the work
  // done.
  expect((await find(each => each._id === 'asked')).patientId).toBe(status === 200 ? 'known' : _id);
  // Nor is a copy of the record made for whoever has another name.
  const copied = await ask('POST', '/laboratory/patients', { ...walkIn, veltoId: 'VEL-7' });
  // Creating answers with another success code than linking, so anything below 300 counts as
  // accepted.
  expect(copied.status < 300).toBe(status === 200);
});

test('a newborn without a first name is found in the health records and taken on', async () => {
  // Today's date in UTC; the same string is stored, searched for and sent, so the three cannot
  // disagree.
  const dateOfBirth = new Date().toISOString().slice(0, 10);
  const born = { lastName: 'Quanimo', dateOfBirth, gender: 'female', veltoId: 'VEL-8' };
  await world.put('ehr', 'patients', [{ ...born, _id: 'baby', fullName: 'Baby of Zelda Quanimo' }]);
  // The first name searched for stands only inside fullName, as the record has no firstName to
  // compare with.
  const named = new URLSearchParams({ firstName: 'Zelda', lastName: 'Quanimo', dateOfBirth });
  const known = await fetch(`${world.settings.apiBaseUrl}/patients/global-lookup?${named}`, {
    headers: { authorization: `Bearer ${scientist.token}` },
  });
  expect((await known.json()).data).toMatchObject([{ _id: 'baby' }]);
  // The call sends no fullName, so the one in the reply must have been taken from the health
  // record found through veltoId.
  const taken = await ask('POST', '/laboratory/patients', { ...born, firstName: '' });
  // Twins have no other name than this.
  const baby = { fhirPatientId: 'baby', fullName: 'Baby of Zelda Quanimo' };
  expect(taken).toMatchObject({ status: 201, data: baby });
  const { data } = await ask('GET', '/laboratory/patients?search=zelda%20quanimo');
  expect(data).toMatchObject([baby]);
});

test('an allergy that comes with the results of a walk-in is told to whoever prescribed a medicine against it', async () => {
  const { user, facilityId } = await world.signIn('doctor');
  await world.put('ehr', 'patients', [{ ...SIONE, _id: 'known', veltoId: 'VEL-7', facilityId }]);
  const order = { kind: 'medication', patientId: 'known', facilityId, doctorId: user.id, status: 'active' };
  await world.put('ehr', 'orders', [{ ...order, _id: 'o', medicationName: 'Amoxicillin' }]);
  // The allergy is given to the laboratory only, and names the group of medicines and not the one
  // prescribed. The health record learns of it through the link made next.
  const { _id } = (await ask('POST', '/laboratory/patients', { ...SIONE, allergies: ['Penicillin'] })).data;
  await ask('PATCH', `/laboratory/patients/${_id}`, { veltoId: 'VEL-7' });
  const told = (await world.records<Held>('ehr', 'notifications')).filter(each => each.patientId === 'known');
  expect(told).toContainEqual(
    expect.objectContaining({ recipientUserId: user.id, title: 'Allergy to a running medicine' }),
  );
});

test('a request that is referred belongs to the other laboratory, with its own catalogue', async () => {
  // Only a pending request that is not external yet will do for a referral.
  const { _id } = await find(each => each.status === 'pending' && !each.isExternal);
  const [target] = (await ask('GET', '/laboratory/referral-targets')).data as unknown as Held[];
  await ask('PATCH', `/laboratory/requests/${_id}/refer-out`, { targetLaboratoryId: target!._id });
  // The answer is 404 and not 403: for the laboratory that sent it away, the request is no longer
  // there. The store still holds it, under the target's id.
  expect((await ask('PATCH', `/laboratory/requests/${_id}/approve`, {})).status).toBe(404);
  expect(await find(each => each._id === _id)).toMatchObject({
    laboratoryId: target!._id,
    referredFromLaboratoryName: 'Harbour Laboratory',
  });
  expect((await ask('GET', `/catalog/tests?laboratoryId=${target!._id}`)).data).toEqual([]);
});

test('what was found in a refused sample is true of nobody; each critical value of a panel is told', async () => {
  const { _id } = await find(
    each => each.status === 'sample_collected' && JSON.stringify(each.tests).includes('Full blood count'),
  );
  const results = (await ask('GET', `/laboratory/requests/${_id}/results`)).data as unknown as Held[];
  const panel = results.find(each => each.testCode === 'FBC')!;
  // Taken by position, so this relies on the sample panel defining haemoglobin, cells and
  // platelets in that order.
  const [haemoglobin, cells, platelets] = (
    panel.test as { fieldDefinitions: { fieldName: string }[] }
  ).fieldDefinitions.map(({ fieldName }) => fieldName);
  // Two of three are critical: 5 lies below the threshold of 7 and 1200 above that of 1000, while
  // 6 for the cells must raise nothing. The list is compared by length too, so a third row would
  // fail.
  const values = { [haemoglobin!]: 5, [cells!]: 6, [platelets!]: 1200 };
  await ask('PATCH', `/laboratory/results/${panel._id}/values`, { values });
  // Narrowed to this request, since the list covers the whole laboratory.
  const open = async () =>
    ((await ask('GET', '/laboratory/results/critical-values')).data as unknown as Held[]).filter(
      each => each.requestId === _id,
    );
  expect(await open()).toMatchObject([
    { testName: 'Haemoglobin', criticality: 'low', thresholdValue: 7 },
    { testName: 'Platelets', criticality: 'high', thresholdValue: 1000 },
  ]);

  const refused = { condition: 'clotted', reason: 'Flush the line first.' };
  await ask('PATCH', `/laboratory/requests/${_id}/reject-specimen`, refused);
  const told = (await world.records('ehr', 'notifications')).map(({ message }) => String(message));
  // The reason already ends in a full stop, and the message must not double it before it goes on.
  expect(told.some(text => text.includes('Reason: clotted. Flush the line first. Another one'))).toBe(true);
  // Whoever heard of them has to be told that they do not count.
  expect(await open()).toMatchObject([
    { testName: 'Haemoglobin', correctedFrom: 5 },
    { testName: 'Platelets', correctedFrom: 1200 },
  ]);
  // With the sample refused there is no new value, so the key itself has to be absent;
  // correctedFrom alone says what no longer counts.
  expect((await open()).some(each => 'value' in each)).toBe(false);
  // Back at approved, the request can take another sample, since that is the state from which
  // collecting is allowed.
  expect(await find(each => each._id === _id)).toMatchObject({ status: 'approved', specimenRejected: true });
  // One call about the panel clears both rows, as they belong to the same result.
  await ask('POST', `/laboratory/results/${panel._id}/notify-doctor`, { notifiedTo: 'Ward 3' });
  expect(await open()).toEqual([]);
});

test.each(['has left', 'is on leave'])(
  'the laboratory is told whom to ring where the doctor who ordered %s',
  async how => {
    const { _id, doctorId, requestingClinicianName } = await find(
      each => each.status === 'sample_collected' && JSON.stringify(each.tests).includes('"K"'),
    );
    // The dates span centuries, so the leave covers whatever day the test runs on.
    const leave = { staffId: doctorId, status: 'approved', startDate: '2000-01-01', endDate: '2999-12-31' };
    if (how === 'has left') await world.put('ehr', 'accounts', [{ _id: String(doctorId), isActive: false }]);
    else await world.put('ehr', 'leave-requests', [{ ...leave, _id: 'leave' }]);
    const results = (await ask('GET', `/laboratory/requests/${_id}/results`)).data as unknown as Held[];
    const { _id: id } = results.find(each => each.testCode === 'K')!;
    const { hearerName } = (
      await ask('PATCH', `/laboratory/results/${id}/values`, { values: { result: 6.8 } })
    ).data;
    const listed = (await ask('GET', '/laboratory/results/critical-values')).data as unknown as Held[];
    // The name given on saving and the name in the list must agree, or two people at the
    // laboratory would ring different doctors.
    expect(listed.find(each => each.resultId === id)!.requestedByName).toBe(hearerName);
    // Rules out both ways to fail: nobody named at all, or the doctor who cannot be reached.
    expect([undefined, requestingClinicianName]).not.toContain(hearerName);
  },
);

test('a critical value that was put right stays listed until somebody is told', async () => {
  const { _id } = await find(
    each => each.status === 'sample_collected' && JSON.stringify(each.tests).includes('"K"'),
  );
  const results = (await ask('GET', `/laboratory/requests/${_id}/results`)).data as unknown as Held[];
  const { _id: id } = results.find(each => each.testCode === 'K')!;
  // Empty flags go along with each value, yet 6.8 must still be treated as critical: the
  // expectation on correctedFrom below depends on it.
  const save = (result: number) =>
    ask('PATCH', `/laboratory/results/${id}/values`, { values: { result }, fieldFlags: {} });
  const tell = () => ask('POST', `/laboratory/results/${id}/notify-doctor`, { notifiedTo: 'Ward 3' });
  const open = async () =>
    ((await ask('GET', '/laboratory/results/critical-values')).data as unknown as Held[]).filter(
      each => each.resultId === id,
    );
  await save(6.8);
  await tell();
  expect(await open()).toEqual([]);
  // 5.9 comes in between without anybody being told. The row must still say 4.1 corrected from
  // 6.8, because 6.8 is what the ward last heard.
  await save(5.9);
  await save(4.1);
  expect(await open()).toMatchObject([{ value: 4.1, correctedFrom: 6.8 }]);
  await tell();
  expect(await open()).toEqual([]);
  // Verified, it was read on the ward: whoever acts on it hears of each change.
  await ask('PATCH', `/laboratory/results/${id}/verify`, {});
  await save(4.4);
  await save(4.6);
  const told = (await world.records('ehr', 'notifications')).map(({ message }) => message);
  // After verification each message names the value just before it, so 4.1, 4.4 and 4.6 give two
  // messages. The first reads in full: Potassium 4.4 mmol/L (4.1 mmol/L was wrong).
  for (const change of ['4.4 mmol/L (4.1', '4.6 mmol/L (4.4'])
    expect(told).toContainEqual(expect.stringContaining(`Potassium ${change} mmol/L was wrong)`));
});

test('the laboratory ends the watch over a critical value only once somebody of the ward has read it back', async () => {
  const { _id } = await find(
    each => each.status === 'sample_collected' && JSON.stringify(each.tests).includes('"K"'),
  );
  const results = (await ask('GET', `/laboratory/requests/${_id}/results`)).data as unknown as Held[];
  // The path ends in the result's id, which is why the checks below can match records with
  // endsWith.
  const at = `/laboratory/results/${results.find(each => each.testCode === 'K')!._id}`;
  await ask('PATCH', `${at}/values`, { values: { result: 6.8 } });
  await ask('PATCH', `${at}/verify`, {});
  const isListed = async () =>
    ((await ask('GET', '/laboratory/requests/critical-results')).data as unknown as Held[]).some(each =>
      at.endsWith(String(each.resultId)),
    );
  // Without the name of whoever read it back the call is refused, and the value has to stay on the
  // list.
  expect((await ask('PATCH', `${at}/acknowledge`, {})).status).toBe(422);
  expect(await isListed()).toBe(true);
  await ask('PATCH', `${at}/acknowledge`, { readBackBy: 'Sister Kila' });
  expect(await isListed()).toBe(false);
  const alert = (await world.records('ehr', 'critical-results')).find(each => at.endsWith(each._id));
  expect(alert).toMatchObject({ acknowledgedByName: 'Sister Kila', acknowledgedAt: expect.any(String) });
});

test('a critical value of a test that the laboratory added itself reaches the ward of its patient', async () => {
  // The patient must be on a ward now, because the facility expected on the critical result is
  // that of this encounter.
  const { patientId, facilityId } = (await world.records('ehr', 'encounters')).find(
    each => each.status === 'active' && each.type === 'IPD',
  )!;
  const wanted = { patientId, testIds: [masterTestId('K')], laboratoryId: 'here' };
  const at = `/laboratory/requests/${(await ask('POST', '/laboratory/requests', wanted)).data._id}`;
  // No approval comes before this: a request entered by the laboratory itself can have its sample
  // collected at once, unlike one ordered by a doctor.
  await ask('POST', `${at}/collect-sample`, { barcode: 'ADDED1', sampleType: 'Serum' });
  const [result] = (await ask('GET', `${at}/results`)).data as unknown as Held[];
  const values = { values: { result: 6.8 } };
  const saved = await ask('PATCH', `/laboratory/results/${result!._id}/values`, values);
  expect(saved.data.hearerName, 'the laboratory is told whom to ring').toEqual(expect.any(String));
  expect(await world.records('ehr', 'critical-results')).toContainEqual(
    expect.objectContaining({ _id: result!._id, patientId, facilityId }),
  );
});

test('what was dangerous in a walk-in stands before the doctor to whom they come afterwards', async () => {
  const { token, facilityId, user } = await world.signIn('doctor');
  // The record names a facility but there is no encounter yet, so at first no doctor has this
  // patient in front of them.
  await world.put('ehr', 'patients', [{ ...SIONE, _id: 'came', facilityId }]);
  const wanted = { patientId: 'came', testIds: [masterTestId('K')], laboratoryId: 'here' };
  const at = `/laboratory/requests/${(await ask('POST', '/laboratory/requests', wanted)).data._id}`;
  await ask('POST', `${at}/collect-sample`, { barcode: 'CAME1', sampleType: 'Serum' });
  const [result] = (await ask('GET', `${at}/results`)).data as unknown as Held[];
  await ask('PATCH', `/laboratory/results/${result!._id}/values`, { values: { result: 6.8 } });

  const read = async (path: string) => {
    const response = await fetch(world.settings.apiBaseUrl + path, {
      headers: { authorization: `Bearer ${token}`, 'x-facility-id': String(facilityId) },
    });
    return (await response.json()).data;
  };
  const alerts = async () => JSON.stringify(await read('/dashboard/critical-lab-alerts'));
  expect(await alerts(), 'they are in no hospital').not.toContain('"came"');
  const visit = { patientId: 'came', type: 'OPD', status: 'active', facilityId, doctorId: user.id };
  // Only the visit is added; the result is not saved again. The alert must therefore be found from
  // what is already stored.
  await world.put('ehr', 'encounters', [{ ...visit, _id: 'v', startedAt: new Date().toISOString() }]);
  expect(await alerts()).toContain('"came"');
  expect(JSON.stringify((await read('/patients/came')).warnings)).toContain('Potassium 6.8');
  // The visit stays active, so it is the death alone that takes the alert away.
  await world.put('ehr', 'patients', [{ _id: 'came', isDeceased: true }]);
  expect((await alerts()).includes('"came"'), 'nothing can be done for them any more').toBe(false);
});

test('of whom a doctor sends over after the visit, the laboratory does not read that they have left', async () => {
  const { token, facilityId } = await world.signIn('doctor');
  // No encounter is stored for this patient, neither open nor closed, so the ward has to be
  // described by the lack of one.
  await world.put('ehr', 'patients', [{ ...SIONE, _id: 'sent', facilityId }]);
  const ordered = await fetch(`${world.settings.apiBaseUrl}/patients/sent/lab-orders`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ testCodes: ['K'] }),
  });
  const at = `/laboratory/requests/${(await ordered.json()).data._id}`;
  expect((await ask('GET', at)).data.ward).toBe('No open visit');
});

test('another unit or range changes no result that exists', async () => {
  const admin = await world.signIn('laboratory', 'lis');
  // Only a result that already holds values can show whether a later change to the catalogue
  // reaches back to it.
  const isCreatinine = (each: Held) => each.testCode === 'CREA' && Boolean(each.values);
  const { requestId, testId } = (await world.records('lis', 'results')).find(isCreatinine)!;
  const line = async () => {
    const { data } = await ask('GET', `/laboratory/requests/${String(requestId)}/report`);
    return (data.tests as unknown as Held[]).find(each => each.testCode === 'CREA');
  };
  const before = await line();
  // The catalogue entry has its own id; the result points to it through labTestId, so the two must
  // not be mixed up in the path.
  const { _id } = (await world.records('lis', 'offered-tests')).find(each => each.labTestId === testId)!;
  const changes = { unit: 'mg/dL', referenceRange: { low: 0.6, high: 1.2 } };
  expect((await ask('PATCH', `/catalog/tests/${_id}`, changes, admin)).status).toBe(200);
  // Makes sure that the old unit differs from the new one. Were both mg/dL, the comparison below
  // would pass without proving anything.
  expect(before).toMatchObject({ unit: 'µmol/L' });
  expect(await line()).toEqual(before);
});

test('a test that is not done at present is offered to nobody who orders', async () => {
  const admin = await world.signIn('laboratory', 'lis');
  // The high limit keeps a missing test from being merely a test on the next page.
  const offered = async (more = '') => {
    const { data } = await ask('GET', `/catalog/tests?limit=200${more}`);
    return (data as unknown as Held[]).map(({ _id }) => _id);
  };
  const [first] = await offered();
  await ask('PATCH', `/catalog/tests/${first}/availability`, { availability: 'not available' }, admin);
  expect(await offered()).not.toContain(first);
  expect(await offered('&includeUnavailable=true')).toContain(first);
});

test('a child is in danger earlier than an adult', async () => {
  const request = await find(
    ({ status, tests }) => status === 'sample_collected' && JSON.stringify(tests).includes('"CREA"'),
  );
  const [patient] = await world.records('ehr', 'patients');
  // The request is pointed at a patient of the health records, so that the birth date changed
  // there below is the one that counts.
  await world.put('lis', 'requests', [{ _id: request._id, patientId: patient!._id }]);
  const results = (await ask('GET', `/laboratory/requests/${request._id}/results`)).data as unknown as Held[];
  const { _id } = results.find(each => each.testCode === 'CREA')!;
  for (const [years, isCritical] of [
    [40, false],
    [6, true],
  ] as const) {
    // Born on the first of January, the patient has reached the given age on whatever day of the
    // year the test runs.
    const dateOfBirth = `${new Date().getFullYear() - years}-01-01`;
    await world.put('ehr', 'patients', [{ _id: patient!._id, dateOfBirth }]);
    // The same 250 is saved for both ages, so only the birth date can turn the answer from false
    // at 40 to true at 6. It is sent again each time because the judgement is read from the reply
    // to saving.
    const saved = await ask('PATCH', `/laboratory/results/${_id}/values`, { values: { result: 250 } });
    expect(saved.data.isCritical).toBe(isCritical);
  }
});
