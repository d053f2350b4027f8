/*
 * Reads and changes the tests that laboratories offer, and keeps the whole list and the map from
 * codes to names in module memory. The name map is built from the whole list, and both follow one
 * pattern: a finished result is handed out again, and callers who come while a read is running
 * share its promise. Writes to offered tests empty these caches once they succeed, as does a
 * logout. A read that was overtaken in the meantime still answers its own callers but stores
 * nothing. Empty results are not stored either, so a failed read is tried again at the next call.
 */
import { listen } from '#core/events/windowEvents';
import {
  asNumber,
  asText,
  expectList,
  expectPage,
  expectRecord,
  type Fields,
  firstOf,
  idOf,
  isRecord,
  listOf,
  type Page,
  writtenRecord,
} from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { lisClient } from '#core/lab/lisClient';
import { lisDepartmentsService } from './lisDepartmentsService';
import type { ResultRange } from './resultJudgement';

type ReadOptions = Parameters<typeof lisClient.get>[2];

/** A test that a laboratory offers, with the definition behind it in `labTest`. */
export interface CatalogTest extends Fields {
  _id?: string;
  id?: string;
  labTest?: MasterTest;
}

/** One value that a test gives. */
export interface ResultField extends Fields {
  fieldName?: string;
  label?: string;
  unit?: string;
  referenceRange?: string | ResultRange;
}

/** How a test is done, whichever laboratories offer it. */
export interface MasterTest extends Fields {
  _id?: string;
  id?: string;
  testCode?: string;
  testName?: string;
  fieldDefinitions?: ResultField[];
}

export interface CatalogChoice {
  laboratoryId?: string;
  limit?: number;
  /** Asks the server again. */
  force?: boolean;
}

export type TestNames = Record<string, string>;

/**
 * Both the default and the ceiling of a page: `sizeOf` turns a missing limit or 0 into 100, 250
 * into 100, and leaves 5 as it is.
 */
const PAGE_SIZE = 100;
/**
 * Bounds the number of requests for one list, whatever page count the server reports.
 */
const MOST_PAGES = 50;

// One set a page: rows everywhere turn test codes into names, and must not ask for each.
const lists = new Map<string, CatalogTest[]>();
/**
 * Reads that have not finished, under the same keys as `lists`: the laboratory's id, or "all". The
 * stored promise also serves as a token, because a read may store its result only while its own
 * promise is still here.
 */
const underWay = new Map<string, Promise<CatalogTest[]>>();
let names: TestNames | undefined;
let naming: Promise<TestNames> | undefined;

function invalidateCatalogCache(): void {
  lists.clear();
  underWay.clear();
  names = undefined;
  naming = undefined;
}

// The next person may belong to another laboratory.
listen('velto:logout', invalidateCatalogCache);

/**
 * Clears after the write, not before: a list read while the write was still running may hold the
 * old state and has to go too. If the write fails, the error passes through and the caches stay.
 */
async function andForget<T>(write: Promise<T>): Promise<T> {
  const answer = await write;
  invalidateCatalogCache();
  return answer;
}

const testsOf = (answer: unknown) => listOf<CatalogTest>(answer, 'tests');
const sizeOf = (limit?: number) => Math.min(limit || PAGE_SIZE, PAGE_SIZE);

/**
 * Keeps the first test for each id, in the order of arrival, and drops tests without an id.
 * Repeats can occur when rows move from one page to the next between two reads, or when several
 * departments return the same test.
 */
function onceEach(tests: CatalogTest[]): CatalogTest[] {
  const known = new Map<string, CatalogTest>();
  for (const test of tests) {
    const id = idOf(test);
    if (id && !known.has(id)) known.set(id, test);
  }
  return [...known.values()];
}

/**
 * A missing count or 0 is taken as one page, so the first page always stands; a count of 80 is cut
 * to 50.
 */
function pagesOf(answer: unknown): number {
  const { meta, totalPages } = isRecord(answer) ? answer : {};
  const count = asNumber(firstOf(isRecord(meta) ? meta.totalPages : undefined, totalPages));
  return Math.min(count || 1, MOST_PAGES);
}

