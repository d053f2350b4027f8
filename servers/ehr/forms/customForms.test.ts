import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { expect, test } from 'vitest';
import { computeForm } from '#areas/forms/services/formComputation';
import { type ClinicalFormDefinition, defineForm } from '#areas/forms/services/formDefinition';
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

  const data = { question: 'Glaucoma?', which: 'left' };
  const corrected = await post(`/entries/${entry._id}/amend`, { data });
  expect(corrected).toMatchObject({ submittedAt, amendedByName: 'Daniel Okuk' });
  expect(await sent()).toMatchObject({ reasonForReferral: 'Glaucoma?', status: 'sent' });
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

test('whoever was told not to leave somebody alone hears that the answer was a slip', async () => {
  const world = await openWorld({ sample: true });
  const { token, facilityId } = await world.signIn('nurse');
  const { patientId } = (await world.records('ehr', 'encounters')).find(
    each => each.type === 'IPD' && each.status === 'active' && each.facilityId === facilityId,
  )!;
  const options = ['No', 'Yes'].map(value => ({ value, label: value }));
  const thoughts = { code: 'thoughts', label: 'Suicidal thoughts', type: 'radio' as const, options };
  const mood = defineForm({
    formCode: 'CF_MOOD',
    formName: 'Mood',
    sections: [{ key: 's', title: 'Mood', fields: [thoughts] }],
  });
  const place = { touchpoint: 'ipd.nursing', placementId: 'mood', frequency: 'as_needed' };
  const form = { _id: 'mood', formCode: 'CF_MOOD', name: 'Mood', status: 'active', currentVersion: 1 };
  await world.put('ehr', 'custom-forms', [{ ...form, versions: [mood], placements: [place], facilityId }]);
  const post = async (path: string, answer: string) => {
    const response = await fetch(`${world.settings.apiBaseUrl}/custom-forms${path}`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ patientId, placementId: 'mood', data: { thoughts: answer } }),
    });
    return ((await response.json()) as { data: { _id: string } }).data;
  };
  const { _id } = await post('/fill/CF_MOOD/entries', 'Yes');
  await post(`/entries/${_id}/amend`, 'No');
  const told = (await world.records('ehr', 'notifications'))
    .filter(each => each.patientId === patientId && /suicide/.test(String(each.title)))
    .map(({ title }) => title);
  expect(new Set(told)).toEqual(new Set(['Risk of suicide', 'Corrected: no risk of suicide']));
  await world.close();
});

