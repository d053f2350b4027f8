import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  GOVERNMENT_FORM_IDS,
  governmentReportsService,
  readGovernmentForm,
} from '#areas/reports/services/governmentReportsService';
import type { Fields } from '#core/kit/answers';
import { addDays, today } from '#core/kit/dates';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork, workAs } from '#ui/testing/startWork';

const days = { start: addDays(today(), -40), end: today() };
let world: TestWorld;

beforeAll(async () => {
  ({ world } = await startWork('admin'));
});
afterAll(() => world.close());

const totalOf = (rows: unknown, name: string) =>
  (rows as Fields[]).reduce((sum, row) => sum + Number(row[name]), 0);

test('every return is counted, and its parts add up to its total', async () => {
  const answers = Object.fromEntries(
    await Promise.all(GOVERNMENT_FORM_IDS.map(async id => [id, await readGovernmentForm(id, days)])),
  ) as Record<string, Fields>;
  const emergency = answers['ae-monthly']!;
  expect(totalOf(emergency.dailyAttendance, 'total')).toBe(emergency.totalVisits);
  expect(totalOf(emergency.ageGroupGender, 'total')).toBe(emergency.totalVisits);
  expect(answers['hospital-wide-data']!.edTotal).toBe(emergency.totalVisits);
  const deaths = answers['monthly-deaths']!;
  expect(deaths.totalDeaths).toBeGreaterThan(0);
  expect(totalOf(deaths.byWard, 'count')).toBe(deaths.totalDeaths);
  // Whoever dies in the emergency department was never an inpatient.
  const inEmergency = (deaths.byWard as Fields[]).find(({ ward }) => ward === 'Emergency');
  expect(answers['inpatient-tally']!.totalDeaths).toBe(
    Number(deaths.totalDeaths) - Number(inEmergency?.count ?? 0),
  );
  const malaria = answers['malaria-monthly']!;
  expect(totalOf(malaria.bySpecies, 'diagnoses')).toBe((malaria.totals as Fields).totalCases);
});

test('two halves of a time make the whole: nobody is lost or counted twice at midnight', async () => {
  const counts = {
    'ae-monthly': 'totalVisits',
    'copd-children': 'totalVisits',
    'consultation-clinic': 'newVisits',
    'inpatient-tally': 'totalAdmissions',
    'copd-admission': 'totalDischarges',
    'monthly-deaths': 'totalDeaths',
    'pharmacy-daily-stats': 'totalPrescriptions',
    'surv1-tally': 'totalTested',
  } as const;
  for (const [id, name] of Object.entries(counts)) {
    const read = async (start: string, end: string) =>
      Number((await readGovernmentForm(id as keyof typeof counts, { start, end }))[name]);
    const whole = await read(days.start, days.end);
    expect(whole, id).toBeGreaterThan(0);
    for (const back of [1, 13, 30]) {
      const cut = addDays(days.end, -back);
      const halves = (await read(days.start, cut)) + (await read(addDays(cut, 1), days.end));
      expect(halves, `${id} cut at ${cut}`).toBe(whole);
    }
  }
});

test('returns on violence go to those alone who may have them', async () => {
  const range = { startDate: days.start, endDate: days.end };
  await workAs(world, 'pharmacist');
  await expect(governmentReportsService.getGBVMonthly(range)).rejects.toThrow(/Family Support Centre/);
  await expect(governmentReportsService.getMalariaMonthly(range)).resolves.toHaveProperty('totals');
});
