/*
 * These tests run the birth register against a test server that can be taken down and healed, with
 * one page standing for one device. Most of them enter a birth while the server is down, change
 * the server's records behind its back, heal it, empty the queue with processSyncQueue and then
 * compare the register with the stored records. The order matters: a colleague's record must be in
 * place before the queue is sent, or nothing would be refused. The tests after the describe block
 * need no server and check the rules for reading, naming and counting births on plain values.
 */
import { afterEach, describe, expect, test } from 'vitest';
import { babyMark } from '#core/display/babies';
import { device, openPage, type Page } from '#core/offline/testing/device';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { birthOf, childNameOf, distinctBirths } from './birth';
import { isWithin, periodWindow } from './birthPeriods';
import { getApgarStatus, gramsOrNull, normalizeDeliveryMode, readApgarScores } from './birthRules';

/**
 * Takes a single digit only: eleven zeros and one digit fill the last group of twelve, and a
 * longer number would no longer give a UUID.
 */
const id = (number: number) => `5b1f1a52-0000-4000-a000-00000000000${number}`;
const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();

describe('births while the server is away', () => {
  let world: TestWorld;
  let page: Page;
  // World and page live outside begin() so that they can be closed here even when a test has
  // failed halfway. Emptying the device keeps a birth that still waits out of the next test.
  afterEach(async () => {
    page.close();
    await device.clear();
    await world.close();
  });

  // Every test of this block starts here: a doctor signed in both to the server and on the page,
  // and one mother, id(1), at the doctor's own facility.
  async function begin() {
    world = await openWorld();
    const person = await world.signIn('doctor');
    page = await openPage(world.settings);
    page.signIn(person);
    const { facilityId } = person;
    await world.put('ehr', 'patients', [
      { _id: id(1), fullName: 'Mere Vuli', lastName: 'Vuli', firstName: 'Mere', facilityId },
    ]);
    // Imported here rather than at the top, so that the services load only once the page is open
    // and somebody is signed in.
    const { registryService } = await import('./registryService');
    // The session, which services load as well, would name nobody.
    page.setSyncUserGetter('ehr', () => person.user.id);
    return { registryService, facilityId };
  }
  // The moment of birth is worked out once for the whole block. A colleague's record that spreads
  // this object therefore has the same mother and the same moment, which is what makes the server
  // take the two for one. Three hours also stay within the day after which isBackDated holds.
  const baby = {
    motherId: id(1),
    childGender: 'female',
    birthOutcome: 'live_birth',
    deliveryMode: 'normal',
    dateOfBirth: hoursAgo(3),
  };
  // The birth itself names its mother by identifier alone; this name goes along so that a row
  // which has not been sent can still read "Baby of Mere Vuli".
  const shown = { localOnlyFields: { motherName: 'Mere Vuli' } };

  test('one that waits stands in the register with its mother, and once after it was sent', async () => {
    const { registryService } = await begin();
    // Read once while the server still answers, with the same page and limit as the reading made
    // while it is down.
    await registryService.listAllBirths({ page: 1, limit: 20 });
    await world.fail({ mode: 'down' });
    await registryService.createBirth(baby, shown);
    const away = await registryService.listAllBirths({ page: 1, limit: 20 });
    expect(away.rows).toMatchObject([{ name: 'Baby of Mere Vuli', isStillbirth: false }]);
    // A search has to hold for waiting births too: the row that stood in the list just before must
    // not turn up under a name that it doesn't match.
    expect((await registryService.listAllBirths({ page: 1, limit: 20, search: 'nobody' })).rows).toEqual([]);
    await world.heal();
    await page.processSyncQueue({ force: true });
    const { rows, total } = await registryService.listAllBirths({ page: 1, limit: 20 });
    // Exactly one row, and that one numbered: a waiting copy left behind after sending would stand
    // here as a second row without a number.
    expect(rows.map(({ registrationNumber }) => registrationNumber)).toEqual([expect.stringMatching(/^BR-/)]);
    expect(total).toBe(1);
  });

  test('one that the server takes for another stays in the register, marked', async () => {
    const { registryService, facilityId } = await begin();
    await world.fail({ mode: 'down' });
    await registryService.createBirth(baby, shown);
    await world.heal();
    // Put in after the birth was entered and before the queue is sent, as if a colleague had
    // registered the same baby in the meantime.
    await world.put('ehr', 'births', [
      {
        ...baby,
        _id: id(2),
        registrationNumber: 'BR-2026-0001',
        recordType: 'birth',
        facilityId,
        createdAt: hoursAgo(2),
      },
    ]);
    await page.processSyncQueue({ force: true });
    const { rows } = await registryService.listAllBirths({ page: 1, limit: 20 });
    expect(rows).toHaveLength(2);
    // The server gives the number, so the refused birth is the row without one.
    const refused = rows.find(({ registrationNumber }) => !registrationNumber);
    // Its author recognises it by the mother.
    expect(refused?.name).toBe('Baby of Mere Vuli');
    // The message has to carry the number of the birth it was taken for, so that its author can
    // look that one up.
    expect(refused?.raw).toMatchObject({
      _syncFailed: true,
      _syncError: expect.stringContaining('BR-2026-0001'),
    });
  });

  // Both ways out of the same refusal must end alike: sendBirthAgain for the one row that is
  // pressed, or registerWithoutTakenCots, which goes through the refused births and answers with
  // the names it has dealt with.
  test.each(['once its author presses', 'by itself'])(
    'one whose cot somebody has taken meanwhile is registered without it, %s',
    async how => {
      const { registryService, facilityId } = await begin();
      const cot = { _id: 'cot', bedNumber: 'NU-04', facilityId };
      await world.put('ehr', 'beds', [{ ...cot, status: 'available' }]);
      await world.fail({ mode: 'down' });
      await registryService.createBirth(
        { ...baby, nicuAdmission: { admissionReason: 'jaundice', bedId: 'cot' } },
        shown,
      );
      await world.heal();
      // The same cot, free when the birth was entered, is occupied by the time the queue reaches
      // the server.
      await world.put('ehr', 'beds', [{ ...cot, status: 'occupied' }]);
      await page.processSyncQueue({ force: true });
      const [refused] = (await registryService.listAllBirths({ page: 1, limit: 20 })).rows;
      expect(refused!.raw).toMatchObject({ _syncFailed: true });
      // A taken cot holds back the whole birth; no record without its admission is left on the
      // server.
      expect(await world.records('ehr', 'births')).toEqual([]);

      const { sendBirthAgain, registerWithoutTakenCots } = await import('./refusedBirths');
      if (how === 'by itself') expect(await registerWithoutTakenCots()).toEqual(['Baby of Mere Vuli']);
      else expect(await sendBirthAgain(refused!)).toBe(true);
      await page.processSyncQueue({ force: true });
      expect(await world.records('ehr', 'births')).toHaveLength(1);
      // Only the cot is given up: the admission to the newborn unit still arrives with its reason.
      expect(await world.records('ehr', 'nicu-admissions')).toMatchObject([{ admissionReason: 'jaundice' }]);
    },
  );

  test('a twin entered as the only one joins the one that a colleague has registered meanwhile', async () => {
    const { registryService, facilityId } = await begin();
    await world.fail({ mode: 'down' });
    await registryService.createBirth({ ...baby, birthWeightGrams: 2310 }, shown);
    await world.heal();
    await world.put('ehr', 'births', [
      {
        ...baby,
        _id: id(2),
        registrationNumber: 'BR-2026-0001',
        recordType: 'birth',
        facilityId,
        createdAt: hoursAgo(2),
        isMultipleBirth: false,
        birthOrderInSet: 1,
      },
    ]);
    await page.processSyncQueue({ force: true });
    const { rows } = await registryService.listAllBirths({ page: 1, limit: 20 });
    // A birth refused as a double is marked _isDouble, which tells it from the colleague's record
    // in the same list.
    const refused = rows.find(({ raw }) => raw._isDouble)!;
    const { sendAsAnotherBaby } = await import('./refusedBirths');
    await sendAsAnotherBaby(refused);
    await page.processSyncQueue({ force: true });
    const twins = await world.records('ehr', 'births');
    // The colleague's record changes as well: entered as a single birth, it becomes the first of a
    // set. The weight of 2310 shows that the second is the one from this device.
    expect(twins.map(each => [each.birthOrderInSet, each.isMultipleBirth, each.birthWeightGrams])).toEqual([
      [1, true, undefined],
      [2, true, 2310],
    ]);
    // Both records must carry the same group, or they would not be read as one delivery.
    expect(new Set(twins.map(each => each.multipleDeliveryGroupId)).size).toBe(1);
  });

  test('the cot of a baby that waits here is offered to nobody else, and its readings are known', async () => {
    const { registryService, facilityId } = await begin();
    const cot = { wardId: 'w1', status: 'available', facilityId };
    await world.put('ehr', 'wards', [{ _id: 'w1', type: 'nicu', name: 'Newborn unit', facilityId }]);
    await world.put('ehr', 'beds', [
      { _id: 'a', bedNumber: 'NU-01', ...cot },
      { _id: 'b', bedNumber: 'NU-02', ...cot },
    ]);
    const { withoutPromisedCots } = await import('../../inpatient/nicu/nicuPlaces');
    const { patientService } = await import('../../patients/services/patientService');
    // Capacity is read while both cots are free; the server never learns of the promise made
    // below, so withoutPromisedCots has to take cot "a" out by what waits on the device.
    const before = await registryService.getNicuCapacity();
    await world.fail({ mode: 'down' });
    const nicuAdmission = { admissionReason: 'jaundice', bedId: 'a' };
    await registryService.createBirth({ ...baby, nicuAdmission }, shown);
    const left = await withoutPromisedCots(before);
    expect(left).toMatchObject({ availableBeds: 1, wards: [{ freeBeds: [{ id: 'b' }] }] });

    // Sent in grams but listed in kilograms, so 2310 comes back as 2.31. The server is still down,
    // so the history has to include the reading that waits here.
    const reading = { heartRateBpm: 150, weightGrams: 2310, systolicBp: 62, recordedAt: hoursAgo(0) };
    await registryService.addNicuVitals('n1', reading, id(4));
    const lists = await patientService.getVitalsHistory(id(4));
    expect(lists).toMatchObject({
      heartRate: [{ value: 150 }],
      weight: [{ value: 2.31, unit: 'kg' }],
      bloodPressure: [{ systolic: 62 }],
    });
  });

  test('a register without conditions, and one without a common list, are read all the same', async () => {
    const { registryService, facilityId } = await begin();
    await world.put('ehr', 'births', [
      {
        ...baby,
        _id: id(2),
        registrationNumber: 'BR-1',
        recordType: 'birth',
        facilityId,
        createdAt: hoursAgo(2),
      },
      {
        _id: id(3),
        registrationNumber: 'SB-2',
        recordType: 'stillbirth',
        dateOfDelivery: hoursAgo(5),
        facilityId,
        createdAt: hoursAgo(1),
      },
    ]);
    // A refusal with status 400 is an answer, not a lost connection. With times: 1 below only the
    // first request for this path meets it, and the register must still be read by asking in
    // another way.
    const refusal = {
      mode: 'status',
      status: 400,
      path: '/registry/births',
      body: { message: 'Unknown' },
    } as const;
    await world.fail({ ...refusal, times: 1 });
    const { rows } = await registryService.listAllBirths({ page: 1, limit: 20 });
    // The latest registered comes first: SB-2 was entered one hour ago and BR-1 two, although the
    // stillbirth itself lies further back, five hours against three.
    expect(rows.map(({ registrationNumber }) => registrationNumber)).toEqual(['SB-2', 'BR-1']);
  });
});

