import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

let world: TestWorld;
let facilityId: string | undefined;
let read: (path: string, method?: string) => Promise<Record<string, unknown>[]>;

beforeEach(async () => {
  world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const { token, ...session } = await world.signIn('frontdesk');
  facilityId = session.facilityId;
  read = async (path, method = 'GET') => {
    const headers = { authorization: `Bearer ${token}` };
    const answer = await fetch(`${world.settings.apiBaseUrl}/appointments${path}`, { method, headers });
    const text = await answer.text();
    return text ? (JSON.parse(text) as { data: Record<string, unknown>[] }).data : [];
  };
});

test('who is still to come stands before whoever was seen earlier today', async () => {
  const at = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();
  await world.put('ehr', 'appointments', [
    { _id: 'seen', status: 'completed', scheduledDate: at(1), facilityId },
    { _id: 'awaited', status: 'scheduled', scheduledDate: at(2), facilityId },
  ]);
  const ids = (await read('/all?limit=1000')).map(each => each._id);
  expect(ids.indexOf('awaited')).toBeLessThan(ids.indexOf('seen'));
});

test('somebody checked in by mistake has no visit once that is taken back, unless another appointment keeps them', async () => {
  const patientId = (await read('/all?limit=1'))[0]!.patientId;
  const scheduledDate = new Date().toISOString();
  const others = (await world.records('ehr', 'appointments')).filter(each => each.patientId === patientId);
  await world.put('ehr', 'appointments', [
    ...others.map(each => ({ _id: String(each._id), status: 'completed' })),
    ...['first', 'second'].map(_id => ({ _id, patientId, status: 'scheduled', scheduledDate, facilityId })),
  ]);
  const stays = (await world.records('ehr', 'encounters')).filter(each => each.patientId === patientId);
  await world.put(
    'ehr',
    'encounters',
    stays.map(each => ({ _id: String(each._id), status: 'completed' })),
  );
  const visits = async () =>
    (await world.records('ehr', 'encounters'))
      .filter(each => each.patientId === patientId && each.openedBy === 'appointment')
      .map(each => each.status);
  await read('/first/check-in', 'PATCH');
  await read('/second/check-in', 'PATCH');
  await read('/first/no-show', 'PATCH');
  expect(await visits()).toEqual(['active']);
  await read('/second', 'DELETE');
  expect(await visits()).toEqual(['cancelled']);
});

test('a doctor who is on the roster of a day off in their week is at work that day', async () => {
  const doctor = (await world.records('ehr', 'staff')).find(each => each.email === 'doctor@velto.example')!;
  const [saturday, sunday] = ['2030-02-09', '2030-02-10'];
  const shift = { shiftDate: saturday, shiftStart: `${saturday}T08:00:00Z`, status: 'assigned', facilityId };
  const shiftDefinition = { startTime: '08:00', endTime: '12:00' };
  await world.put('ehr', 'roster-periods', [{ _id: 'weekend', status: 'published', facilityId }]);
  await world.put('ehr', 'roster-shifts', [
    { _id: 'duty', rosterPeriodId: 'weekend', assignedNurseId: doctor._id, shiftDefinition, ...shift },
  ]);
  const on = async (date: string) =>
    (await read(`/doctor-availability?date=${date}&providerId=${doctor.userId}`))[0];
  expect(await on(saturday)).toMatchObject({ isWorkingDay: true, sessions: [shiftDefinition] });
  expect(await on(sunday)).toMatchObject({ isWorkingDay: false, sessions: [] });
});
