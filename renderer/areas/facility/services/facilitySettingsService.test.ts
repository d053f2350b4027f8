import 'fake-indexeddb/auto';
import { expect, onTestFinished, test, vi } from 'vitest';
import { MemoryStorage } from '#core/cache/memoryStorage';
import { applySettings } from '#core/config/settings';
import { openWorld } from '#servers/kit/testWorld';
import { facilitySettingsService } from './facilitySettingsService';

test.each([
  ['its own record', { laboratory: { _id: 'l2', name: 'Coast Laboratory' } }, 'Coast Laboratory'],
  ['an identifier beside that of the setting', { _id: 'setting', laboratoryId: 'l1' }, 'Central Laboratory'],
  ['a laboratory that no list holds', { laboratoryId: 'gone' }, undefined],
])('the default laboratory is named by %s', async (_, body, name) => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  const world = await openWorld();
  onTestFinished(async () => {
    await world.close();
  });
  applySettings(world.settings);
  const answers = { mode: 'status', status: 200 } as const;
  await world.fail({ ...answers, server: 'ehr', path: 'default-laboratory', body });
  const results = [{ id: 'l1', name: 'Central Laboratory' }, { id: 'l3' }];
  await world.fail({ ...answers, server: 'lis', path: 'all-list', body: { data: { results } } });
  expect((await facilitySettingsService.getDefaultLaboratory('f1'))?.name).toBe(name);
});
