import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { departmentWorkspaceService as workspace } from '#areas/departments/services/departmentWorkspaceService';
import { referralsService } from '#areas/referrals/services/referralsService';
import { MemoryStorage } from '#core/cache/memoryStorage';
import { applySettings } from '#core/config/settings';
import { setAuthToken } from '#core/http/apiClient';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { departmentNamed } from '#servers/sample/places';

let world: TestWorld;
const medicine = departmentNamed('Internal Medicine')._id;
const as = async (who: string) => setAuthToken((await world.signIn(who)).token);

beforeEach(async () => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  world = await openWorld({ sample: true });
  applySettings(world.settings);
  await as('doctor');
});

test('an accepted referral enrols its patient once, whichever way it is accepted', async () => {
  const waiting = await workspace.incomingReferrals(medicine, 'open');
  const [first, second] = waiting.filter(({ status }) => ['sent', 'info_requested'].includes(status));
  const enrolmentId = await workspace.decideReferral(medicine, first!._id, 'accept');
  expect(await workspace.getEnrolment(medicine, enrolmentId)).toMatchObject({
    patientId: first!.patientId,
    status: 'active',
    sourceRecordType: 'referral',
  });
  await expect(workspace.decideReferral(medicine, first!._id, 'accept')).rejects.toThrow('already');
  await expect(
    workspace.enrol(medicine, { patientId: first!.patientId, sourceType: 'walk_in' }),
  ).rejects.toThrow('enrolled here already');

  await referralsService.act(second!._id, { action: 'accept' });
  await expect(workspace.decideReferral(medicine, second!._id, 'accept')).rejects.toThrow('already');
  const enrolled = (await workspace.listEnrolments(medicine, { limit: 500 })).rows;
  expect(enrolled.filter(({ patientId }) => patientId === second!.patientId)).toHaveLength(1);
});

test('who did not come stands among the defaulters until the visit is decided, the dead never', async () => {
  const { patients } = await workspace.defaulters(medicine);
  const [missing, dead] = patients;
  const [late] = (await workspace.listFollowUps(medicine, missing!.enrolmentId)).filter(
    ({ status }) => status === 'due',
  );
  await workspace.updateFollowUp(medicine, missing!.enrolmentId, late!._id, 'missed');
  await workspace.updateEnrolment(medicine, dead!.enrolmentId, { status: 'deceased' });
  const { patientId } = await workspace.getEnrolment(medicine, dead!.enrolmentId);
  const ids = (await workspace.defaulters(medicine)).patients.map(each => each.enrolmentId);
  expect(ids).not.toContain(missing!.enrolmentId);
  expect(ids).not.toContain(dead!.enrolmentId);
  const records = await world.records<{ _id: string; isDeceased: boolean }>('ehr', 'patients');
  expect(records.find(({ _id }) => _id === patientId)?.isDeceased).toBe(true);
});

test('the level of risk follows from what was recorded', async () => {
  const { rows } = await workspace.listEnrolments(medicine, { limit: 200 });
  const nobodyLooked = rows.find(({ riskLevel }) => !riskLevel)!._id;
  expect(await workspace.setRiskFactors(medicine, nobodyLooked, { hba1c: 9.4 })).toMatchObject({
    riskLevel: 'high',
  });
  expect(await workspace.setRiskFactors(medicine, nobodyLooked, { hba1c: null })).toMatchObject({
    riskLevel: '',
  });
});

test('a confidential clinic shows its patients to its members alone', async () => {
  const clinic = departmentNamed('Sexual Health Clinic')._id;
  expect((await workspace.listEnrolments(clinic)).rows.length).toBeGreaterThan(0);
  await as('superadmin');
  expect(await workspace.myAccess(clinic)).toMatchObject({ canManageMembers: true });
  await expect(workspace.listEnrolments(clinic)).rejects.toThrow('You may not see this');
  await as('nurse');
  await expect(workspace.listEnrolments(clinic)).rejects.toThrow('You may not see this');
});

test('whoever is let in sees what their preset allows, and loses it with the membership', async () => {
  const [request] = await workspace.listRequests(medicine);
  await workspace.approveRequest(medicine, request!._id, 'viewer');
  await as('frontdesk');
  expect(await workspace.myAccess(medicine)).toMatchObject({ tabs: { registration: 'view' } });
  const [one] = (await workspace.listEnrolments(medicine)).rows;
  await expect(workspace.updateEnrolment(medicine, one!._id, { tags: ['x'] })).rejects.toThrow(
    'may not change',
  );
  const { departments } = await workspace.myDepartments();
  await as('doctor');
  const member = (await workspace.listMembers(medicine)).find(({ firstName }) => firstName === 'Maria')!;
  await workspace.removeMember(medicine, member.userId, 'Left');
  await as('frontdesk');
  expect((await workspace.myDepartments()).departments).toHaveLength(departments.length - 1);
});

test('a platform administrator reads another facility’s department, which its log then tells', async () => {
  await as('platform');
  const [{ facilityId = '' } = {}] = (
    await world.records<{ _id: string; facilityId: string }>('ehr', 'departments')
  ).filter(({ _id }) => _id === medicine);
  const { setSupportFacility } = await import('#areas/departments/services/departmentCalls');
  setSupportFacility(facilityId);
  try {
    expect((await workspace.listEnrolments(medicine)).total).toBeGreaterThan(100);
    const [seen] = (await workspace.listEnrolments(medicine)).rows;
    await workspace.getEnrolment(medicine, seen!._id);
    expect((await workspace.listMembers(medicine)).length).toBeGreaterThan(3);
  } finally {
    setSupportFacility('');
  }
  await as('doctor');
  const [latest] = await workspace.accessLog(medicine, '', '');
  expect(latest).toMatchObject({ who: 'Ruth Abel', action: 'view' });
});