test.each([
  ['C-Section (Elective)', 'caesarean_elective'],
  ['Emergency caesarean section', 'caesarean_emergency'],
  ['Spontaneous vaginal', 'normal'],
  ['assisted_vacuum', 'assisted_vacuum'],
  ['Breech', 'other'],
  [' ', undefined],
])('the delivery "%s" is kept as %s', (text, code) => {
  // "Breech" names no known way and becomes "other", while a blank stays undefined, so that
  // nothing entered is not mistaken for something unusual.
  expect(normalizeDeliveryMode(text)).toBe(code);
});

test.each([
  [{ apgarScore1: 8 }, 'stable'],
  [{ apgarScore1: 9, apgarScore5: 3 }, 'critical'],
  [{ birthRegistry: { apgarScore5: 6 } }, 'warning'],
  [{ apgarScore: '4/7' }, 'stable'],
  [{}, undefined],
])('right after birth %o was %s', (record, status) => {
  // The score after five minutes outweighs the first: 9 and then 3 is critical, and "4/7" is
  // judged by its 7. A 6 is still a warning.
  expect(getApgarStatus(readApgarScores(record))).toBe(status);
});

test('grams are whole and those of a baby', () => {
  // Rounding comes before the range check, so 199.6 passes as 200. The 3.2 is a weight in
  // kilograms and is turned down rather than converted.
  expect([199.6, 3.2, '2800.4', 8001, ''].map(gramsOrNull)).toEqual([200, null, 2800, null, null]);
});

