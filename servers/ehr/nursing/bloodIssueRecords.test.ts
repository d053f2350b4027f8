import { expect, test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';

test('what is added about a reaction stands below its first signs, and only those at the bed record it', async () => {
  const world = await openWorld();
  const nurse = await world.signIn('nurse');
  const { token: atTheDesk } = await world.signIn('frontdesk');
  const { user: doctor } = await world.signIn('doctor');
  const { facilityId } = nurse;
  await world.put('ehr', 'patients', [{ _id: 'mary', fullName: 'Mary Kila', facilityId }]);
  const stay = { _id: 's1', type: 'IPD', status: 'active', patientId: 'mary', doctorId: doctor.id };
  await world.put('ehr', 'encounters', [{ ...stay, facilityId }]);
  const unit = { _id: 'u1', status: 'issued', transfusionRequest: { patientId: 'mary' }, facilityId };
  await world.put('ehr', 'blood-issue-records', [unit]);
  const report = async (adverseReactionNotes: string, token = nurse.token) => {
    const response = await fetch(
      `${world.settings.apiBaseUrl}/blood-bank/issue-records/u1/adverse-reaction`,
      {
        method: 'POST',
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
        body: JSON.stringify({ adverseReactionNotes }),
      },
    );
    return response.status;
  };
  expect(await report('Fever', atTheDesk)).toBe(403);
  expect(await report('Fever 39.5')).toBeLessThan(300);
  expect(await report('Dark urine, stopped')).toBeLessThan(300);
  const [record] = await world.records<{ adverseReactionNotes: string }>('ehr', 'blood-issue-records');
  expect(record?.adverseReactionNotes).toBe('Fever 39.5\nDark urine, stopped');
  const told = await world.records('ehr', 'notifications');
  expect(told).toMatchObject([
    { recipientUserId: doctor.id, message: 'Mary Kila · Fever 39.5' },
    { recipientUserId: doctor.id, message: 'Mary Kila · Dark urine, stopped' },
  ]);
  await world.close();
});
