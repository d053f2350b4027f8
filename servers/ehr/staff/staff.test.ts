import { afterAll, beforeAll, expect, test } from 'vitest';
import { getCurrentShift } from '#areas/nursing/services/shifts';
import { addDays, today } from '#core/kit/dates';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { shortDay } from '#servers/shared/roster/times';

let world: TestWorld;
const tokens: Record<string, string> = {};

beforeAll(async () => {
  world = await openWorld({ sample: true });
  for (const as of ['admin', 'frontdesk', 'nurse', 'headnurse', 'admin2', 'billing', 'pharmacist'])
    tokens[as] = (await world.signIn(as)).token;
});
afterAll(() => world.close());

async function ask(as: string, method: string, path: string, body?: object) {
  const response = await fetch(`${world.settings.apiBaseUrl}${path}`, {
    method,
    headers: {
      authorization: `Bearer ${tokens[as]}`,
      'content-type': 'application/json',
      'idempotency-key': crypto.randomUUID(),
    },
    ...(body && { body: JSON.stringify(body) }),
  });
  const answer = await response.json();
  return { status: response.status, code: answer.code, data: answer.data };
}

const NEW = {
  firstName: 'Litia',
  lastName: 'Temu',
  email: 'litia@harbour.example',
  phone: '+675 7340 9921',
  role: 'Nurse',
  password: 'kT7mRw$9pXe4h?',
  licenseNumber: 'RN-20418',
  licenseExpiryDate: '2099-01-01',
  department: 'Surgery',
};

const signIn = (email: string, password: string) =>
  fetch(`${world.settings.apiBaseUrl}/auth/login`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ email, password }),
  }).then(response => response.ok);

test('a hospital’s pharmacy finds the doctors there, and those of no other hospital', async () => {
  const doctorsOf = async (name: string) => {
    const facility = (await world.records('ehr', 'facilities')).find(each => each.name === name);
    const { data } = await ask('pharmacist', 'GET', `/doctors?facilityId=${String(facility!._id)}&limit=100`);
    return data.map((doctor: { name: string }) => doctor.name);
  };
  expect(await doctorsOf('Harbour General Hospital')).toContain('Peter Kapi');
  expect(await doctorsOf('Hilltop District Hospital')).toEqual([]);
});

test('a doctor with a morning round and an evening clinic can be booked in both, and on no day off', async () => {
  const doctor = (await world.records('ehr', 'staff')).find(each => each.email === 'doctor@velto.example')!;
  const hours = [
    { shift: 'morning', startTime: '08:00', endTime: '11:00' },
    { shift: 'evening', startTime: '18:00', endTime: '21:00' },
  ];
  const day = (blocks: object[]) => ({ enabled: blocks.length > 0, blocks });
  await ask('admin', 'PUT', `/staff/${doctor._id}`, {
    availability: { monday: day(hours), tuesday: day([]) },
  });
  const on = async (date: string) => {
    const { data } = await ask(
      'frontdesk',
      'GET',
      `/appointments/doctor-availability?date=${date}&providerId=${doctor.userId}`,
    );
    return data[0].sessions.map((each: { startTime: string }) => each.startTime);
  };
  expect([await on('2030-02-04'), await on('2030-02-05')]).toEqual([['08:00', '18:00'], []]);

  // A time that the doctor has opened for one day is one of that day, and joins the hours that it touches.
  const slot = { startTime: '10:00', endTime: '12:00', department: 'Surgery' };
  for (const date of ['2030-02-04', '2030-02-05'])
    await ask('frontdesk', 'POST', `/doctors/${doctor._id}/availability/slots`, { ...slot, date });
  expect([await on('2030-02-04'), await on('2030-02-05'), await on('2030-02-12')]).toEqual([
    ['08:00', '18:00'],
    ['10:00'],
    [],
  ]);
});

test('a new nurse can sign in, belongs to her department, and can no longer once she has left', async () => {
  const made = await ask('admin', 'POST', '/staff', NEW);
  expect(made).toMatchObject({ status: 201, data: { department: 'Surgery', isActive: true } });
  expect(made.data.departmentId).toBeTruthy();
  expect(made.data).not.toHaveProperty('password');
  expect(await signIn(NEW.email, NEW.password)).toBe(true);
  expect(await ask('admin', 'POST', '/staff', NEW)).toMatchObject({ status: 409, code: 'EMAIL_TAKEN' });

  expect((await ask('admin', 'DELETE', `/staff/${made.data._id}`)).status).toBe(200);
  expect(await signIn(NEW.email, NEW.password)).toBe(false);
  const gone = (await ask('admin', 'GET', '/staff/all-inactive-staff')).data;
  expect(gone.map((each: { email: string }) => each.email)).toContain(NEW.email);
});

