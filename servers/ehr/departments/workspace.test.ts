import { beforeEach, expect, test } from 'vitest';
import { departmentsService } from '#areas/departments/services/departmentsService';
import { departmentWorkspaceService as workspace } from '#areas/departments/services/departmentWorkspaceService';
import { careTeamService } from '#areas/patients/services/careTeamService';
import { referralsService } from '#areas/referrals/services/referralsService';
import { registryService } from '#areas/registries/services/registryService';
import type { Fields } from '#core/kit/answers';
import type { TestWorld } from '#servers/kit/testWorld';
import { harbour } from '#servers/sample/facilities';
import { departmentNamed } from '#servers/sample/places';
import { fhirProblems } from '#servers/shared/testFhir';
import { startWork, workAs } from '#ui/testing/startWork';

let world: TestWorld;
const medicine = departmentNamed('Internal Medicine')._id;
const as = (who: string) => workAs(world, who);

beforeEach(async () => {
  ({ world } = await startWork('doctor'));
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

test('a referral to a department that only the directory names can be accepted', async () => {
  const [other] = await world.records('ehr', 'referrals');
  const patient = (await world.records('ehr', 'patients')).find(each => !each.isDeceased);
  const between = { referredFromFacility: 'another', referredToFacility: harbour._id, channel: 'platform' };
  const asked = { status: 'sent', patientId: patient!._id, referredToDepartmentId: 'Surgery by name' };
  await world.put('ehr', 'referrals', [{ ...other!, ...between, ...asked }]);
  expect(await referralsService.act(other!._id, { action: 'accept' })).toMatchObject({ status: 'accepted' });
});

test('whoever was given a bed meanwhile does not wait in the hall', async () => {
  const { waiting } = (await workspace.queue(medicine)).summary;
  const stay = (await world.records('ehr', 'encounters')).find(
    each => each.status === 'active' && each.bedId && each.facilityId === harbour._id,
  )!;
  const now = new Date().toISOString();
  const visit = { departmentId: medicine, status: 'checked_in', startTime: now, scheduledDate: now };
  await world.put('ehr', 'appointments', [{ _id: 'lies', patientId: stay.patientId, ...visit }]);
  const { entries, summary } = await workspace.queue(medicine);
  const own = entries.filter(({ patientId }) => patientId === stay.patientId);
  expect(own.map(({ stage }) => stage)).toContain('in_bed');
  expect(summary.waiting).toBe(waiting);
});

const defaulters = async () =>
  (await workspace.defaulters(medicine)).patients.map(({ enrolmentId }) => enrolmentId);
/** Somebody who is late for a visit that nobody has decided, and was not seen since. */
async function lateVisit() {
  for (const enrolmentId of await defaulters()) {
    const { lastSeenAt } = await workspace.getEnrolment(medicine, enrolmentId);
    for (const visit of await workspace.listFollowUps(medicine, enrolmentId))
      if (visit.status === 'due' && lastSeenAt < visit.dueAt) return [enrolmentId, visit._id] as const;
  }
  throw new Error('Nobody is late');
}

test('who did not come is looked for until somebody expects them again, also once it is written down', async () => {
  const [missing, visit] = await lateVisit();
  await workspace.updateFollowUp(medicine, missing, visit, 'missed');
  expect(await defaulters()).toContain(missing);
  const dueAt = new Date(Date.now() + 86_400_000).toISOString();
  await workspace.createFollowUp(medicine, missing, { dueAt, type: 'visit' });
  expect(await defaulters()).not.toContain(missing);
  const ahead = (await workspace.listFollowUps(medicine, missing)).find(({ status }) => status === 'due');
  await expect(workspace.updateFollowUp(medicine, missing, ahead!._id, 'missed')).rejects.toThrow(
    'lies ahead',
  );
});

test('a doctor is named for somebody who stayed away, and they are looked for as before', async () => {
  const present = (await world.records('ehr', 'encounters')).filter(({ status }) => status === 'active');
  const { rows } = await workspace.listEnrolments(medicine, { limit: 500 });
  const missed = await defaulters();
  const { _id, patientId } = rows.find(
    row => missed.includes(row._id) && !present.some(each => each.patientId === row.patientId),
  )!;
  const [doctor] = (await world.records('ehr', 'staff')).filter(each => each.name === 'Daniel Okuk');
  const doctorId = String(doctor!.userId);
  const request = { doctorId, facilityId: harbour._id, role: 'primary' as const, departmentId: medicine };
  await careTeamService.assignDoctor(patientId, request);
  expect(await workspace.getEnrolment(medicine, _id)).toMatchObject({ doctorName: 'Daniel Okuk' });
  expect(await defaulters()).toContain(_id);
});

test('an enrolment that was closed by mistake expects its patient as before', async () => {
  const [missing] = await lateVisit();
  await workspace.updateEnrolment(medicine, missing, { status: 'completed' });
  expect(await defaulters()).not.toContain(missing);
  const dueAt = new Date(Date.now() + 86_400_000).toISOString();
  await expect(workspace.createFollowUp(medicine, missing, { dueAt, type: 'visit' })).rejects.toThrow(
    'Reopen the enrolment first',
  );
  await workspace.updateEnrolment(medicine, missing, { status: 'active' });
  expect(await defaulters()).toContain(missing);
});

test('where a department blocks, nothing is done or ended before its forms are filled', async () => {
  const [missing, visit] = await lateVisit();
  const forms = await world.records<{ _id: string; placements: object[] }>('ehr', 'custom-forms');
  const place = { touchpoint: 'department.workspace', requirement: 'required', departmentIds: [medicine] };
  await world.put('ehr', 'custom-forms', [{ ...forms[0]!, placements: [place] }]);
  await world.put('ehr', 'department-settings', [{ _id: medicine, enforceRequiredForms: true }]);
  const refused = 'Fill the required forms first';
  await expect(workspace.updateFollowUp(medicine, missing, visit, 'done')).rejects.toThrow(refused);
  const end = (status: string) => workspace.updateEnrolment(medicine, missing, { status });
  await expect(end('discharged')).rejects.toThrow(refused);
  // Who stays away can fill nothing.
  await end('lost_to_follow_up');
  expect(await workspace.getEnrolment(medicine, missing)).toMatchObject({ status: 'lost_to_follow_up' });
});

test('the dead miss no visit, a death ends an enrolment for everybody, and taking it back gives it back', async () => {
  const late = await Promise.all((await defaulters()).map(id => workspace.getEnrolment(medicine, id)));
  const inBed = late.find(({ admission }) => admission);
  const { _id: dead, patientId } = late.find(({ admission }) => !admission)!;
  if (inBed)
    await expect(workspace.updateEnrolment(medicine, inBed._id, { status: 'deceased' })).rejects.toThrow(
      'the ward records a death',
    );
  await workspace.updateEnrolment(medicine, dead, { status: 'deceased' });
  expect(await defaulters()).not.toContain(dead);
  const record = async () =>
    (
      await world.records<{ _id: string; isDeceased: boolean; deceasedDate?: string }>('ehr', 'patients')
    ).find(({ _id }) => _id === patientId);
  expect(await record()).toMatchObject({ isDeceased: true });
  // When they died, a clinic that closes an enrolment does not know.
  expect((await record())?.deceasedDate).toBeUndefined();

  await registryService.takeBackDeath(patientId);
  expect(await record()).toMatchObject({ isDeceased: false });
  expect(await workspace.getEnrolment(medicine, dead)).toMatchObject({ status: 'active' });
  expect(await defaulters()).toContain(dead);
});

test('somebody with thoughts of suicide leaves a department only with a reason', async () => {
  const { rows } = await workspace.listEnrolments(medicine, { limit: 200 });
  const { _id } = rows.find(({ isDeceased }) => !isDeceased)!;
  await workspace.setRiskFactors(medicine, _id, { suicidal: true });
  const close = (closeReason?: string) =>
    workspace.updateEnrolment(medicine, _id, { status: 'lost_to_follow_up', closeReason });
  await expect(close()).rejects.toThrow('Thoughts of suicide');
  await close('His sister looks after him, and the clinic at home expects him');
  expect(await workspace.getEnrolment(medicine, _id)).toMatchObject({ status: 'lost_to_follow_up' });
});

test('thoughts of suicide that Mental Health has assessed as a low risk since are critical nowhere', async () => {
  const { rows } = await workspace.listEnrolments(medicine, { limit: 200 });
  const { _id, patientId } = rows.find(({ isDeceased, riskLevel }) => !isDeceased && !riskLevel)!;
  expect(await workspace.setRiskFactors(medicine, _id, { suicidal: true })).toMatchObject({
    riskLevel: 'critical',
  });
  const createdAt = new Date(Date.now() + 1000).toISOString();
  const assessment = { patientId, assessedOn: createdAt.slice(0, 10), riskToSelf: 'low', overall: 'low' };
  await world.put('ehr', 'psych-risk-assessments', [{ ...assessment, createdAt }]);
  expect(await workspace.getEnrolment(medicine, _id)).toMatchObject({ riskLevel: 'low' });
  await workspace.setRiskFactors(medicine, _id, { suicidal: null });
});

test('the level of risk follows from what was recorded', async () => {
  const { rows } = await workspace.listEnrolments(medicine, { limit: 200 });
  const [nobodyLooked, other] = rows.flatMap(({ _id, riskLevel }) => (riskLevel ? [] : _id)) as [
    string,
    string,
  ];
  expect(await workspace.setRiskFactors(medicine, nobodyLooked, { hba1c: 9.4 })).toMatchObject({
    riskLevel: 'high',
  });
  await workspace.setRiskFactors(medicine, other, { suicidal: true });
  const inDanger = await workspace.listEnrolments(medicine, { risk: 'high,critical' });
  const levels = inDanger.rows.map(({ riskLevel }) => riskLevel);
  expect(levels.indexOf('high')).toBe(levels.lastIndexOf('critical') + 1);
  expect(levels[0]).toBe('critical');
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

test('whoever is let in again gets what was chosen now, not what a former membership had left', async () => {
  const [request] = await workspace.listRequests(medicine);
  await workspace.approveRequest(medicine, request!._id, 'viewer');
  const { userId } = (await workspace.listMembers(medicine)).find(({ firstName }) => firstName === 'Maria')!;
  await workspace.updateMember(medicine, userId, { tabAccess: { registration: 'edit', export: true } });
  const rows = await world.records<{ _id: string; userId: string; departmentId: string }>(
    'ehr',
    'department-members',
  );
  const row = rows.find(each => each.userId === userId && each.departmentId === medicine)!;
  await world.put('ehr', 'department-members', [{ ...row, expiresAt: '2020-01-01T00:00:00.000Z' }]);
  await as('frontdesk');
  await workspace.requestAccess(medicine, 'Back from leave');
  await as('doctor');
  const again = (await workspace.listRequests(medicine)).find(each => each.reason === 'Back from leave');
  await workspace.approveRequest(medicine, again!._id, 'viewer');
  await as('frontdesk');
  expect(await workspace.myAccess(medicine)).toMatchObject({
    source: 'member',
    tabs: { registration: 'view' },
    export: false,
  });
});

test('nobody is removed who would see the patients all the same: its head', async () => {
  const head = (await world.signIn('doctor')).user.id;
  await as('superadmin');
  for (const remove of [
    () => workspace.removeMember(medicine, head, 'Left'),
    () => workspace.updateMember(medicine, head, { status: 'suspended' }),
    () => departmentsService.unassignStaff(medicine, head),
  ])
    await expect(remove()).rejects.toThrow('name another head first');
});

test('whoever asks for access is heard also where nobody runs the department', async () => {
  const { _id: surgery } = departmentNamed('Surgery');
  const admins = await world.records('ehr', 'department-members');
  const suspended = admins.filter(each => each.departmentId === surgery && each.memberRole !== 'member');
  await world.put(
    'ehr',
    'department-members',
    suspended.map(each => ({ ...each, status: 'suspended' })),
  );
  await as('frontdesk');
  await workspace.requestAccess(surgery, 'I book the wound clinic');
  const told = (await world.records('ehr', 'notifications'))
    .filter(({ title }) => String(title).endsWith('asks for access'))
    .map(({ recipientUserId }) => recipientUserId);
  expect(told).toContain((await world.signIn('superadmin')).user.id);
});

test("the hospital's administrators hear whom a department has let go", async () => {
  const nurse = (await world.signIn('nurse')).user.id;
  await departmentsService.unassignStaff(medicine, nurse);
  const told = (await world.records<{ recipientUserId: string; title: string }>('ehr', 'notifications'))
    .filter(({ title }) => title.endsWith('was taken out of Internal Medicine'))
    .map(({ recipientUserId }) => recipientUserId);
  expect(told).toContain((await world.signIn('superadmin')).user.id);
  expect(told).not.toContain(nurse);
});

test('the log of a day ends with that day where it is read', async () => {
  const [patient] = await world.records('ehr', 'patients');
  const event = { departmentId: medicine, userId: 'u', action: 'view', patientId: patient!._id };
  await world.put('ehr', 'department-activity', [
    { ...event, _id: 'evening', createdAt: '2020-05-04T13:30:00.000Z' },
    { ...event, _id: 'next morning', createdAt: '2020-05-04T22:00:00.000Z' },
  ]);
  const { token } = await world.signIn('doctor');
  const days = 'from=2020-05-04&to=2020-05-04T23:59:59&tz=Pacific/Port_Moresby';
  const response = await fetch(
    `${world.settings.apiBaseUrl}/department-workspace/${medicine}/access-log?${days}`,
    { headers: { authorization: `Bearer ${token}` } },
  );
  const { data } = (await response.json()) as { data: { id: string }[] };
  expect(data.map(({ id }) => id)).toEqual(['evening']);
});

test('other systems read that somebody did not come', async () => {
  const all = await world.records<{ _id: string; departmentId: string }>('ehr', 'appointments');
  const missed = all.find(({ departmentId }) => departmentId === medicine)!;
  await world.put('ehr', 'appointments', [{ ...missed, status: 'no_show' }]);
  const { bundle } = await workspace.fhirExport(medicine, { includePatients: true });
  expect(bundle.entry).toContainEqual({
    resource: expect.objectContaining({ id: missed._id, status: 'noshow' }),
  });
  expect(fhirProblems(bundle)).toEqual([]);
  const entries = bundle.entry as { resource: Fields }[];
  const ids = new Set(entries.map(({ resource }) => `${resource.resourceType}/${resource.id}`));
  const named = JSON.stringify(bundle).match(/Patient\/[^"]+/g) ?? [];
  expect(named.filter(each => !ids.has(each))).toEqual([]);
});

test('a platform administrator reads another facility’s department, which its log then tells', async () => {
  const confidential = departmentNamed('Sexual Health Clinic')._id;
  const { rows } = await workspace.listEnrolments(medicine, { limit: 500 });
  const ill = rows.map(({ patientId }) => ({ _id: patientId, chronicConditions: 'HIV infection' }));
  await world.put('ehr', 'patients', ill);
  const tellsOfHiv = async () =>
    (await workspace.listEnrolments(medicine, { limit: 500 })).rows.some(each => /HIV/.test(each.diagnosis));
  expect(await tellsOfHiv()).toBe(true);
  await as('platform');
  const [{ facilityId = '' } = {}] = (
    await world.records<{ _id: string; facilityId: string }>('ehr', 'departments')
  ).filter(({ _id }) => _id === medicine);
  const { setWorkspaceFacilityOverride } = await import('#areas/departments/services/departmentCalls');
  setWorkspaceFacilityOverride(facilityId);
  try {
    expect((await workspace.listEnrolments(medicine)).total).toBeGreaterThan(100);
    expect(await tellsOfHiv()).toBe(false);
    const [seen] = (await workspace.listEnrolments(medicine)).rows;
    await workspace.getEnrolment(medicine, seen!._id);
    expect((await workspace.listMembers(medicine)).length).toBeGreaterThan(3);
    await expect(workspace.listEnrolments(confidential)).rejects.toThrow('You may not see this');
  } finally {
    setWorkspaceFacilityOverride(null);
  }
  await as('doctor');
  const [latest] = await workspace.accessLog(medicine, '', '');
  expect(latest).toMatchObject({ who: 'Ruth Abel', action: 'view' });

  // Nobody makes them a member of a hospital in which they don't work.
  const { user } = await world.signIn('platform');
  await as('admin');
  await expect(workspace.appointAdmin(confidential, { userId: user.id })).rejects.toThrow('does not work');
});