/**
 * The query is spread last, so a caller can override `isOutsourced`.
 */
const askForTests = (query: Fields = {}, options?: ReadOptions) =>
  lisClient.get('/catalog/tests', { isOutsourced: false, ...query }, options);

async function readAllTests({ laboratoryId, limit }: CatalogChoice): Promise<CatalogTest[]> {
  const page = (number: number) =>
    askForTests({ limit: sizeOf(limit), laboratoryId, _noMerge: true, page: number });
  // The first page is read alone because it tells how many there are. If it fails, the whole read
  // rejects, and the caller turns that into an empty list.
  const first = await page(1);
  // The remaining pages are read side by side: with 3 pages the array has 2 entries, and indexes 0
  // and 1 ask for pages 2 and 3. A page that fails here counts as empty instead of rejecting the
  // rest.
  const others = Array.from({ length: pagesOf(first) - 1 }, (_, index) => page(index + 2).catch(() => []));
  const tests = [first, ...(await Promise.all(others))].flatMap(testsOf);
  // A department may be absent or a bare id, which says nothing about its state; a test is left
  // out only if the department is a record with `isActive` set to false.
  return onceEach(tests).filter(({ department }) => !isRecord(department) || department.isActive !== false);
}

/** Every test of a laboratory, read once a page; an empty list where they cannot be had. */
function getAllTestsAcrossDepartments(choice: CatalogChoice = {}): Promise<CatalogTest[]> {
  // The limit is not part of the key, since it sets the size of the pages and not which tests are
  // wanted. A kept list is therefore returned whatever limit the caller names.
  const key = choice.laboratoryId || 'all';
  const known = lists.get(key);
  const running = underWay.get(key);
  if (!choice.force && known) return Promise.resolve(known);
  if (!choice.force && running) return running;
  // With `force`, a new read starts even while another runs, and takes its place in `underWay`.
  // The older one then fails the comparison below and cannot overwrite the newer list.
  const reading = readAllTests(choice)
    .catch(() => [])
    .then(tests => {
      // A write in the meantime has emptied the caches: this list is from before it.
      if (underWay.get(key) !== reading) return tests;
      underWay.delete(key);
      // After the catch above, a failure looks the same as a laboratory without tests, so an empty
      // list is not kept.
      if (tests.length > 0) lists.set(key, tests);
      return tests;
    });
  // This runs before the callback above can, since promise callbacks wait for the current code to
  // end; the comparison there thus finds this promise.
  underWay.set(key, reading);
  return reading;
}

/** The same department by department, for servers whose whole list is not to be had. */
async function getAllTestsAcrossDepartmentsOld({ laboratoryId, limit }: CatalogChoice = {}) {
  const query = { limit: sizeOf(limit), laboratoryId, _noMerge: true };
  const departments = await lisDepartmentsService.getAll({ limit: 100 }).catch(() => []);
  // Without departments, a single request goes out with no department named, rather than none at
  // all.
  const asked = departments.length > 0 ? departments.map(idOf).filter(Boolean) : [undefined];
  const answers = await Promise.all(
    asked.map(departmentId => askForTests({ ...query, departmentId }).catch(() => [])),
  );
  return onceEach(answers.flatMap(testsOf));
}

/**
 * The definition in `labTest` is consulted before the test's own fields. Tests lacking a code or a
 * name are skipped, and where two share a code, the later one wins.
 */
function nameTests(tests: CatalogTest[]): TestNames {
  const named: TestNames = {};
  for (const test of tests) {
    const { labTest, testCode, code, abbreviation, testName, name, title } = test;
    const itsCode = asText(firstOf(labTest?.testCode, testCode, code, abbreviation));
    const itsName = asText(firstOf(labTest?.testName, testName, name, title));
    if (itsCode && itsName) named[itsCode.toUpperCase()] = itsName;
  }
  return named;
}

