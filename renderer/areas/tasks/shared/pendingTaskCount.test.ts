/*
 * Runs the badge count against a test world: tasks go into its 'ehr' server, a change is
 * announced, and the reported numbers are gathered in an array. The tests lean on what outlives a
 * stopped watcher: the shared snapshot, the mark of an opened tasks screen and the seen ids in
 * local storage.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { emitDataChanged } from '#core/events/dataChanged';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork, workAs } from '#ui/testing/startWork';
import { watchPendingTasks } from './pendingTaskCount';
import { taskSeenState } from './taskSeenState';

let world: TestWorld;
let person: Awaited<ReturnType<typeof workAs>>;
let stop = () => {};

beforeEach(async () => {
  const work = await startWork('nurse', { sample: false });
  world = work.world;
  person = work;
});
afterEach(() => stop());

/**
 * JSON drops the undefined role, so the given list alone decides whether this person has tasks.
 */
const holds = (...roles: string[]) =>
  localStorage.setItem('velto_auth_user', JSON.stringify({ ...person.user, roles, role: undefined }));
const givesTasks = (...ids: string[]) =>
  world.put(
    'ehr',
    'clinical-tasks',
    ids.map(_id => ({
      _id,
      title: 'Turn the patient',
      status: 'pending',
      assigneeId: person.user.id,
      facilityId: person.facilityId,
    })),
  );
function watch(): number[] {
  const counts: number[] = [];
  stop = watchPendingTasks(count => counts.push(count));
  return counts;
}

test('opening the tasks clears the badge; only what comes later counts again', async () => {
  holds('Head_Nurse', 'user');
  await givesTasks('a', 'b');
  const counts = watch();
  await vi.waitFor(() => expect(counts.at(-1)).toBe(2));
  taskSeenState.markTasksScreenOpened();
  expect(counts.at(-1)).toBe(0);

  await givesTasks('c');
  emitDataChanged('clinical-tasks');
  await vi.waitFor(() => expect(counts.at(-1)).toBe(1));

  stop();
  // The next screen's frame begins with the same number.
  const next = watch();
  // Exactly one number, and at once: the kept snapshot is under 8 seconds old, so it is counted
  // again and not fetched.
  expect(next).toEqual([1]);
});

test('whoever goes to the tasks at once has seen them, also where the frame comes after its screen', async () => {
  person = await workAs(world, 'doctor');
  holds('Doctor');
  await givesTasks('a', 'b');
  taskSeenState.markTasksScreenOpened();
  const counts = watch();
  // Waits for the seen ids, because a count of 0 is reported before the fetch too and would prove
  // nothing.
  await vi.waitFor(() => expect(taskSeenState.getBadgeSeenTaskIds().size).toBe(2));
  await givesTasks('c');
  emitDataChanged('clinical-tasks');
  await vi.waitFor(() => expect(counts.at(-1)).toBe(1));
  // The two first tasks never showed up as a 2, not even briefly.
  expect(Math.max(...counts)).toBe(1);
  stop();
  taskSeenState.markTasksScreenOpened();
  // No watcher ran when the screen opened; the module's own listener marked the task.
  expect(watch()).toEqual([0]);
});

test('people without clinical work are not asked for', async () => {
  holds('Pharmacist');
  await givesTasks('a');
  expect(watch()).toEqual([0]);
  expect((await world.requests('ehr')).filter(({ path }) => path.includes('clinical-tasks'))).toEqual([]);
});
