import { expect, test } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { myPatientsNotice, resolveMyPatients } from './myPatients';

async function onDuty() {
  const { world, user, facilityId } = await startWork('nurse');
  return { world, nurseId: user.id, facilityId };
}

test('beds and care team are one list, and a half that fails is told apart from one that is empty', async () => {
  const { world, nurseId, facilityId } = await onDuty();
  const [stranger] = (await world.records('ehr', 'patients')).slice(-1);
  const [inBed] = (await resolveMyPatients(nurseId, { facilityId })).rosterBeds;
  const assigned = (patientId: string) => ({
    _id: `care ${patientId}`,
    patientId,
    doctorId: nurseId,
    facilityId,
  });
  await world.put('ehr', 'care-assignments', [assigned(stranger!._id), assigned(inBed!.patientId)]);

  const both = await resolveMyPatients(nurseId, { facilityId });
  expect(both.ids?.size).toBe(both.roster!.size + 1);
  expect(myPatientsNotice(both)).toBeNull();

  await world.fail({ server: 'ehr', mode: 'status', status: 403, path: '/nurses/' });
  const refused = await resolveMyPatients(nurseId, { facilityId });
  expect(refused).toMatchObject({ roster: null, forbidden: true });
  expect(myPatientsNotice(refused)).toMatch(/^You do not have permission/);
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/patients/care-team' });
  expect((await resolveMyPatients(nurseId, { facilityId })).ids).toBeNull();
});

const nobody = { ids: new Set<string>(), roster: new Set<string>(), careTeam: new Set<string>() };
test.each([
  [{ ...nobody, shift: { awaitingBeds: true, wardNames: ['A', 'B'] } }, /^You are on A, B this shift/],
  [{ ...nobody, careTeam: null }, /^No beds assigned to you this shift. Could not check your care-team/],
  [{ ...nobody, roster: null }, /^No patients assigned to you. Could not check your rostered beds/],
  [nobody, /^No beds or care-team assignments/],
  [{ ids: null }, /^Could not look up/],
  [{ ...nobody, ids: new Set(['p']), roster: null }, /^Could not check your rostered beds, so/],
  [{ ...nobody, ids: new Set(['p']), careTeam: null }, /^Could not check your care-team assignments, so/],
])('says why a list is empty', (known, text) => {
  expect(myPatientsNotice(known as never)).toMatch(text);
});