test.each([
  ['frontdesk', 'POST', '/staff', NEW],
  ['nurse', 'POST', '/staff', NEW],
  ['headnurse', 'POST', '/staff', { ...NEW, role: 'Admin' }],
  ['admin', 'POST', '/staff', { ...NEW, role: 'Platform Admin' }],
])('%s may not %s %s', async (as, method, path, body) => {
  expect((await ask(as, method, path, body)).status).toBe(403);
});

test('nobody removes themselves, or makes somebody an administrator without being one', async () => {
  const staff = await world.records('ehr', 'staff');
  const idOf = (username: string) => staff.find(each => each.username === username)?._id;
  expect(await ask('admin', 'DELETE', `/staff/${idOf('admin')}`)).toMatchObject({ code: 'OWN_ACCOUNT' });
  expect((await ask('headnurse', 'PUT', `/staff/${idOf('nurse')}`, { role: 'Admin' })).status).toBe(403);
});

test('another role is one of the account too, and a fee changes none', async () => {
  const made = await ask('admin', 'POST', '/staff', { ...NEW, email: 'roles@harbour.example' });
  const roles = async () =>
    (await world.records('ehr', 'accounts')).find(each => each._id === made.data.userId)?.roles;
  const change = (body: object) => ask('admin', 'PUT', `/staff/${made.data._id}`, body);
  expect(await roles()).toEqual(['nurse']);
  expect((await change({ role: 'Receptionist' })).status).toBe(200);
  expect(await roles()).toEqual(['receptionist']);
  const asBilling = await ask('billing', 'PUT', `/staff/${made.data._id}`, { role: 'Nurse' });
  expect(asBilling.status).toBe(403);
  const fee = { role: 'Receptionist', consultationFee: 40 };
  expect((await ask('billing', 'PUT', `/staff/${made.data._id}`, fee)).status).toBe(200);
  expect((await ask('nurse', 'PUT', `/staff/${made.data._id}/availability`, {})).status).toBe(403);
});

test('whoever works elsewhere is added with the account they have', async () => {
  const link = () => ask('admin2', 'POST', '/staff/link-existing', { emailOrUsername: 'nurse' });
  expect(await link()).toMatchObject({ status: 200, data: { name: 'Anna Wari' } });
  expect(await link()).toMatchObject({ status: 409, code: 'ALREADY_HERE' });
  const here = (await ask('admin2', 'GET', '/staff/all-staff')).data;
  expect(here.map((each: { name: string }) => each.name)).toContain('Anna Wari');
});

test('whoever goes leaves beds, tasks and shifts to nobody instead of keeping them', async () => {
  const { shiftDate, shiftType } = getCurrentShift(new Date());
  const covering = (await world.records('ehr', 'nurse-ward-assignments'))
    .filter(each => each.shiftDate === shiftDate && each.shiftType === shiftType)
    .map(each => each.nurseId);
  const staff = await world.records('ehr', 'staff');
  const nurse = staff.find(each => covering.includes(each._id) && each.username !== 'nurse')!;
  // Shortly before a shift she has come already, and it stays hers.
  const soon = new Date(Date.now() + 3_600_000).toISOString();
  const open = async () => ({
    tasks: (await world.records('ehr', 'clinical-tasks')).filter(
      each => each.assigneeId === nurse.userId && ['pending', 'in_progress'].includes(String(each.status)),
    ).length,
    shifts: (await world.records('ehr', 'roster-shifts')).filter(
      each =>
        [nurse._id, nurse.userId].includes(String(each.assignedNurseId)) && String(each.shiftStart) > soon,
    ).length,
  });
  expect((await open()).tasks).toBeGreaterThan(0);
  expect((await ask('admin', 'DELETE', `/staff/${nurse._id}`)).status).toBe(200);
  expect(await open()).toEqual({ tasks: 0, shifts: 0 });
  const present = (await ask('headnurse', 'GET', '/staff/availability')).data as { staffId: string }[];
  expect(present.filter(({ staffId }) => staffId === nurse._id)).toEqual([]);
  const news = (await world.records('ehr', 'notifications')).map(({ title }) => title);
  expect(news).toContain('Beds without a nurse now');
  const given = {
    nurseId: nurse._id,
    wardId: 'w',
    bedIds: ['b'],
    shiftDate: '2099-01-01',
    shiftType: 'night',
  };
  const late = [
    ask('admin', 'POST', '/nurse-ward-assignments', given),
    ask('admin', 'POST', '/clinical-tasks', { title: 'Round', assignedToId: nurse.userId }),
  ];
  for (const answer of late) expect(await answer).toMatchObject({ status: 422, code: 'STAFF_LEFT' });
});

