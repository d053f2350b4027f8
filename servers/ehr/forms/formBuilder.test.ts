import { expect, test } from 'vitest';
import { DEPARTMENT_ROUTES } from '#areas/departments/services/departmentRoutes';
import { CUSTOM_FORM_ROUTES } from '#areas/forms/services/customFormRoutes';
import type { Fields } from '#core/kit/answers';
import { fillPath } from '#core/kit/paths';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { departmentNamed } from '#servers/sample/places';

async function hospital() {
  const world = await openWorld({ sample: true });
  const tokens = new Map<string, string>();
  const as = async (who: string, method: string, path: string, body?: object) => {
    if (!tokens.has(who)) tokens.set(who, (await world.signIn(who)).token);
    const response = await fetch(`${world.settings.apiBaseUrl}${path}`, {
      method,
      headers: { authorization: `Bearer ${tokens.get(who)}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    const answer = (await response.json()) as Fields & { data?: Fields };
    return { status: response.status, data: answer.data ?? answer, code: answer.code };
  };
  return { world, as };
}

const builder = '/custom-forms/builder';
const pain = (label: string) => ({
  sections: [{ key: 'now', title: 'Now' }],
  fields: [
    {
      code: 'pain',
      label,
      type: 'radio',
      section: 'now',
      order: 1,
      options: [
        { value: 'none', label: 'None', weight: 0 },
        { value: 'severe', label: 'Severe', weight: 3 },
      ],
    },
  ],
  placements: [{ touchpoint: 'ipd.nursing', requirement: 'optional', frequency: 'unlimited' }],
});

const somebodyHere = async (world: TestWorld) =>
  (
    await world.records<Record<'_id' | 'type' | 'status' | 'patientId' | 'departmentId', string>>(
      'ehr',
      'encounters',
    )
  ).find(({ type, status }) => type === 'IPD' && status === 'active')!;

test('a form goes live only as it was reviewed, and what waited on a device for its first version is still taken', async () => {
  const { world, as } = await hospital();
  const made = await as('admin', 'POST', builder, { name: 'Pain' });
  const path = `${builder}/${String(made.data.id)}`;
  const save = (draftRevision: number, label: string, place: object = {}) => {
    const { placements, ...draft } = pain(label);
    const places = placements.map(each => ({ ...each, ...place }));
    return as('admin', 'PUT', `${path}/draft`, {
      draftRevision,
      name: label,
      draft: { ...draft, placements: places },
    });
  };
  expect((await save(1, 'Pain')).data.draftRevision).toBe(2);
  expect(await save(1, 'Lost')).toMatchObject({ status: 409, code: 'DRAFT_CHANGED' });

  const ask = (draftRevision: number) =>
    as('admin', 'POST', `${path}/publish`, { draftRevision, changeNote: 'New' });
  const asked = await ask(2);
  expect(asked.data.status).toBe('pending');
  const approve = (who: string, id: unknown) =>
    as(who, 'POST', `/custom-forms/approvals/${String(id)}/decision`, { decision: 'approve' });
  expect((await approve('admin', asked.data.approvalId)).status).toBe(403);
  await save(2, 'Pain now');
  expect(await approve('superadmin', asked.data.approvalId)).toMatchObject({ code: 'APPROVAL_OUTDATED' });
  const again = await ask(3);
  expect((await approve('superadmin', again.data.approvalId)).data).toMatchObject({ version: 1 });

  await save(3, 'Pain at this moment', { roles: ['Doctor'], frequency: 'once_per_patient' });
  const live = await as('nurse', 'GET', '/custom-forms/fill/offline-bundle');
  expect(JSON.stringify(live.data.placements)).not.toContain('Pain at this moment');
  await as('superadmin', 'POST', `${path}/publish`, { draftRevision: 4, changeNote: 'Wording' });
  const stay = await somebodyHere(world);
  const fill = (version: number, who = 'nurse') =>
    as(who, 'POST', `/custom-forms/fill/${String(made.data.formCode)}/entries`, {
      patientId: stay.patientId,
      encounterId: stay._id,
      touchpoint: 'ipd.nursing',
      version,
      data: { pain: 'severe' },
    });
  expect((await fill(2)).status).toBe(403);
  const { data: filled } = await fill(2, 'doctor');
  expect(filled).toMatchObject({ version: 2, formName: 'Pain at this moment' });
  const entry = `/custom-forms/entries/${String(filled.id ?? filled._id)}`;
  expect((await as('nurse', 'GET', entry)).data.canChange).toBe(false);
  expect((await as('nurse', 'POST', `${entry}/sign`, {})).status).toBe(403);
  // The first version was for everybody, as often as they liked.
  expect((await fill(1)).data).toMatchObject({ version: 1, formName: 'Pain now' });
  await world.close();
});

test('a form with faults is not published, and a department builds for itself alone', async () => {
  const { world, as } = await hospital();
  const outpatients = departmentNamed('Outpatients')._id;
  const own = `/custom-forms/departments/${outpatients}/builder`;
  const made = await as('department', 'POST', own, { name: 'Feet', draft: { ...pain('Pain'), fields: [] } });
  expect(made.status).toBe(201);
  const path = `${own}/${String(made.data.id)}`;
  expect(await as('department', 'POST', `${path}/publish`, { draftRevision: 1 })).toMatchObject({
    status: 422,
    code: 'DRAFT_INVALID',
  });
  const saved = await as('department', 'PUT', `${path}/draft`, {
    draftRevision: 1,
    name: 'Feet',
    draft: pain('Pain in the feet'),
  });
  expect((saved.data.draft as { placements: object[] }).placements[0]).toMatchObject({
    departmentIds: [outpatients],
  });
  const asked = await as('department', 'POST', `${path}/publish`, { draftRevision: 2 });
  const wanted = await as('department', 'POST', `/departments/${outpatients}/form-requests`, {
    title: 'Wounds',
    purpose: 'Size and colour at each dressing',
  });
  const { data: news } = await as('admin', 'GET', '/notifications?limit=2');
  expect(news).toMatchObject([
    { title: 'Outpatients asks for a form', data: { requestId: wanted.data._id } },
    { title: '“Feet” waits for your approval', data: { approvalId: asked.data.approvalId } },
  ]);
  const decide = (id: unknown, body: object) =>
    as('admin', 'POST', `/custom-forms/approvals/${String(id)}/department-decision`, body);
  // Whoever wants no administrative news hears all the same that there is something to mend.
  const categories = { administrative: { inApp: false } };
  await as('department', 'PATCH', '/settings/notification-matrix', { categories });
  await decide(asked.data.approvalId, { decision: 'reject', comment: 'Which foot?' });
  expect((await as('department', 'GET', '/notifications?limit=1')).data).toMatchObject([
    { title: '“Feet” was not approved', message: 'Which foot?' },
  ]);
  const again = await as('department', 'POST', `${path}/publish`, { draftRevision: 2 });
  expect((await decide(again.data.approvalId, { decision: 'approve' })).data).toMatchObject({ version: 1 });
  expect((await as('nurse', 'GET', `${builder}/meta`)).status).toBe(403);
  await world.close();
});

test('a department that is closed suspends its forms until somebody has decided about them', async () => {
  const { world, as } = await hospital();
  const [radiology, dental] = [departmentNamed('Radiology')._id, departmentNamed('Dental')._id];
  const made = await as('superadmin', 'POST', builder, {
    name: 'Contrast',
    draft: { ...pain('Reaction'), placements: [{ touchpoint: 'opd.triage', departmentIds: [radiology] }] },
  });
  const formId = String(made.data.id);
  await as('superadmin', 'POST', `${builder}/${formId}/publish`, { draftRevision: 1 });
  const placement = async () =>
    (await world.records<{ _id: string; placements: Fields[] }>('ehr', 'custom-forms')).find(
      ({ _id }) => _id === formId,
    )!.placements[0]!;

  await as('superadmin', 'POST', `/departments/me/${radiology}/disable`, { reason: 'Moved to the new wing' });
  expect(await placement()).toMatchObject({ suspendedReason: 'Radiology is switched off' });
  const open = await as('admin', 'GET', '/custom-forms/wind-downs?status=open');
  const [windDown] = open.data as unknown as { _id: string }[];
  const decide = () =>
    as('admin', 'PUT', `/custom-forms/wind-downs/${windDown!._id}/forms/${formId}`, {
      action: 'move',
      toDepartmentId: dental,
    });
  expect((await decide()).status).toBe(200);
  const moved = await placement();
  expect(moved.departmentIds).toEqual([dental]);
  expect(moved.suspendedReason).toBeUndefined();
  expect((await decide()).code).toBe('ALREADY_DECIDED');
  await world.close();
});

test('answers that meet a rule give the department a follow-up', async () => {
  const { world, as } = await hospital();
  const stay = await somebodyHere(world);
  const rule = {
    key: 'look',
    when: "pain == 'severe' and age_years() >= 0",
    title: 'Look again',
    type: 'call',
    dueInDays: 2,
  };
  const made = await as('superadmin', 'POST', builder, {
    name: 'Pain',
    draft: { ...pain('Pain'), placements: [{ touchpoint: 'ipd.nursing', actions: [rule] }] },
  });
  await as('superadmin', 'POST', `${builder}/${String(made.data.id)}/publish`, { draftRevision: 1 });
  for (const answer of ['none', 'severe'])
    await as('nurse', 'POST', `/custom-forms/fill/${String(made.data.formCode)}/entries`, {
      patientId: stay.patientId,
      touchpoint: 'ipd.nursing',
      data: { pain: answer },
    });
  const all = await world.records<Fields>('ehr', 'enrolment-follow-ups');
  expect(all.filter(({ sourceFormCode }) => sourceFormCode === made.data.formCode)).toMatchObject([
    { type: 'call', notes: 'Look again', status: 'due' },
  ]);
  await world.close();
});

test('the export holds the answers to questions that the form asks no more', async () => {
  const { world, as } = await hospital();
  const departmentId = departmentNamed('Outpatients')._id;
  const stay = await somebodyHere(world);
  const made = await as('superadmin', 'POST', builder, { name: 'Pain', draft: pain('Pain') });
  const path = `${builder}/${String(made.data.id)}`;
  await as('superadmin', 'POST', `${path}/publish`, { draftRevision: 1 });
  const filled = await as('nurse', 'POST', `/custom-forms/fill/${String(made.data.formCode)}/entries`, {
    patientId: stay.patientId,
    departmentId,
    touchpoint: 'ipd.nursing',
    data: { pain: 'severe' },
  });
  expect(filled.status).toBe(201);
  const { fields, ...rest } = pain('Fear');
  const draft = { ...rest, fields: fields.map(field => ({ ...field, code: 'fear' })) };
  await as('superadmin', 'PUT', `${path}/draft`, { draftRevision: 1, name: 'Fear', draft });
  const changed = await as('superadmin', 'POST', `${path}/publish`, { draftRevision: 2, changeNote: 'Fear' });
  expect(changed.data.version).toBe(2);
  const address = fillPath(DEPARTMENT_ROUTES.formExport[1], departmentId, String(made.data.formCode));
  const [head, row] = String((await as('superadmin', 'GET', address)).data.csv).split('\r\n');
  expect(head).toMatch(/"Fear".*"Pain"/);
  expect(row).toContain('"severe"');
  await world.close();
});

test('a form that a department has switched off stays off there in its next version', async () => {
  const { world, as } = await hospital();
  const [here, other] = [departmentNamed('Outpatients')._id, departmentNamed('Dental')._id];
  const place = { touchpoint: 'ipd.nursing', departmentIds: [here, other], requirement: 'optional' };
  const draft = { ...pain('Pain'), placements: [place] };
  const made = await as('superadmin', 'POST', builder, { name: 'Pain', draft });
  const customFormId = String(made.data.id);
  const path = `${builder}/${customFormId}`;
  await as('superadmin', 'POST', `${path}/publish`, { draftRevision: 1 });
  const switches = fillPath(DEPARTMENT_ROUTES.formSwitches[1], here);
  const off = { customFormId, touchpoint: place.touchpoint, enabled: false };
  expect((await as('department', 'PUT', switches, off)).status).toBe(200);
  const publishAs = async (draftRevision: number, requirement: string) => {
    const changed = { ...draft, placements: [{ ...place, requirement }] };
    await as('superadmin', 'PUT', `${path}/draft`, { draftRevision, name: 'Pain', draft: changed });
    const next = { draftRevision: draftRevision + 1, changeNote: 'Wording' };
    expect((await as('superadmin', 'POST', `${path}/publish`, next)).status).toBe(200);
    const { forms } = (await as('department', 'GET', switches)).data as unknown as { forms: Fields[] };
    return forms.find(each => each.customFormId === customFormId)?.enabled;
  };
  expect(await publishAs(1, 'recommended')).toBe(false);
  expect(await publishAs(2, 'required')).toBe(true);
  await world.close();
});

test('a discharge waits for no form that can not be filled again; a department may block where its facility warns', async () => {
  const { world, as } = await hospital();
  const { _id: encounterId, patientId, departmentId } = await somebodyHere(world);
  const place = { touchpoint: 'ipd.nursing', requirement: 'required', frequency: 'once_per_patient' };
  const made = await as('superadmin', 'POST', builder, {
    name: 'Pain',
    draft: { ...pain('Pain'), placements: [place] },
  });
  const { formCode } = made.data;
  await as('superadmin', 'POST', `${builder}/${String(made.data.id)}/publish`, { draftRevision: 1 });
  const query = new URLSearchParams({ patientId, encounterId, encounterType: 'IPD' }).toString();
  const asked = async () => {
    const { data } = await as('nurse', 'GET', `${CUSTOM_FORM_ROUTES.required[1]}?${query}`);
    const isMissing = (data.missing as Fields[]).some(form => form.formCode === formCode);
    return { isMissing, enforced: data.enforced };
  };
  expect(await asked()).toEqual({ isMissing: true, enforced: false });

  const [entry] = await world.records<Fields>('ehr', 'custom-form-entries');
  const former = { _id: 'former', patientId, formCode, encounterId: 'earlier stay', current: true };
  await world.put('ehr', 'custom-form-entries', [{ ...entry, ...former, status: 'recorded' }]);
  await world.put('ehr', 'department-settings', [{ _id: departmentId, enforceRequiredForms: true }]);
  expect(await asked()).toEqual({ isMissing: false, enforced: true });
  await world.close();
});
