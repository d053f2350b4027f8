/*
 * Checks the dashboard's figures against a test world in which chosen paths are made to answer
 * with a given body and status. Each test starts from a fresh world without sample data, sets up
 * its answers and then calls the service, so the order of those steps matters. The cases dwell on
 * missing answers: what is replaced from elsewhere, what is left empty and what must fail.
 */
import { beforeEach, expect, test } from 'vitest';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { dashboardAnalyticsService } from './dashboardAnalyticsService';

let world: TestWorld;
beforeEach(async () => {
  ({ world } = await startWork('frontdesk', { sample: false }));
});

/**
 * Uses the world's failure rule even for good answers: with status 200 it simply puts a body of
 * the test's choosing in place of the server's own.
 */
const answerWith = (path: string, body: unknown, status = 200) =>
  world.fail({ server: 'ehr', mode: 'status', path, status, body });

test('sums the beds over the wards', async () => {
  await answerWith('/bed-management/wards', [
    { type: 'ICU', totalBeds: 10, occupiedBeds: 4 },
    { type: 'general', capacity: 20, occupied: 15, available: 3 },
  ]);
  // The ICU ward states no free beds, so 10 - 4 gives 6. The 3 free beds of the general ward must
  // not appear in `icuBedsLeft`.
  expect(await dashboardAnalyticsService.getBedStats()).toEqual({
    totalBeds: 30,
    bedsOccupied: 19,
    icuBeds: 10,
    icuBedsLeft: 6,
  });
});

test('takes the overviews where no ward is listed, and fails when nothing answers', async () => {
  await answerWith('/overview/icu', { data: { total: 6, bedsLeft: 2 } });
  await answerWith('/bed-management/overview', { totalBeds: 40, occupied: 31 });
  await answerWith('/bed-management/wards', []);
  expect(await dashboardAnalyticsService.getBedStats()).toEqual({
    totalBeds: 40,
    bedsOccupied: 31,
    icuBeds: 6,
    icuBedsLeft: 2,
  });
  // Clears the good answers, so that the failure set next is what the service meets.
  await world.heal();
  await answerWith('/bed-management', { message: 'Out of order' }, 500);
  await expect(dashboardAnalyticsService.getBedStats()).rejects.toThrow('Out of order');
});

test.each([
  ['Annually', 'YEARLY'],
  [undefined, 'DAILY'],
  ['weekly', 'WEEKLY'],
])('asks for the period %s as %s', async (period, sent) => {
  await dashboardAnalyticsService.getHospitalSummary({ period });
  const [asked] = (await world.requests('ehr')).filter(each => each.path.includes('hospital-summary'));
  expect(asked?.query.period).toBe(sent);
});

test('a week whose appointments nobody could read is no week without any; a revenue without an answer is no 0', async () => {
  await answerWith('/dashboard/analytics/charts', { message: 'Out of order' }, 500);
  await answerWith('/invoicing/dashboard-stats', { message: 'Not for this role' }, 403);
  const week = await dashboardAnalyticsService.getAnalyticsCharts({ period: 'weekly' });
  // Seven zeros for appointments are right here, since their list was read and is empty; the
  // refused billing call leaves the revenue without entries.
  expect([week.labels.length, week.appointments.length, week.revenue]).toEqual([7, 7, []]);
  await answerWith('/appointments/all', { message: 'Also out of order' }, 500);
  await expect(dashboardAnalyticsService.getAnalyticsCharts({ period: 'weekly' })).rejects.toThrow('Also');
});
