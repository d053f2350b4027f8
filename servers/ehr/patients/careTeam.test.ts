import { afterEach, beforeEach, expect, test } from 'vitest';
import { openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';

let world: TestWorld;
let desk: SignedIn;

beforeEach(async () => {
  world = await openWorld();
  desk = await world.signIn('receptionist');
});
afterEach(() => world.close());

test('an assignment without a department ends what an assignment began, and no treatment in a clinic', async () => {
  const { facilityId } = desk;
  await world.put('ehr', 'patients', [{ _id: 'ada', firstName: 'Ada', lastName: 'Low', facilityId }]);
  const enrolment = { patientId: 'ada', status: 'active', facilityId, sourceRecordType: 'care_assignment' };
  await world.put('ehr', 'department-enrolments', [
    { ...enrolment, _id: 'assigned' },
    { ...enrolment, _id: 'expected' },
    { ...enrolment, _id: 'referred', sourceRecordType: 'referral' },
    { ...enrolment, _id: 'elsewhere', facilityId: 'another' },
    { ...enrolment, _id: 'waiting', departmentId: 'surgery' },
  ]);
  const operation = { enrolmentId: 'waiting', procedureLabel: 'Hernia repair', status: 'waiting' };
  await world.put('ehr', 'surgical-waitlist', [operation]);
  await world.put('ehr', 'enrolment-follow-ups', [{ _id: 'f', enrolmentId: 'expected', status: 'due' }]);
  const response = await fetch(`${world.settings.apiBaseUrl}/patients/ada/clear-department-enrolments`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${desk.token}` },
    body: '{}',
  });
  expect(response.ok).toBe(true);
  const open = (await world.records('ehr', 'department-enrolments')).filter(each => each.status === 'active');
  expect(open.map(({ _id }) => _id).sort()).toEqual(['elsewhere', 'expected', 'referred', 'waiting']);
});

test('whom the front desk has received is not in consultation before a doctor has begun', async () => {
  const { facilityId } = desk;
  await world.put('ehr', 'patients', [{ _id: 'ada', firstName: 'Ada', lastName: 'Low', facilityId }]);
  const whose = { patientId: 'ada', facilityId };
  await fetch(`${world.settings.apiBaseUrl}/outpatient/visits/create-visit/new`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${desk.token}` },
    body: JSON.stringify({ patientId: 'ada', clinicianId: 'okuk', visitType: 'new_consultation' }),
  });
  const stage = async () => {
    const response = await fetch(`${world.settings.apiBaseUrl}/patients/directory`, {
      headers: { Authorization: `Bearer ${desk.token}` },
    });
    return /"activeEncounter":\{[^}]*?"status":"(\w+)"/.exec(await response.text())?.[1];
  };
  expect(await stage()).toBe('checked_in');
  await world.put('ehr', 'appointments', [{ _id: 'now', status: 'in_progress', ...whose }]);
  expect(await stage()).toBe('in_consultation');
});
