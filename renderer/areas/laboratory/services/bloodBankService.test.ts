/*
 * Drives the blood bank service against simulated servers and follows a bag from the offer for a
 * request, through its crossmatch, to being issued, freed or discarded. Each test starts from a
 * fresh page with a laboratory session signed in at `lis`, while the rows it prepares and checks
 * lie on `ehr`. Several tests take two new, interchangeable requests from `twoOfOneGroup`, act
 * through the service, and then read the outcome from the server's own tables, since the answers
 * of these writes are not typed.
 */
import { beforeEach, expect, test } from 'vitest';
import { enterLabScope } from '#areas/auth/laboratory/labContext';
import { idOf, recordOf } from '#core/kit/answers';
import { persistLisAuth } from '#core/lab/lisClient';
import { db } from '#core/offline/database';
import type { TestWorld } from '#servers/kit/testWorld';
import { hilltop } from '#servers/sample/facilities';
import { startPage } from '#ui/testing/startWork';
import { bloodBankService, type TransfusionRequest } from './bloodBankService';

let world: TestWorld;

beforeEach(async () => {
  world = await startPage();
  // The laboratory's people have no session in the health records, which hold the blood bank.
  enterLabScope();
  const { token, user, refreshToken } = await world.signIn('laboratory', 'lis');
  persistLisAuth(token, user, refreshToken);
});

/**
 * These can be taken off the service because its methods never use `this`.
 */
const { getMatchingUnits, performCrossmatch, issueUnit, cancelRequest } = bloodBankService;
/**
 * Gives undefined where no row has the id, so a lost row fails the comparison instead of throwing
 * here.
 */
const stateOf = async (table: string, id: string) =>
  (await world.records('ehr', table)).find(each => each._id === id)?.status;
/**
 * Names no request, which is passed separately; tests that need another verdict spread this and
 * override `result`.
 */
const compatible = (bloodUnitId: string) => ({ bloodUnitId, method: 'serological', result: 'compatible' });

/** Two requests of patients with one blood group. */
async function twoOfOneGroup(): Promise<string[]> {
  const { rows } = await bloodBankService.getRequests({ limit: 100 });
  const [first] = rows;
  const ask = ({ patientId, patientNameSnapshot }: TransfusionRequest) =>
    bloodBankService.createRequest({
      patientId,
      patientNameSnapshot,
      unitsRequested: 1,
      bloodGroupRequired: 'AB_POS',
      componentRequired: 'packed_red_cells',
    });
  const two = [first!, rows[1]!].map(({ patientId }) => patientId);
  // The records must say AB+ before anything is crossmatched: the server compares them with the
  // AB_POS of the request and refuses where they differ.
  const patients = (await world.records('ehr', 'patients')).filter(({ _id }) => two.includes(_id));
  await world.put(
    'ehr',
    'patients',
    patients.map(patient => ({ ...patient, bloodGroup: 'AB+' })),
  );
  // The ids known before asking; whatever the second read has beyond them is new. The ids come
  // back in the order of the list, not of asking, which does no harm as both requests ask for the
  // same.
  const before = new Set(rows.map(idOf));
  for (const row of [first!, rows[1]!]) await ask(row);
  return (await bloodBankService.getRequests({ limit: 100 })).rows.map(idOf).filter(id => !before.has(id));
}

