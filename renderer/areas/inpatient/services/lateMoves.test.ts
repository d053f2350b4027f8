/*
 * Checks that a decision made without a connection is held against the server's state once it is
 * sent. The table supplies decisions about one patient in MW-01; by the time the queue is
 * processed that patient lies in ICU-11, and the write must be refused. The second test does the
 * same for cleaning a bed, comparing when the last patient left, and goes on to cases that pass.
 */
import { expect, test } from 'vitest';
import { device, openPage } from '#core/offline/testing/device';
import { openWorld } from '#servers/kit/testWorld';

const id = '5b1f1a52-0000-4000-a000-000000000001';
const dischargeSummary = 'Feeds well';

const stays = () => import('./inpatientAdmissionsService').then(each => each.inpatientAdmissionsService);
const beds = () => import('./bedManagementService').then(each => each.bedManagementService);

/** What somebody decides about a patient in MW-01, on a device without a connection. */
const decisions: [what: string, as: string, ward: string, decide: (patientId: string) => Promise<unknown>][] =
  [
    [
      'a discharge',
      'doctor',
      'general',
      async () => (await stays()).discharge(id, { dischargeSummary }, { bedNumber: 'MW-01' }),
    ],
    [
      'a discharge of whose stay only the patient is known',
      'doctor',
      'general',
      async patientId =>
        (await stays()).dischargeByPatient(patientId, { dischargeSummary }, { bedNumber: 'MW-01' }),
    ],
    [
      'leaving intensive care for home',
      'doctor',
      'icu',
      async () => {
        const { icuAdmissionsService } = await import('./icuAdmissionsService');
        // `dischargePatient` turns this bed number into the fact it sends along: MW-01 here,
        // against ICU-11 on the stay later. The id is that of the encounter which the test puts in
        // place.
        const unit = { _id: id, bedNumber: 'MW-01' };
        return icuAdmissionsService.dischargePatient(unit, {
          dischargeDisposition: 'home',
          dischargeSummary,
        });
      },
    ],
    [
      'leaving the newborn unit for home',
      'doctor',
      'nicu',
      async () => {
        const { registryService } = await import('#areas/registries/services/registryService');
        // Known by its ward instead of a bed number; the later move takes the encounter from ward
        // `before` to `unit`.
        const unit = { _id: 'n1', status: 'active', wardId: 'before' };
        return registryService.dischargeNicuAdmission(unit, { dischargeSummary });
      },
    ],
    [
      'a granted wish for another ward',
      'headnurse',
      'general',
      async () => {
        const [wish] = await (await beds()).getPendingTransfers();
        return (await beds()).approveTransfer(wish!, 'free');
      },
    ],
  ];

