import { afterEach, beforeEach, expect, test } from 'vitest';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

let world: TestWorld;
beforeEach(async () => {
  world = await openWorld();
});
afterEach(() => world.close());

const save = async (as: string, body: object) => {
  const { token } = await world.signIn(as);
  const response = await fetch(`${world.settings.apiBaseUrl}/patients/ada`, {
    method: 'PATCH',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
  });
  return response.status;
};

test('a death in the record ends what waits, is entered by those who discharge, and can be taken back', async () => {
  const { facilityId } = await world.signIn('doctor');
  await world.put('ehr', 'patients', [{ _id: 'ada', firstName: 'Ada', lastName: 'Low', facilityId }]);
  const order = { _id: 'o1', kind: 'medication', patientId: 'ada', facilityId, status: 'active' };
  await world.put('ehr', 'orders', [order]);
  const held = async () => ({
    patient: (await world.records('ehr', 'patients')).find(({ _id }) => _id === 'ada'),
    order: (await world.records('ehr', 'orders')).find(({ _id }) => _id === 'o1'),
  });

  expect(await save('catering', { isDeceased: true })).toBe(403);
  expect((await held()).order?.status).toBe('active');
  expect(await save('doctor', { isDeceased: true })).toBe(200);
  expect(await held()).toMatchObject({ patient: { isDeceased: true }, order: { status: 'discontinued' } });
  expect(await save('doctor', { isDeceased: false })).toBe(200);
  // Nothing begins again by itself.
  expect(await held()).toMatchObject({ patient: { isDeceased: false }, order: { status: 'discontinued' } });
});