test('a bag is kept for one patient, and leaves for nobody else', async () => {
  const [one = '', other = ''] = await twoOfOneGroup();
  // Starts from a bag that is still free, so that "reserved" below can only come from this
  // crossmatch.
  const free = (await getMatchingUnits(one)).find(unit => unit.status === 'available');
  const id = idOf(free);
  await performCrossmatch(one, compatible(id));
  // The request asks for one unit, so a single compatible bag makes it ready.
  expect([
    await stateOf('blood-bank/units', id),
    await stateOf('blood-bank/transfusion-requests', one),
  ]).toEqual(['reserved', 'ready']);
  expect((await getMatchingUnits(other)).map(idOf)).not.toContain(id);
  // Hiding the bag from the offers is not enough: somebody who still has its id is refused as
  // well.
  await expect(performCrossmatch(other, compatible(id))).rejects.toThrow(/is reserved/);
  // An old crossmatch is repeated for whom the bag is kept.
  await performCrossmatch(one, compatible(id));
  // Both patients have the same group, so it is the reservation that decides here, not the blood.
  await expect(issueUnit(other, id)).rejects.toThrow(/not reserved for this request/);

  // Cancelling has to come before the next crossmatch, which would still meet a reserved bag
  // otherwise.
  await cancelRequest(one, 'Patient discharged');
  expect(await stateOf('blood-bank/units', id)).toBe('available');
  await performCrossmatch(other, compatible(id));
  // The nurse of the bed has gone home early, and the blood comes all the same.
  const shifts = await world.records('ehr', 'nurse-ward-assignments');
  // One end for all assignments, so no shift is left open when the bag is issued.
  const endedAt = new Date().toISOString();
  await world.put(
    'ehr',
    'nurse-ward-assignments',
    shifts.map(({ _id }) => ({ _id, endedAt })),
  );
  await issueUnit(other, id);
  const told = (await world.records('ehr', 'notifications')).map(({ title }) => title);
  expect(told).toContain('Blood is on its way');
  expect([
    await stateOf('blood-bank/units', id),
    await stateOf('blood-bank/transfusion-requests', other),
  ]).toEqual(['issued', 'issued']);
});

test('a bag that was found incompatible with a patient is not offered for them again', async () => {
  const [one = '', other = ''] = await twoOfOneGroup();
  const id = idOf((await getMatchingUnits(one)).find(unit => unit.status === 'available'));
  await performCrossmatch(one, { ...compatible(id), result: 'incompatible' });
  expect((await getMatchingUnits(one)).map(idOf)).not.toContain(id);
  // The verdict belongs to the pair of bag and patient; the other patient may still get it.
  expect((await getMatchingUnits(other)).map(idOf)).toContain(id);
  // A later compatible result doesn't undo the earlier one.
  await expect(performCrossmatch(one, compatible(id))).rejects.toThrow(/found incompatible/);
});

test('a bag that no longer goes with whom it was kept for does not leave for them', async () => {
  const [one = ''] = await twoOfOneGroup();
  const id = idOf((await getMatchingUnits(one)).find(unit => unit.status === 'available'));
  await performCrossmatch(one, compatible(id));
  // The second verdict takes back the reservation made by the first: the request falls from ready
  // to pending, and issuing fails.
  await performCrossmatch(one, { ...compatible(id), result: 'incompatible' });
  expect(await stateOf('blood-bank/transfusion-requests', one)).toBe('pending');
  await expect(issueUnit(one, id)).rejects.toThrow(/not reserved for this request/);
});

test('what is kept beyond need is free again, and a request without its bag waits again', async () => {
  const [one = '', other = ''] = await twoOfOneGroup();
  const [first = '', second = ''] = (await getMatchingUnits(one)).map(idOf);
  await performCrossmatch(one, compatible(first));
  // One unit is needed, yet two bags can be reserved; issuing the first covers the need of 1 and
  // frees the second.
  await performCrossmatch(one, compatible(second));
  await issueUnit(one, first);
  expect(await stateOf('blood-bank/units', second)).toBe('available');
  await performCrossmatch(other, compatible(second));
  // The bag is now reserved for the other request, so discarding it must send that one back to
  // waiting.
  await bloodBankService.updateUnitStatus(second, 'discarded');
  expect(await stateOf('blood-bank/transfusion-requests', other)).toBe('pending');
});

test('without its server nothing is matched or given out, now or later', async () => {
  const [one = ''] = await twoOfOneGroup();
  // Fetched while the server still answers, so that the calls below fail for want of a server and
  // not of an id.
  const [unit] = await getMatchingUnits(one);
  await world.fail({ server: 'ehr', mode: 'down' });
  await expect(getMatchingUnits(one)).rejects.toThrow();
  await expect(performCrossmatch(one, compatible(idOf(unit)))).rejects.toThrow();
  await expect(issueUnit(one, idOf(unit))).rejects.toThrow();
  // An empty queue shows that the refused writes were not put aside to be sent once the server is
  // back, when the bag may be somebody else's.
  expect(await db.syncQueue.count()).toBe(0);
});

