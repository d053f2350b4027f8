/*
 * Runs the death registry and morgue bay services against a test world whose server can be made to
 * fail, and checks what they show meanwhile and what the server holds after the queue is sent. A
 * test usually registers or changes a death, breaks or heals the server around that step, and then
 * calls processSyncQueue itself, so that the moment of sending is fixed. World, page and person
 * are shared variables that are filled anew before each test, which is why the services are loaded
 * inside the tests.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { device, openPage, type Page } from '#core/offline/testing/device';
import { openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';

let world: TestWorld;
let page: Page;
let person: SignedIn;
// The order matters: the page needs the settings of an open world, and the records need the
// facility of the person who signed in.
beforeEach(async () => {
  world = await openWorld();
  person = await world.signIn('admin');
  const { facilityId } = person;
  page = await openPage(world.settings);
  page.signIn(person);
  await world.put('ehr', 'patients', [
    { _id: 'ada', firstName: 'Ada', lastName: 'Low', fullName: 'Ada Low', facilityId },
  ]);
  await world.put('ehr', 'morgue-bays', [{ _id: 'b1', bayNumber: 'Bay 01', facilityId }]);
});
afterEach(async () => {
  page.close();
  await device.clear();
  await world.close();
});

/**
 * Called first in each test, when the page is already open and signed in. The module of
 * deathsToFollow is kept whole as "follow" and spread into the answer, which is how followLater
 * and followDeaths get there.
 */
const services = async () => {
  const [{ registryService }, { morgueBayService }, { releaseBody }, follow] = await Promise.all([
    ...[import('./registryService'), import('./morgueBayService')],
    ...[import('./bodyRelease'), import('./deathsToFollow')],
  ] as const);
  // The session, which services load as well, would name nobody.
  page.setSyncUserGetter('ehr', () => person.user.id);
  // Copies of answers are kept by facility.
  localStorage.setItem('velto_facility_id', person.facilityId);
  return { registryService, morgueBayService, releaseBody, ...follow };
};
/**
 * One hour before the file is loaded, so that the death lies in the past and before whatever a
 * test dates with the present moment.
 */
const dateOfDeath = new Date(Date.now() - 3_600_000).toISOString();
const death = { deceasedId: 'ada', dateOfDeath, causeOfDeath: 'Sepsis', morgueBayId: 'b1' };

test('a release that an autopsy has overtaken leaves the body in its bay', async () => {
  const { registryService, releaseBody } = await services();
  await registryService.createDeath(death);
  // The default only satisfies the types when the list is empty; an empty id would then make the
  // next steps fail.
  const [{ _id } = { _id: '' }] = await world.records('ehr', 'deaths');
  const known = await registryService.getDeath(_id);
  await world.fail({ mode: 'down' });
  await expect(releaseBody(known, { to: 'Ana' })).rejects.toThrow('nobody could be asked');
  // The same release is refused while the server is down, unless isBlind accepts that nobody could
  // be asked. It then waits in the queue.
  await releaseBody(known, { to: 'Ana', isBlind: true });
  await world.heal();
  // Taken after the release, so the autopsy is the later of the two.
  const requestedAt = new Date().toISOString();
  await world.put('ehr', 'postmortems', [
    { _id: 'pm', deathRecordId: _id, status: 'pending', requestedAt, history: [] },
  ]);
  await page.processSyncQueue({ force: true });
  await page.processSyncQueue({ force: true });
  expect(await world.records('ehr', 'deaths')).toMatchObject([
    { bodyStatus: 'In Morgue', morgueBayId: 'b1' },
  ]);
});

