import { beforeAll, expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { addDays } from '#core/kit/dates';
import { openWorld } from '#servers/kit/testWorld';

let world: Awaited<ReturnType<typeof openWorld>>;
const tokens = new Map<string, { token: string; facilityId: string }>();

beforeAll(async () => {
  world = await openWorld({ sample: true });
});

async function ask<T = Fields>(
  address: string,
  { as = 'admin', body, zone = 'UTC' }: { as?: string; body?: object; zone?: string } = {},
) {
  if (!tokens.has(as)) tokens.set(as, await world.signIn(as));
  const { token, facilityId } = tokens.get(as)!;
  const answer = await fetch(`${world.settings.apiBaseUrl}${address}`, {
    method: body ? 'POST' : 'GET',
    headers: {
      authorization: `Bearer ${token}`,
      'x-facility-id': facilityId,
      'x-timezone': zone,
      ...(body && { 'content-type': 'application/json', 'idempotency-key': crypto.randomUUID() }),
    },
    body: body && JSON.stringify(body),
  });
  const { data } = (await answer.json()) as { data: T };
  return { status: answer.status, data };
}
const dataOf = async <T = Fields>(address: string) => (await ask<T>(address)).data;

const today = new Date().toISOString().slice(0, 10);
const month = `from=${today.slice(0, 8)}01&to=${today}`;

test('a report names the numbers that the boards show', async () => {
  const [beds, board, summary, hospital, load, present] = await Promise.all([
    dataOf('/reports/bed-occupancy/trend'),
    dataOf('/bed-management/overview'),
    dataOf(`/reports/summary?from=${today}&to=${today}`),
    dataOf('/dashboard/hospital-summary'),
    dataOf('/reports/staffing-load'),
    dataOf<Fields[]>('/staff/availability'),
  ]);
  const atWork = present.filter(({ status }) => status === 'on_shift').map(({ staffId }) => staffId);
  expect(load.onDuty).toBe(new Set(atWork).size);
  expect([beds.totalBeds, beds.occupiedBeds]).toEqual([board.totalBeds, board.occupiedBeds]);
  // The last day of the course is the present.
  expect((beds.trend as Fields[]).at(-1)).toMatchObject({ date: today, occupied: board.occupiedBeds });
  expect(summary).toMatchObject({
    ipdCount: (hospital.ipdPatients as Fields).count,
    edCount: (hospital.edPatients as Fields).count,
  });
  expect(Math.round(Number(summary.bedOccupancyPercent))).toBe((hospital.bedOccupancy as Fields).percentage);
});

test('a midnight that nobody has counted is known from the stays of then', async () => {
  const zone = Intl.DateTimeFormat().resolvedOptions().timeZone;
  const day = addDays(new Date(), -1);
  const nights = (await world.records('ehr', 'bed-nights')).filter(each => each.day === day);
  const address = `/reports/ward-occupancy/period?from=${day}&to=${day}`;
  const wards = async () => (await ask(address, { zone })).data.wards;
  const kept = await wards();
  expect(nights.length).toBeGreaterThan(0);
  await world.put(
    'ehr',
    'bed-nights',
    nights.map(each => ({ ...each, day: '2001-01-01' })),
  );
  expect(await wards()).toEqual(kept);
  await world.put('ehr', 'bed-nights', nights);
});

test('whoever adds up finds the total: each emergency visit has one end, and each death is counted everywhere', async () => {
  const { arrivals, admitted, wentHome, leftWithoutTreatment, died, stillThere } = await dataOf<
    Record<string, number>
  >(`/reports/ed-flow-stats?${month}`);
  expect(admitted! + wentHome! + leftWithoutTreatment! + died! + stillThere!).toBe(arrivals);
  const days = `startDate=${month.slice(5, 15)}&endDate=${today}`;
  const [briefing, deaths, census] = await Promise.all([
    dataOf(`/reports/briefing?${month}`),
    dataOf(`/government-reports/monthly-deaths?${days}`),
    dataOf<Fields[]>(`/government-reports/daily-census/rows?${days}`),
  ]);
  const ofDays = census.reduce((sum, row) => sum + Number(row.deaths), 0);
  expect([deaths.totalDeaths, ofDays]).toEqual([briefing.deaths, briefing.deaths]);
});

test.each([
  ['Australia/Sydney', '2026-10-03'],
  ['Pacific/Port_Moresby', '2026-12-28'],
  ['America/Los_Angeles', '2026-12-30'],
])('two parts of a year make the whole, also in %s around %s', async (zone, last) => {
  const next = new Date(Date.parse(last) + 86_400_000).toISOString().slice(0, 10);
  const of = async (from: string, to: string) =>
    (await ask<Record<string, number>>(`/reports/briefing?from=${from}&to=${to}`, { zone })).data;
  const [whole, first, second] = await Promise.all([
    of('2026-01-01', '2026-12-31'),
    of('2026-01-01', last),
    of(next, '2026-12-31'),
  ]);
  for (const [name, count] of Object.entries(whole))
    expect(`${name} ${(first[name]! + second[name]!).toFixed(2)}`).toBe(`${name} ${count.toFixed(2)}`);
});

test('what was paid this month is the same by service, by month and on the billing page', async () => {
  const [mix, trend, stats] = await Promise.all([
    dataOf(`/reports/revenue-mix?${month}`),
    dataOf<Fields[]>('/invoicing/revenue-trend?months=1'),
    dataOf('/invoicing/dashboard-stats'),
  ]);
  const sum = (mix.buckets as { amount: number }[]).reduce((all, { amount }) => all + amount, 0);
  expect(sum).toBeCloseTo(Number(mix.total), 2);
  expect([trend[0]?.revenue, (stats.revenue as Fields).monthly]).toEqual([mix.total, mix.total]);
});

test('a mother with a pack needs attention until somebody writes that it is out', async () => {
  type Audit = { retainedVaginalPacks: { motherPatientId: string; ward: string }[] };
  const { retainedVaginalPacks: packs } = await dataOf<Audit>('/clinical-forms/reporting/safety-audit');
  // At some hours of the sample's day she is in theatre.
  expect(packs).toEqual([expect.objectContaining({ ward: expect.stringMatching(/Maternity Ward$/) })]);
  const isListed = async () =>
    (await dataOf<{ items: Fields[] }>('/reports/needs-attention')).items.some(
      ({ id }) => id === 'retained packs',
    );
  expect(await isListed()).toBe(true);
  const taken = await ask('/clinical-forms/POST_DELIVERY_OBSERVATION/instances', {
    as: 'nurse',
    body: { patientId: packs[0]!.motherPatientId, vaginalPack: 'removed' },
  });
  expect(taken.status).toBe(201);
  expect(await isListed()).toBe(false);
});

test('what needs attention is as much as the lists that name it, also after somebody has died', async () => {
  const countOf = async (id: string) => {
    const { items } = await dataOf<{ items: Fields[] }>('/reports/needs-attention');
    return Number.parseInt(String(items.find(item => item.id === id)?.title), 10);
  };
  const lengthOf = async (address: string, name?: string) => {
    const data = await dataOf<Fields>(address);
    return (name ? (data[name] as unknown[]) : (data as unknown as unknown[])).length;
  };
  const { facilityId } = await world.signIn('admin');
  const patients = await world.records('ehr', 'patients');
  const living = patients.find(each => each.facilityId === facilityId && !each.isDeceased)!;
  const before = Number((await dataOf(`/reports/briefing?from=${today}&to=${today}`)).deaths);
  await world.put('ehr', 'patients', [
    { _id: living._id, isDeceased: true, deceasedDate: new Date().toISOString() },
  ]);
  expect(await countOf('unregistered deaths')).toBe(await lengthOf('/registry/deaths/pending-registration'));
  expect((await dataOf(`/reports/briefing?from=${today}&to=${today}`)).deaths).toBe(before + 1);
  expect(await countOf('critical results')).toBe(await lengthOf('/reports/critical-trend', 'unanswered'));
  expect(await countOf('discharges')).toBe(await lengthOf('/reports/discharge-queue', 'patients'));
});

test('whoever dies at home later had gone home, and of twins the second one counts for the mother, too', async () => {
  const { facilityId } = await world.signIn('admin');
  const days = `from=${addDays(new Date(), -30)}&to=${today}`;
  const discharges = async () => (await dataOf(`/reports/briefing?${days}`)).discharges;
  const before = await discharges();
  const home = (await world.records('ehr', 'encounters')).find(
    ({ type, status, facilityId: where, endedAt }) =>
      type === 'IPD' &&
      status === 'discharged' &&
      where === facilityId &&
      String(endedAt) > addDays(new Date(), -20),
  )!;
  const died = { isDeceased: true, deceasedDate: new Date().toISOString() };
  await world.put('ehr', 'patients', [{ _id: home.patientId, ...died }]);
  expect(await discharges()).toBe(before);

  const born = '2019-05-0';
  const child = {
    recordType: 'birth',
    facilityId,
    multipleDeliveryGroupId: 'twins',
    dateOfBirth: `${born}3`,
  };
  await world.put('ehr', 'births', [
    { ...child, _id: 'first', deliveryMode: 'normal', bloodLossMl: 200 },
    { ...child, _id: 'second', deliveryMode: 'caesarean_emergency', bloodLossMl: 756 },
  ]);
  const figures = await dataOf(`/clinical-forms/reporting/deliveries?from=${born}1&to=${born}9`);
  expect(figures).toMatchObject({ deliveries: 1, indicators: { caesareanRate: 100, pphRate: 100 } });
});

test('a hospital hears nothing of the callouts of another one', async () => {
  const counted = async (as: string) =>
    (await ask('/rosters/figures/callouts', { as })).data.totalCallouts as number;
  expect(await counted('admin')).toBeGreaterThan(0);
  expect(await counted('admin2')).toBe(0);
});

test('reports and the entries of forms are for those who have the right to them', async () => {
  expect((await ask('/reports/summary', { as: 'nurse' })).status).toBe(403);
  expect((await ask('/department-reports', { as: 'nurse' })).status).toBe(403);
  const [{ formId }] = (await dataOf<{ byForm: [Fields] }>('/custom-forms/reports/summary')).byForm;
  expect((await ask(`/custom-forms/builder/${formId}/entries.csv`, { as: 'nurse' })).status).toBe(403);
});

test('the course of a department’s patients ends with how many it has now', async () => {
  const { departments } = await dataOf<{
    departments: { name: string; activePatients: number; trend: { value: number }[] }[];
  }>(`/department-reports?${month}`);
  const ends = departments.map(({ name, trend }) => [name, trend.at(-1)?.value]);
  expect(ends).toEqual(departments.map(({ name, activePatients }) => [name, activePatients]));
});