/** Test names by their codes in capitals. */
function getTestNameMap({ force = false }: { force?: boolean } = {}): Promise<TestNames> {
  if (!force && names) return Promise.resolve(names);
  if (!force && naming) return naming;
  const reading = getAllTestsAcrossDepartments({ limit: PAGE_SIZE }).then(tests => {
    const named = nameTests(tests);
    // The same guard as for the lists: if the caches were emptied or a forced call replaced this
    // read, its names go to its callers but are not kept.
    if (naming !== reading) return named;
    naming = undefined;
    if (Object.keys(named).length > 0) names = named;
    return named;
  });
  naming = reading;
  return reading;
}

/**
 * Anything but a record is taken as a code: "fbc" is looked up as "FBC", and an unknown code is
 * shown as it was written. A record's own name goes before the looked-up one, and its code comes
 * last.
 */
function labelOf(item: unknown, known: TestNames): string {
  if (!isRecord(item)) return known[asText(item).toUpperCase()] ?? asText(item);
  const code = asText(firstOf(item.testCode, item.code));
  return asText(firstOf(item.testName, item.name, known[code.toUpperCase()], code));
}

/** What a row says about the tests it holds, in any of the shapes that servers send them. */
function resolveTestLabel(tests: unknown, known: TestNames = {}, fallback = '—'): string {
  const all = Array.isArray(tests) ? tests : [tests];
  return (
    all
      .map(item => labelOf(item, known))
      .filter(Boolean)
      .join(', ') || fallback
  );
}

/** The tests that laboratories offer, their definitions and their panels. */
export const labCatalogService = {
  // Goes past the lists kept here and answers with a single page for exactly this query.
  getTests: async (query?: Fields, options?: ReadOptions): Promise<Page<CatalogTest>> =>
    expectPage<CatalogTest>(await askForTests(query, options), 'tests'),
  getAllTestsAcrossDepartments,
  getAllTestsAcrossDepartmentsOld,
  invalidateCatalogCache,
  getTestNameMap,
  resolveTestLabel,
  getMasterTests: async (query: Fields = {}): Promise<Page<MasterTest>> =>
    expectPage<MasterTest>(await lisClient.get('/laboratory/tests', query), 'tests'),
  createMasterTest: async (test: Fields): Promise<MasterTest> =>
    writtenRecord<MasterTest>(await lisClient.post('/laboratory/tests', test), 'test'),
  createTest: (test: Fields) => andForget(lisClient.post('/catalog/tests', test)),
  getTestById: async (id: string): Promise<CatalogTest> =>
    expectRecord<CatalogTest>(await lisClient.get(path`/catalog/tests/${id}`), 'test'),
  updateTest: (id: string, changes: Fields) =>
    andForget(lisClient.patch(path`/catalog/tests/${id}`, changes)),
  updateTestAvailability: (id: string, body: { availability: string }) =>
    andForget(
      lisClient.patch(path`/catalog/tests/${id}/availability`, body, {
        collection: 'lab-catalog',
        itemId: id,
      }),
    ),
  deleteTest: (id: string) => andForget(lisClient.delete(path`/catalog/tests/${id}`)),
  getCategories: async (): Promise<unknown[]> =>
    expectList<unknown>(await lisClient.get('/catalog/categories'), 'categories'),
  search: async (query: Fields = {}): Promise<CatalogTest[]> =>
    expectList<CatalogTest>(await lisClient.get('/catalog/search', query), 'tests'),
  getPanels: async (query: Fields = {}): Promise<Fields[]> =>
    expectList(await lisClient.get('/panels', query), 'panels'),
  createPanel: (panel: Fields): Promise<unknown> => lisClient.post('/panels', panel),
  getPanelById: async (id: string): Promise<Fields> =>
    expectRecord(await lisClient.get(path`/panels/${id}`), 'panel'),
  updatePanel: (id: string, changes: Fields): Promise<unknown> =>
    lisClient.patch(path`/panels/${id}`, changes),
  deletePanel: (id: string): Promise<unknown> => lisClient.delete(path`/panels/${id}`),
};