test.each(decisions)('%s that waited leaves alone whoever was moved since', async (_, as, type, decide) => {
  const world = await openWorld();
  const person = await world.signIn(as);
  const page = await openPage(world.settings);
  page.signIn(person);
  const { facilityId } = person;
  const ward = { facilityId, isActive: true };
  await world.put('ehr', 'wards', [
    { ...ward, _id: 'before', name: 'Before', type },
    { ...ward, _id: 'unit', name: 'Intensive Care', type: 'icu' },
  ]);
  const bed = (_id: string, bedNumber: string, wardId: string, status: string) => ({
    _id,
    bedNumber,
    wardId,
    status,
    facilityId,
  });
  await world.put('ehr', 'beds', [
    bed('first', 'MW-01', 'before', 'occupied'),
    bed('second', 'ICU-11', 'unit', 'available'),
    bed('free', 'SW-01', 'other', 'available'),
  ]);
  const [patient] = await world.put('ehr', 'patients', [{ firstName: 'Ana', lastName: 'Kila', facilityId }]);
  const patientId = patient!._id;
  const of = { patientId, facilityId };
  const inBed = { bedId: 'first', bedNumber: 'MW-01', wardId: 'before' };
  await world.put('ehr', 'encounters', [{ _id: id, ...of, ...inBed, type: 'IPD', status: 'active' }]);
  await world.put('ehr', 'nicu-admissions', [{ _id: 'n1', ...of, encounterId: id, status: 'active' }]);
  const wish = { isRequest: true, status: 'pending', admissionId: id, toWardId: 'other' };
  await world.put('ehr', 'transfers', [{ _id: 't1', ...of, ...wish, requestedAt: '2026-01-01' }]);
  // The head nurse's decision begins by looking up the wish, and that happens after the servers go
  // down. Reading the list now, while they still answer, is what lets it find one.
  if (as === 'headnurse') await (await beds()).getPendingTransfers();

  await world.fail({ mode: 'down' });
  await decide(patientId);
  await world.heal();
  const moved = { bedId: 'second', bedNumber: 'ICU-11', wardId: 'unit' };
  // The same `_id` as before, so this moves the one encounter instead of adding a second. It has
  // to come before the sync, or the waiting decision would still find MW-01.
  await world.put('ehr', 'encounters', [{ _id: id, ...of, ...moved, type: 'IPD', status: 'active' }]);
  await page.processSyncQueue({ force: true });

  expect(await world.records('ehr', 'encounters')).toMatchObject([{ status: 'active', bedNumber: 'ICU-11' }]);
  // Matching an array also checks its length: exactly one write was refused.
  expect(page.getRefusedWrites()).toMatchObject([
    { message: expect.stringContaining('This has changed meanwhile') },
  ]);
  page.close();
  await device.clear();
  await world.close();
});

test('a cleaning that was done without a line does not free the bed once it waits to be cleaned after somebody else', async () => {
  const world = await openWorld();
  const person = await world.signIn('headnurse');
  const page = await openPage(world.settings);
  page.signIn(person);
  const { facilityId } = person;
  const bed = { _id: 'b1', bedNumber: 'MW-01', wardId: 'w1', status: 'cleaning', facilityId };
  const leftAt = (hour: number) => ({ ...bed, departedAt: new Date(2026, 2, 4, hour).toISOString() });
  await world.put('ehr', 'wards', [{ _id: 'w1', name: 'Ward', type: 'general', isActive: true, facilityId }]);
  await world.put('ehr', 'beds', [leftAt(10)]);
  // Reads the bed while connected, so `known` holds the departure as it was before the cleaning,
  // then lets the cleaning wait. The line is back when this returns, which leaves room to change
  // the bed before the sync.
  const clean = async () => {
    const known = await (await beds()).getById('b1');
    await world.fail({ mode: 'down' });
    await (await beds()).completeCleaning('b1', false, known);
    await world.heal();
  };

  await clean();
  // Somebody else left at 15:00, while the waiting cleaning knows of 10:00. The status is
  // `cleaning` both times, so only the departure tells the two apart.
  await world.put('ehr', 'beds', [leftAt(15)]);
  await page.processSyncQueue({ force: true });
  expect(await world.records('ehr', 'beds')).toMatchObject([{ status: 'cleaning' }]);
  expect(page.getRefusedWrites()).toMatchObject([
    { message: expect.stringContaining('the last patient left 4 Mar 2026') },
  ]);

  // This time `known` is read afresh with 15:00 and nothing changes before the sync, so the same
  // steps free the bed.
  await clean();
  await page.processSyncQueue({ force: true });
  expect(await world.records('ehr', 'beds')).toMatchObject([{ status: 'available' }]);

  // The tiles of a ward may not tell when somebody left: that is no change since.
  await world.put('ehr', 'beds', [leftAt(18)]);
  await (await beds()).completeCleaning('b1', false, { departedAt: '' });
  expect(await world.records('ehr', 'beds')).toMatchObject([{ status: 'available' }]);

  // The departure matches at 18:00, but the call before has already made the bed available, so a
  // matching departure is not enough. With the servers up, the refusal reaches the caller
  // directly.
  const known = { departedAt: leftAt(18).departedAt };
  await expect((await beds()).completeCleaning('b1', false, known)).rejects.toThrow(
    'Bed MW-01 has been marked clean already.',
  );
  page.close();
  await device.clear();
  await world.close();
});