test('whom only a mistaken form has enrolled is enrolled no more, unless somebody has worked with them', async () => {
  const world = await openWorld({ sample: true });
  const { token, facilityId } = await world.signIn('doctor');
  const departments = await world.records<{ _id: string; name: string; facilityId: string }>(
    'ehr',
    'departments',
  );
  const departmentId = departments.find(
    each => each.name === 'Eye Clinic' && each.facilityId === facilityId,
  )!._id;
  const enrolments = () =>
    world.records<{ _id: string; patientId: string; departmentId: string; status: string }>(
      'ehr',
      'department-enrolments',
    );
  const known = new Set(
    (await enrolments()).filter(each => each.departmentId === departmentId).map(each => each.patientId),
  );
  const patients = await world.records<{ _id: string; facilityId: string; isDeceased?: boolean }>(
    'ehr',
    'patients',
  );
  const free = patients.filter(
    each => each.facilityId === facilityId && !each.isDeceased && !known.has(each._id),
  );
  const call = { when: 'seen == "no"', type: 'call', dueInDays: 3 };
  const place = { touchpoint: 'ipd.nursing', placementId: 'eyes', frequency: 'as_needed', actions: [call] };
  const definition = defineForm({
    formCode: 'CF_EYES',
    formName: 'Eyes',
    sections: [{ key: 's', title: 'Eyes', fields: [{ code: 'seen', label: 'Seen', type: 'text' }] }],
  });
  const form = { _id: 'eyes', formCode: 'CF_EYES', name: 'Eyes', status: 'active', currentVersion: 1 };
  await world.put('ehr', 'custom-forms', [
    { ...form, versions: [definition], placements: [place], facilityId },
  ]);
  const post = async (path: string, body: object) => {
    const response = await fetch(`${world.settings.apiBaseUrl}/custom-forms${path}`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    return ((await response.json()) as { data: { _id: string; warnings?: string[] } }).data;
  };
  const withdraw = async (patientId: string, meanwhile?: (enrolmentId: string) => Promise<unknown>) => {
    const body = { patientId, placementId: 'eyes', departmentId, data: { seen: 'no' } };
    const entry = await post('/fill/CF_EYES/entries', body);
    const mine = async () =>
      (await enrolments()).find(each => each.patientId === patientId && each.departmentId === departmentId)!;
    expect(await mine()).toMatchObject({ status: 'active' });
    await meanwhile?.((await mine())._id);
    const { warnings } = await post(`/entries/${entry._id}/entered-in-error`, { reason: 'Wrong patient' });
    return [(await mine()).status, warnings];
  };
  expect(await withdraw(free[0]!._id)).toEqual(['discharged', []]);
  const ring = (enrolmentId: string) =>
    world.put('ehr', 'enrolment-contacts', [{ _id: 'c', enrolmentId, departmentId, outcome: 'reached' }]);
  expect(await withdraw(free[1]!._id, ring)).toEqual([
    'active',
    [expect.stringContaining('stay enrolled in Eye Clinic')],
  ]);
  // A correction asks for the call that the first answer did not ask for, and the next one calls it off.
  const seen = { patientId: free[2]!._id, placementId: 'eyes', departmentId, data: { seen: 'yes' } };
  const { _id: first } = await post('/fill/CF_EYES/entries', seen);
  const { _id: second } = await post(`/entries/${first}/amend`, { data: { seen: 'no' } });
  const calls = async () => {
    const followUps = await world.records('ehr', 'enrolment-follow-ups');
    return followUps.filter(each => each.formEntryId === second).map(({ status }) => status);
  };
  expect(await calls()).toEqual(['due']);
  await post(`/entries/${second}/amend`, { data: { seen: 'yes' } });
  expect(await calls()).toEqual(['cancelled']);
  await world.close();
});

test('paper and screen say what was asked last, who signed, and a nurse the same risk as a doctor', async () => {
  const world = await openWorld({ sample: true });
  const { facilityId } = await world.signIn('doctor');
  const stays = await world.records<Record<string, string>>('ehr', 'encounters');
  const stay = stays.find(
    each => each.type === 'IPD' && each.status === 'active' && each.facilityId === facilityId,
  )!;
  const yesNo = (points: number) => [
    { value: 'yes', label: 'Yes', weight: points },
    { value: 'no', label: 'No', weight: 0 },
  ];
  const definition = defineForm({
    formCode: 'CF_SAFE',
    formName: 'Safe at home',
    sections: [
      {
        key: 's',
        title: 'Safety',
        fields: [
          { code: 'fell', label: 'Fell before', type: 'radio', options: yesNo(1) },
          {
            code: 'fell_on',
            label: 'Date of the fall',
            type: 'date',
            conditional: { field: 'fell', operator: 'equals', value: 'yes' },
          },
          { code: 'hurt', label: 'Beaten by somebody', type: 'radio', sensitive: true, options: yesNo(5) },
          {
            code: 'risk',
            label: 'Risk',
            type: 'score',
            scoreOf: ['fell', 'hurt'],
            scoreBands: [
              { min: 0, max: 2, label: 'Low risk' },
              { min: 3, max: 6, label: 'High risk' },
            ],
          },
          { code: 'by', label: 'Signature', type: 'signature' },
          { code: 'picture', label: 'Picture', type: 'attachment' },
        ],
      },
      {
        key: 'calls',
        title: 'Calls',
        repeating: true,
        fields: [
          { code: 'reached', label: 'Reached', type: 'text' },
          { code: 'told', label: 'What they told', type: 'text', sensitive: true, required: true },
        ],
      },
    ],
  });
  const form = {
    _id: 'safe',
    formCode: 'CF_SAFE',
    name: 'Safe at home',
    status: 'active',
    currentVersion: 1,
  };
  await world.put('ehr', 'custom-forms', [{ ...form, versions: [definition], placements: [], facilityId }]);
  const ask = async (role: string, path: string, body?: object) => {
    const { token } = await world.signIn(role);
    return fetch(`${world.settings.apiBaseUrl}/custom-forms${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
  };
  const calls = [
    { _key: 'a', reached: 'Mother', told: 'He drinks' },
    { _key: 'b', reached: 'Sister', told: 'Nothing' },
  ];
  const data = { fell: 'no', fell_on: '2026-12-30', hurt: 'yes', calls };
  const filled = await ask('doctor', '/fill/CF_SAFE/entries', { patientId: stay.patientId, data });
  const { data: entry } = (await filled.json()) as { data: Record<string, string> };
  expect(entry.departmentId).toBe(stay.departmentId);
  const signed = await ask('headnurse', `/entries/${entry._id}/sign`, {});
  expect(await signed.text()).not.toContain('He drinks');

  const read = (await (await ask('nurse', `/entries/${entry._id}`)).json()) as {
    data: { definition: ClinicalFormDefinition; data: object };
  };
  expect(read.data.data).not.toHaveProperty('hurt');
  expect(read.data.data).toMatchObject({ calls: [{ reached: 'Mother' }, { reached: 'Sister' }] });
  expect(JSON.stringify(read.data.data)).not.toContain('He drinks');
  // Whoever takes a row out, and corrects another one, changes nothing of what they can't read.
  const corrected = { ...read.data.data, calls: [{ _key: 'b', reached: 'Aunt' }, { reached: 'Uncle' }] };
  const amended = await ask('headnurse', `/entries/${entry._id}/amend`, {
    data: corrected,
    reason: 'A slip',
  });
  const after = (await amended.json()) as { data: Record<string, string> };
  const whole = (await (await ask('doctor', `/entries/${after.data._id}`)).json()) as {
    data: { data: object };
  };
  expect(whole.data.data).toMatchObject({ hurt: 'yes' });
  expect(whole.data.data).toHaveProperty('calls', [
    { _key: 'b', reached: 'Aunt', told: 'Nothing' },
    { reached: 'Uncle' },
  ]);
  const shown = computeForm(read.data.definition, { ...read.data.data });
  expect([shown.computed.risk, shown.bands.risk]).toEqual([5, 'High risk']);

  const paper = await (await ask('nurse', `/fill/CF_SAFE/print?entryId=${entry._id}`)).arrayBuffer();
  const { items } = await (
    await (await getDocument({ data: new Uint8Array(paper), verbosity: 0 }).promise).getPage(1)
  ).getTextContent();
  const text = items.map(item => ('str' in item ? item.str : '')).join(' ');
  expect(text).toContain('Risk: 5 · High risk');
  expect(text).toMatch(/Signature: Signed by \w+/);
  expect(text).not.toMatch(/Date of the fall|Beaten/);
  await world.close();
});
