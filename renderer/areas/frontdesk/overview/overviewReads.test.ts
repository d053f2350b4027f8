/*
 * Checks the reads behind the patient alerts and the recent appointments against a test server,
 * without rendering the dashboard. Each test begins with a new start of work; the server's request
 * log shows how often it was really asked.
 */
import { beforeEach, expect, test } from 'vitest';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { appointmentOf } from '../services/appointment';
import { loadPatientAlerts } from './alerts/patientAlerts';
import { createPeopleFinder } from './appointments/appointmentPeople';
import { recentRowOf } from './appointments/recentAppointments';

let world: TestWorld;
/**
 * Method and path are joined before the search, so a text such as 'GET /patients/search' matches
 * both at once.
 */
const asked = async (path: string) =>
  (await world.requests('ehr')).filter(each => `${each.method} ${each.path}`.includes(path));

beforeEach(async () => {
  ({ world } = await startWork('frontdesk'));
});

test('a level that fails hides neither the other one nor itself', async () => {
  // Just one census request fails, so one alert level is lost while the other still answers.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/patients/census', times: 1 });
  const alerts = await loadPatientAlerts();
  expect(alerts.failed).toHaveLength(1);
  expect(alerts.list.length).toBeGreaterThan(0);
  // A failed level must be named as failed and must not have entries in the list as well.
  expect(alerts.list.every(each => !alerts.failed.includes(each._alertLevel))).toBe(true);
});

test('an appointment never takes on the data of somebody else with its patient’s name', async () => {
  const person = { firstName: 'Ana', lastName: 'Twin', name: 'Ana Twin', fullName: 'Ana Twin' };
  await world.put('ehr', 'patients', [
    { _id: 'twin1', ...person, veltoId: 'VEL-1', dateOfBirth: '1950-01-01', profilePhoto: 'a.png' },
    { _id: 'twin2', ...person, veltoId: 'VEL-2', dateOfBirth: '2001-01-01', profilePhoto: 'b.png' },
  ]);
  // The four rows share one name: two carry the number of the second twin, one has no number, and
  // one has a number that neither twin has.
  const rows = [
    {
      _id: 'a1',
      patientName: 'Ana Twin',
      veltoId: 'VEL-2',
      doctorId: '0b7cfa1e-0000-4000-8000-000000000000',
    },
    { _id: 'a2', patientName: 'Ana Twin' },
    { _id: 'a3', patientName: 'Ana Twin', veltoId: 'VEL-2' },
    { _id: 'a4', patientName: 'Ana Twin', veltoId: 'VEL-999' },
  ].map(appointmentOf);
  const find = createPeopleFinder();
  const people = await find(rows);
  const shown = rows.map(row => recentRowOf(row, people));
  // The name alone settles nothing, so the rows without a matching number stay without a patient.
  expect(shown.map(row => row._patientDbId)).toEqual(['twin2', '', 'twin2', '']);
  expect(shown.map(row => row.avatar.includes('b.png'))).toEqual([true, false, true, false]);
  expect(shown[0]?.doctor).toBe('Not Assigned');

  const searches = (await asked('GET /patients/search')).length;
  // Four rows need three searches, because a1 and a3 ask for the same name and number.
  expect(searches).toBe(3);
  // The same finder is used again and must answer from what it already found.
  await find(rows);
  expect((await asked('GET /patients/search')).length).toBe(searches);
});
