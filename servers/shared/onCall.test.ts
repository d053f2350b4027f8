/*
 * Follows one critical potassium result from the laboratory to the doctor on call and back. Each
 * case rewrites the roster so that all doctors of the requesting facility are either at work or at
 * home, with one of them on call. A scientist then saves the value, the doctor reads their alerts,
 * and a nurse acknowledges the result. The doctor on call should appear in these steps only while
 * no doctor is at work.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { addDays } from '#core/kit/dates';
import { type Held, openWorld, type TestWorld } from '../kit/testWorld';

let world: TestWorld;
// A fresh world for each case, since the cases overwrite shifts and on-call entries.
beforeEach(async () => {
  world = await openWorld({ sample: true });
});
afterEach(() => world.close());

const HOUR = 3_600_000;
const inHours = (hours: number) => new Date(Date.now() + hours * HOUR).toISOString();

test.each([
  ['at work', -1, false, {}],
  ['at home', -20, true, {}],
  // Nobody else is on call: better somebody who rests than nobody.
  [
    'at home, one of them called in and sent home again',
    -20,
    true,
    { status: 'called_out', releasedAt: inHours(-1) },
  ],
] as const)('a critical result of somebody whose doctors are %s', async (_, began, isRung, callout) => {
  const ask = async (base: string, token: string, method: string, path: string, body?: object) => {
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
    const response = await fetch(base + path, { method, headers, body: body && JSON.stringify(body) });
    return (await response.json()).data as Held & Held[];
  };
  // The quotes inside the search text match K as a whole string, not a longer code that contains
  // the letter.
  const request = (await world.records('lis', 'requests')).find(
    each => each.status === 'sample_collected' && JSON.stringify(each.tests).includes('"K"'),
  )!;
  const staff = await world.records('ehr', 'staff');
  const doctors = staff.filter(
    ({ role, facilityIds }) =>
      /doctor|physician/i.test(String(role)) &&
      (facilityIds as string[]).includes(String(request.requestingFacilityId)),
  );
  const shifts = await world.records('ehr', 'roster-shifts');
  const periods = await world.records('ehr', 'roster-periods');
  const published = periods.find(({ status }) => status === 'published')!;
  // Somebody other than the requesting doctor, so that being told comes from being on call and not
  // from having asked for the test.
  const onCall = doctors.find(({ userId }) => userId !== request.doctorId)!;
  // With -20 the shift ran from 20 to 12 hours ago: over, yet within a week, so shifts alone
  // decide and the usual hours of the staff record can't put anybody at work. With -1 it lasts
  // another 7 hours.
  await world.put('ehr', 'roster-shifts', [
    ...shifts.map(({ _id }) => ({ _id, status: 'cancelled' })),
    ...doctors.map(({ _id }) => ({
      ...shifts[0],
      _id: `shift of ${_id}`,
      rosterPeriodId: published._id,
      assignedNurseId: _id,
      status: 'assigned',
      shiftStart: inHours(began),
      shiftEnd: inHours(began + 8),
    })),
  ]);
  const today = inHours(0).slice(0, 10);
  // The on-call day follows the hospital's clock and its morning, while today is a UTC date, so
  // the neighbouring days are filled too.
  await world.put('ehr', 'roster-on-call', [
    ...(await world.records('ehr', 'roster-on-call')).map(({ _id }) => ({ _id, status: 'stood_down' })),
    ...[-2, -1, 0, 1].map(days => ({
      _id: `on call ${days}`,
      onCallDate: addDays(today, days),
      tier: 1,
      staffId: onCall._id,
      status: 'scheduled',
      facilityId: request.requestingFacilityId,
      ...callout,
    })),
  ]);

  const { lisApiBaseUrl, apiBaseUrl } = world.settings;
  const { token } = await world.signIn('scientist', 'lis');
  const results = await ask(lisApiBaseUrl, token, 'GET', `/laboratory/requests/${request._id}/results`);
  const { _id } = results.find(({ testCode }) => testCode === 'K')!;
  const values = { values: { result: 6.8 } };
  const saved = await ask(lisApiBaseUrl, token, 'PATCH', `/laboratory/results/${_id}/values`, values);
  expect(saved.hearerName, 'the laboratory rings them').toBe(isRung ? onCall.name : undefined);
  // Holds in all cases: with doctors at work no name is expected, but still a number.
  expect(saved.hearerPhone, 'and needs a number').toMatch(/^\+675/);

  const { email } = onCall;
  const doctor = await world.signIn(String(email));
  const path = `/dashboard/critical-lab-alerts?doctorId=${doctor.user.id}`;
  const alerts = await ask(apiBaseUrl, doctor.token, 'GET', path);
  expect(alerts.some(each => each._id === _id)).toBe(isRung);

  const nurse = await world.signIn('nurse');
  await ask(apiBaseUrl, nurse.token, 'PATCH', `/dashboard/alerts/${_id}/acknowledge`, {});
  // Notifications go to the account, hence userId here, where the on-call entry holds the staff
  // record's _id.
  const told = (await world.records('ehr', 'notifications')).filter(
    ({ title, recipientUserId }) => title === 'Critical result noted' && recipientUserId === onCall.userId,
  );
  expect(told, 'gone from their list, they hear who noted it').toHaveLength(isRung ? 1 : 0);
});
