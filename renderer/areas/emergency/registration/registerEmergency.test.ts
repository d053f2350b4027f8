/*
 * Runs registerEmergency against test servers that are started again before each test, and checks
 * the plain rules beside it without a server. The tests break a path or the whole connection with
 * world.fail, mend it with world.heal, and then read the server's tables through held to see what
 * was really stored. Those about a lost connection also have to push the waiting writes out with
 * syncPending before they look.
 */
import { beforeEach, expect, test } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { db } from '#core/offline/database';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { registerEmergency } from './registerEmergency';
import { checkRegistration, EMPTY_REGISTRATION, isValidPhone, visitRequest } from './registrationRules';

let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startWork('frontdesk', { sample: false }));
});

const arrived = {
  ...EMPTY_REGISTRATION,
  chiefCondition: 'Burn',
  triageLevel: 'urgent',
  symptoms: 'Scalded both hands',
};
/**
 * The way is still 'quick' in arrived; with 'register' the names count although unidentified stays
 * true.
 */
const ada = { ...arrived, way: 'register' as const, firstName: 'Ada', lastName: 'Low', gender: 'female' };
const held = (table: string) => world.records('ehr', table);

test('nobody who has died arrives', () => {
  // Everything else is filled in, so the death is the one problem left.
  const form = { ...arrived, way: 'search' as const, picked: { _id: 'p1', isDeceased: true } };
  expect(Object.keys(checkRegistration(form))).toEqual(['picked']);
});

test('a second press after a failure opens the visit and makes no second patient', async () => {
  // Both presses must share this object: makePatient returns early when it finds a patientId made
  // for the same names and numbers.
  const steps = {};
  // Hits the visit, when the patient is made already. A 403 is also not the 404 after which
  // openVisit would try again by itself.
  await world.fail({ server: 'ehr', mode: 'status', status: 403, path: '/emergency', times: 1 });
  await expect(registerEmergency(ada, {}, steps)).rejects.toThrow();
  const registered = await registerEmergency(ada, {}, steps);
  const patients = (await held('patients')).filter(each => each.lastName === 'Low');
  expect(patients).toHaveLength(1);
  expect(registered).toMatchObject({
    waits: false,
    patientId: patients[0]!._id,
    name: 'Ada Low',
    bodyMap: 'burn',
  });
  expect(await held('encounters')).toMatchObject([
    { patientId: patients[0]!._id, priority: 'level_2', presentingSymptoms: 'Scalded both hands' },
  ]);
});

test.each(['register', 'quick'] as const)('who has no birth date reads of older records (%s)', async way => {
  const known = { firstName: 'Ada', lastName: 'LOW', gender: 'female', allergies: ['Penicillin'] };
  // Only p1 fits: the case of LOW does not matter, while p2 differs in gender and p3 in first
  // name.
  await world.put('ehr', 'patients', [
    { ...known, _id: 'p1', dateOfBirth: '1990-02-01' },
    { ...known, _id: 'p2', gender: 'male' },
    { ...known, _id: 'p3', firstName: 'Adam' },
  ]);
  // A quick request carries names only when unidentified is false; without them findOlderRecords
  // returns an empty list before it asks.
  const { duplicates } = await registerEmergency({ ...ada, way, unidentified: false }, {}, {});
  expect(duplicates).toMatchObject([{ _id: 'p1', allergies: ['Penicillin'] }]);
});

test.each(['register', 'quick'] as const)(
  'that nobody could look for older records is not "none" (%s)',
  async way => {
    await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/patients/find-duplicates' });
    const registered = await registerEmergency({ ...ada, way, unidentified: false }, {}, {});
    // An empty list would say that somebody looked and found nobody.
    expect(registered).toMatchObject({ waits: false, name: 'Ada Low', duplicates: undefined });
  },
);

test('the visit does not wait until older records are found', async () => {
  await world.fail({ server: 'ehr', mode: 'slow', path: '/patients/find-duplicates' });
  // Not awaited yet: the visit has to appear while the look-up still hangs.
  const registering = registerEmergency(ada, {}, {});
  await expect.poll(() => held('encounters')).toHaveLength(1);
  // Has to come within LOOK_UP_MS, as a look-up that ran out of time gives undefined and not an
  // empty list.
  await world.heal();
  expect(await registering).toMatchObject({ name: 'Ada Low', duplicates: [] });
});

test('without a connection patient and visit wait, and reach the server together though she is known there', async () => {
  await world.put('ehr', 'patients', [
    { _id: 'p1', firstName: 'Ada', lastName: 'Low', gender: 'female', dateOfBirth: '1990-02-01' },
  ]);
  await world.fail({ server: 'ehr', mode: 'cut' });
  const registered = await registerEmergency({ ...ada, dateOfBirth: '1990-02-01' }, {}, {});
  expect(registered).toMatchObject({ waits: true, name: 'Ada Low', visitNumber: undefined });
  await world.heal();
  await apiClient.syncPending({ force: true });
  const [visit] = await held('encounters');
  // forceCreateNew makes a second Low beside p1, and the visit must belong to that one under the
  // id the server gave it.
  const made = (await held('patients')).find(each => each._id !== 'p1' && each.lastName === 'Low');
  expect(visit?.patientId).toBe(made?._id);
});

