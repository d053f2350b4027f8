/*
 * Runs the second look before dispensing, the choice of a replacement brand and the search for a
 * lost answer against a test server. For each test a world is opened, a pharmacist signed in, and
 * one order of 30 capsules stored with two batches to fill it from. The tests then change the
 * stored records behind the screen's back and compare what the code finds. The modules under test
 * are imported inside the tests, after that setup.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { device, openPage } from '#core/offline/testing/device';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { sessionUserOf } from '#core/session/sessionUser';
import { openWorld } from '#servers/kit/testWorld';

type World = Awaited<ReturnType<typeof openWorld>>;
let world: World;
let end: () => Promise<void>;
let user: StoredSessionUser;

/**
 * The batch number, padded to twelve characters, ends the id: f1 gives f10000000000. Numbers made
 * of hexadecimal digits keep the id in the shape of a UUID.
 */
const batch = (batchNumber: string, expiryDate: string) => ({
  _id: `5b1f1a52-0000-4000-b000-${batchNumber.padEnd(12, '0')}`,
  medicineId: 'dx',
  drugCode: 'DX1',
  medicineName: 'Doxycycline',
  strength: '100 mg',
  dosageForm: 'capsule',
  unit: 'capsule',
  batchNumber,
  expiryDate,
  quantity: 60,
  isActive: true,
});

beforeEach(async () => {
  world = await openWorld();
  const pharmacist = await world.signIn('pharmacist');
  const page = await openPage(world.settings);
  page.signIn(pharmacist);
  user = sessionUserOf(pharmacist.user, 'pharmacist');
  const { facilityId } = pharmacist;
  await world.put('ehr', 'patients', [{ _id: 'p', id: 'p', firstName: 'Ana', lastName: 'Kila' }]);
  await world.put('ehr', 'pharmacy-stock', [
    { ...batch('f1', '2090-01-31'), facilityId },
    { ...batch('5ec0', '2091-01-31'), facilityId },
  ]);
  const order = {
    _id: 'dx-order',
    id: 'dx-order',
    kind: 'medication',
    status: 'confirmed',
    facilityId,
    targetPharmacyId: facilityId,
    patientId: 'p',
    orderNumber: 'RX-DX',
    prescriptionId: 'dx',
    medicationName: 'Doxycycline 100 mg',
    genericName: 'Doxycycline',
    strength: '100 mg',
    drugCode: 'DX1',
    quantityPrescribed: 30,
    totalDispensed: 0,
  };
  await world.put('ehr', 'orders', [order]);
  // Built here because the page is known only inside this setup. The page is closed before the
  // device storage is cleared, and the world goes last.
  end = async () => {
    page.close();
    await device.clear();
    await world.close();
  };
});
afterEach(() => end());

/**
 * Gives the offer as the screen would hold it: nothing typed, and f1 as the batch in hand, since
 * it expires first.
 */
async function onScreen() {
  const { pharmacyService } = await import('../services/pharmacyService');
  const { rows } = await pharmacyService.getPendingDispensing({ search: 'RX-DX' });
  const row = rows[0]!;
  return { row, lines: row.lines, typed: {}, batches: { 'dx-order': 'f1' }, answered: [] };
}

test('what was recalled, or handed out by a colleague, since it was shown is told before anything leaves', async () => {
  const { lookAgain } = await import('./lookAgain');
  const offer = { ...(await onScreen()), typed: { 'dx-order': 20 } };
  // With nothing changed yet there must be nothing to tell; otherwise the sentences below would
  // prove little.
  expect((await lookAgain(offer, new Set())).changes).toEqual([]);

  const recall = { batchNumbers: ['F1'], status: 'open', reason: 'x' };
  // The newest fill the first page.
  const others = Array.from({ length: 100 }, (_, n) => ({ ...recall, _id: `r${n}`, drugCode: `OTHER${n}` }));
  // The recall that matters comes before a hundred others, so reading only the first page would
  // miss it.
  await world.put('ehr', 'stock-recalls', [{ ...recall, _id: 'r', drugCode: 'DX1' }, ...others]);
  await world.put('ehr', 'orders', [{ _id: 'dx-order', totalDispensed: 15, dispensedByName: 'Joseph Mek' }]);
  // The known recalls are passed as empty, so the warning about f1 can come only from the fresh
  // reading.
  const { offer: now, changes } = await lookAgain(offer, new Set());
  expect(changes).toEqual([
    expect.stringMatching(/^Doxycycline 100 mg: 15 of 30 were dispensed by Joseph Mek .* 15.capsules\.$/),
    expect.stringMatching(/take it from 5ec0, expires .* f1 is not to be used\.$/),
  ]);
  // Twenty were typed while thirty were left.
  expect(now.typed).toEqual({});
});

test('where a brand is recalled or has run out, another one of the same medicine takes its place', async () => {
  const { matchQueueRowToStock } = await import('./shelf');
  const { recalledStockKeys } = await import('../services/recalledStock');
  const [line] = (await onScreen()).lines;
  const [first] = await world.records('ehr', 'pharmacy-stock');
  const other = { ...first, genericName: 'Doxycycline', medicineName: 'Vibramycin', batchNumber: 'v1' };
  // VI0 has the wrong strength and must be passed over, which leaves VI1 as the only replacement.
  await world.put('ehr', 'pharmacy-stock', [
    { ...other, _id: 'v0', drugCode: 'VI0', strength: '50 mg' },
    { ...other, _id: 'v1', drugCode: 'VI1', brandName: 'Vibra' },
  ]);
  const codeWith = async (...batchNumbers: string[]) => {
    const recalls = recalledStockKeys([{ drugCode: 'DX1', batchNumbers, status: 'open' }]);
    return matchQueueRowToStock(line!, recalls);
  };
  // While 5ec0 is still usable the ordered code stays. Only when both batches are recalled does
  // the other brand come in, and then not as exact, with its brand named.
  expect(await codeWith('f1')).toMatchObject({ drugCode: 'DX1', isExact: true });
  expect(await codeWith('f1', '5ec0')).toMatchObject({
    drugCode: 'VI1',
    isExact: false,
    stockName: expect.stringMatching(/, VIBRA$/),
  });
});

test("a colleague's dispensing is never taken for one's own whose answer was lost", async () => {
  const { findDispensed } = await import('./unclearDispensings');
  const { row, lines } = await onScreen();
  const record = { orderId: 'dx-order', dispensedBy: user.id || user._id! } as never;
  // Sent a minute ago, so a dispensing recorded now falls after it.
  const sent = {
    rxId: row.rxId,
    patient: row.patient,
    line: lines[0]!,
    quantity: 30,
    record,
    key: 'k',
    at: Date.now() - 60_000,
  };
  const [stock] = await world.records('ehr', 'pharmacy-stock');
  const dispensing = {
    _id: 'd1',
    orderId: 'dx-order',
    quantityDispensed: 30,
    dispensedAt: new Date().toISOString(),
    dispensedBy: 'joseph',
    dispensedByName: 'Joseph Mek',
    facilityId: stock?.facilityId,
  };
  await world.put('ehr', 'dispensings', [dispensing]);
  // Order and quantity agree, so only the person who dispensed tells the two apart.
  const found = await findDispensed(sent, user);
  expect([found.own, found.other?.dispensedBy]).toEqual([undefined, 'Joseph Mek']);
  // The colleague's record stays in place, so the own one has to be picked out beside it.
  await world.put('ehr', 'dispensings', [{ ...dispensing, _id: 'd2', dispensedBy: user.id || user._id }]);
  expect((await findDispensed(sent, user)).own?.id).toBe('d2');
});
