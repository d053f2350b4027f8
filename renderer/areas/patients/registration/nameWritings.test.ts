/*
 * Checks that one patient is found by different writings of the name. Each writing goes through
 * the table search, the offline filter and the server search, and all three must agree; the
 * duplicate search is tried once at the end.
 */
import { expect, test } from 'vitest';
import { fitsFilter } from '#core/http/listFilters';
import { setAuthToken } from '#core/http/request';
import { searchRows } from '#ui/table/registerRules';
import { startWork } from '#ui/testing/startWork';
import { patientService } from '../services/patientService';

/**
 * The last three rows fix the rule for hyphens: "kila mary ann" finds Mary-Ann Kila in another
 * word order, but "mary-ann" must not find Ann Mary.
 */
const WRITINGS: [firstName: string, lastName: string, typed: string, isFound: boolean][] = [
  ["Sela'", "Tu'ipulotu", 'sela tuipulotu', true],
  ['Sela', 'Tuipulotu', 'Tu’ipulotu', true],
  ['Sēla', 'Tuʻipulotu', 'sela tu`ipulotu', true],
  ['Ana', 'Ratuvukicakaunisiga', 'Ratu\u00ADvu\u00ADki\u00ADca\u00ADkau\u00ADni\u00ADsiga', true],
  ['Sela', 'Tu‘ipulotu', 'SÉLA', true],
  ['Mary-Ann', 'Kila', 'kila mary ann', true],
  ['Mary Ann', 'Kila', 'mary-ann', true],
  ['Ann Mary', 'Kila', 'mary-ann', false],
];

test('a patient is found however the name is written: in a list, offline, on the server and as a duplicate', async () => {
  const { world, facilityId } = await startWork('frontdesk', { sample: false });
  const dateOfBirth = '1990-05-01';
  for (const [firstName, lastName, typed, isFound] of WRITINGS) {
    const fullName = `${firstName} ${lastName}`;
    const patient = { _id: 'p1', firstName, lastName, fullName, dateOfBirth, facilityId, isActive: true };
    await world.put('ehr', 'patients', [patient]);
    const { length } = searchRows([patient], typed, row => row.fullName);
    const onServer = await patientService.search({ search: typed });
    // The filter's yes or no becomes 1 or 0, so a found patient reads [1, 1, 1] and a missed one
    // [0, 0, 0].
    const found = [length, Number(fitsFilter(patient, 'search', typed)), onServer.rows.length];
    expect(found, `${fullName} by ${typed}`).toEqual(Array(3).fill(Number(isFound)));
  }
  // Put with apostrophes and without a birth date, then sought without apostrophes and with one.
  // `toMatchObject` on an array also demands exactly one match.
  await world.put('ehr', 'patients', [{ _id: 'p1', firstName: "Sela'", lastName: "Tu'ipulotu" }]);
  const person = { firstName: 'Sela', lastName: 'Tuipulotu', dateOfBirth };
  expect(await patientService.findDuplicates(person)).toMatchObject([
    { _id: 'p1', matchType: 'demographic' },
  ]);
  setAuthToken(null);
});