test('the appointments of a doctor who leaves go back to the desk, handovers to whoever gave them', async () => {
  const staff = await world.records('ehr', 'staff');
  const booked = async () =>
    (await world.records('ehr', 'appointments')).filter(
      each =>
        ['scheduled', 'confirmed'].includes(String(each.status)) &&
        each.scheduledDate! > new Date().toISOString(),
    );
  const taken = new Set((await booked()).map(each => each.providerId));
  // Later tests still need the one who signs in.
  const doctor = staff.find(each => each.username !== 'doctor' && taken.has(each.userId))!;
  const own = (await booked()).filter(each => each.providerId === doctor.userId).map(each => each._id);
  expect((await ask('admin', 'DELETE', `/staff/${doctor._id}`)).status).toBe(200);
  const left = (await booked()).filter(each => own.includes(each._id));
  expect(left).toHaveLength(own.length);
  expect(new Set(left.map(each => `${each.providerId}${each.doctorName}`))).toEqual(new Set(['']));
  const told = (await ask('frontdesk', 'GET', '/notifications')).data;
  // The desk opens them day by day.
  const { message } = told.find((each: { title: string }) => each.title === 'Appointments without a doctor');
  const perDay = [...message.matchAll(/\d [A-Z][a-z]{2} \((\d+)\)/g)].map(([, count]) => Number(count));
  expect(perDay.reduce((sum, each) => sum + each, 0)).toBe(Number.parseInt(message, 10));

  const colleague = staff.find(
    each =>
      each.role === 'Nurse' &&
      each.isActive !== false &&
      !['nurse', undefined].includes(each.username as string),
  )!;
  const [patient] = await world.records('ehr', 'patients');
  const handOver = (handoverTo: unknown) =>
    ask('nurse', 'POST', '/handover', { patientId: patient!._id, handoverTo, summary: 'Slept well' });
  const { data } = await handOver(colleague.userId);
  expect((await ask('admin', 'DELETE', `/staff/${colleague._id}`)).status).toBe(200);
  expect((await ask('nurse', 'GET', `/handover/${data._id}`)).data.status).toBe('returned');
  const titles = (await ask('nurse', 'GET', '/notifications')).data.map(
    (each: { title: string }) => each.title,
  );
  expect(titles).toContain('Hand over again');
  const other = staff.find(each => each.username === 'headnurse')!;
  expect((await handOver(other.userId)).status).toBe(201);
});

