import { expect, test } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import { addDays, formatDay } from '#core/kit/dates';
import { startWork } from '#ui/testing/startWork';

const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();

test.each(['its head', 'its administrator, where it has none'])(
  'a department tells %s once whom it expects, who did not come, and whose access ends',
  async who => {
    const hasHead = who === 'its head';
    const { world, user, facilityId } = await startWork('doctor', { sample: false });
    const department = {
      _id: 'd',
      name: 'Outpatients',
      facilityId,
      headOfDepartmentId: hasHead ? user.id : '',
    };
    await world.put('ehr', 'departments', [department]);
    const people = ['Ana Vagi', 'Ben Kila', 'Cleo Toua', 'Dan Wari'];
    await world.put(
      'ehr',
      'patients',
      people.map(fullName => ({ _id: fullName, fullName, isActive: true, facilityId })),
    );
    const enrolment = { departmentId: 'd', facilityId, status: 'active' };
    await world.put('ehr', 'department-enrolments', [
      { ...enrolment, _id: 'a', patientId: 'Ana Vagi', assignedOfficerId: user.id },
      { ...enrolment, _id: 'b', patientId: 'Ben Kila' },
      { ...enrolment, _id: 'c', patientId: 'Cleo Toua', assignedOfficerId: 'somebody else' },
      { ...enrolment, _id: 'd', patientId: 'Dan Wari' },
    ]);
    const due = { departmentId: 'd', status: 'due', type: 'review' };
    await world.put('ehr', 'enrolment-follow-ups', [
      { ...due, _id: '1', enrolmentId: 'a', dueAt: inDays(1) },
      { ...due, _id: '2', enrolmentId: 'b', dueAt: inDays(-8) },
      { ...due, _id: '3', enrolmentId: 'c', dueAt: inDays(-8) },
      // Three days late is not missed yet.
      { ...due, _id: '4', enrolmentId: 'd', dueAt: inDays(-3) },
      { ...due, _id: '5', enrolmentId: 'c', dueAt: inDays(1), officerId: user.id },
    ]);
    const member = { departmentId: 'd', userId: 'guest', memberRole: 'member', status: 'active' };
    const admin = { ...member, _id: 'admin', userId: user.id, memberRole: 'department_admin' };
    await world.put('ehr', 'department-members', [
      { ...member, _id: 'm', expiresAt: inDays(2) },
      ...(hasHead ? [] : [admin]),
    ]);

    const read = async () => {
      const { data } = await apiClient.get<{ data: { title: string; message: string }[] }>('/notifications');
      return data.map(({ title, message }) => `${title}: ${message}`).sort();
    };
    const told = [
      expect.stringMatching(/^Access is about to end: Outpatients · until /),
      'Expected tomorrow: Outpatients: Ana Vagi, Cleo Toua',
      'Missed follow-up: Outpatients: Ben Kila',
    ];
    expect(await read()).toEqual(told);
    expect(await read()).toEqual(told);
  },
);

test('a department texts whom it expects, and is switched off two weeks after the warning when nobody works there', async () => {
  const { world, facilityId } = await startWork('superadmin', { sample: false });
  // Whoever looks in first sits where it is another day.
  const timezone = new Date().getUTCHours() < 12 ? 'Etc/GMT+12' : 'Etc/GMT-12';
  const todayThere = new Date().toLocaleDateString('en-CA', { timeZone: timezone });
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone }]);
  const department = { facilityId, name: 'Dental', _id: 'd' };
  const idle = { ...department, _id: 'idle', name: 'Leprosy Clinic', state: 'read_only' };
  await world.put('ehr', 'departments', [department, idle]);
  await world.put('ehr', 'department-settings', [
    { _id: 'd', smsReminders: true },
    { _id: 'idle', sunsetAfterDays: 30 },
  ]);
  await world.put('ehr', 'department-changes', [{ _id: 'c', departmentId: 'idle', changedAt: inDays(-40) }]);
  const patients = ['Ana Vagi', 'Ben Kila'].map(fullName => ({ _id: fullName, fullName, phoneNumber: '7' }));
  await world.put('ehr', 'patients', patients);
  await world.put('ehr', 'message-preferences', [{ _id: 'Ben Kila', optedOut: true }]);
  const of = { departmentId: 'd', facilityId, status: 'active' };
  for (const { _id } of patients) {
    await world.put('ehr', 'department-enrolments', [{ ...of, _id, patientId: _id }]);
    await world.put('ehr', 'enrolment-follow-ups', [
      { _id, enrolmentId: _id, status: 'due', dueAt: inDays(1) },
    ]);
  }
  const state = async () => {
    await apiClient.get('/notifications');
    return (await world.records('ehr', 'departments')).find(({ _id }) => _id === 'idle')!.state;
  };
  expect([await state(), await state()]).toEqual(['read_only', 'read_only']);
  const sent = await world.records('ehr', 'patient-messages');
  expect(sent.map(each => [each.patientId, each.status])).toEqual([
    ['Ana Vagi', 'delivered'],
    ['Ben Kila', 'suppressed'],
  ]);
  expect(sent[0]!.text).toContain(`tomorrow, ${formatDay(addDays(todayThere, 1))}.`);
  const [warning] = (await world.records('ehr', 'notifications')).filter(({ title }) =>
    String(title).includes('Leprosy'),
  );
  expect(warning!.message).toContain(`On ${formatDay(addDays(todayThere, 14))}`);
  // Two weeks later.
  const days = await world.records('ehr', 'department-notices');
  await world.put(
    'ehr',
    'department-notices',
    days.map(each => ({ ...each, day: '2020-01-01' })),
  );
  await world.put('ehr', 'departments', [{ _id: 'idle', idleWarnedOn: addDays(todayThere, -14) }]);
  expect(await state()).toBe('disabled');
});
