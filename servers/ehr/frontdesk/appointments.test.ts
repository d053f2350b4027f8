import { expect, onTestFinished, test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';

test('a doctor who is on the roster of a day off in their week is at work that day', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const { token, facilityId } = await world.signIn('frontdesk');
  const doctor = (await world.records('ehr', 'staff')).find(each => each.email === 'doctor@velto.example')!;
  const [saturday, sunday] = ['2030-02-09', '2030-02-10'];
  const shift = { shiftDate: saturday, shiftStart: `${saturday}T08:00:00Z`, status: 'assigned', facilityId };
  const shiftDefinition = { startTime: '08:00', endTime: '12:00' };
  await world.put('ehr', 'roster-periods', [{ _id: 'weekend', status: 'published', facilityId }]);
  await world.put('ehr', 'roster-shifts', [
    { _id: 'duty', rosterPeriodId: 'weekend', assignedNurseId: doctor._id, shiftDefinition, ...shift },
  ]);
  const on = async (date: string) => {
    const path = `/appointments/doctor-availability?date=${date}&providerId=${doctor.userId}`;
    const answer = await fetch(`${world.settings.apiBaseUrl}${path}`, {
      headers: { authorization: `Bearer ${token}` },
    });
    return ((await answer.json()) as { data: object[] }).data[0];
  };
  expect(await on(saturday)).toMatchObject({ isWorkingDay: true, sessions: [shiftDefinition] });
  expect(await on(sunday)).toMatchObject({ isWorkingDay: false, sessions: [] });
});
