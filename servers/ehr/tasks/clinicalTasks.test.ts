import { beforeEach, expect, test } from 'vitest';
import { getCurrentShift } from '#areas/nursing/services/shifts';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

type Answer = { data: Record<string, unknown> & Record<string, unknown>[]; total: number; message?: unknown };

let world: TestWorld;
let ask: (method: string, path: string, body?: object) => Promise<Answer & { status: number; code?: string }>;

beforeEach(async () => {
  world = await openWorld({ sample: true });
  const { token } = await world.signIn('headnurse');
  ask = async (method, path, body) => {
    const response = await fetch(`${world.settings.apiBaseUrl}/clinical-tasks${path}`, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    return { ...((await response.json()) as Answer), status: response.status };
  };
});

test('2,000 tasks in every state; figures, groups, board and lists agree', async () => {
  const all = await world.records('ehr', 'clinical-tasks');
  expect([all.length, new Set(all.map(task => task.status)).size]).toEqual([2000, 10]);

  const overdue = await ask('GET', '?overdue=true&limit=5');
  const times = overdue.data.map(task => String(task.dueAt));
  expect(overdue.total).toBeGreaterThan(5);
  expect(times).toEqual([...times].sort());
  expect((await ask('GET', '/stats')).data.overdue).toBe(overdue.total);

  const load = (await ask('GET', '/overview')).data.workloadByAssignee as Record<string, number>[];
  const nobody = await ask('GET', '?overdue=true&unassignedOnly=true&limit=1');
  expect(load.reduce((sum, each) => sum + each.overdueTasks!, nobody.total)).toBe(overdue.total);

  const columns = Object.values((await ask('GET', '/board?limit=3')).data) as unknown as { count: number }[];
  expect(columns.reduce((sum, each) => sum + each.count, 0)).toBe(2000);
  const groups = (await ask('GET', '/grouped?groupBy=ward')).data.groups as { count: number }[];
  expect(groups.reduce((sum, each) => sum + each.count, 0)).toBe(2000);
});

test('each state allows its own steps, and several tasks at once are answered one by one', async () => {
  const future = new Date(Date.now() + 3_600_000).toISOString();
  const states = ['pending', 'in_progress', 'missed', 'completed'];
  const rows = states.map(status => ({ _id: status, title: status, status, facilityId: undefined }));
  const { facilityId } = await world.signIn('headnurse');
  await world.put(
    'ehr',
    'clinical-tasks',
    rows.map(row => ({ ...row, facilityId, dueAt: future })),
  );

  expect(await ask('PATCH', '/pending/resume', {})).toMatchObject({ status: 422 });
  expect(await ask('PATCH', '/in_progress/hold', {})).toMatchObject({ data: { status: 'on_hold' } });
  expect(await ask('PATCH', '/pending/decline', { declineReason: 'too short' })).toMatchObject({
    status: 400,
    message: ['declineReason must be longer than or equal to 10 characters'],
  });

  const { data } = await ask('PATCH', '/bulk/complete', { taskIds: states });
  expect(data).toMatchObject({
    requested: 4,
    failed: 2,
    errors: [{ id: 'missed', code: 'LATE_REASON_REQUIRED' }, { id: 'completed' }],
  });
  const late = { taskIds: ['missed'], lateReason: 'Ticked off late' };
  expect((await ask('PATCH', '/bulk/complete', late)).data.failed).toBe(0);
  expect((await ask('GET', '/missed')).data.map(task => task._id)).not.toContain('missed');

  // Begun on a device that was away, long after it had counted as missed.
  const past = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
  const begun = {
    _id: 'begun',
    title: 'begun',
    status: 'missed',
    dueAt: past(5),
    missedAlertSentAt: past(3),
  };
  await world.put('ehr', 'clinical-tasks', [{ ...begun, facilityId }]);
  expect(await ask('PATCH', '/begun/hold', { holdReason: 'Asleep' })).toMatchObject({ status: 200 });
  await ask('PATCH', '/begun/resume', {});
  expect(await ask('PATCH', '/begun/complete', {})).toMatchObject({ code: 'LATE_REASON_REQUIRED' });
  const done = await ask('PATCH', '/begun/complete', { completionNotes: 'She slept' });
  expect(done.data).toMatchObject({ completedLate: true, lateCompletionReason: 'She slept' });
});

test('a task names its patient and their bed as they are now, and is found by that name', async () => {
  const { facilityId } = await world.signIn('headnurse');
  const whose = { patientId: 'mary', facilityId };
  const stay = { _id: 'stay', type: 'IPD', status: 'active', ward: 'Ward A', bedNumber: 'A-1', ...whose };
  const called = (fullName: string) => world.put('ehr', 'patients', [{ _id: 'mary', fullName, facilityId }]);
  await called('Mary Kila');
  await world.put('ehr', 'encounters', [stay]);
  await ask('POST', '', { title: 'Weigh her', patientId: 'mary' });
  await called('Mary Zzubrik');
  await world.put('ehr', 'encounters', [{ ...stay, bedNumber: 'ICU-2' }]);
  const { data } = await ask('GET', '?search=zzubrik');
  expect(data).toMatchObject([{ title: 'Weigh her', patientName: 'Mary Zzubrik', patientBed: 'ICU-2' }]);
  expect((await ask('GET', '?search=Mary Kila&patientId=mary')).data).toEqual([]);
});

test('what a nurse leaves undone is on the list of those who are on the ward now', async () => {
  const { facilityId } = await world.signIn('headnurse');
  const shift = { shiftDate: '2026-03-05', shiftType: 'night' };
  const cover = { wardId: 'ward', bedIds: [], facilityId, ...shift };
  const [here, colleague, gone] = ['here', 'colleague', 'gone'].map(id => ({
    _id: id,
    userId: id,
    role: 'Nurse',
  }));
  await world.put('ehr', 'staff', [here!, colleague!, gone!]);
  const covers = ['here', 'colleague'].map(nurseId => ({ _id: `of ${nurseId}`, nurseId, ...cover }));
  await world.put('ehr', 'nurse-ward-assignments', covers);
  const tasks = ['here', 'colleague', 'gone'].map(assigneeId => ({
    _id: `task of ${assigneeId}`,
    title: 'Turn her',
    status: 'in_progress',
    wardId: 'ward',
    assigneeId,
    facilityId,
  }));
  const tomorrow = { ...tasks.at(-1), _id: 'when she is back', dueAt: '2026-03-07T12:00:00Z' };
  await world.put('ehr', 'clinical-tasks', [...tasks, tomorrow]);
  const { data } = await ask('GET', `/nurse-active?nurseId=here&${new URLSearchParams(shift)}`);
  expect(data.map(({ _id, assigneeId }) => [_id, assigneeId])).toEqual([
    ['task of here', 'here'],
    ['task of gone', null],
  ]);
});

test('a task that comes back does so once, also when it was left out, and never for a time that is over', async () => {
  const { facilityId } = await world.signIn('headnurse');
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
  const recurrence = { enabled: true, intervalMinutes: 120 };
  const turn = { title: 'Turn her', status: 'pending', reminderMinutesBefore: 15, recurrence };
  await world.put('ehr', 'clinical-tasks', [{ ...turn, _id: 'turn', dueAt: hoursAgo(5), facilityId }]);
  expect((await ask('PATCH', '/turn/skip', { reason: 'Asleep' })).status).toBe(200);
  const { user } = await world.signIn('nurse');
  await ask('PATCH', '/turn/reassign', { newAssigneeId: user.id });
  await ask('PATCH', '/turn/complete', {});
  const rows = await world.records('ehr', 'clinical-tasks');
  const next = rows.filter(task => task.title === 'Turn her' && task._id !== 'turn');
  expect(next).toHaveLength(1);
  expect(Date.parse(String(next[0]!.dueAt))).toBeGreaterThan(Date.now());
  expect(next[0]!.reminderMinutesBefore).toBe(15);
});

test("a doctor's single review of a patient does not stand for the rounds of the nurses", async () => {
  const { facilityId, user } = await world.signIn('nurse');
  const bed = (await world.records('ehr', 'beds')).find(each => each.patientId)!;
  const shift = getCurrentShift();
  const cover = { nurseId: 'covers', wardId: bed.wardId, bedIds: [bed._id], facilityId, ...shift };
  await world.put('ehr', 'nurse-ward-assignments', [{ _id: 'cover', ...cover }]);
  const review = { title: 'Review', type: 'rounding', status: 'pending', assigneeId: user.id, facilityId };
  await world.put('ehr', 'clinical-tasks', [{ _id: 'review', bedId: bed._id, ...review, ...shift }]);
  const start = () => ask('POST', '/start-rounding', { nurseId: 'covers', ...shift });
  expect(await start()).toMatchObject({ data: { created: 1, alreadyStarted: 0 } });
  expect(await start()).toMatchObject({ data: { created: 0, alreadyStarted: 1 } });
  // Whoever leads the ward reads that hourly rounds have been started.
  const rounds = (await world.records('ehr', 'clinical-tasks')).filter(each => each.bedId === bed._id);
  expect(rounds).toContainEqual(
    expect.objectContaining({ recurrence: { enabled: true, intervalMinutes: 60 } }),
  );
});

test("whoever has a task is reminded once, as long before as it asks for; of a ward's task its nurses", async () => {
  const { facilityId, user, token } = await world.signIn('nurse');
  const headers = { authorization: `Bearer ${token}` };
  const common = { status: 'pending', reminderMinutesBefore: 15, facilityId, assigneeId: user.id };
  const inMinutes = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();
  await world.put('ehr', 'nurse-ward-assignments', [
    { _id: 'cover', nurseId: user.id, wardId: 'w', bedIds: [], facilityId, ...getCurrentShift() },
  ]);
  await world.put('ehr', 'clinical-tasks', [
    { ...common, _id: 'soon', title: 'Soon', dueAt: inMinutes(10) },
    { ...common, _id: 'later', title: 'Later', dueAt: inMinutes(30) },
    { ...common, _id: 'done', title: 'Done', dueAt: inMinutes(10), status: 'completed' },
    { ...common, _id: 'ward', title: 'Of her ward', dueAt: inMinutes(10), assigneeId: null, wardId: 'w' },
    { ...common, _id: 'other', title: 'Of another', dueAt: inMinutes(10), assigneeId: null, wardId: 'x' },
  ]);
  const heard = async () => {
    await fetch(`${world.settings.apiBaseUrl}/notifications`, { headers });
    const news = await world.records('ehr', 'notifications');
    return news.filter(({ taskId }) => taskId).map(({ message }) => message);
  };
  expect(await heard()).toEqual(['Soon', 'Of her ward']);
  expect(await heard()).toEqual(['Soon', 'Of her ward']);
});

test('what nobody began two hours after it was due was missed, but no medicine round: its doses tell', async () => {
  const { facilityId, token } = await world.signIn('nurse');
  const common = { title: 'Wound', status: 'pending', facilityId, assigneeId: 'x' };
  const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
  await world.put('ehr', 'clinical-tasks', [
    { ...common, _id: 'late', dueAt: ago(90) },
    { ...common, _id: 'missed', dueAt: ago(130) },
    { ...common, _id: 'begun', dueAt: ago(130), status: 'in_progress' },
    { ...common, _id: 'snoozed', dueAt: ago(130), snoozeUntil: ago(30) },
    { ...common, _id: 'round', dueAt: ago(130), medicationOrderIds: ['order'] },
  ]);
  await fetch(`${world.settings.apiBaseUrl}/notifications`, {
    headers: { authorization: `Bearer ${token}` },
  });
  const { data } = await ask('GET', '?assigneeId=x&limit=9');
  expect(data.filter(({ status }) => status === 'missed')).toMatchObject([
    { _id: 'missed', missedReason: 'Not done within two hours' },
  ]);
  // Its nurse had begun it, and had no connection.
  expect(await ask('PATCH', '/missed/acknowledge', {})).toMatchObject({ data: { status: 'missed' } });
  expect(await ask('PATCH', '/missed/start', {})).toMatchObject({ data: { status: 'in_progress' } });
});

test('whoever gave a task to somebody hears that another person has to do it', async () => {
  const { user } = await world.signIn('nurse');
  const { data } = await ask('POST', '', { title: 'Dress the wound', assignedToId: user.id });
  const { token } = await world.signIn('nurse');
  const path = `${world.settings.apiBaseUrl}/clinical-tasks/${data._id}`;
  const give = (step: string, body: object) =>
    fetch(`${path}/${step}`, {
      method: 'PATCH',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
  await give('request-reassignment', { reason: 'I have six patients' });
  await give('decline', { declineReason: 'She is in theatre until the evening' });
  const { user: giver } = await world.signIn('headnurse');
  const news = await world.records('ehr', 'notifications');
  expect(
    news.filter(each => each.recipientUserId === giver.id && String(each.message).startsWith('Dress')),
  ).toMatchObject([
    { message: expect.stringMatching(/^Dress the wound · .+: I have six patients$/) },
    { message: expect.stringContaining('in theatre') },
  ]);
});

test('whoever lies in a ward is visited once a day by their doctor, where the hospital wants it', async () => {
  const { token, facilityId } = await world.signIn('admin');
  // Somewhere it is early in the morning.
  const hours = ((3 - new Date().getUTCHours() + 24 + 9) % 24) - 9;
  const timezone = `Etc/GMT${hours > 0 ? '-' : '+'}${Math.abs(hours)}`;
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone }]);
  const call = (method: string, path: string, body?: object) =>
    fetch(`${world.settings.apiBaseUrl}${path}`, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
  const visits = async () =>
    (await world.records('ehr', 'clinical-tasks')).filter(task => task.plannedFor !== undefined);
  await call('GET', '/notifications');
  expect(await visits()).toEqual([]);

  await call('PATCH', `/facilities/${facilityId}/auto-ward-round-tasks`, { enabled: true });
  await call('GET', '/notifications');
  const stays = (await world.records('ehr', 'encounters')).filter(
    stay => stay.type === 'IPD' && stay.status === 'active' && stay.facilityId === facilityId,
  );
  const planned = await visits();
  expect(new Set(planned.map(task => task.patientId))).toEqual(new Set(stays.map(stay => stay.patientId)));
  expect(planned).toHaveLength(stays.length);

  const [stay] = stays;
  // Whoever had said that they would go has not gone yet.
  const own = planned.find(task => task.patientId === stay!.patientId)!;
  await world.put('ehr', 'clinical-tasks', [{ _id: own._id, status: 'acknowledged' }]);
  await world.put('ehr', 'encounters', [{ _id: stay!._id, doctorId: 'night doctor', doctorName: 'Night' }]);
  await call('GET', '/notifications');
  const after = await visits();
  expect(after).toHaveLength(stays.length);
  expect(after.find(task => task.patientId === stay!.patientId)).toMatchObject({
    title: 'Ward Visit',
    assigneeId: 'night doctor',
    status: 'pending',
  });
});