test('twins without names differ by place and minute; whoever has a family name alone has no name', () => {
  const twin = {
    childLastName: 'Vuli',
    mother: { firstName: 'Mere', lastName: 'Vuli' },
    isMultipleBirth: true,
  };
  const second = {
    ...twin,
    birthOrderInSet: 2,
    numberOfBirths: 2,
    dateOfBirth: new Date(2026, 2, 5, 4, 26).toISOString(),
  };
  expect(childNameOf(second)).toBe('');
  expect(birthOf(second).name).toBe('Baby of Mere Vuli');
  expect(babyMark(second)).toBe('2nd twin, 04:26');
  // A birth at exact midnight UTC is taken as one without a known time, so only the place among
  // the twins is left.
  expect(babyMark({ ...second, dateOfBirth: '2026-03-05T00:00:00.000Z' })).toBe('2nd twin');
  expect(babyMark({ dateOfBirth: '2026-03-05' })).toBe('');
});

test('births without a number are never taken for one another', () => {
  const rows = [
    { _id: 'a' },
    { _id: 'b' },
    { _id: 'c', registrationNumber: 'dr-7' },
    { _id: 'd', registrationNumber: 'SB-1' },
    { _id: 'e', registrationNumber: 'sb-1' },
  ];
  // Numbers are compared without regard to case, and the first row of a number stays, so "sb-1"
  // gives way to "SB-1". The row numbered "dr-7" drops out as well.
  expect(distinctBirths(rows).map(({ _id }) => _id)).toEqual(['a', 'b', 'd']);
});

test('a Sunday belongs to the week that began six days before', () => {
  const week = periodWindow('WEEKLY', '2026-03-08')!;
  // Noon keeps each day clear of its edges, where a shift between time zones could move it into
  // the next.
  const on = (day: string) => isWithin({ dateOfBirth: `${day}T12:00:00` }, week);
  expect(['2026-03-01', '2026-03-02', '2026-03-08', '2026-03-09'].map(on)).toEqual([
    false,
    true,
    true,
    false,
  ]);
  // A birth without a date belongs to no period.
  expect(isWithin({}, week)).toBe(false);
});
