/*
 * Checks that orders placed without a connection appear in the patient's lists at once, and that a
 * safety question is not answered from them. The lists are counted while the server answers, the
 * connection is cut, one order of each kind is placed, and the lists are counted again. At the end
 * the connection returns and the queue is sent.
 */
import { expect, test } from 'vitest';
import { outpatientVisitsService } from '#areas/doctor/services/outpatientVisitsService';
import { criticalResultsOf } from '#areas/laboratory/services/criticalResults';
import { imagingRequestsService } from '#areas/laboratory/services/imagingRequestsService';
import { referralsService } from '#areas/referrals/services/referralsService';
import { processSyncQueue } from '#core/offline/syncEngine';
import { startWork } from '#ui/testing/startWork';
import { patientService } from './patientService';

test('what was ordered without a connection stands among the patient’s, so that nobody orders it again', async () => {
  const { world, facilityId } = await startWork('doctor');
  const { rows } = await patientService.getAll({ limit: 2 });
  // The lists of the second patient are never read before the connection fails.
  const [patientId, unread] = [rows[0]!._id, rows[1]!._id];
  const lists = {
    imaging: () => imagingRequestsService.getPatientRequests(patientId),
    referrals: () => referralsService.getPatientReferrals(patientId, { limit: 50 }),
    visits: async () => (await patientService.getMedicalVisits(patientId)).rows,
  };
  const read = () => Promise.all(Object.values(lists).map(async list => (await list()).length));
  const before = await read();
  await world.fail({ mode: 'down' });
  await imagingRequestsService.createRequest({ patientId, modality: 'ct', bodyPart: 'Head' });
  await referralsService.create({ patientId, referredToFacility: 'f2', reasonForReferral: 'Burns' });
  await outpatientVisitsService.create({ patientId, chiefComplaint: 'Cough' });
  // Exactly one more in each list: the waiting order is neither lost nor shown twice.
  expect(await read()).toEqual(before.map(count => count + 1));
  expect(await lists.imaging()).toContainEqual(
    expect.objectContaining({ bodyPart: 'Head', status: 'requested', requestedAt: expect.any(String) }),
  );
  expect(await lists.referrals()).toContainEqual(
    expect.objectContaining({ status: 'pending', referredFromFacility: facilityId }),
  );
  expect(await lists.visits()).toContainEqual(
    expect.objectContaining({ reason: 'Cough', at: expect.any(Date) }),
  );
  // An order that waits here is no answer to what others have found.
  await imagingRequestsService.createRequest({ patientId: unread, modality: 'ct', bodyPart: 'Chest' });
  // Has to fail as offline. An answer built from the waiting order alone would look as if there
  // were no critical results.
  await expect(criticalResultsOf(unread)).rejects.toMatchObject({ isOffline: true });
  await world.heal();
  await processSyncQueue({ force: true });
});
