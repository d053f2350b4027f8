import { expect, onTestFinished, test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';

test('what a doctor writes in a visit is among the notes, and a second window wipes none of it', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const { token } = await world.signIn('doctor');
  const ask = async (method: string, path: string, body?: object) => {
    const response = await fetch(world.settings.apiBaseUrl + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    return ((await response.json()) as { data: Record<string, unknown> & object[] }).data;
  };
  const [visit] = (await world.records('ehr', 'encounters')).filter(
    each => each.type === 'OPD' && each.status === 'active',
  );
  const save = (content: object) =>
    ask('POST', '/outpatient/visits/create-visit/new', {
      patientId: visit!.patientId,
      visitId: visit!._id,
      keepOpen: true,
      ...content,
    });
  const diagnoses = [{ diagnosisText: 'Scabies', icdCode: 'B86' }];
  const written = await save({
    diagnoses,
    department: 'General',
    soapNotes: { soapPlan: 'Calamine, review in one week' },
  });
  expect(written.department).toBe(visit!.department);
  await save({ diagnoses, soapNotes: { soapSubjective: 'Itches at night' } });
  const notes = await ask('GET', `/patient-medical-history/${visit!.patientId}/notes`);
  const own = (notes as Record<string, unknown>[]).filter(each => each.encounterId === visit!._id);
  expect(own).toMatchObject([
    { plan: 'Calamine, review in one week', subjective: 'Itches at night', authorName: 'Daniel Okuk' },
  ]);
});

test('a visit for which nobody has chosen a department is one of its doctor', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const { token, facilityId } = await world.signIn('receptionist');
  const doctor = (await world.records('ehr', 'staff')).find(
    each => each.facilityId === facilityId && each.department === 'Surgery' && each.role === 'Doctor',
  )!;
  const present = (await world.records('ehr', 'encounters')).filter(each => each.status === 'active');
  const patient = (await world.records('ehr', 'patients')).find(
    each =>
      each.facilityId === facilityId &&
      !each.isDeceased &&
      !present.some(visit => visit.patientId === each._id),
  )!;
  const response = await fetch(`${world.settings.apiBaseUrl}/outpatient/visits/create-visit/new`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ patientId: patient._id, clinicianId: doctor.userId, department: 'General' }),
  });
  const { data } = (await response.json()) as { data: object };
  expect(data).toMatchObject({ department: 'Surgery', departmentId: doctor.departmentId });
});

/** Where midnight has just passed, whatever the hour is here. */
function zoneAfterMidnight(): string {
  const hour = new Date().getUTCHours();
  return hour > 12 ? `Etc/GMT-${24 - hour}` : `Etc/GMT+${hour}`;
}

test.each([
  ['just now, and nobody checked them in', 0, { isWalkIn: true, status: 'scheduled' }],
  ['before midnight, and nobody checked them in', 2, { isWalkIn: true, status: 'scheduled' }],
  ['before midnight, for an appointment', 2, { status: 'checked_in' }],
])(
  'whom the doctor has seen waits no more, though they came %s; a later appointment stays',
  async (_, hours, state) => {
    const world = await openWorld({ sample: true });
    onTestFinished(async () => {
      await world.close();
    });
    const { token, user, facilityId } = await world.signIn('doctor');
    const [visit] = (await world.records('ehr', 'encounters')).filter(
      each => each.type === 'OPD' && each.status === 'active',
    );
    const { patientId } = visit!;
    const others = (await world.records('ehr', 'appointments')).filter(each => each.patientId === patientId);
    await world.put(
      'ehr',
      'appointments',
      others.map(({ _id }) => ({ _id, status: 'completed' })),
    );
    const now = Date.now();
    const booking = { patientId, facilityId, providerId: user.id, status: 'scheduled' };
    await world.put('ehr', 'appointments', [
      {
        ...booking,
        _id: 'came',
        ...state,
        referralId: 'asked',
        scheduledDate: new Date(now - hours * 3_600_000).toISOString(),
      },
      { ...booking, _id: 'next week', scheduledDate: new Date(now + 7 * 86_400_000).toISOString() },
    ]);
    await world.put('ehr', 'referrals', [
      { _id: 'asked', patientId, referredToFacility: facilityId, status: 'scheduled' },
    ]);
    await fetch(`${world.settings.apiBaseUrl}/outpatient/visits/create-visit/new`, {
      method: 'POST',
      headers: {
        authorization: `Bearer ${token}`,
        'content-type': 'application/json',
        'x-timezone': zoneAfterMidnight(),
      },
      body: JSON.stringify({ patientId, visitId: visit!._id, diagnoses: [{ diagnosisText: 'Scabies' }] }),
    });
    const held = (await world.records('ehr', 'appointments')).filter(({ _id }) =>
      ['came', 'next week'].includes(_id),
    );
    expect(held.map(({ _id, status }) => [_id, status])).toEqual([
      ['came', 'completed'],
      ['next week', 'scheduled'],
    ]);
    const referral = (await world.records('ehr', 'referrals')).find(({ _id }) => _id === 'asked');
    expect(referral).toMatchObject({ status: 'arrived' });
  },
);
