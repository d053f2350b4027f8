/*
 * Tests the tasks service against a simulated server whose connection can be cut and healed. Most
 * tests follow one path: put tasks on the server, cut the line, act, heal, sync, then compare what
 * the server holds with what is still queued. The order matters, because what is put on the server
 * between the cut and the sync plays the part of what others did meanwhile.
 */
import { beforeEach, expect, test } from 'vitest';
import { apiClient } from '#core/http/apiClient';
import { type Fields, idOf } from '#core/kit/answers';
import { NetworkAvailabilityMonitor } from '#core/offline/availability';
import { db } from '#core/offline/database';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { clinicalTasksService } from './clinicalTasksService';
import { runTaskAction, splitLateReasonFailures, summarizeBulkTaskResult } from './taskActions';

let world: TestWorld;
let nurse: Awaited<ReturnType<typeof startWork>>;

// Each test gets a new world and nurse, without sample data, so the exact lists below hold nothing
// but what the test puts there.
beforeEach(async () => {
  nurse = await startWork('nurse', { sample: false });
  world = nurse.world;
});

/**
 * One hour ahead, so a task does not fall due while a test runs.
 */
const later = new Date(Date.now() + 3_600_000).toISOString();
/**
 * The id doubles as title, which lets tasks made here be compared by title with one created
 * offline.
 */
const own = (_id: string, status = 'pending') => ({
  _id,
  title: _id,
  status,
  dueAt: later,
  assigneeId: nurse.user.id,
  facilityId: nurse.facilityId,
});
/**
 * Sorted, so the tests do not depend on the order of the list.
 */
const titles = async (query: object) =>
  (await clinicalTasksService.getAll(query)).rows.map(task => task.title).sort();
const cut = () => world.fail({ server: 'ehr', mode: 'down' });

test('lists follow what is done without a connection, and so does the server afterwards', async () => {
  await world.put('ehr', 'clinical-tasks', [own('a'), own('b'), own('c', 'in_progress')]);
  const open = { assigneeId: nurse.user.id, status: 'pending,in_progress' };
  const done = { assigneeId: nurse.user.id, status: 'completed' };
  expect([await titles(open), await titles(done)]).toEqual([['a', 'b', 'c'], []]);

  await cut();
  const task = { title: 'd', assignedToId: nurse.user.id, dueDate: later };
  await clinicalTasksService.create(task);
  await clinicalTasksService.complete('c', { completedAt: new Date().toISOString() });
  await clinicalTasksService.bulkReassign({ taskIds: ['a'], newAssigneeId: 'ruth' });
  // `a` went to someone else, `c` is completed and `d` is new, which leaves `b` and `d` although
  // the server has heard of none of it.
  expect(await titles(open)).toEqual(['b', 'd']);

  await world.heal();
  await apiClient.syncPending({ force: true });
  const held = await world.records('ehr', 'clinical-tasks');
  expect(held.find(each => each._id === 'c')?.status).toBe('completed');
  // Exactly one `d`: the sync must neither lose the task created offline nor create it twice.
  expect(held.filter(each => each.title === 'd')).toHaveLength(1);
});

test('tasks that were done together are not done once more because the answer was lost', async () => {
  await world.put('ehr', 'clinical-tasks', [own('a'), own('b')]);
  // Cuts a single bulk request, so a second attempt gets through.
  await world.fail({ server: 'ehr', mode: 'cut', path: '/clinical-tasks/bulk', times: 1 });
  const reply = await clinicalTasksService.bulkReschedule({ taskIds: ['a', 'b'], newDueDate: later });
  expect(summarizeBulkTaskResult(reply, 'Rescheduled').message).toBe('Rescheduled 2 tasks.');
  const held = await world.records<Fields>('ehr', 'clinical-tasks');
  // One entry per task shows that the work was done once; a repeated reschedule would have left
  // two.
  expect(held.map(task => (task.rescheduleHistory as unknown[]).length)).toEqual([1, 1]);
  expect(await db.syncQueue.count()).toBe(0);
});