test('what a doctor who has left had ordered reaches whoever heads the department; nobody is booked with them', async () => {
  const { facilityId, user: head } = await world.signIn('department');
  const staff = await world.records('ehr', 'staff');
  const [department] = (await world.records('ehr', 'departments')).filter(
    each => each.facilityId === facilityId,
  );
  await world.put('ehr', 'departments', [{ ...department, headOfDepartmentId: head.id }]);
  const patients = await world.records('ehr', 'patients');
  const stays = await world.records('ehr', 'encounters');
  const gone = patients.find(
    ({ _id }) => !stays.some(stay => stay.patientId === _id && stay.status === 'active'),
  )!;
  const doctor = staff.find(
    each =>
      each.role === 'Doctor' &&
      each.username !== 'doctor' &&
      each.isActive !== false &&
      each.facilityId === facilityId,
  )!;
  await world.put('ehr', 'staff', [{ ...doctor, departmentId: department!._id }]);
  const scan = {
    patientId: gone._id,
    doctorId: doctor.userId,
    facilityId,
    status: 'completed',
    modality: 'CT',
  };
  await world.put(
    'ehr',
    'imaging-requests',
    ['earlier', 'scan'].map(_id => ({ ...scan, _id })),
  );
  // Whoever is on call hears too.
  const onCall = await world.records('ehr', 'roster-on-call');
  await world.put(
    'ehr',
    'roster-on-call',
    onCall.map(({ _id }) => ({ _id, status: 'stood_down' })),
  );
  const found = { findings: 'Blood beside the brain', impression: 'Bleeding', resultStatus: 'critical' };
  const toldOf = async (scanId: string) => {
    const known = (await world.records('ehr', 'notifications')).map(({ _id }) => _id);
    expect((await ask('admin', 'PATCH', `/imaging/requests/${scanId}/report`, found)).status).toBe(200);
    return (await world.records('ehr', 'notifications'))
      .filter(({ _id, title }) => title === 'Critical imaging result' && !known.includes(_id))
      .map(each => each.recipientUserId);
  };
  const ill = { startDate: addDays(today(), -1), endDate: addDays(today(), 1), status: 'approved' };
  await world.put('ehr', 'leave-requests', [{ ...ill, _id: 'ill', staffId: doctor._id }]);
  expect(new Set(await toldOf('earlier'))).toEqual(new Set([doctor.userId, head.id]));

  expect((await ask('admin', 'DELETE', `/staff/${doctor._id}`)).status).toBe(200);
  expect(await toldOf('scan')).toEqual([head.id]);
  const booking = {
    patientId: gone._id,
    providerId: doctor.userId,
    scheduledDate: `${addDays(today(), 5)}T08:00:00Z`,
  };
  expect(await ask('frontdesk', 'POST', '/appointments', booking)).toMatchObject({ code: 'STAFF_LEFT' });
  const trail = (await world.records('ehr', 'activity-log')).filter(each => each.resourceId === doctor._id);
  expect(trail).toMatchObject([{ action: 'delete', resource: 'Staff' }]);
});

test('nobody on leave is put on call, and the desk hears whose patients need another doctor', async () => {
  const { facilityId, user: desk } = await world.signIn('frontdesk');
  const doctor = (await world.records('ehr', 'staff')).find(each => each.username === 'doctor')!;
  const day = addDays(today(), 40);
  const scheduledDate = new Date(`${day}T09:00`).toISOString();
  const booked = { providerId: doctor.userId, status: 'scheduled', scheduledDate };
  await world.put('ehr', 'appointments', [{ ...booked, _id: 'away', facilityId }]);
  const operation = {
    surgeonId: doctor.userId,
    nursingStaff: [],
    scheduledStart: scheduledDate,
    procedureNameSnapshot: 'Hernia repair',
  };
  await world.put('ehr', 'theatre-bookings', [
    { ...operation, _id: 'op', status: 'scheduled', facilityId, patientId: 'p' },
    { ...operation, _id: 'off', status: 'cancelled', facilityId, patientId: 'p' },
  ]);
  await world.put('ehr', 'theatre-case-staff', [{ _id: 'role', bookingId: 'off', staffId: doctor._id }]);
  const accepted = {
    consultantId: doctor.userId,
    requestingDoctorId: 'asked',
    status: 'accepted',
    facilityId,
  };
  await world.put('ehr', 'consultation-requests', [{ ...accepted, _id: 'consultation' }]);
  const autopsy = { assignedDoctorId: doctor.userId, status: 'assigned', caseNumber: 'PM-1', facilityId };
  await world.put('ehr', 'postmortems', [{ ...autopsy, _id: 'autopsy' }]);
  const leave = { startDate: day, endDate: day, leaveType: 'annual' };
  expect((await ask('headnurse', 'POST', `/staff/${doctor._id}/leave`, leave)).status).toBeLessThan(300);
  const onCall = { onCallDate: day, tier: 1, staffId: doctor._id };
  expect(await ask('headnurse', 'POST', '/rosters/on-call', onCall)).toMatchObject({ code: 'ON_LEAVE' });
  expect(await world.records('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({ recipientUserId: desk.id, title: 'Appointments need another doctor' }),
  );
  expect(await world.records('ehr', 'notifications')).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ recipientUserId: 'asked', consultationId: 'consultation' }),
      expect.objectContaining({ relatedEntityId: 'autopsy', title: 'Autopsy needs another doctor' }),
    ]),
  );
  expect(await world.records('ehr', 'notifications')).toContainEqual(
    expect.objectContaining({
      title: 'Operations need somebody',
      message: `${doctor.name} is away: Hernia repair on ${shortDay(day)} at 09:00`,
    }),
  );

  const toldOfPatients = async () =>
    (await world.records('ehr', 'notifications')).filter(
      ({ title }) => title === 'Patients need another doctor',
    );
  // Who lies here in weeks, nobody knows.
  expect(await toldOfPatients()).toEqual([]);
  const soon = { startDate: addDays(today(), 1), endDate: day, leaveType: 'annual' };
  await ask('headnurse', 'POST', `/staff/${doctor._id}/leave`, soon);
  const told = await toldOfPatients();
  expect(told.length).toBeGreaterThan(0);
  // Granted weeks ago, it is told on its first day to whoever has to find somebody, once.
  const begins = { startDate: today(), endDate: today(), status: 'approved', facilityId };
  await world.put('ehr', 'leave-requests', [{ ...begins, _id: 'begins', staffId: doctor._id }]);
  const reader = (await world.records('ehr', 'staff')).find(
    ({ userId }) => userId === told[0]!.recipientUserId,
  )!;
  tokens.reader = (await world.signIn(String(reader.username))).token;
  await ask('reader', 'GET', '/notifications');
  await ask('reader', 'GET', '/notifications');
  expect(await toldOfPatients()).toHaveLength(told.length + 1);
});

