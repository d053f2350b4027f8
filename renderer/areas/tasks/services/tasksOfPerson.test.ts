/*
 * Runs `tasksOfPerson` against a test world in which one open task lies behind a long row of
 * finished ones, to prove that a cut list doesn't hide it.
 */
import { expect, test } from 'vitest';
import { startWork } from '#ui/testing/startWork';
import { OPEN_TASK_STATUSES } from './taskStatuses';
import { tasksOfPerson } from './tasksOfPerson';

test('what somebody has still to do is found behind all that they did long ago', async () => {
  const { world, facilityId, user } = await startWork('doctor', { sample: false });
  const task = (_id: string, status: string, dueAt: string) => ({
    _id,
    status,
    dueAt,
    title: _id,
    assigneeId: user.id,
    facilityId,
  });
  // 120 finished tasks are more than the 100 that `readAllTasks` asks for at once.
  await world.put('ehr', 'clinical-tasks', [
    ...Array.from({ length: 120 }, (_, at) => task(`done ${at}`, 'completed', '2020-01-01T08:00:00.000Z')),
    task('sign the letter', 'pending', '2031-01-01T08:00:00.000Z'),
  ]);
  const found = await tasksOfPerson(String(user.id), undefined, OPEN_TASK_STATUSES.join(','));
  expect(found.map(({ title }) => title)).toContain('sign the letter');
});
