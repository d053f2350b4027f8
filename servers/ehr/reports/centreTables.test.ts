import { afterAll, beforeAll, expect, test } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import { addDays, today } from '#core/kit/dates';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork, workAs } from '#ui/testing/startWork';

interface Department {
  _id: string;
  code: string;
  facilityId: string;
}

let world: TestWorld;
let facilityId: string;
let ids: Record<string, string>;
beforeAll(async () => {
  ({ world, facilityId } = await startWork('admin'));
  const here = (await world.records<Department>('ehr', 'departments')).filter(
    each => each.facilityId === facilityId,
  );
  ids = Object.fromEntries(here.map(({ code, _id }) => [code, _id]));
});
afterAll(() => world.close());

const year = { startDate: addDays(today(), -364), endDate: today() };

async function read(role: string, report: string, department?: string): Promise<number> {
  await workAs(world, role);
  const query = { ...year, departmentId: department && ids[department] };
  const answer = apiClient.get(`/government-reports/${report}/rows`, query, { confidential: true });
  return answer.then(
    () => 200,
    (error: { status: number }) => error.status,
  );
}

test.each([
  ['whoever runs a department reads its reports', 'department', 'dental-register', 'DENT', 200],
  ['not those of the hospital in its name', 'department', 'revenue-collections', 'DENT', 403],
  ['nor another department’s', 'department', 'radiology-register', 'DENT', 403],
  ['a confidential register is read where its patients are seen', 'department', 'hiv-art', 'ART', 200],
  ['and by no administrator', 'admin', 'hiv-art', undefined, 403],
  ['also not by way of another department', 'admin', 'sti-report', 'DENT', 403],
  ['who reads no reports gets no money', 'nurse', 'payer-mix', undefined, 403],
])('%s', async (_, role, report, department, status) => {
  expect(await read(role, report, department)).toBe(status);
});

type Line = Readonly<{ [name: string]: unknown }>;
const rows = async (id: string) =>
  (
    (await apiClient.get(`/government-reports/${id}/rows`, year, { confidential: true })) as {
      data: Line[];
    }
  ).data;

test('the registers agree: whoever went home stands in the census and in the register of discharges', async () => {
  await workAs(world, 'admin');
  const sum = (list: Line[], name: string) => list.reduce((all, row) => all + Number(row[name]), 0);
  const census = await rows('daily-census');
  expect(sum(census, 'discharges')).toBe((await rows('discharge-register')).length);
  expect(sum(census, 'discharges')).toBe(sum(await rows('patient-flow'), 'discharges'));
  expect(sum(await rows('revenue-daily'), 'revenue')).toBeCloseTo(
    sum(await rows('revenue-collections'), 'amount'),
    1,
  );
});

test('returns count what the registers behind them list', async () => {
  await workAs(world, 'admin');
  const figure = async (id: string, section: string, item: string) =>
    (await rows(id)).find(row => row.section === section && row.item === item)?.value;
  const issued = (await rows('blood-usage-register')).length;
  expect(issued).toBeGreaterThan(0);
  expect(await figure('blood-transfusion-monthly', 'Totals', 'Total issued')).toBe(issued);
  const supplies = (await rows('pharmacy-cd-register')).filter(({ movement }) => movement === 'Supply');
  expect(await figure('pharmacy-daily-stats', 'Totals', 'Controlled drugs')).toBe(supplies.length);
});

test('a mother who bled is named, and blood whose time has run out is not available', async () => {
  await workAs(world, 'admin');
  const mothers = await rows('maternity-safety');
  expect(mothers.length).toBeGreaterThan(0);
  expect(mothers.filter(({ mother }) => !mother)).toEqual([]);
  const yesterday = addDays(today(), -1);
  const old = (await rows('blood-inventory')).filter(
    ({ expires }) => String(expires).slice(0, 10) < yesterday,
  );
  expect(old.filter(({ status }) => status === 'Available')).toEqual([]);
});

test('the register of chronic illness lists whom the clinic follows for one, not everybody who came', async () => {
  await workAs(world, 'department');
  const departmentId = ids.OPD!;
  const board = (await apiClient.get(`/department-workspace/${departmentId}/ncd`)) as {
    data: { totals: { total: number } };
  };
  const days = { startDate: today(), endDate: today(), departmentId };
  const listed = (await apiClient.get('/government-reports/general-ncd/rows', days)) as { data: Line[] };
  expect(board.data.totals.total).toBeGreaterThan(0);
  expect(listed.data).toHaveLength(board.data.totals.total);
});

test('the national return on sexually transmitted infections counts what the clinic’s own one counts', async () => {
  await workAs(world, 'department');
  const [year, month] = addDays(`${today().slice(0, 8)}01`, -1).split('-') as [string, string];
  const days = { startDate: `${year}-${month}-01`, endDate: addDays(`${today().slice(0, 8)}01`, -1) };
  const own = (await apiClient.get(`/department-workspace/${ids.STI}/returns/sti`, {
    year: Number(year),
    month: Number(month),
  })) as { data: { report: { syndromes: { rows: Record<string, { F: number; M: number }> } } } };
  const national = (await apiClient.get('/government-reports/surv3-gov', days, { confidential: true })) as {
    data: { bySyndrome: { syndrome: string; male: number; female: number }[] };
  };
  const sums = (all: readonly (readonly [number, number])[]) =>
    all.reduce(([men, women], [M, F]) => [men + M, women + F], [0, 0]);
  const counted = sums(Object.values(own.data.report.syndromes.rows).map(({ M, F }) => [M, F]));
  expect(counted[1]).toBeGreaterThan(0);
  const treated = national.data.bySyndrome.filter(({ syndrome }) => syndrome !== 'Asymptomatic');
  expect(sums(treated.map(({ male, female }) => [male, female]))).toEqual(counted);
});
