/*
 * Runs the catalogue service against the "lis" server of a test world and watches its caching from
 * outside, by counting the page reads that reach that server. Each test starts with empty caches
 * and a signed-in laboratory user, since the caches belong to the module and would otherwise carry
 * over from the test before.
 */
import { beforeEach, expect, test } from 'vitest';
import { persistLisAuth } from '#core/lab/lisClient';
import type { TestWorld } from '#servers/kit/testWorld';
import { startPage } from '#ui/testing/startWork';
import { labCatalogService } from './labCatalogService';

let world: TestWorld;

beforeEach(async () => {
  world = await startPage();
  labCatalogService.invalidateCatalogCache();
  const { token, user, refreshToken } = await world.signIn('laboratory', 'lis');
  persistLisAuth(token, user, refreshToken);
});

/**
 * The write in the first test goes to a longer path with another method, so it never adds to this
 * count.
 */
const reads = async () =>
  (await world.requests('lis')).filter(({ method, path }) => method === 'GET' && path === '/catalog/tests');

test('every page of the catalogue is read once for all who ask, until something is written', async () => {
  const all = () => labCatalogService.getAllTestsAcrossDepartments({ limit: 5 });
  const [one, other] = await Promise.all([all(), all()]);
  const offered = await world.records('lis', 'offered-tests');
  expect([one.length, other.length]).toEqual([offered.length, offered.length]);
  // With a limit of 5, twelve offered tests would take ceil(12 / 5) = 3 reads, although two
  // callers asked at once.
  const pages = Math.ceil(offered.length / 5);
  expect(await reads()).toHaveLength(pages);

  const [{ _id } = { _id: '' }] = offered;
  await labCatalogService.updateTest(_id, { customPrice: 5 });
  await all();
  expect(await reads()).toHaveLength(2 * pages);
});

test('a catalogue that cannot be had names no test, and is asked for again', async () => {
  // The failure is used up by one request, so the second call below can succeed, provided the
  // empty result was not kept.
  await world.fail({ server: 'lis', mode: 'status', status: 500, path: '/catalog/tests', times: 1 });
  expect(await labCatalogService.getTestNameMap()).toEqual({});
  const names = await labCatalogService.getTestNameMap();
  expect(names).toMatchObject({ FBC: 'Full blood count' });
  const { resolveTestLabel } = labCatalogService;
  expect(resolveTestLabel(['fbc', { testCode: 'GLU' }, { name: 'Iron' }, ''], names)).toBe(
    'Full blood count, Glucose, Iron',
  );
  expect([resolveTestLabel([], names), resolveTestLabel('XYZ', names)]).toEqual(['—', 'XYZ']);
});
