import { expect, test } from 'vitest';
import { defineForm } from '#areas/forms/services/formDefinition';
import { openWorld } from '#servers/kit/testWorld';

test('a form that asks another department sends it a referral with its reason', async () => {
  const world = await openWorld({ sample: true });
  const { token, facilityId } = await world.signIn('doctor');
  const patients = await world.records<{ _id: string; facilityId: string }>('ehr', 'patients');
  const patientId = patients.find(each => each.facilityId === facilityId)!._id;
  const response = await fetch(`${world.settings.apiBaseUrl}/custom-forms/fill/CF_EYE_REQUEST/entries`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ patientId, data: { question: 'Papilloedema?', which: 'both' } }),
  });
  const { data } = (await response.json()) as { data: { _id: string; request: { referralNumber: string } } };
  expect(data.request).toMatchObject({ status: 'sent', department: 'Eye Clinic' });
  const sent = (await world.records('ehr', 'referrals')).find(
    each => each.referralNumber === data.request.referralNumber,
  );
  expect(sent).toMatchObject({ patientId, reasonForReferral: 'Papilloedema?', formEntry: { id: data._id } });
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
