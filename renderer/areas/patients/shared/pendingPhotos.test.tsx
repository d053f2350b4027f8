/*
 * Follows photos that could not be sent at once until they are stored and named in the patient's
 * record. One belongs to a patient the server knows, the other to a patient registered while it
 * was down. Each test breaks the simulated server, heals it and sends again, and the list of
 * patients with waiting photos shows what is still to be done.
 */
import { beforeEach, expect, test } from 'vitest';
import { storageService } from '#core/files/storageService';
import { apiClient } from '#core/http/apiClient';
import { sessionStore } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { registerPatient } from '../registration/registerPatient';
import { sendPendingPhotos } from './pendingPhotos';
import { NOT_ASKED } from './researchQuestion';

const patientId = 'a0b7cfa1-0000-4000-8000-000000000001';
let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startWork('admin', { sample: false }));
  const facilityId = sessionStore.getFacilityId();
  await world.put('ehr', 'patients', [{ _id: patientId, firstName: 'Ana', facilityId }]);
});

test('a photo kept without the server goes up later and is named in the record', async () => {
  await storageService.queuePendingPatientPhoto(
    patientId,
    new File(['picture'], 'ana.png', { type: 'image/png' }),
  );
  await world.fail({ server: 'ehr', mode: 'down' });
  await sendPendingPhotos();
  // A failed attempt does not throw, so the list is what tells that the photo is still kept.
  expect(storageService.patientsWithPendingPhotos()).toEqual([patientId]);

  await world.heal();
  // Uploaded, but the record does not take its name yet.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, method: 'PATCH', times: 1 });
  await sendPendingPhotos();
  // The upload alone does not finish the job: the photo stays listed until the record has taken
  // its name, so that the next attempt can complete it.
  expect(storageService.patientsWithPendingPhotos()).toEqual([patientId]);
  await sendPendingPhotos();
  expect(storageService.patientsWithPendingPhotos()).toEqual([]);
  expect((await world.records('ehr', 'patients'))[0]?.profilePhoto).toBeTruthy();
});

test('a photo chosen while registering without the server follows its patient there', async () => {
  await world.fail({ server: 'ehr', mode: 'down' });
  const photo = new File(['picture'], 'sina.png', { type: 'image/png' });
  const row = await registerPatient(
    { firstName: 'Sina', lastName: 'Faletau', gender: 'female' },
    { photo, contact: NOT_ASKED },
  );
  expect(row._isLocal).toBe(true);
  // The patient has only a local identifier so far, so this attempt must leave the photo waiting
  // without losing it.
  await sendPendingPhotos();

  await world.heal();
  // The registration has to go up before the photo, which can only be stored for a patient the
  // server knows.
  await apiClient.syncPending({ force: true });
  await sendPendingPhotos();
  // Found by name, because the row from the registration carried only a local identifier.
  const sina = (await world.records('ehr', 'patients')).find(each => each.firstName === 'Sina');
  expect(sina?.profilePhoto).toBeTruthy();
  expect(storageService.patientsWithPendingPhotos()).toEqual([]);
});
