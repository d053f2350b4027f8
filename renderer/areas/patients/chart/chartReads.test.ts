import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';
import { clinicalFormsService } from '#areas/forms/services/clinicalFormsService';
import { localCache } from '#core/cache/localCache';
import { MemoryStorage } from '#core/cache/memoryStorage';
import { applySettings } from '#core/config/settings';
import { setApiFacilityIdGetter, setAuthToken } from '#core/http/request';
import { openWorld } from '#servers/kit/testWorld';
import { patientService } from '../services/patientService';
import { loadNotes } from './chartReads';

test('what doctors write on the continuation sheet stands among the notes, and notes that failed are not "none"', async () => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  const world = await openWorld({ sample: true });
  applySettings(world.settings);
  const { token, facilityId } = await world.signIn('doctor');
  setAuthToken(token);
  setApiFacilityIdGetter(() => facilityId);
  localCache.setFacilityIdGetter(() => facilityId);
  const patientId = (await patientService.getAll({ limit: 1 })).rows[0]!._id;

  const entry = { content: 'Less breathless', authorDesignation: 'Physician' };
  await clinicalFormsService.addEntry('CONTINUATION_SHEET', { patientId, ...entry });
  const { rows, isPartial } = await loadNotes(patientId);
  expect(rows[0]).toMatchObject({
    note: 'Less breathless',
    authorName: expect.stringContaining('Daniel Okuk · continuation sheet'),
  });
  expect(isPartial).toBe(false);

  await world.fail({ mode: 'status', status: 500, path: '/notes' });
  await expect(loadNotes(patientId)).rejects.toMatchObject({ status: 500 });
  await world.close();
});
