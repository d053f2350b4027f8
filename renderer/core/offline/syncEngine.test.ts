import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';
import type { SyncRefusedDetail } from './syncEngine';
import { device, openPage, type Page } from './testing/device';

let world: TestWorld;
let page: Page;
let nurse: SignedIn;
let refused: SyncRefusedDetail[];

beforeEach(async () => {
  world = await openWorld();
  nurse = await world.signIn('nurse');
  page = await openPage(world.settings);
  page.signIn(nurse);
  refused = [];
  page.listen('velto:sync-refused', detail => refused.push(detail));
});
afterEach(async () => {
  await device.clear();
  page.close();
  await world.close();
});

const patients = () => world.records('ehr', 'patients');
const sent = async () => (await world.requests('ehr')).filter(({ method }) => method !== 'GET');
const idOf = (answer: unknown) => (answer as { _id: string })._id;

async function offline<T>(work: () => Promise<T>): Promise<T> {
  await world.fail({ server: 'ehr', mode: 'down' });
  const result = await work();
  await world.heal();
  return result;
}

describe('a patient registered offline', () => {
  test('reaches the server with everything entered for it, in order, under its new identifier', async () => {
    const local = await offline(async () => {
      const id = idOf(await page.apiClient.post('/patients', { firstName: 'Ana', lastName: 'Kila' }));
      await page.apiClient.put(`/patients/${id}`, { phone: '1' });
      await page.apiClient.put(`/patients/${id}`, { phone: '2' });
      return id;
    });
    expect(local).toMatch(/^local_/);
    expect(page.getPendingCount('ehr')).toBe(3);

    expect(await page.processSyncQueue()).toEqual({ synced: 3, failed: 0, total: 3 });
    const [patient, ...others] = await patients();
    expect(others).toEqual([]);
    expect(patient).toMatchObject({ firstName: 'Ana', phone: '2', createdBy: nurse.user.id });
    expect(await page.getServerIdForLocalId(local)).toBe(patient!._id);
    expect(page.getPendingCount('ehr')).toBe(0);
    expect(page.localCache.getCollection('patients')).toMatchObject([
      { _id: patient!._id, phone: '2', _isLocal: false },
    ]);
  });
});
