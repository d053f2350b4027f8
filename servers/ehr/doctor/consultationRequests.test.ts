import { expect, onTestFinished, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { addDays, today } from '#core/kit/dates';
import { openWorld } from '#servers/kit/testWorld';
import { departmentNamed } from '#servers/sample/places';

async function hospital() {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const ask = async (as: string, method: string, path: string, body?: object) => {
    const { token } = await world.signIn(as);
    const response = await fetch(world.settings.apiBaseUrl + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    return { status: response.status, ...((await response.json()) as { code?: string; data: Fields }) };
  };
  const patients = await world.records<Fields>('ehr', 'patients');
  const askFor = (department: string, urgency: string) =>
    ask('doctor', 'POST', '/consultation-requests', {
      patientId: patients.find(each => !each.isDeceased)!._id,
      departmentId: departmentNamed(department)._id,
      urgency,
      provisionalDiagnosis: 'Perforated ulcer',
      clinicalNotes: 'Rigid abdomen',
    });
  const told = async (consultationId: unknown) =>
    (await world.records<Fields>('ehr', 'notifications')).filter(
      each => each.consultationId === consultationId,
    );
  return { world, ask, askFor, told };
}

test('an emergency has a doctor who knows of it: its department is told, and whoever takes it over', async () => {
  const { world, ask, askFor, told } = await hospital();
  const { _id } = (await askFor('Surgery', 'emergency')).data;
  const staff = await world.records<Fields>('ehr', 'staff');
  const surgeon = staff.find(
    each => each.departmentId === departmentNamed('Surgery')._id && /doctor/i.test(String(each.role)),
  )!;
  expect((await told(_id)).map(each => each.recipientUserId)).toContain(surgeon.userId);

  const respond = (consultantId?: unknown) =>
    ask('admin', 'PATCH', `/consultation-requests/${String(_id)}/respond`, {
      acceptanceDecision: true,
      consultantReport: 'We come',
      consultantId,
    });
  // The record of somebody is not their account.
  for (const nobody of [undefined, surgeon._id])
    expect(await respond(nobody)).toMatchObject({ status: 422, code: 'CONSULTANT_MISSING' });
  const leave = { _id: 'leave', staffId: surgeon._id, startDate: '2000-01-01', endDate: '2999-12-31' };
  await world.put('ehr', 'leave-requests', [{ ...leave, status: 'approved' }]);
  expect(await respond(surgeon.userId)).toMatchObject({ status: 422, code: 'ON_LEAVE' });
  await world.put('ehr', 'leave-requests', [
    { ...leave, startDate: addDays(today(), 3), status: 'approved' },
  ]);
  expect(await respond(surgeon.userId)).toMatchObject({ status: 200 });
  expect((await told(_id)).map(each => each.message)).toContainEqual(
    expect.stringContaining('who is away from'),
  );
  expect(await respond(surgeon.userId)).toMatchObject({ status: 409, code: 'ALREADY_DECIDED' });
  expect(await told(_id)).toContainEqual(
    expect.objectContaining({
      recipientUserId: surgeon.userId,
      title: expect.stringContaining('you take it'),
    }),
  );
});

test('where nobody works, the administrators hear of an emergency', async () => {
  const { world, askFor, told } = await hospital();
  const empty = departmentNamed('Eye Clinic')._id;
  for (const person of await world.records<Fields>('ehr', 'staff'))
    if (person.departmentId === empty) await world.put('ehr', 'staff', [{ ...person, departmentId: '' }]);
  for (const member of await world.records<Fields>('ehr', 'department-members'))
    if (member.departmentId === empty)
      await world.put('ehr', 'department-members', [{ ...member, status: 'removed' }]);
  const { _id } = (await askFor('Eye Clinic', 'emergency')).data;
  expect(await told(_id)).not.toEqual([]);
});

test('requests to a confidential clinic are read by those who ask and answer alone', async () => {
  const { ask, askFor } = await hospital();
  const clinic = departmentNamed('Sexual Health Clinic')._id;
  const { _id, patientId } = (await askFor('Sexual Health Clinic', 'routine')).data;
  for (const list of [`department/${clinic}`, `patient/${String(patientId)}`]) {
    const read = async (as: string) =>
      (await ask(as, 'GET', `/consultation-requests/${list}`)).data as unknown as Fields[];
    expect(await read('doctor')).toContainEqual(expect.objectContaining({ _id, confidential: true }));
    expect((await read('frontdesk')).map(each => each._id)).not.toContain(_id);
  }
  const one = `/consultation-requests/${String(_id)}`;
  expect(await ask('frontdesk', 'GET', one)).toMatchObject({ status: 404 });
  // Devices keep nothing of what is typed about it.
  expect((await ask('doctor', 'GET', one)).data).toMatchObject({ confidential: true });
});

test('doctors cover for whoever asked, and only the department says that it is done', async () => {
  const { world, ask, askFor } = await hospital();
  const step = (as: string, id: unknown, name: string) =>
    ask(as, 'PATCH', `/consultation-requests/${String(id)}/${name}`, {});
  const { _id } = (await askFor('Surgery', 'routine')).data;
  for (const stranger of ['nurse', 'frontdesk', 'admin'])
    expect(await step(stranger, _id, 'cancel')).toMatchObject({ status: 403 });
  expect(await step('twostep', _id, 'cancel')).toMatchObject({
    status: 200,
    data: { status: 'cancelled', cancelledByName: expect.any(String) },
  });

  const staff = await world.records<Fields>('ehr', 'staff');
  const colleague = staff.find(each => each.email === 'twostep@velto.example');
  const asked = (await askFor('Surgery', 'routine')).data._id;
  await world.put('ehr', 'consultation-requests', [{ _id: asked, status: 'accepted' }]);
  await world.put('ehr', 'staff', [
    { _id: colleague?._id, departmentId: departmentNamed('Paediatrics')._id },
  ]);
  expect(await step('twostep', asked, 'complete')).toMatchObject({ status: 403 });
  const tookOver = (await askFor('Surgery', 'routine')).data._id;
  await world.put('ehr', 'consultation-requests', [
    { _id: tookOver, status: 'accepted', consultantId: colleague?.userId },
  ]);
  expect(await step('twostep', tookOver, 'complete')).toMatchObject({ status: 200 });
  await world.put('ehr', 'staff', [{ _id: colleague?._id, departmentId: departmentNamed('Surgery')._id }]);
  expect(await step('twostep', asked, 'complete')).toMatchObject({ status: 200 });
});
