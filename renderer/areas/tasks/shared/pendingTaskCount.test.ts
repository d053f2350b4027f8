import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MemoryStorage } from '#core/cache/memoryStorage';
import { applySettings } from '#core/config/settings';
import { emitDataChanged } from '#core/events/dataChanged';
import { setAuthToken } from '#core/http/request';
import { openWorld, type SignedIn, type TestWorld } from '#servers/kit/testWorld';
import { watchPendingTasks } from './pendingTaskCount';
import { taskSeenState } from './taskSeenState';

let world: TestWorld;
let person: SignedIn;
let stop = () => {};

beforeEach(async () => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  world = await openWorld();
  applySettings(world.settings);
  person = await world.signIn('nurse');
  setAuthToken(person.token);
});
afterEach(() => {
  stop();
  return world.close();
});

const workAs = (...roles: string[]) =>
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
  workAs('Head_Nurse', 'user');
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
  expect(next).toEqual([1]);
});

test('whoever goes to the tasks at once has seen them, also where the frame comes after its screen', async () => {
  person = await world.signIn('doctor');
  setAuthToken(person.token);
  workAs('Doctor');
  await givesTasks('a', 'b');
  taskSeenState.markTasksScreenOpened();
  const counts = watch();
  await vi.waitFor(() => expect(taskSeenState.getBadgeSeenTaskIds().size).toBe(2));
  await givesTasks('c');
  emitDataChanged('clinical-tasks');
  await vi.waitFor(() => expect(counts.at(-1)).toBe(1));
  expect(Math.max(...counts)).toBe(1);
  stop();
  taskSeenState.markTasksScreenOpened();
  expect(watch()).toEqual([0]);
});

test('people without clinical work are not asked for', async () => {
  workAs('Pharmacist');
  await givesTasks('a');
  expect(watch()).toEqual([0]);
  expect((await world.requests('ehr')).filter(({ path }) => path.includes('clinical-tasks'))).toEqual([]);
});
