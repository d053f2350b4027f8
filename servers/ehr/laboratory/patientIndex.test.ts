import { expect, test } from 'vitest';
import { patientIndexService } from '#areas/laboratory/services/patientIndexService';
import { apiClient } from '#core/http/apiClient';
import { startWork, workAs } from '#ui/testing/startWork';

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

test('who may be somebody known is decided by an administrator, and told to whoever waits at the counter', async () => {
  const { world, user } = await startWork('frontdesk');
  const known = (await world.records('ehr', 'patients')).find(each => !each.isDeceased)!;
  const { lastName, dateOfBirth } = known;
  const typed = { firstName: 'Zoe', lastName, dateOfBirth, gender: 'female' };
  const { data } = (await apiClient.post('/mpi/register', typed, { noOffline: true })) as {
    data: { taskId: string };
  };
  const told = async (title: string) =>
    (await world.records('ehr', 'notifications')).filter(each => String(each.title).includes(title));
  expect(await told('registered already?')).not.toEqual([]);

  await workAs(world, 'admin');
  await patientIndexService.resolveDedupReview(data.taskId, { action: 'link', patientId: known._id });
  expect(await told('is registered')).toMatchObject([
    { recipientUserId: user.id, message: `${known.fullName}, ${known.mrn}`, data: { patientId: known._id } },
  ]);
});
