import { expect, test } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import { startWork } from '#ui/testing/startWork';

test('whoever was registered with a hyphen in the number is found as it was typed', async () => {
  const { world, user } = await startWork('doctor', { sample: false });
  const { facilityId } = user as { facilityId?: string };
  const patient = { _id: 'ada', firstName: 'Ada', lastName: 'Low', nationalId: 'NID12345', facilityId };
  await world.put('ehr', 'patients', [patient]);
  const typed = { firstName: 'Ada', lastName: 'Low', nationalId: 'NID 12-345' };
  const answer = await apiClient.post('/mpi/match', typed, { noOffline: true });
  expect(JSON.stringify(answer)).toContain('Same national ID');
});
