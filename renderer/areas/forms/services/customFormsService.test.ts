import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MemoryStorage } from '#core/cache/memoryStorage';
import { applySettings } from '#core/config/settings';
import { setAuthToken } from '#core/http/request';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import { customFormsService } from './customFormsService';
import { defineForm } from './formDefinition';

let world: TestWorld;

beforeEach(async () => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  world = await openWorld();
  applySettings(world.settings);
  const { token, facilityId, user } = await world.signIn('nurse');
  setAuthToken(token);
  localStorage.setItem('velto_facility_id', facilityId);
  localStorage.setItem('velto_auth_user', JSON.stringify(user));
  const skin = defineForm({
    formCode: 'CF_SKIN',
    formName: 'Skin check',
    sections: [{ key: 's', title: 'Skin', fields: [{ code: 'skin', label: 'Skin', type: 'text' }] }],
  });
  const form = { _id: 'skin', formCode: 'CF_SKIN', name: 'Skin check', status: 'active', currentVersion: 1 };
  await world.put('ehr', 'custom-forms', [{ ...form, versions: [skin], placements: [], facilityId }]);
  await world.put('ehr', 'patients', [{ _id: 'cleo', firstName: 'Cleo', lastName: 'Lowe', facilityId }]);
});
afterEach(() => world.close());

test('an entry whose answer was lost stands once in the list, though the server has it and this device too', async () => {
  await world.fail({ server: 'ehr', mode: 'cut', method: 'POST' });
  const entry = await customFormsService.record(
    'CF_SKIN',
    { patientId: 'cleo', data: { skin: 'Whole' } },
    'Skin check',
  );
  expect(await world.records('ehr', 'custom-form-entries')).toHaveLength(1);
  expect(await customFormsService.patientEntries('cleo')).toHaveLength(1);
  await customFormsService.sign('CF_SKIN', entry.id);
  expect(await customFormsService.patientEntries('cleo')).toMatchObject([{ isSigned: true }]);
});
