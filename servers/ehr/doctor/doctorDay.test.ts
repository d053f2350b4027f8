import { expect, test } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import { listOf } from '#core/kit/answers';
import { startWork } from '#ui/testing/startWork';

test('whom a doctor sees in the emergency department is one patient, also with a consultation', async () => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  const doctorId = (await world.signIn('doctor')).user.id;
  const visit = {
    patientId: 'p1',
    facilityId,
    doctorId,
    status: 'active',
    startedAt: new Date().toISOString(),
  };
  await world.put('ehr', 'patients', [{ _id: 'p1', fullName: 'Unknown 376' }]);
  await world.put('ehr', 'encounters', [
    { ...visit, _id: 'consultation', type: 'OPD' },
    { ...visit, _id: 'emergency', type: 'ED' },
  ]);
  expect(listOf(await apiClient.get(`/dashboard/doctors/${doctorId}/worklist`))).toMatchObject([
    { type: 'ED' },
  ]);
  expect(await apiClient.get('/dashboard/doctor/overview', { doctorId })).toMatchObject({
    data: { doctorStats: { ed: 1, edTrend: 1, opd: 0, opdTrend: 0 } },
  });
});

test('whoever can’t wait by triage is among the critical: behind who has minutes left, before who was only called so', async () => {
  const { world, facilityId } = await startWork('doctor', { sample: false });
  const doctorId = (await world.signIn('doctor')).user.id;
  const [startedAt, at] = [new Date(Date.now() - 3_600_000).toISOString(), { facilityId, doctorId }];
  const people = {
    called: { condition: 'critical', type: 'IPD' },
    second: { condition: 'stable', type: 'ED', priority: 'level_2' },
    third: { condition: 'stable', type: 'ED', priority: 'level_3' },
    minutes: { condition: 'stable', type: 'IPD' },
    first: { condition: 'stable', type: 'ED', priority: 'level_1' },
  };
  for (const [_id, { condition, ...visit }] of Object.entries(people)) {
    const born = { dateOfBirth: '1960-05-12', currentFacilityIds: [facilityId] };
    await world.put('ehr', 'patients', [{ _id, fullName: _id, condition, facilityId, ...born }]);
    await world.put('ehr', 'encounters', [
      { _id: `${_id} visit`, patientId: _id, status: 'active', startedAt, ...at, ...visit },
    ]);
  }
  const breath = { saturation: 60, recordedAt: new Date().toISOString() };
  await apiClient.post('/patient-vitals/minutes/oxygen-saturation', breath);
  for (const path of [
    `/dashboard/doctors/${doctorId}/critical-patients`,
    '/patients/critical-watchlist',
    '/patients/directory',
    '/encounters/facility-patients',
  ])
    expect(
      listOf(await apiClient.get(path, { type: 'CRITICAL' })).map(each => each.patientId ?? each._id),
      path,
    ).toEqual(['minutes', 'first', 'second', 'called']);
  expect(await apiClient.get('/clinical-decision-support/risk-summary')).toMatchObject({
    data: { highRisk: 4, lowRisk: 1 },
  });
});

test('whoever has a critical result is at high risk, also once somebody has noted it', async () => {
  const { world } = await startWork('doctor');
  const doctorId = (await world.signIn('doctor')).user.id;
  const risks = async () => (await apiClient.get('/clinical-decision-support/risk-summary')) as object;
  const before = await risks();
  const found = (await world.records('ehr', 'critical-results')).filter(each => each.doctorId === doctorId);
  expect(found).not.toEqual([]);
  for (const { _id } of found) await apiClient.patch(`/dashboard/alerts/${_id}/acknowledge`, {});
  expect(await risks()).toEqual(before);
});
