import { beforeEach, expect, test } from 'vitest';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import {
  forgetFormularies,
  getFormularyGate,
  getFormularyStanding,
  refreshFormularyContext,
  searchPrescribableDrugs,
} from './facilityFormularyCache';

let world: TestWorld;

beforeEach(async () => {
  forgetFormularies();
  ({ world } = await startWork('doctor'));
});

const listCalls = async () =>
  (await world.requests('ehr')).filter(({ path }) => path.includes('/facility-drugs')).length;

test('the whole formulary is read once, and searched by the beginnings of words', async () => {
  // Asked first by every screen that prescribes: it must not pass for a formulary without medicines.
  expect(await refreshFormularyContext()).toMatchObject({ pharmacyLinked: true });
  const [found, again] = await Promise.all([searchPrescribableDrugs('am'), searchPrescribableDrugs('am')]);
  expect(again.options.map(each => each.key)).toEqual(found.options.map(each => each.key));
  const calls = await listCalls();
  expect(calls).toBeGreaterThan(5);
  expect(found.options.map(each => each.name)).toContain('Amlodipine');
  expect(found.options.every(each => /\bam/i.test(`${each.name} ${each.brandName}`))).toBe(true);
  await getFormularyStanding('Amiodarone', '200MG');
  expect(await listCalls()).toBe(calls);
});

test('a hyphen, a strength and a form narrow the search down, and find nothing by themselves', async () => {
  const names = async (typed: string) => [
    ...new Set((await searchPrescribableDrugs(typed, 100)).options.map(({ name }) => name)),
  ];
  expect(await names('co-tri')).toEqual(['Co-trimoxazole']);
  expect(await names('panadol 500 tab')).toEqual(['Paracetamol']);
  expect(await names('paracetamol 400')).toEqual([]);
  expect(await names('suppository')).toEqual([]);
  // As it is called in another country.
  expect(await names('frusem')).toEqual(['Furosemide']);
});

test('a restricted medicine stays restricted while the formulary cannot be read', async () => {
  expect(await getFormularyStanding('Amiodarone', '200 mg')).toMatchObject({ hasFormulary: true });
  forgetFormularies();
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/facility-drugs' });
  const { standing, hasFormulary } = await getFormularyStanding('Amiodarone', '200 mg');
  expect(getFormularyGate(standing, hasFormulary)).toMatchObject({
    kind: 'approval',
    approver: 'Cardiology',
  });
});

test('a medicine that is named with its strength is found, and no stranger to the formulary', async () => {
  const found = await Promise.all(
    ['Amiodarone 200mg', 'amiodarone 200 mg tablet', 'Metformin 500 mg', 'Frusemide 40 mg'].map(name =>
      getFormularyStanding(name),
    ),
  );
  expect(found.map(({ standing }) => standing?.formularyStatus)).toEqual([
    'restricted',
    'restricted',
    'formulary',
    'formulary',
  ]);
  expect((await getFormularyStanding('Unobtainium 5 mg')).standing?.formularyStatus).toBe('non_formulary');
});

test('without any copy nobody says that a medicine is unrestricted', async () => {
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/facility-drugs' });
  expect(await getFormularyStanding('Amiodarone', '')).toMatchObject({ isUnknown: true });
});

test.each([
  ['formulary', undefined, true, null],
  ['restricted', undefined, true, 'warning'],
  ['restricted', 'Cardiology', true, 'approval'],
  ['restricted', 'Cardiology', false, 'warning'],
  ['non_formulary', undefined, true, 'approval'],
])(
  '%s, approved by %s, linked pharmacy %s: %s',
  (formularyStatus, requiresApprovalFrom, pharmacyLinked, kind) => {
    const gate = getFormularyGate({ formularyStatus, requiresApprovalFrom }, true, { pharmacyLinked });
    expect(gate?.kind ?? null).toBe(kind);
  },
);
