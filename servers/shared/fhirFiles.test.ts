/*
 * Signs in to the ehr and surveillance servers, fetches one FHIR file for each of three roles, and
 * expects fhirProblems to find nothing wrong in them.
 */
import { expect, test } from 'vitest';
import { startPage } from '#ui/testing/startWork';
import { fhirProblems } from './testFhir';

test('an independent reader takes every file that leaves us for another system', async () => {
  const world = await startPage();
  const [referral] = await world.records('ehr', 'referrals');
  const files = [
    ['ehr', 'doctor', `/referrals/${referral!._id}/fhir`],
    ['ehr', 'admin', '/department-reports/fhir/directory'],
    ['surveillance', 'surveillance', '/surveillance/fhir-export?limit=40'],
  ] as const;
  for (const [server, role, path] of files) {
    const { token } = await world.signIn(role, server);
    const base = server === 'ehr' ? world.settings.apiBaseUrl : world.settings.surveillanceApiBaseUrl;
    const answer = await fetch(`${base}${path}`, { headers: { authorization: `Bearer ${token}` } });
    const file = await answer.json();
    // Some answers are the bundle itself, others carry it in data; a resourceType at the top tells
    // them apart.
    const bundle = file.resourceType ? file : file.data;
    expect(bundle.entry.length, path).toBeGreaterThan(1);
    expect(fhirProblems(bundle), path).toEqual([]);
  }
});
