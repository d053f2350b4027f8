/*
 * Pins down the rules for a nurse's task list: which tasks are hers, which count for a shift, how
 * foreign words and duplicate copies are merged, and how the figures and the button labels follow.
 * Two further tests cover the cache that holds local changes over stale answers, and the names of
 * those still waiting in a medicine round. Times are passed in or fixed, so no result depends on
 * when the tests run.
 */
import { expect, test } from 'vitest';
import type { ShiftBed } from '../services/activeShift';
import {
  countsIn,
  isHerTask,
  normalizeTaskStatus,
  normalizeTaskType,
  summarizeTasks,
  taskSmartAction,
  uniqueTasks,
} from './nurseTasks';
import { waitingInRound } from './rounds';
import { createTaskPatchCache } from './taskPatchCache';

const hers = { ids: new Set(['anna']), patients: new Set(['p1']), wardId: 'w1' };

// An assignee decides first, so Ben's task is not hers even with her role or patient. Next the
// patient outweighs the ward: p9 in her own ward is not hers, while a task with only the ward is.
// Ids match regardless of case, as P1 shows.
test.each([
  [{ assigneeId: 'anna' }, true],
  [{ assigneeId: 'ben', role: 'Nurse', patientId: 'p1' }, false],
  [{ assignedTo: { id: 'ben' }, patientId: 'p1' }, false],
  [{ role: 'Nursing' }, true],
  [{ patientId: 'P1' }, true],
  [{ patientId: 'p9', wardId: 'w1' }, false],
  [{ wardId: 'w1' }, true],
  [{ wardId: 'w2' }, false],
])('%o is hers: %s', (task, expected) => {
  expect(isHerTask(task, hers)).toBe(expected);
});

test('what nobody has is not hidden while nobody knows whose the patients are', () => {
  // Null means that the patients are not known, unlike an empty set, which would mean that she has
  // none.
  const unsure = { ...hers, patients: null };
  expect(isHerTask({ patientId: 'p9' }, unsure)).toBe(true);
  expect(isHerTask({ patientId: 'p9', assigneeId: 'ben' }, unsure)).toBe(false);
});

test('what belongs to no shift stays until it is done, and counts for the shift in which it was', () => {
  const shift = { shiftDate: '2026-03-05', shiftType: 'night' } as const;
  // The pair is day and hour in local time, and month 2 is March because months count from zero.
  const doneAt = (...time: [number, number]) => ({
    status: 'completed',
    completedAt: new Date(2026, 2, ...time).toISOString(),
  });
  const tasks = [doneAt(6, 5), doneAt(5, 21), { status: 'pending' }, { ...doneAt(5, 21), ...shift }];
  // For the night of 5 March, 05:00 on the 6th falls within the shift and 21:00 on the 5th does
  // not. The last task has that same early time but names the shift itself, and that decides. The
  // pending one has no completion time and stays.
  expect(tasks.map(task => countsIn(shift, task))).toEqual([true, false, true, true]);
});

test('words of servers are read, and of two copies the further one counts', () => {
  // Unknown words and a missing status fall back to pending, so such a task remains visible as
  // open work.
  expect(['Overdue', 'done', 'in progress', 'whatever', undefined].map(normalizeTaskStatus)).toEqual(
    'missed completed in_progress pending pending'.split(' '),
  );
  expect(['Medication round', 'IV fluids', 'Wound dressing', ''].map(normalizeTaskType)).toEqual([
    'medication',
    'iv_update',
    'wound_care',
    'custom',
  ]);
  // The copies match although one carries _id and the other id. "done" is further along than
  // "pending" and wins, yet the title is kept from the other copy; the entry without an id is
  // dropped.
  const copies = [
    { _id: 'a', status: 'done' },
    { id: 'a', status: 'pending', title: 'New' },
    { title: 'Lost' },
  ];
  expect(uniqueTasks(copies)).toMatchObject([{ _id: 'a', status: 'completed', title: 'New' }]);
});

test('a missed task is overdue until somebody has dealt with it', () => {
  // Minutes from the epoch, to be compared with a present of minute 100.
  const at = (minutes: number) => new Date(minutes * 60_000).toISOString();
  const tasks = [
    { status: 'missed', dueAt: at(10) },
    { status: 'pending', dueAt: at(200), priority: 'STAT' },
    { status: 'completed', dueAt: at(10), type: 'medication' },
    { status: 'noted', dueAt: at(10) },
  ];
  // Of the three tasks due at minute 10 only the missed one is overdue, since the others are
  // completed or noted. The STAT task at minute 200 is both critical and upcoming, and the
  // medication counts although it is completed.
  expect(summarizeTasks(tasks, 100 * 60_000)).toEqual({
    assigned: 4,
    critical: 1,
    overdue: 1,
    upcoming: 1,
    medication: 1,
    completed: 1,
  });
});

// Logging vitals needs a patient, and without one the label falls back to "Open Action". Linked
// medication orders lead to the MAR even when the type is custom.
test.each([
  [{ type: 'vitals', patientId: 'p' }, 'card', 'Log Vitals'],
  [{ type: 'vitals' }, 'card', 'Open Action'],
  [{ type: 'custom', medicationOrderIds: ['m'], patientId: 'p' }, 'drawer', 'Open MAR'],
  [{ type: 'hygiene' }, 'card', 'Mark Complete'],
  [{ type: 'custom' }, 'drawer', 'Mark Complete'],
] as const)('one press on %o from the %s: %s', (task, from, label) => {
  expect(taskSmartAction(task, from).label).toBe(label);
});

test('a change shows until the server has it, and no longer than half a minute', () => {
  // The clock is a variable, so the test can pass the half minute without waiting.
  let now = 0;
  const cache = createTaskPatchCache(30_000, () => now);
  cache.remember('a', { status: 'completed' });
  cache.remember('b', { status: 'on_hold' });
  const stale = [
    { _id: 'a', status: 'pending' },
    { _id: 'b', status: 'on_hold' },
  ];
  // The server already agrees about b, so apply forgets that change and only a is left in the
  // cache.
  expect(cache.apply(stale).map(task => task.status)).toEqual(['completed', 'on_hold']);
  expect(cache.size).toBe(1);
  // One millisecond past the limit the server's word counts again, even though it still
  // contradicts the change.
  now = 30_001;
  expect(cache.apply(stale)[0]!.status).toBe('pending');
});

test('a medicine round names whoever still waits for a dose of it', () => {
  // Only the fields that waitingInRound needs are filled in, hence the cast through unknown.
  const bed = (bedNumber: string, nextDoseAt?: string) =>
    ({ bedNumber, patientId: bedNumber, patientName: 'Mary', nextDoseAt }) as unknown as ShiftBed;
  // A1 has its next dose at the time of the round and still waits. The next dose of A2 comes two
  // hours later and A3 has none, so neither is named, and a completed round names nobody.
  const beds = [bed('A1', '2026-03-05T20:00:00Z'), bed('A2', '2026-03-05T22:00:00Z'), bed('A3')];
  const round = { _id: 'r', medicationOrderIds: ['m'], dueAt: '2026-03-05T20:00:00Z' };
  expect(waitingInRound(round, beds)).toEqual(['A1 Mary']);
  expect(waitingInRound({ ...round, status: 'completed' }, beds)).toEqual([]);
});
