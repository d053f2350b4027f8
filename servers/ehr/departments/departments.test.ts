import { beforeEach, expect, test } from 'vitest';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

let world: TestWorld;
beforeEach(async () => {
  world = await openWorld({ sample: true });
});

interface Told {
  status: number;
  code?: string;
  data: Record<string, never> & { result?: string; state?: string }[] & Record<string, unknown>;
}

async function ask(as: string, method: string, path: string, body?: object): Promise<Told> {
  const { token } = await world.signIn(as);
  const response = await fetch(`${world.settings.apiBaseUrl}${path}`, {
    method,
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: body && JSON.stringify(body),
  });
  return { status: response.status, ...(await response.json()) };
}

const departmentNamed = async (name: string) => {
  const rows = await world.records<{ _id: string; name: string; state: string; facilityId: string }>(
    'ehr',
    'departments',
  );
  return rows.find(each => each.name === name)!;
};

test('a department that is called otherwise keeps its people and what it has asked for', async () => {
  const { _id, facilityId } = await departmentNamed('Outpatients');
  const people = (await world.records('ehr', 'staff')).filter(each => each.departmentId === _id);
  const person = people.find(each => each.role === 'Doctor')!;
  // A ward of another department has the same name.
  await world.put('ehr', 'wards', [
    { _id: 'other', name: 'Outpatients', departmentIds: ['other'], facilityId },
  ]);
  const asked = { department: 'Outpatients', facilityId };
  await world.put('ehr', 'catering-requests', [
    { ...asked, _id: 'tea', requestedBy: person.userId },
    { ...asked, _id: 'of the ward', requestedBy: 'somebody' },
  ]);
  expect(await ask('admin', 'PUT', `/departments/${_id}`, { name: 'Day Clinic' })).toMatchObject({
    status: 200,
  });
  const change = (department: string) =>
    ask('admin', 'PUT', `/staff/${person._id}`, { phone: '+675 1', department });
  expect(await change('Day Surgery')).toMatchObject({ status: 422 });
  // Whoever had the form open since before sends the usual name, as the system does for new visits.
  expect(await change('Outpatients')).toMatchObject({ status: 200 });
  const named = { department: 'Day Clinic', departmentId: _id };
  const staff = await world.records('ehr', 'staff');
  expect(staff.filter(each => each.departmentId === _id)).toHaveLength(people.length);
  expect(staff.find(each => each._id === person._id)).toMatchObject(named);
  const requests = await world.records('ehr', 'catering-requests');
  const placeOf = (id: string) => requests.find(each => each._id === id)?.department;
  expect(['tea', 'of the ward'].map(placeOf)).toEqual(['Day Clinic', 'Outpatients']);
});

test('a department that patients depend on is not switched off, only closed to new ones', async () => {
  const { _id } = await departmentNamed('Surgery');
  const reason = { reason: 'Moves to the new building' };
  expect(await ask('admin', 'POST', `/departments/me/${_id}/disable`, reason)).toMatchObject({ status: 403 });
  expect(await ask('superadmin', 'POST', `/departments/${_id}/deactivate`, reason)).toMatchObject({
    status: 422,
    code: 'FEATURE_HAS_LIVE_DATA',
  });
  const { data } = await ask('superadmin', 'POST', `/departments/me/${_id}/disable`, reason);
  expect(data.impact).toMatchObject({ result: 'read_only' });
  expect(await departmentNamed('Surgery')).toMatchObject({ state: 'read_only', status: 'active' });
  // It has no head, only an administrator.
  const told = await world.records('ehr', 'notifications');
  expect(told.find(({ title }) => title === 'Surgery is read-only')).toMatchObject({
    message: reason.reason,
  });

  const open = await ask('admin', 'GET', '/departments?forNewWork=true');
  expect(open.data.map(each => (each as { name: string }).name)).not.toContain('Surgery');

  // Those whom it has come back to it; nobody else is booked there.
  const enrolled = (
    await world.records<{ departmentId: string; patientId: string; status: string }>(
      'ehr',
      'department-enrolments',
    )
  ).filter(each => each.status === 'active');
  const own = enrolled.find(each => each.departmentId === _id)!.patientId;
  const other = enrolled.find(
    ({ patientId }) => !enrolled.some(each => each.patientId === patientId && each.departmentId === _id),
  )!.patientId;
  const book = (patientId: string) =>
    ask('admin', 'POST', '/appointments', { patientId, departmentId: _id, bookingType: 'queue' });
  expect(await book(other)).toMatchObject({ status: 422, code: 'DEPARTMENT_READ_ONLY' });
  expect(await book(own)).toMatchObject({ status: 200 });

  const { data: catalogue } = await ask('superadmin', 'GET', '/departments/me/catalogue');
  const entries = catalogue.entries as unknown as {
    code: string;
    canEnable: boolean;
    department?: { id: string };
  }[];
  const { code, canEnable } = entries.find(({ department }) => department?.id === _id)!;
  expect(canEnable).toBe(true);
  expect(await ask('superadmin', 'POST', `/departments/me/${code}/enable`, {})).toMatchObject({
    status: 200,
  });
  expect(await book(other)).toMatchObject({ status: 200 });
});