test('a missed task is not marked as done without a reason, also where the server can’t ask for it', async () => {
  await world.put('ehr', 'clinical-tasks', [own('a'), own('late', 'missed')]);
  await cut();
  // The second argument names the tasks known to be missed, since the server is down and cannot
  // refuse them itself.
  const reply = await clinicalTasksService.bulkComplete({ taskIds: ['a', 'late'] }, { missed: ['late'] });
  expect(splitLateReasonFailures(reply).lateIds).toEqual(['late']);
  // `late` must not reach the queue, or it would be completed later without its reason.
  expect((await db.syncQueue.toArray()).map(row => row.itemId)).toEqual(['a']);
});

test('what was done in time without a connection counts as done, though the server took it for missed', async () => {
  await world.put('ehr', 'clinical-tasks', [own('a')]);
  await cut();
  // Has the connection checked right away, so the action below meets a known outage.
  await NetworkAvailabilityMonitor.forceCheck();
  await runTaskAction('complete', 'a');
  await world.heal();
  await NetworkAvailabilityMonitor.forceCheck();
  // Put before the sync, so the queued completion finds the task already marked as missed.
  await world.put('ehr', 'clinical-tasks', [own('a', 'missed')]);
  await apiClient.syncPending({ force: true });
  const held = await world.records('ehr', 'clinical-tasks');
  const done = held.find(each => each._id === 'a');
  expect([done?.status, done?.completedLate]).toEqual(['completed', undefined]);
});

test('a nurse’s tasks: the next way is tried, and not knowing is no empty list', async () => {
  await world.put('ehr', 'clinical-tasks', [own('a'), { ...own('other'), assigneeId: 'ruth' }]);
  const ask = () => clinicalTasksService.getNurseActiveTasks(nurse.user.id, {});
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/clinical-tasks/nurse-active' });
  // The first path fails and the general list answers; the task of `ruth` must not slip in on that
  // way.
  expect((await ask()).map(idOf)).toEqual(['a']);
  // Now both ways fail, and the call has to reject: an empty list would tell the nurse that there
  // is nothing to do.
  await world.fail({ server: 'ehr', mode: 'status', status: 500, path: '/clinical-tasks' });
  await expect(ask()).rejects.toThrow();
});

test('a task held without a connection tells when, though the server hears of it later', async () => {
  await world.put('ehr', 'clinical-tasks', [own('a', 'in_progress')]);
  await cut();
  await NetworkAvailabilityMonitor.forceCheck();
  await runTaskAction('hold', 'a', { reason: 'Patient in theatre' });
  await world.heal();
  await NetworkAvailabilityMonitor.forceCheck();
  await apiClient.syncPending({ force: true });
  const [held] = await world.records<Fields>('ehr', 'clinical-tasks');
  // The time is written into the reason itself, so it survives a sync that comes later than the
  // hold.
  expect(held?.holdHistory).toMatchObject([
    { reason: expect.stringMatching(/^Patient in theatre \(put on hold \d+ \w+ \d{4}, \d\d:\d\d\)$/) },
  ]);
});

test('whoever has begun or skipped a task meanwhile keeps it, though it was given away without a connection before', async () => {
  await world.put('ehr', 'clinical-tasks', [own('a'), own('b'), own('c'), own('d')]);
  // Read while the line is up and passed along with the reassignment as the tasks' state before
  // it.
  const { rows } = await clinicalTasksService.getAll({});
  const newAssigneeId = (await world.signIn('headnurse')).user.id;
  await cut();
  await clinicalTasksService.bulkReassign({ taskIds: ['a', 'b', 'c', 'd'], newAssigneeId }, {}, rows);
  await world.heal();
  await world.put('ehr', 'clinical-tasks', [
    { _id: 'a', status: 'in_progress', startedAt: new Date().toISOString() },
    { _id: 'c', status: 'missed' },
    { _id: 'd', status: 'skipped' },
  ]);
  await apiClient.syncPending({ force: true });
  const held = await world.records<Fields>('ehr', 'clinical-tasks');
  const theirs = held.filter(task => task.assigneeId === newAssigneeId).map(task => task._id);
  // `b` is unchanged and `c` was merely missed, which is nobody's work, so both change hands. `a`
  // was begun and `d` skipped, so they stay.
  expect(theirs).toEqual(['b', 'c']);
  // The two refused reassignments remain in the queue and are not dropped silently.
  expect((await db.syncQueue.toArray()).map(row => row.itemId)).toEqual(['a', 'd']);
});
