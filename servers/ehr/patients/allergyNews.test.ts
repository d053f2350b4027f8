import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Held, openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';

let world: TestWorld;
let doctor: SignedIn;

beforeEach(async () => {
  world = await openWorld();
  doctor = await world.signIn('doctor');
});
afterEach(() => world.close());

const save = async (allergies: string[]) => {
  const response = await fetch(`${world.settings.apiBaseUrl}/patients/ada`, {
    method: 'PATCH',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${doctor.token}` },
    body: JSON.stringify({ allergies }),
  });
  expect(response.status).toBe(200);
};

test('an allergy to a running medicine is told to its prescriber and whoever is responsible, once', async () => {
  const { facilityId } = doctor;
  await world.put('ehr', 'patients', [{ _id: 'ada', firstName: 'Ada', lastName: 'Low', facilityId }]);
  await world.put('ehr', 'encounters', [
    { _id: 's1', patientId: 'ada', facilityId, type: 'IPD', status: 'active', doctorId: doctor.user.id },
  ]);
  const order = { kind: 'medication', patientId: 'ada', facilityId, doctorId: 'prescriber' };
  await world.put('ehr', 'orders', [
    { ...order, _id: 'o1', medicationName: 'Amoxicillin', status: 'active' },
    { ...order, _id: 'o2', medicationName: 'Ampicillin', status: 'stopped' },
  ]);
  await save(['Dust']);
  await save(['Dust', 'Penicillin']);
  await save(['Dust', 'Penicillin', 'Latex']);
  const told = (await world.records<Held>('ehr', 'notifications')).filter(each => each.patientId === 'ada');
  expect(told.map(each => each.recipientUserId).sort()).toEqual([doctor.user.id, 'prescriber'].sort());
  expect(told[0]?.message).toMatch(/^Ada Low: Amoxicillin: /);
});
