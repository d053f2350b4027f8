/*
 * Tests what a day's first look at the news sets off: notices to staff, texts to patients and the
 * end of idle departments. Each test puts rows into the tables, asks for /notifications, which
 * does the work, and then reads what came of it. Asking twice shows that nothing is told again on
 * the same day; to let another day begin, the tests set back the days in department-notices. Dates
 * are reckoned from now, so no clock is faked.
 */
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
    // Ana is the user's own patient. Ben and Dan have no officer, so they fall to whoever answers
    // for the department; Cleo belongs to somebody else, so her missed visit is not told here.
    await world.put('ehr', 'department-enrolments', [
      { ...enrolment, _id: 'a', patientId: 'Ana Vagi', assignedOfficerId: user.id },
      { ...enrolment, _id: 'b', patientId: 'Ben Kila' },
      { ...enrolment, _id: 'c', patientId: 'Cleo Toua', assignedOfficerId: 'somebody else' },
      { ...enrolment, _id: 'd', patientId: 'Dan Wari' },
    ]);
    const due = { departmentId: 'd', status: 'due', type: 'review' };
    // With the usual 7 days a visit counts as missed from the 8th day, and a first look reads of
    // that one day only: -8 is just inside. Cleo is expected because her visit tomorrow is booked
    // with the user.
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
    // Two days ahead lies within the three in which an end of access is told. The user hears of it
    // as a leader; the guest has no staff row, so the message starts with the department.
    await world.put('ehr', 'department-members', [
      { ...member, _id: 'm', expiresAt: inDays(2) },
      ...(hasHead ? [] : [admin]),
    ]);

    const read = async () => {
      // Sorted, so that the order in which notices are made does not matter.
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

/** A zone in which it is this hour now. */
function zoneAt(hour: number): string {
  // Gives an offset from -11 to 12: for hour 13 at 20 UTC, 28 % 24 - 11 = -7.
  const ahead = ((hour - new Date().getUTCHours() + 24 + 11) % 24) - 11;
  // Etc/GMT names have their sign turned round: seven hours behind UTC is Etc/GMT+7.
  return `Etc/GMT${ahead > 0 ? '-' : '+'}${Math.abs(ahead)}`;
}

test('a department texts whom it expects tomorrow, never at night, and those of a day before which nobody was at work', async () => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  await world.put('ehr', 'departments', [{ facilityId, name: 'Dental', _id: 'd' }]);
  await world.put('ehr', 'department-settings', [{ _id: 'd', smsReminders: true }]);
  const timeZone = zoneAt(13);
  // The en-CA form is year-month-day, as the stored days are written.
  const dayThere = (days: number) => new Date(inDays(days)).toLocaleDateString('en-CA', { timeZone });
  for (const [patientId, days] of [
    ['Ana Vagi', 1],
    ['Ben Kila', 1],
    ['Cleo Toua', 0],
  ] as const) {
    await world.put('ehr', 'patients', [{ _id: patientId, fullName: patientId, phoneNumber: '7' }]);
    const enrolment = { _id: patientId, patientId, departmentId: 'd', facilityId, status: 'active' };
    await world.put('ehr', 'department-enrolments', [enrolment]);
    const due = { _id: patientId, enrolmentId: patientId, status: 'due', dueAt: inDays(days) };
    await world.put('ehr', 'enrolment-follow-ups', [due]);
  }
  // Whoever has opted out still gets a row, marked as suppressed.
  await world.put('ehr', 'message-preferences', [{ _id: 'Ben Kila', optedOut: true }]);
  const sent = async (timezone: string) => {
    await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone }]);
    await apiClient.get('/notifications');
    const rows = await world.records('ehr', 'patient-messages');
    // Cuts off the hospital's name before the colon.
    return rows.map(({ patientId, status, text }) => [patientId, status, String(text).replace(/^.*: /, '')]);
  };
  // Both hours lie outside 8 to 21. A look at night must not use up the day either, else the texts
  // expected at 13 would never go out.
  for (const hour of [2, 22]) expect(await sent(zoneAt(hour))).toEqual([]);
  const tomorrow = `your follow-up is tomorrow, ${formatDay(dayThere(1))}.`;
  const those = [
    ['Ana Vagi', 'delivered', tomorrow],
    ['Ben Kila', 'suppressed', tomorrow],
  ];
  expect(await sent(timeZone)).toEqual(those);
  expect(await sent(timeZone)).toEqual(those);
  // With the last run two days back, today's patients were never told. Tomorrow's are texted once
  // more, which is why they appear twice below.
  await world.put('ehr', 'department-notices', [{ _id: `patients ${facilityId}`, day: dayThere(-2) }]);
  const today = ['Cleo Toua', 'delivered', `your follow-up is today, ${formatDay(dayThere(0))}.`];
  expect(await sent(timeZone)).toEqual([...those, ...those, today]);
});

test('a department is switched off two weeks after the warning when nobody works there', async () => {
  const { world, facilityId } = await startWork('superadmin', { sample: false });
  // Whoever looks in first sits where it is another day.
  const timezone = new Date().getUTCHours() < 12 ? 'Etc/GMT+12' : 'Etc/GMT-12';
  // At 9 UTC it is 21 there on the day before, at 15 UTC it is 3 on the day after.
  const todayThere = new Date().toLocaleDateString('en-CA', { timeZone: timezone });
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone }]);
  const idle = { facilityId, _id: 'idle', name: 'Leprosy Clinic', state: 'read_only' };
  await world.put('ehr', 'departments', [idle]);
  await world.put('ehr', 'department-settings', [{ _id: 'idle', sunsetAfterDays: 30 }]);
  // The only trace of work: 40 days ago is past the 30 allowed, so the warning is due at once.
  await world.put('ehr', 'department-changes', [{ _id: 'c', departmentId: 'idle', changedAt: inDays(-40) }]);
  const state = async () => {
    await apiClient.get('/notifications');
    return (await world.records('ehr', 'departments')).find(({ _id }) => _id === 'idle')!.state;
  };
  expect([await state(), await state()]).toEqual(['read_only', 'read_only']);
  const [warning] = (await world.records('ehr', 'notifications')).filter(({ title }) =>
    String(title).includes('Leprosy'),
  );
  // The 30 days are over already, so the two weeks after the warning decide the date.
  expect(warning!.message).toContain(`On ${formatDay(addDays(todayThere, 14))}`);
  // Two weeks later.
  const days = await world.records('ehr', 'department-notices');
  await world.put(
    'ehr',
    'department-notices',
    days.map(each => ({ ...each, day: '2020-01-01' })),
  );
  // Still later than the last work 40 days ago, so the warning counts, and its 14 days end today.
  await world.put('ehr', 'departments', [{ _id: 'idle', idleWarnedOn: addDays(todayThere, -14) }]);
  expect(await state()).toBe('disabled');
});