test('somebody registered quickly without a connection has waited since they came, not since it was back', async () => {
  await registerEmergency({ ...arrived, way: 'quick' }, {}, {});
  // With a connection the server's own clock tells it.
  const [asked] = (await world.requests('ehr')).filter(({ path }) => path === '/emergency/quick');
  expect(asked?.body).toMatchObject({ chiefComplaint: 'Burn: Scalded both hands' });
  expect(asked?.body).not.toHaveProperty('arrivalDate');
  await world.fail({ server: 'ehr', mode: 'down' });
  // The monitor has to notice the outage first, since arrivalDate is added only while the network
  // counts as unavailable.
  await NetworkAvailabilityMonitor.forceCheck();
  await registerEmergency({ ...arrived, way: 'quick' }, {}, {});
  // Read before the sync, while the request still waits in the queue.
  const [row] = await db.syncQueue.toArray();
  await world.heal();
  await NetworkAvailabilityMonitor.forceCheck();
  await apiClient.syncPending({ force: true });
  const { arrivalDate } = (row?.data ?? {}) as { arrivalDate?: string };
  // Checked first, so that a missing date can't pass by matching a missing startedAt.
  expect(arrivalDate).toBeTruthy();
  expect((await held('encounters')).map(({ startedAt }) => startedAt)).toContain(arrivalDate);
});

test('a number from a card is the server’s to find, and the patient is named in one way only', () => {
  const facts = { arrivalDate: '2026-01-01T00:00:00.000Z' };
  const named = (searchId: string, patientId?: string) => {
    const request = visitRequest({ ...arrived, searchId }, { ...facts, patientId });
    return [request.patientId, request.mrn, request.nationalId];
  };
  // The prefix vel- makes a number an mrn, any other goes as nationalId, and a known patientId
  // displaces whatever was typed.
  expect([named('vel-100001'), named('P1234567'), named('vel-1', 'p1')]).toEqual([
    [undefined, 'vel-100001', undefined],
    [undefined, undefined, 'P1234567'],
    ['p1', undefined, undefined],
  ]);
});

test('a number that no authority gave is looked for among those of the hospital', async () => {
  await world.put('ehr', 'patients', [
    {
      _id: 'p1',
      mrn: 'MRN000176',
      fullName: 'Ada Low',
      dateOfBirth: '1990-02-01',
      condition: 'stable',
      isActive: false,
      currentFacilityIds: [],
    },
    { _id: 'p2', fullName: 'Eva Kila', voterId: 'V 12-77', npfNumber: 'N5' },
    { _id: 'p3', fullName: 'Eva Kila', npfNumber: 'N5' },
  ]);
  // Without vel- in front this goes out as nationalId; after the 404 openVisit sends the same text
  // once more as mrn.
  const form = { ...arrived, way: 'search' as const, searchId: 'mrn 000176' };
  // As servers answer that look for government numbers alone.
  await world.fail({ server: 'ehr', mode: 'status', status: 404, path: '/emergency', times: 1 });
  const registered = await registerEmergency(form, {}, {});
  // The name comes from the server's answer; from the form alone it would be "Unknown Emergency
  // mrn 000176".
  expect(registered).toMatchObject({
    patientId: 'p1',
    name: 'Ada Low',
    patient: { dateOfBirth: '1990-02-01' },
  });
  // Nobody has judged her since she came.
  expect((await held('patients'))[0]).toMatchObject({ condition: '', isActive: true });
  await expect(registerEmergency({ ...form, searchId: 'MRN9' }, {}, {})).rejects.toThrow('MRN9');
  // Nobody's record is taken for that of somebody else with the same number.
  await expect(registerEmergency({ ...form, searchId: 'n5' }, {}, {})).rejects.toThrow('Several patients');
  // Counted before the last registration: the two refused numbers opened no visit.
  expect(await held('encounters')).toHaveLength(1);
  // Case, blanks and hyphens don't count: v1277 finds "V 12-77".
  expect(await registerEmergency({ ...form, searchId: 'v1277' }, {}, {})).toMatchObject({ patientId: 'p2' });
});

test('what has to be entered before somebody is registered', () => {
  const missing = (form: object) => Object.keys(checkRegistration({ ...EMPTY_REGISTRATION, ...form }));
  expect(missing({})).toEqual(['triageLevel', 'symptoms']);
  // In a quick registration the condition alone will do; the other ways ask for symptoms as well.
  expect(missing({ triageLevel: 'minimal', chiefCondition: 'Fever' })).toEqual([]);
  expect(missing({ ...arrived, way: 'search' })).toEqual(['searchId']);
  // A name of blanks counts as missing, and the plus sign is no digit, so a number with the
  // country's code is refused.
  expect(missing({ ...ada, lastName: ' ', phoneNumber: '+675 1234' })).toEqual(['lastName', 'phoneNumber']);
  // Blanks are taken out before five to eight digits are asked for: "7062 8374" has eight, "1234"
  // only four. No number at all is allowed.
  expect(['321 4567', '7062 8374', '', '1234', '+3214567'].map(isValidPhone)).toEqual([
    true,
    true,
    true,
    false,
    false,
  ]);
});
