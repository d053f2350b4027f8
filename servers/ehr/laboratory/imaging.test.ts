import { expect, onTestFinished, test } from 'vitest';
import type { Fields } from '#servers/kit/table';
import { openWorld } from '#servers/kit/testWorld';

async function working() {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const { token, user, facilityId } = await world.signIn('radiologist');
  const ask = async (method: string, path: string, body?: object): Promise<{ data: Fields }> => {
    const response = await fetch(world.settings.apiBaseUrl + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    expect(response.status, path).toBeLessThan(300);
    return response.json();
  };
  return { world, ask, user, facilityId };
}

const yearsAgo = (years: number) => new Date(Date.now() - years * 365.25 * 86_400_000).toISOString();

test('a pregnancy is asked about where rays would reach it and nothing rules it out', async () => {
  const { world, ask, facilityId } = await working();
  const people: Record<string, Fields> = {
    woman: { gender: 'female', dateOfBirth: yearsAgo(30) },
    tested: { gender: 'female', dateOfBirth: yearsAgo(30) },
    'tested long ago': { gender: 'female', dateOfBirth: yearsAgo(30) },
    'tested in blood': { gender: 'female', dateOfBirth: yearsAgo(30) },
    operated: { gender: 'female', dateOfBirth: yearsAgo(50) },
    pregnant: { gender: 'female', dateOfBirth: yearsAgo(20) },
    girl: { gender: 'female', dateOfBirth: yearsAgo(8) },
    man: { gender: 'male', dateOfBirth: yearsAgo(30) },
    'of unknown age and sex': { gender: '' },
  };
  const same = { facilityId, status: 'requested', modality: 'ct_scan' };
  const ids = Object.keys(people);
  const find = (id: string) => ({ _id: id, id, fullName: id, facilityId, ...people[id] });
  await world.put('ehr', 'patients', ids.map(find));
  await world.put(
    'ehr',
    'imaging-requests',
    ids.map(id => ({ ...same, _id: id, id, patientId: id, bodyPart: 'Abdomen' })),
  );
  const tests = [
    ['tested', 20, 'PREG', 'Negative'],
    ['tested long ago', 200, 'PREG', 'Negative'],
    ['tested in blood', 20, 'HCG', '<5'],
  ] as const;
  for (const [patientId, ago, testCode, result] of tests) {
    const results = { status: 'verified', testCode, values: { result } };
    const at = new Date(Date.now() - ago * 3_600_000).toISOString();
    await world.put('lis', 'requests', [{ _id: patientId, patientId }]);
    await world.put('lis', 'results', [{ _id: patientId, requestId: patientId, resultedAt: at, ...results }]);
  }
  const removed = { patientId: 'operated', status: 'completed', procedureNameSnapshot: 'Total hysterectomy' };
  await world.put('ehr', 'theatre-bookings', [{ _id: 'removed', facilityId, nursingStaff: [], ...removed }]);
  const due = new Date(Date.now() + 100 * 86_400_000).toISOString();
  const pregnancy = { patientId: 'pregnant', status: 'active', estimatedDeliveryDate: due };
  await world.put('ehr', 'pregnancies', [{ _id: 'running', ...pregnancy }]);

  const isAsked = async (id: string) =>
    ((await ask('GET', `/imaging/requests/${encodeURIComponent(id)}`)).data.patient as Fields).mayBePregnant;
  const asked = [];
  for (const id of ids) if (await isAsked(id)) asked.push(id);
  expect(asked).toEqual(['woman', 'tested long ago', 'of unknown age and sex']);

  // Her answer stays with the picture, and holds for the next one.
  const more = { ...same, patientId: 'woman' };
  await world.put('ehr', 'imaging-requests', [
    { ...more, _id: 'hip', id: 'hip', bodyPart: 'Hip' },
    { ...more, _id: 'chest', id: 'chest', bodyPart: 'Chest' },
  ]);
  expect([await isAsked('hip'), await isAsked('chest')]).toEqual([true, undefined]);
  const begun = { pregnancyAnswer: 'not_pregnant' };
  expect((await ask('PATCH', '/imaging/requests/hip/mark-performed', begun)).data).toMatchObject(begun);
  expect(await isAsked('woman')).toBe(false);
});

test('who goes into a magnet comes with what was put into them', async () => {
  const { world, ask, facilityId } = await working();
  const row = { _id: 'of-metal', id: 'of-metal', patientId: 'of-metal', facilityId };
  await world.put('ehr', 'patients', [{ ...row, fullName: 'Of Metal', gender: 'male' }]);
  await world.put('ehr', 'conditions', [
    { ...row, condition: 'Pacemaker since 2019' },
    { ...row, _id: 'removed', condition: 'Screws of the ankle removed' },
    { ...row, _id: 'coded', condition: 'Other device', icdCode: 'Z95.0' },
    { ...row, _id: 'lens', condition: 'Lens of the eye', icdCode: 'Z96.1' },
  ]);
  const found = [
    { diagnosisText: 'Cough', icdCode: 'R05' },
    { diagnosisText: 'Heart valve of metal', icdCode: 'Z95.2' },
    { diagnosisText: 'Stent', icdCode: 'Z95.5', diagnosisType: 'working' },
  ];
  const visit = {
    type: 'OPD',
    status: 'completed',
    startedAt: '2026-01-01',
    diagnosis: 'Cough',
    icdCode: 'R05',
  };
  await world.put('ehr', 'encounters', [{ ...row, ...visit, diagnoses: found }]);
  await world.put('ehr', 'theatre-implants', [
    { ...row, implantName: 'Steel plate', bodySite: 'left femur' },
  ]);
  await world.put('ehr', 'imaging-requests', [{ ...row, modality: 'mri', status: 'requested' }]);
  const { data } = await ask('GET', '/imaging/requests/of-metal');
  expect((data.patient as Fields).implants).toEqual([
    'Steel plate, left femur',
    'Pacemaker since 2019',
    'Other device',
    'Heart valve of metal',
  ]);
});

test('what was asked for by telephone names who treats the patient, and its report reaches them', async () => {
  const { world, ask, user, facilityId } = await working();
  const patient = (await world.records('ehr', 'patients')).find(
    each => each.facilityId === facilityId && !each.isDeceased,
  )!;
  const { user: doctor } = await world.signIn('doctor');
  const visit = { patientId: patient._id, facilityId, doctorId: doctor.id, doctorName: 'Daniel Okuk' };
  // Home by now: the picture was agreed upon.
  const over = { type: 'OPD', status: 'completed', startedAt: new Date().toISOString() };
  await world.put(
    'ehr',
    'encounters',
    (await world.records('ehr', 'encounters'))
      .filter(({ patientId }) => patientId === patient._id)
      .map(each => ({ _id: each._id, status: 'completed', startedAt: yearsAgo(1) })),
  );
  await world.put('ehr', 'encounters', [{ _id: 'over', ...visit, ...over }]);
  const wanted = { modality: 'x_ray', bodyPart: 'Chest', clinicalIndication: 'Cough' };
  const { data } = await ask('POST', '/imaging/requests', { patientId: patient._id, ...wanted });
  expect(data.requestingClinicianName).toBe('Daniel Okuk');
  const path = `/imaging/requests/${String(data._id)}`;
  await ask('PATCH', `${path}/mark-performed`, {});
  await ask('PATCH', `${path}/report`, { findings: 'Clear', impression: 'Clear', resultStatus: 'normal' });
  const heard = (await world.records('ehr', 'notifications')).filter(
    each => each.title === 'Imaging report ready' && each.patientId === patient._id,
  );
  expect(heard.map(each => each.recipientUserId)).toEqual([doctor.id]);
  const { data: events } = await ask('GET', '/imaging/audit/events');
  expect(events).toContainEqual(
    expect.objectContaining({
      requestId: data._id,
      action: 'created',
      performedByName: `${user.firstName} ${user.lastName}`,
    }),
  );
});

test('what was begun in the wrong row is still to be done, unless its pictures are there', async () => {
  const { world, ask, facilityId } = await working();
  const requests = ['slip', 'taken'].map(id => ({ _id: id, id, facilityId, status: 'requested' }));
  await world.put('ehr', 'imaging-requests', requests);
  for (const { id } of requests) await ask('PATCH', `/imaging/requests/${id}/mark-performed`, {});
  await ask('POST', '/imaging/requests/taken/link-pacs', { orthancStudyId: 'study' });
  const again = (id: string) =>
    ask('PATCH', `/imaging/requests/${id}/schedule`, { scheduledAt: '2099-03-10T08:00:00Z' });
  const { data } = await again('slip');
  expect([data.status, data.performedAt]).toEqual(['scheduled', undefined]);
  await expect(again('taken')).rejects.toThrow();
});
