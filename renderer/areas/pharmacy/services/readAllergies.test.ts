/*
 * Runs against a simulated server and makes the read of the patient's record fail with status 422.
 * A screen list holding only `NKDA` must then give `failed`, not `none`, while a listed `Egg`
 * stays `named`, with the advice to ask about others.
 */
import { expect, test } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { allergiesChecked } from './medicineChecks';
import { readAllergies } from './readAllergies';

test('without the patient’s record nobody says that there are no allergies, or no more', async () => {
  const { world, facilityId } = await startWork('pharmacist');
  await world.put('ehr', 'patients', [{ _id: 'p', firstName: 'Mary', allergies: ['NKDA'], facilityId }]);
  expect(await readAllergies('p', ['NKDA'])).toMatchObject({ kind: 'none' });
  await world.fail({ server: 'ehr', mode: 'status', status: 422, path: '/patients/p' });
  expect(await readAllergies('p', ['NKDA'])).toEqual({ kind: 'failed' });
  const named = await readAllergies('p', ['Egg']);
  expect([named.kind, allergiesChecked(named)]).toEqual([
    'named',
    expect.stringContaining('ask about others'),
  ]);
});