test('whoever is registered without a line has their bay at once, and their bed until the server knows', async () => {
  const { registryService, morgueBayService, followLater, followDeaths } = await services();
  const { facilityId } = person;
  const stay = {
    _id: 'e1',
    patientId: 'ada',
    type: 'IPD',
    status: 'active',
    startedAt: dateOfDeath,
    facilityId,
  };
  await world.put('ehr', 'encounters', [stay]);
  // Both lists are read while the server still answers, because the test reads them again when it
  // is down.
  await Promise.all([morgueBayService.getAll(), registryService.fetchAllDeathRecords()]);
  await world.fail({ mode: 'down' });
  await registryService.createDeath(death, { deceased: { _id: 'ada', name: 'Ada Low' } });
  expect(await morgueBayService.getAll()).toMatchObject([
    { status: 'occupied', occupant: { name: 'Ada Low' } },
  ]);
  const [waiting] = (await registryService.fetchAllDeathRecords()).rows;
  followLater(waiting!._id);
  // Still offline, the death has no server id: followDeaths skips it and keeps it on its list. The
  // second call, after the sending, finds the id and ends the stay.
  await followDeaths();
  await world.heal();
  await page.processSyncQueue({ force: true });
  await followDeaths();
  expect(await world.records('ehr', 'encounters')).toMatchObject([
    { status: 'discharged', dischargeOutcome: 'died' },
  ]);
  expect(await registryService.getDeath(waiting!._id)).toMatchObject({ morgueBay: 'Bay 01' });
});

test('a registration that waited ends what colleagues have begun with the patient since', async () => {
  const { registryService } = await services();
  await world.fail({ mode: 'down' });
  await registryService.createDeath({ ...death, morgueBayId: undefined });
  await world.heal();
  // These stays begin about an hour after the date of death, and still have to end.
  const begun = { patientId: 'ada', status: 'active', startedAt: new Date().toISOString() };
  const { facilityId } = person;
  await world.put('ehr', 'encounters', [
    { ...begun, _id: 'e1', type: 'ED', facilityId },
    { ...begun, _id: 'e2', type: 'IPD', facilityId },
  ]);
  await page.processSyncQueue({ force: true });
  expect(await world.records('ehr', 'encounters')).toMatchObject([
    { status: 'completed', edStatus: 'deceased' },
    { status: 'discharged', dischargeOutcome: 'died' },
  ]);
});

test.each(['once its author presses', 'by itself'])(
  'a registration whose bay somebody has taken meanwhile goes without it, %s',
  async how => {
    const { registryService } = await services();
    const { sendDeathAgain, registerWithoutTakenBays } = await import('./refusedDeaths');
    const { facilityId } = person;
    await registryService.fetchAllDeathRecords();
    await world.fail({ mode: 'down' });
    await registryService.createDeath(death);
    await world.heal();
    // The order of the spread counts: deceasedId after it replaces "ada" with "ben", while the bay
    // b1 stays the same and so collides.
    const other = { _id: 'd9', ...death, deceasedId: 'ben', bodyStatus: 'In Morgue', facilityId };
    await world.put('ehr', 'deaths', [other]);
    await page.processSyncQueue({ force: true });
    const refused = (await registryService.fetchAllDeathRecords()).rows.find(each => each._syncFailed);
    // Both ways only prepare the registration again; the forced sending below brings it to the
    // server.
    if (how === 'by itself') await registerWithoutTakenBays();
    else expect(await sendDeathAgain(refused!)).toBe(true);
    await page.processSyncQueue({ force: true });
    const theirs = (await world.records('ehr', 'deaths')).find(each => each.deceasedId === 'ada');
    expect(theirs).toMatchObject({ causeOfDeath: 'Sepsis' });
    expect(theirs).not.toHaveProperty('morgueBayId');
  },
);

test('a body that is placed without a line has the bay for itself', async () => {
  const { registryService, morgueBayService } = await services();
  await registryService.createDeath({ ...death, morgueBayId: undefined });
  const [known] = (await registryService.fetchAllDeathRecords()).rows;
  await morgueBayService.getAll();
  // Only one request fails, so the placing meets the 503 and later ones are answered again.
  await world.fail({ mode: 'status', status: 503, times: 1 });
  await morgueBayService.assignBay(known!, { _id: 'b1', bayNumber: 'Bay 01' });
  await world.heal();
  expect(await morgueBayService.getAll()).toMatchObject([{ status: 'occupied' }]);
  expect((await registryService.fetchAllDeathRecords()).rows).toMatchObject([{ morgueBay: 'Bay 01' }]);
});