test('no second department gets a name that only looks different', async () => {
  const taken = { status: 409, code: 'DUPLICATE' };
  expect(await ask('admin', 'POST', '/departments', { name: 'surgery ' })).toMatchObject(taken);
  const { _id } = await departmentNamed('Dental');
  expect(await ask('admin', 'PUT', `/departments/${_id}`, { name: 'SURGERY' })).toMatchObject(taken);
  expect(await ask('admin', 'PUT', `/departments/${_id}`, { name: 'DENTAL' })).toMatchObject({ status: 200 });
  // Forms send the name along with whatever was changed.
  const { facilityId } = await world.signIn('admin');
  await world.put('ehr', 'departments', [{ _id: 'alike for years', name: 'Dental', facilityId }]);
  expect(await ask('admin', 'PUT', `/departments/${_id}`, { name: 'DENTAL', floor: '2' })).toMatchObject({
    status: 200,
  });
});

test('a department on which somebody depends, or one that is locked, is switched off in no other way', async () => {
  const blocked = { status: 422, code: 'FEATURE_HAS_LIVE_DATA' };
  // Nobody lies there and few are booked, but it has patients who are expected.
  const { _id: dental } = await departmentNamed('Dental');
  expect(await ask('superadmin', 'PUT', `/departments/${dental}`, { status: 'inactive' })).toMatchObject(
    blocked,
  );
  await ask('superadmin', 'PUT', `/departments/${dental}`, { state: 'disabled' });
  expect(await departmentNamed('Dental')).toMatchObject({ state: 'enabled' });
  expect(await ask('superadmin', 'DELETE', `/departments/${dental}`)).toMatchObject({ status: 422 });
  const { data } = await ask('superadmin', 'GET', `/departments/${dental}/deletion-assessment`);
  expect(data.liveBlockers).toContainEqual(expect.stringMatching(/^[1-9]\d* active patients$/));

  const { _id: locked } = await departmentNamed('Intensive Care');
  for (const [method, path, body] of [
    ['POST', `/departments/${locked}/deactivate`, {}],
    ['PUT', `/departments/${locked}`, { status: 'inactive' }],
  ] as const)
    expect(await ask('superadmin', method, path, body)).toMatchObject({ status: 403 });
});

test('who runs a confidential clinic without being its member reads none of its patients in the logs', async () => {
  const { _id } = await departmentNamed('Sexual Health Clinic');
  const [patient] = await world.records('ehr', 'patients');
  const seen = {
    _id: 'seen',
    departmentId: _id,
    userId: 'somebody',
    action: 'view',
    patientId: patient!._id,
  };
  await world.put('ehr', 'department-activity', [{ ...seen, createdAt: new Date().toISOString() }]);
  const told = await Promise.all(
    ['access-log', 'staff-activity'].map(log =>
      ask('superadmin', 'GET', `/department-workspace/${_id}/${log}`),
    ),
  );
  const rows = told.flatMap(({ data }) => data as unknown as Record<string, unknown>[]);
  expect(rows.length).toBeGreaterThan(0);
  expect(rows.filter(each => each.patientId || each.patientName || each.patient)).toEqual([]);
});

test('how long people wait today is told of each department where somebody has waited', async () => {
  const { _id: departmentId } = await departmentNamed('Radiology');
  const at = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();
  const visit = { departmentId, type: 'ED', status: 'active', startedAt: at(0) };
  await world.put('ehr', 'encounters', [
    { ...visit, _id: 'seen', treatmentStartedAt: at(20) },
    { ...visit, _id: 'next', treatmentStartedAt: at(41) },
    { ...visit, _id: 'waits' },
  ]);
  const { data } = await ask('admin', 'GET', '/departments/v2');
  const told = (data as unknown as Record<string, unknown>[]).filter(({ _id }) => _id === departmentId);
  expect(told.map(each => each.avgWaitTimeMinutes)).toEqual([31]);
});

test('the patients of a unit are those who lie in its beds, and no other hospital’s department is looked into', async () => {
  const { data } = await ask('admin', 'GET', '/departments/v2');
  const unit = (data as unknown as Record<string, unknown>[]).find(({ name }) => name === 'Intensive Care')!;
  const { occupied } = unit.bedOccupancy as { occupied: number };
  expect(occupied).toBeGreaterThan(0);
  expect(unit.patientsToday).toBeGreaterThanOrEqual(occupied);

  const own = new Set((data as unknown as { _id: string }[]).map(({ _id }) => _id));
  const all = await world.records<{ _id: string; facilityId: string }>('ehr', 'departments');
  const here = all.find(({ _id }) => own.has(_id))!.facilityId;
  const other = all.find(({ facilityId }) => facilityId !== here)!;
  const path = `/departments/me/${other._id}/disable-preview`;
  expect(await ask('superadmin', 'GET', path)).toMatchObject({ status: 404 });
});