test('leave is decided once, and frees the shifts', async () => {
  const away = (await world.records('ehr', 'leave-requests')).map(({ staffId }) => staffId);
  const shift = (await world.records('ehr', 'roster-shifts')).find(
    ({ assignedNurseId, shiftDate, status }) =>
      assignedNurseId &&
      !away.includes(assignedNurseId) &&
      status === 'assigned' &&
      String(shiftDate) > addDays(today(), 1),
  )!;
  const nurse = (await world.records('ehr', 'staff')).find(({ _id }) => _id === shift.assignedNurseId)!;
  tokens.away = (await world.signIn(String(nurse.username))).token;
  const day = { startDate: shift.shiftDate, endDate: shift.shiftDate, leaveType: 'annual' };
  const asked = { ...day, reason: 'Treatment' };
  const { data: leave } = await ask('away', 'POST', '/staff/leave-requests', asked);
  // Why somebody is away is for them and whoever plans their shifts.
  for (const [as, reason] of [
    ['away', 'Treatment'],
    ['headnurse', 'Treatment'],
    ['pharmacist', undefined],
  ] as const) {
    const { data: known } = await ask(as, 'GET', `/staff/${nurse._id}/leave`);
    expect([as, known[0].startDate, known[0].reason]).toEqual([as, day.startDate, reason]);
  }
  // Whoever runs a department records leave of its people, and reads first what that leaves behind.
  const { token, user: head, facilityId } = await world.signIn('department');
  tokens.department = token;
  const days = `startDate=${day.startDate}&endDate=${day.endDate}`;
  const impact = () => ask('department', 'GET', `/rosters/leave-impact?staffId=${nurse._id}&${days}`);
  expect((await impact()).status).toBe(403);
  const runs = { departmentId: nurse.departmentId, memberRole: 'department_admin', status: 'active' };
  await world.put('ehr', 'department-members', [{ ...runs, _id: 'head', userId: head.id, facilityId }]);
  expect((await impact()).data.shiftsAffected).toBeGreaterThan(0);

  const path = `/staff/leave-requests/${leave._id}/review`;
  const review = () => ask('headnurse', 'PATCH', path, { decision: 'approved' });
  expect((await ask('nurse', 'PATCH', path, {})).status).toBe(403);
  const { status, data } = await review();
  expect([status, data.status]).toEqual([200, 'approved']);
  expect(data.rosterResolution.slotsVacated).toBeGreaterThan(0);
  expect(await review()).toMatchObject({ status: 409, code: 'ALREADY_DECIDED' });
  const trail = (await world.records('ehr', 'activity-log')).filter(each => each.resourceId === leave._id);
  expect(trail).toMatchObject([{ resource: 'Leave', summary: expect.stringMatching(/: approved$/) }]);
});

