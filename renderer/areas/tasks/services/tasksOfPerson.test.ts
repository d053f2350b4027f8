import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';
import { MemoryStorage } from '#core/cache/memoryStorage';
import { applySettings } from '#core/config/settings';
import { setAuthToken } from '#core/http/request';
import { openWorld } from '#servers/kit/testWorld';
import { OPEN_TASK_STATUSES } from './taskStatuses';
import { tasksOfPerson } from './tasksOfPerson';

test('what somebody has still to do is found behind all that they did long ago', async () => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  const world = await openWorld();
  applySettings(world.settings);
  const { token, facilityId, user } = await world.signIn('doctor');
  setAuthToken(token);
  localStorage.setItem('velto_facility_id', facilityId);
  const task = (_id: string, status: string, dueAt: string) => ({
    _id,
    status,
    dueAt,
    title: _id,
    assigneeId: user.id,
    facilityId,
  });
  await world.put('ehr', 'clinical-tasks', [
    ...Array.from({ length: 120 }, (_, at) => task(`done ${at}`, 'completed', '2020-01-01T08:00:00.000Z')),
    task('sign the letter', 'pending', '2031-01-01T08:00:00.000Z'),
  ]);
  const found = await tasksOfPerson(String(user.id), undefined, OPEN_TASK_STATUSES.join(','));
  expect(found.map(({ title }) => title)).toContain('sign the letter');
  await world.close();
});
