import { expect, test } from 'vitest';
import { defineForm } from '#areas/forms/services/formDefinition';
import { openWorld } from '#servers/kit/testWorld';

test('a form asks another department with its reason; corrected it keeps its time, withdrawn it asks no more', async () => {
  const world = await openWorld({ sample: true });
  const { token, facilityId } = await world.signIn('doctor');
  const patients = await world.records<{ _id: string; facilityId: string }>('ehr', 'patients');
  const patientId = patients.find(each => each.facilityId === facilityId)!._id;
  const post = async (path: string, body: object) => {
    const response = await fetch(`${world.settings.apiBaseUrl}/custom-forms${path}`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    return ((await response.json()) as { data: Record<string, unknown> & { _id: string } }).data;
  };
  const submittedAt = new Date(Date.now() - 86_400_000).toISOString();
  const answers = { question: 'Papilloedema?', which: 'both' };
  const entry = await post('/fill/CF_EYE_REQUEST/entries', { patientId, data: answers, submittedAt });
  expect(entry.request).toMatchObject({ status: 'sent', department: 'Eye Clinic' });
  const sent = async () =>
    (await world.records<{ _id: string; formEntry?: { id: string } }>('ehr', 'referrals')).find(
      ({ formEntry }) => formEntry?.id === entry._id,
    );
  expect(await sent()).toMatchObject({ patientId, reasonForReferral: 'Papilloedema?', status: 'sent' });

  const corrected = await post(`/entries/${entry._id}/amend`, { data: { ...answers, which: 'left' } });
  expect(corrected).toMatchObject({ submittedAt, amendedByName: 'Daniel Okuk' });
  await post(`/entries/${corrected._id}/entered-in-error`, { reason: 'Wrong patient' });
  expect(await sent()).toMatchObject({ status: 'cancelled' });
  await world.close();
});

test('a form of the day that waited for a connection counts for its own day; a corrected entry is not withdrawn', async () => {
  const world = await openWorld({ sample: true });
  const { token, facilityId } = await world.signIn('nurse');
  const patient = (await world.records<{ _id: string; facilityId: string }>('ehr', 'patients')).find(
    each => each.facilityId === facilityId,
  )!;
  const skin = defineForm({
    formCode: 'CF_SKIN',
    formName: 'Skin check',
    sections: [{ key: 's', title: 'Skin', fields: [{ code: 'skin', label: 'Skin', type: 'text' }] }],
  });
  const place = { touchpoint: 'ipd.nursing', placementId: 'daily', frequency: 'once_per_day' };
  const form = { _id: 'skin', formCode: 'CF_SKIN', name: 'Skin check', status: 'active', currentVersion: 1 };
  await world.put('ehr', 'custom-forms', [{ ...form, versions: [skin], placements: [place], facilityId }]);
  const post = async (path: string, body: object) => {
    const response = await fetch(`${world.settings.apiBaseUrl}/custom-forms${path}`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    const { data } = (await response.json()) as { data?: { _id: string } };
    return { status: response.status, id: data?._id };
  };
  const fill = (skin: string, at: Date) =>
    post('/fill/CF_SKIN/entries', {
      patientId: patient._id,
      placementId: 'daily',
      data: { skin },
      submittedAt: at.toISOString(),
    });

  const yesterday = new Date(Date.now() - 86_400_000);
  const today = await fill('Whole', new Date());
  expect(today.status).toBe(201);
  expect((await fill('Red heel', yesterday)).status).toBe(201);
  expect((await fill('Red heel', yesterday)).status).toBe(422);

  expect((await post(`/entries/${today.id}/amend`, { data: { skin: 'Red' } })).status).toBe(201);
  expect((await post(`/entries/${today.id}/entered-in-error`, { reason: 'Wrong patient' })).status).toBe(422);

  // Retired while an entry waited for a connection: the patient was assessed all the same.
  await world.put('ehr', 'custom-forms', [{ _id: 'skin', status: 'retired' }]);
  expect((await fill('Whole', new Date(Date.now() - 2 * 86_400_000))).status).toBe(201);
  await world.close();
});
