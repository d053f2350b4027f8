/*
 * Asks for the nurses of one covered bed three times, each step building on the last: while the
 * cover runs, after it has ended, and with the server down.
 */
import { expect, test } from 'vitest';
import { device, openPage } from '#core/offline/testing/device';
import { openWorld } from '#servers/kit/testWorld';

test('the nurse of a bed is whoever has it in her shift, until her cover ends', async () => {
  const world = await openWorld({ sample: true });
  const page = await openPage(world.settings);
  page.signIn(await world.signIn('headnurse'));
  const { nursesOfBed } = await import('./bedNurses');
  const { getCurrentShift } = await import('./shifts');
  const shift = getCurrentShift();
  const covers = await world.records('ehr', 'nurse-ward-assignments');
  // The cover has to be of the present shift, because nursesOfBed is called without one, and has
  // to name a bed.
  const own = covers.find(
    each =>
      each.shiftDate === shift.shiftDate &&
      each.shiftType === shift.shiftType &&
      (each.bedIds as string[]).length > 0,
  )!;
  const bedId = (own.bedIds as string[])[0]!;
  const staff = (await world.records('ehr', 'staff')).find(each => each._id === own.nurseId)!;
  expect(await page.in(() => nursesOfBed(bedId))).toEqual([
    { id: staff._id, userId: staff.userId, name: `${staff.firstName} ${staff.lastName}`, role: 'Nurse' },
  ]);
  // The same record goes back with an end, so nobody is a true answer here.
  await world.put('ehr', 'nurse-ward-assignments', [{ ...own, endedAt: new Date().toISOString() }]);
  expect(await page.in(() => nursesOfBed(bedId))).toEqual([]);
  await world.fail({ server: 'ehr', mode: 'down' });
  // An empty list would read as "nobody covers this bed".
  await expect(page.in(() => nursesOfBed(bedId))).rejects.toThrow();
  page.close();
  await device.clear();
  await world.close();
});
