/*
 * Runs the whole laboratory set-up against a test server and reads the outcome from its tables and
 * from local storage. The cases cover a full run, a second try after a failure, an account that
 * belongs to another laboratory, and a device the server refuses. Each test gets a world of its
 * own and enters the laboratory scope first, as the set-up page does.
 */
import { beforeEach, expect, test } from 'vitest';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { enterLabScope } from './labContext';
import { type LabEquipmentSelection, noSelection } from './labMenu';
import { runLabSetup } from './runLabSetup';

let world: TestWorld;

beforeEach(async () => {
  world = await startPage({ sample: false });
  enterLabScope();
});

/**
 * Has no adminUsername, so the account's username is made from the part of the email before the @.
 */
const facilityInfo = {
  labName: 'Valley Laboratory',
  emailAddress: 'valley@lab.example',
  adminFirstName: 'Vincent',
  adminLastName: 'Moi',
  adminPassword: 'Kundiawa-7!',
  latitude: -6,
  longitude: 145,
  taxRate: 0,
};
/**
 * One department carries a ticked test without a price and an added one with a price, so both ways
 * of creating a test are used.
 */
const selection: LabEquipmentSelection = {
  departments: [{ name: 'Serology', code: '' }],
  selectedEquipment: { Serology: ['Immunoassay analyser'] },
  selectedTests: { Serology: ['HIV antibody'] },
  addedTests: { Serology: [{ name: 'Dengue antigen', price: 18.5 }] },
};
/**
 * Keys that end in _laboratory are those written for the laboratory scope.
 */
const stored = (key: string) => localStorage.getItem(`velto_${key}`);
const rows = (table: string) => world.records('lis', table);

test('leaves a laboratory that its administrator can go on with, also when the session expires', async () => {
  const { user, loginHint, missing } = await runLabSetup({ facilityInfo }, selection);
  expect([user?.email, loginHint, missing]).toEqual(['valley@lab.example', 'valley@lab.example', []]);
  const laboratory = (await rows('laboratories')).find(({ name }) => name === 'Valley Laboratory');
  // Both keys must hold the id of the laboratory just created, since a former session may have
  // left another there.
  expect([stored('facility_id_laboratory'), stored('laboratory_id_laboratory')]).toEqual([
    laboratory?._id,
    laboratory?._id,
  ]);
  // A tax rate of 0 is stored as the text '0', which counts as present where the number would not.
  expect([stored('lis_refresh_token'), stored('tax_rate_laboratory')]).toEqual([expect.any(String), '0']);
  expect([stored('facility_name_laboratory'), stored('lab_external_laboratory')]).toEqual([
    'Valley Laboratory',
    'true',
  ]);
  // They are sent side by side.
  const prices = new Set((await rows('offered-tests')).map(({ customPrice }) => customPrice));
  // The ticked test has price 0, so its customPrice is left out; the added one keeps 18.5. A set
  // is compared because the order of the rows is not fixed.
  expect(prices).toEqual(new Set([undefined, 18.5]));
});

test.each([
  ['its administrator could not be created', '/auth/register', { mode: 'status', status: 500 }],
  ['the answer was lost', '/laboratory/setup', { mode: 'cut' }],
] as const)('goes on with the same laboratory when %s', async (_why, path, fault) => {
  // The fault strikes once, so the second run gets through. After a failed registration the
  // laboratory id is remembered; after a lost answer the same setup is sent again with the same
  // key.
  await world.fail({ server: 'lis', path, times: 1, ...fault });
  await expect(runLabSetup({ facilityInfo }, noSelection)).rejects.toThrow();
  expect((await runLabSetup({ facilityInfo }, noSelection)).user).toBeDefined();
  const made = (await rows('laboratories')).filter(({ name }) => name === 'Valley Laboratory');
  // A second row would mean that the retry had created the laboratory anew.
  expect(made).toHaveLength(1);
});

test('never works in the laboratory that somebody’s account belongs to already', async () => {
  const before = await rows('departments');
  // The password fits an account that exists already, so signing in works although registering is
  // refused. Only the differing laboratory id tells that it is not the new administrator.
  const elsewhere = { ...facilityInfo, emailAddress: 'scientist@velto.example', adminPassword: 'Hospital1!' };
  await expect(runLabSetup({ facilityInfo: elsewhere }, selection)).rejects.toThrow(/already in use/);
  // Nothing was created, and the token from that sign-in is gone again.
  expect([await rows('departments'), stored('lis_auth_token')]).toEqual([before, null]);
});

test('names what the server did not take', async () => {
  // Only POST fails, so the set-up runs to its end and the refused device is merely named.
  await world.fail({ server: 'lis', mode: 'status', status: 500, path: '/equipment', method: 'POST' });
  const { user, missing } = await runLabSetup({ facilityInfo }, selection);
  expect([user?.email, missing]).toEqual(['valley@lab.example', ['Immunoassay analyser']]);
});
