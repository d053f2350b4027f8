/*
 * Plays a discharge through an outage: it is decided while the servers are down, the patient
 * changes beds before it is sent, and the forced sync must then leave the stay active and report
 * one refused write.
 */
import { expect, test } from 'vitest';
import { device, openPage } from '#core/offline/testing/device';
import { openWorld } from '#servers/kit/testWorld';

test('a discharge that waited sends nobody home who was moved to another bed since', async () => {
  const world = await openWorld();
  const doctor = await world.signIn('doctor');
  const page = await openPage(world.settings);
  page.signIn(doctor);
  const { inpatientAdmissionsService } = await import('./inpatientAdmissionsService');
  const { facilityId } = doctor;
  const [patient] = await world.put('ehr', 'patients', [{ firstName: 'Ana', lastName: 'Kila', facilityId }]);
  const stay = {
    _id: '5b1f1a52-0000-4000-a000-000000000001',
    ...{ type: 'IPD', status: 'active', patientId: patient!._id, facilityId, bedNumber: 'MW-01' },
  };
  await world.put('ehr', 'encounters', [stay]);

  await world.fail({ mode: 'down' });
  // The bed number is what gives the waiting write something to compare: without it `discharge`
  // passes `decidedOn` as undefined, and nothing ties the write to MW-01.
  await inpatientAdmissionsService.discharge(
    stay._id,
    { dischargeSummary: 'Feeds well' },
    { bedNumber: 'MW-01' },
  );
  await world.heal();
  await world.put('ehr', 'encounters', [{ ...stay, bedNumber: 'ICU-11' }]);
  await page.processSyncQueue({ force: true });

  expect(await world.records('ehr', 'encounters')).toMatchObject([{ status: 'active', bedNumber: 'ICU-11' }]);
  expect(page.getRefusedWrites()).toMatchObject([
    { message: expect.stringContaining('bed ICU-11 (before: MW-01)') },
  ]);
  page.close();
  await device.clear();
  await world.close();
});