test('licences run out in the sample hospital: some have, some soon will', async () => {
  const days = (await world.records('ehr', 'staff'))
    .filter(each => each.licenseExpiryDate)
    .map(each => (Date.parse(String(each.licenseExpiryDate)) - Date.now()) / 86_400_000);
  expect(days.filter(left => left < 0).length).toBeGreaterThan(0);
  expect(days.filter(left => left > 0 && left < 30).length).toBeGreaterThan(1);
});

test('whoever has left can come back, and goes on at one hospital after leaving another', async () => {
  const made = await ask('admin', 'POST', '/staff', { ...NEW, email: 'mere@harbour.example' });
  const { _id, userId } = made.data;
  await ask('admin', 'DELETE', `/staff/${_id}`);
  const again = { emailOrUsername: 'mere@harbour.example' };
  expect((await ask('admin', 'POST', '/staff/link-existing', again)).status).toBe(200);
  expect(await signIn('mere@harbour.example', NEW.password)).toBe(true);

  await ask('admin2', 'POST', '/staff/link-existing', again);
  const staff = (await world.records('ehr', 'staff')).find(each => each._id === _id)!;
  const [here, there] = staff.facilityIds as string[];
  const day = '2099-01-01';
  const cover = (facilityId?: string) => ({
    nurseId: _id,
    wardId: 'w',
    shiftDate: day,
    shiftType: 'morning',
    bedIds: [],
    facilityId,
  });
  await world.put('ehr', 'nurse-ward-assignments', [cover(here), cover(there)]);
  expect((await ask('admin2', 'PUT', `/staff/${_id}`, { role: 'Receptionist' })).status).toBe(200);
  expect((await ask('admin2', 'PUT', `/staff/${_id}`, { role: 'Nurse' })).status).toBe(200);
  expect((await ask('admin2', 'DELETE', `/staff/${_id}`)).status).toBe(200);
  const covers = (await world.records('ehr', 'nurse-ward-assignments')).filter(each => each.nurseId === _id);
  expect(covers.map(each => [each.facilityId, Boolean(each.endedAt)])).toEqual([
    [here, false],
    [there, true],
  ]);
  expect((await ask('admin2', 'PUT', `/staff/${userId}`, { email: 'mine@x.example' })).status).toBe(404);
  expect(await signIn('mere@harbour.example', NEW.password)).toBe(true);
});

test('patients show their doctor by the name of now, and nobody once the doctor has left', async () => {
  const stays = await world.records('ehr', 'encounters');
  const staff = await world.records('ehr', 'staff');
  const doctor = staff.find(
    each =>
      !['doctor', 'twostep'].includes(String(each.username)) &&
      stays.some(stay => stay.doctorId === each.userId && stay.status === 'active' && stay.type === 'IPD'),
  )!;
  const namesAtBeds = async () =>
    (await world.records('ehr', 'encounters'))
      .filter(each => each.doctorId === doctor.userId && each.status === 'active')
      .map(each => each.doctorName);
  const married = { firstName: 'Ruth', lastName: 'Kila' };
  expect((await ask('admin', 'PUT', `/staff/${doctor._id}`, married)).status).toBe(200);
  expect(new Set(await namesAtBeds())).toEqual(new Set(['Ruth Kila']));
  tokens.married = (await world.signIn(String(doctor.username))).token;
  const own = { lastName: 'Toua', phone: '+675 7123 4567', professionalSummary: 'Heart failure' };
  expect((await ask('married', 'PATCH', '/settings/profile', own)).status).toBe(200);
  expect(new Set(await namesAtBeds())).toEqual(new Set(['Ruth Toua']));
  // Whoever rings the doctor on call takes the number from there.
  const asListed = { name: 'Ruth Toua', phone: '+675 7123 4567', bio: 'Heart failure' };
  expect((await ask('admin', 'GET', `/doctors/${doctor._id}`)).data).toMatchObject(asListed);
  expect((await ask('admin', 'DELETE', `/staff/${doctor._id}`)).status).toBe(200);
  expect(await namesAtBeds()).toEqual([]);
});

test('a picture that was put into somebody’s record is that of their account', async () => {
  const { user } = await world.signIn('nurse');
  const person = (await world.records('ehr', 'staff')).find(each => each.userId === user.id)!;
  await ask('admin', 'PUT', `/staff/${String(person._id)}`, { profilePicture: 'staff-profile-pic/new.png' });
  const account = (await world.records('ehr', 'accounts')).find(each => each._id === user.id);
  expect(account?.avatar).toBe('staff-profile-pic/new.png');
});
