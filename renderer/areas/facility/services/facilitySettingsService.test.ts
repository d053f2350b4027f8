/*
 * Feeds `getDefaultLaboratory` canned answers and checks the name it returns: from the laboratory
 * in the answer, from the full list by `laboratoryId`, or none when the list lacks that
 * identifier.
 */
import { expect, test } from 'vitest';
import { startPage } from '#ui/testing/startWork';
import { facilitySettingsService } from './facilitySettingsService';

test.each([
  ['its own record', { laboratory: { _id: 'l2', name: 'Coast Laboratory' } }, 'Coast Laboratory'],
  ['an identifier beside that of the setting', { _id: 'setting', laboratoryId: 'l1' }, 'Central Laboratory'],
  ['a laboratory that no list holds', { laboratoryId: 'gone' }, undefined],
])('the default laboratory is named by %s', async (_, body, name) => {
  const world = await startPage({ sample: false });
  const answers = { mode: 'status', status: 200 } as const;
  await world.fail({ ...answers, server: 'ehr', path: 'default-laboratory', body });
  // `l3` has no name, so it is dropped before the search and only `l1` can match.
  const results = [{ id: 'l1', name: 'Central Laboratory' }, { id: 'l3' }];
  await world.fail({ ...answers, server: 'lis', path: 'all-list', body: { data: { results } } });
  expect((await facilitySettingsService.getDefaultLaboratory('f1'))?.name).toBe(name);
});
