/*
 * Checks a bed departure that was recorded while the server was down and sent later. The bed is
 * read first, the departure is marked during the outage, and the queue is processed once the line
 * is back. With the same patient still in the bed the stay loses its bed; with another patient
 * there by then, that one keeps it and the nurse is told of the refusal.
 */
import { expect, test } from 'vitest';
import { device, openPage } from '#core/offline/testing/device';
import { openWorld } from '#servers/kit/testWorld';

test.each([true, false])(
  'a patient who left while there was no line takes nobody else out of the bed (same patient: %s)',
  async isSame => {
    const world = await openWorld();
    const nurse = await world.signIn('nurse');
    const page = await openPage(world.settings);
    page.signIn(nurse);
    const { facilityId } = nurse;
    // Each record gets the nurse's facility, so the rows belong to the place she is signed in to.
    const put = (table: string, ...rows: object[]) =>
      world.put(
        'ehr',
        table,
        rows.map(row => ({ ...row, facilityId })),
      );
    await put('wards', { _id: 'w', name: 'Medical Ward', type: 'general', isActive: true });
    await put('beds', { _id: 'b', bedNumber: 'MW-01', wardId: 'w', status: 'pending_discharge' });
    await put(
      'patients',
      { _id: 'ana', firstName: 'Ana', lastName: 'Kila' },
      { _id: 'ben', firstName: 'Ben', lastName: 'Pok' },
    );
    const lies = { type: 'IPD', bedId: 'b', bedNumber: 'MW-01', wardId: 'w' };
    await put('encounters', { _id: 'a', patientId: 'ana', ...lies, status: 'active' });

    const { bedManagementService } = await import('#areas/inpatient/services/bedManagementService');
    // Read before the outage, so it stays the picture of the bed with Ana in it, whatever the
    // server holds later.
    const shown = await bedManagementService.getById('b');
    await world.fail({ mode: 'down' });
    await bedManagementService.markPatientDeparted('b', false, shown);
    await world.heal();
    // Plays what others did in the meantime: Ana's stay ends without a bed, and Ben is admitted to
    // the same one.
    if (!isSame) {
      await put('encounters', { _id: 'a', status: 'completed', bedId: null });
      await put('encounters', { _id: 'c', patientId: 'ben', ...lies, status: 'active' });
    }
    await page.processSyncQueue({ force: true });

    // Looks at whoever should be in the bed last: Ana's stay "a" must have no bedId, Ben's stay
    // "c" must still have one.
    const stay = (await world.records('ehr', 'encounters')).find(each => each._id === (isSame ? 'a' : 'c'));
    expect(Boolean(stay?.bedId)).toBe(!isSame);
    const told = { about: { person: 'Ana Kila' }, message: expect.stringContaining('changed meanwhile') };
    expect(page.getRefusedWrites()).toMatchObject(isSame ? [] : [told]);
    page.close();
    await device.clear();
    await world.close();
  },
);
