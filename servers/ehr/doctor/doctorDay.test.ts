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