test('no blood is kept for somebody whose record speaks against it, nor after it made a patient ill', async () => {
  const [, { patientId }] = (await bloodBankService.getRequests({ limit: 2 })).rows as [
    unknown,
    TransfusionRequest,
  ];
  const patient = (await world.records('ehr', 'patients')).find(({ _id }) => _id === patientId)!;
  await world.put('ehr', 'patients', [{ ...patient, bloodGroup: 'O-' }]);
  // Asked for by a slip: AB+ may get any red cells.
  const wrong = recordOf<TransfusionRequest & { _id: string }>(
    await bloodBankService.createRequest({
      patientId,
      unitsRequested: 1,
      bloodGroupRequired: 'AB_POS',
      componentRequired: 'packed_red_cells',
    }),
  )!;
  const units = await world.records('ehr', 'blood-bank/units');
  const fits = (group: string) => (each: { [field: string]: unknown }) =>
    each.bloodGroup === group && each.component === 'packed_red_cells' && each.status === 'available';
  // Both sides are ISO strings, which sort as their times do. An expired bag could be refused for
  // its age and hide the reason tested here.
  const positive = units
    .filter(each => String(each.expiryDate) > new Date().toISOString())
    .find(fits('O_POS'))!;
  // O positive cells would suit the AB_POS that was asked for, but not the O- of the record, and
  // the record wins.
  await expect(performCrossmatch(wrong._id, compatible(positive._id))).rejects.toThrow('the record says O-');
  expect((await getMatchingUnits(wrong._id)).map(idOf)).not.toContain(positive._id);
  await world.put('ehr', 'patients', [{ ...patient, bloodGroup: 'Unknown' }]);
  // With no group on record, a crossmatch by computer has nothing to rely on and is refused.
  const byComputer = { ...compatible(positive._id), method: 'computer_crossmatch' };
  await expect(performCrossmatch(wrong._id, byComputer)).rejects.toThrow('names none');

  const bloodUnit = { _id: positive._id, unitNumber: positive.unitNumber };
  const { facilityId } = positive;
  // Ties a reaction to this bag. Quarantined next, it can't be made available again by a mere
  // change of status.
  await world.put('ehr', 'blood-issue-records', [
    { _id: 'i', bloodUnit, adverseReactionNotes: 'Hives', facilityId },
  ]);
  await world.put('ehr', 'blood-bank/units', [{ ...positive, status: 'quarantined' }]);
  await expect(bloodBankService.updateUnitStatus(positive._id, 'available')).rejects.toThrow(
    'given to nobody',
  );
});

test('a laboratory gives blood to patients of every hospital that it serves', async () => {
  const patient = (await world.records('ehr', 'patients')).find(each => each.facilityId === hilltop._id)!;
  await world.put('ehr', 'patients', [{ _id: patient._id, bloodGroup: 'AB+' }]);
  const fields = {
    patientId: patient._id,
    bloodGroupRequired: 'AB_POS',
    componentRequired: 'packed_red_cells',
  };
  // Put straight into the table, as a request that comes from the other hospital and not from this
  // session.
  const request = { _id: 'hill', ...fields, status: 'pending', unitsRequested: 1, facilityId: hilltop._id };
  await world.put('ehr', 'blood-bank/transfusion-requests', [request]);
  expect((await bloodBankService.getRequests({ limit: 200 })).rows.map(idOf)).toContain('hill');
  const [unit] = await getMatchingUnits('hill');
  await performCrossmatch('hill', compatible(idOf(unit)));
  await issueUnit('hill', idOf(unit));
  const issued = (await world.records('ehr', 'blood-issue-records')).at(-1);
  // The issue is filed under the hospital of the request, here `hilltop`.
  expect(issued).toMatchObject({ facilityId: hilltop._id, transfusionRequest: { _id: 'hill' } });
});
