/*
 * Runs the provider service against a test server, first reachable and then down, and searches
 * what the device has stored. The steps of the one test depend on their order, as each works on
 * the provider and the copies left by the one before.
 */
import { beforeEach, expect, test } from 'vitest';
import { db } from '#core/offline/database';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { diagnosticsProvidersService, type ProviderDraft } from './diagnosticsProvidersService';

const { listProviders, updateProvider } = diagnosticsProvidersService;
let world: TestWorld;

beforeEach(async () => {
  ({ world } = await startWork('admin'));
});

test('a provider changed without a connection still signs in as it did, and its key stays off the device', async () => {
  const [{ id = '' } = {}] = await listProviders();
  const provider: ProviderDraft = {
    name: 'Port Imaging',
    providerType: 'imaging',
    status: 'active',
    veltoConnected: false,
    endpoints: [],
    credentials: { authType: 'api_key' },
  };
  await updateProvider(id, { ...provider, credentials: { authType: 'api_key', secret: 'key-4711' } });
  await listProviders();

  // With the server down, a change that carries only authType can wait on the device; any other
  // credential sets noOffline, so that call must reject.
  await world.fail({ server: 'ehr', mode: 'down' });
  await updateProvider(id, { ...provider, name: 'Harbour Imaging' });
  const changed = (await listProviders()).find(each => each.id === id);
  expect(changed).toMatchObject({ name: 'Harbour Imaging', credentials: [{ authType: 'api_key' }] });
  const withKey = { ...provider, credentials: { authType: 'api_key', secret: 'key-4712' } };
  await expect(updateProvider(id, withKey)).rejects.toThrow();
  const texts = Array.from({ length: localStorage.length }, (_, at) =>
    localStorage.getItem(localStorage.key(at) ?? ''),
  );
  const kept = await Promise.all(db.tables.map(table => table.toArray()));
  // Finding the new name shows that the search reaches the waiting change; otherwise the absent
  // key would prove nothing.
  expect(JSON.stringify([texts, kept])).toContain('Harbour Imaging');
  // Both key-4711 and key-4712 begin this way.
  expect(JSON.stringify([texts, kept])).not.toContain('key-47');
});
