import { expect, test } from 'vitest';
import { apiClient } from '#core/http/apiClient';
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
