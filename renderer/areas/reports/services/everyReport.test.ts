/*
 * Runs the loaders and the national forms of the whole catalogue against one test world, so that a
 * report without working rows, figures or pages is noticed. The tests share that world: one that
 * calls `world.fail` has to heal it at its end, or the next would meet the same failure. The loops
 * over reports gather their findings in a list and compare it once, so a single run names each
 * report that falls short and not just the first.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { departmentsService } from '#areas/departments/services/departmentsService';
import { addDays, today } from '#core/kit/dates';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { pagesOfForm } from '../centre/centreRules';
import { normalizeReportDepartment, REPORT_CATALOGUE, reportOf } from './reportCatalogue';
import { REPORT_LOADERS, unloadedParts } from './reportLoaders';
import { TABULAR_REPORT_LOADERS } from './tabularReports';

let world: TestWorld;
beforeAll(async () => {
  ({ world } = await startWork('admin'));
});
afterAll(() => world.close());

/**
 * 364 days back and today itself make 365 days, with both ends included.
 */
const year = { startDate: addDays(today(), -364), endDate: today() };

/** Departments that the sample hospital has not got. */
const EMPTY = ['physio-sessions', 'physio-register'];
/**
 * These are keys of columns, not ids of reports as in EMPTY: such a column may be blank in all
 * rows.
 */
const MAY_BE_MISSING = ['reaction'];

test('every report of the catalogue opens, with something in each of its columns', async () => {
  const wrong: string[] = [];
  for (const { id, columns, confidential, dept } of REPORT_CATALOGUE) {
    // A rejection becomes its message, so `rows` is either a list or a text, and the branches
    // below tell the two apart by type.
    const rows = await TABULAR_REPORT_LOADERS[id]!(undefined, year).catch((error: Error) => error.message);
    // These reports must be refused to this user. `toMatch` needs a text, so a list of rows coming
    // back would fail the test as well.
    if (confidential && (dept === 'hiv' || dept === 'sti')) {
      expect(rows).toMatch(/only those who work there open it/);
    } else if (typeof rows === 'string') wrong.push(`${id}: ${rows}`);
    else if (rows.length === 0 && !EMPTY.includes(id)) wrong.push(`${id}: no rows`);
    else if (rows.length > 0)
      for (const { key } of columns)
        if (!MAY_BE_MISSING.includes(key) && rows.every(row => row[key] === undefined || row[key] === null))
          wrong.push(`${id}: nothing in ${key}`);
  }
  expect(wrong).toEqual([]);
});

test('the figures above the records load, whole, but for what is nobody else’s business', async () => {
  const departments = await departmentsService.getAll();
  // Code and name are both normalised, since either may tell the kind. Where nothing matches the
  // result is undefined, and the loader runs without a department.
  const idOf = (kind?: string) =>
    departments.find(each => [each.code, each.name].map(normalizeReportDepartment).includes(kind ?? '-'))
      ?._id;
  const failed: string[] = [];
  for (const [id, load] of Object.entries(REPORT_LOADERS)) {
    const report = reportOf(id);
    expect(report, id).toBeDefined();
    try {
      // A loader can resolve with parts missing, so success alone proves little; unloadedParts
      // names what did not come.
      const parts = unloadedParts(await load(idOf(report?.dept), year));
      if (parts.length > 0) failed.push(`${id}: ${parts}`);
    } catch {
      failed.push(id);
    }
  }
  // Bare ids mean that these four reject as a whole. A report loaded in part would be listed as
  // `id: parts` and break the match.
  expect(failed.sort()).toEqual(['hiv-art', 'hiv-monthly', 'sti-monthly', 'sti-report']);
});

test('the figures are of the same days as the records below them', async () => {
  // 31 days that end before today, so a loader that ignored its range would hardly arrive at the
  // same count as the rows.
  const range = { startDate: addDays(today(), -40), endDate: addDays(today(), -10) };
  const data = (await REPORT_LOADERS['discharge-register']!(undefined, range)) as {
    admissionsDischarges: { discharges: number };
  };
  const rows = await TABULAR_REPORT_LOADERS['discharge-register']!(undefined, range);
  expect(rows.length).toBeGreaterThan(0);
  expect(data.admissionsDischarges.discharges).toBe(rows.length);
});

test('a part that fails leaves the others standing, and is named', async () => {
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/reports/revenue-mix', times: 5 });
  const data = (await REPORT_LOADERS['exec-overview']!()) as Record<string, unknown>;
  expect(unloadedParts(data)).toEqual(['revenue']);
  // The failed part is null and not left out, while the summary beside it still has its count.
  expect(data).toMatchObject({ revenue: null, summary: { ipdCount: expect.any(Number) } });
  await world.heal();
});

test('an answer without any figures is none of zeros', async () => {
  // The request succeeds here and only the data is empty, so no error status helps the loader to
  // notice.
  await world.fail({ server: 'ehr', mode: 'status', status: 200, body: { success: true, data: {} } });
  const data = await REPORT_LOADERS['discharge-register']!();
  expect(unloadedParts(data)).toEqual(['admissionsDischarges', 'queue']);
  // This loader rejects altogether, where the one above resolves and names its missing parts.
  await expect(REPORT_LOADERS['ed-wait-analysis']!()).rejects.toThrow('without any figures');
  await world.heal();
});

test('without a connection and a copy nothing is taken for none', async () => {
  await world.fail({ server: 'ehr', mode: 'cut' });
  const data = await REPORT_LOADERS['discharge-register']!();
  expect(unloadedParts(data)).toEqual(['admissionsDischarges', 'queue']);
  await expect(REPORT_LOADERS['surgery-utilisation']!()).rejects.toThrow(/no copy|connection/);
  await world.heal();
});

test('each page of the national forms behind reports has what its label says', async () => {
  const empty: string[] = [];
  for (const { id, governmentForm: form } of REPORT_CATALOGUE) {
    const pages = form ? pagesOfForm(form, await form.fetcher(year)) : [];
    // Null, `{}` and a list without rows all have no keys, so each counts as an empty page.
    const isEmpty = (page: unknown) => Object.keys(page ?? {}).length === 0;
    // `at` joins a page to its label by position, so pagesOfForm has to keep the order of
    // `pageLabels`.
    empty.push(...pages.flatMap((page, at) => (isEmpty(page) ? `${id}: ${form?.pageLabels[at]}` : [])));
  }
  expect(empty).toEqual([]);
});
