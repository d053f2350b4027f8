import { expect, test } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import { startWork } from '#ui/testing/startWork';

test('whoever was registered with a hyphen in the number is found as it was typed, and nobody by "N/A"', async () => {
  const { world, user } = await startWork('doctor', { sample: false });
  const { facilityId } = user as { facilityId?: string };
  const patient = { _id: 'ada', firstName: 'Ada', lastName: 'Low', nationalId: 'NID12345', facilityId };
  const other = { _id: 'other', firstName: 'Ada', lastName: 'Vagi', nationalId: 'N/A', facilityId };
  await world.put('ehr', 'patients', [patient, other]);
  const typed = { firstName: 'Ada', lastName: 'Low', nationalId: 'NID 12-345' };
  const answer = await apiClient.post('/mpi/match', typed, { noOffline: true });
  expect(JSON.stringify(answer)).toContain('Same national ID');
  const unknown = { firstName: 'Ada', lastName: 'Kila', nationalId: 'n/a' };
  expect(await apiClient.post('/mpi/match', unknown, { noOffline: true })).toMatchObject({
    data: { decision: 'new' },
  });
});
