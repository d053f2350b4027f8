/*
 * These tests pin down the rules by which tasks are offered, sorted, filtered, labelled and summed
 * up, each by feeding plain objects to the service functions and comparing the exact result. No
 * server or screen takes part. Whatever depends on the clock gets the fixed `NOW` and due times
 * counted from it by `after`, so the outcome doesn't change with the day of the run.
 */
import { expect, test } from 'vitest';
import type { ClinicalTask } from './clinicalTask';
import {
  allowedTaskActions,
  isTaskReasonTooShort,
  splitLateReasonFailures,
  summarizeBulkTaskResult,
  TASK_ASSIGNEE_ACTION_ORDER,
  taskErrorMessage,
} from './taskActions';
import { BOARD_COLUMNS, readTaskBoard } from './taskBoard';
import { dueRelativeText, overdueFirst, taskStatusOrDueText } from './taskDue';
import { fitsTaskQuery, isNurseTask } from './taskFilters';
import { taskShiftLabel } from './taskShift';
import { whyGiveOn } from './taskStatuses';

/**
 * Without a zone this is read as local time, while `after` writes UTC strings. Both stand for
 * exact moments, so the distances between them hold in whatever zone the tests run.
 */
const NOW = Date.parse('2026-03-05T10:00:00');
const after = (minutes: number) => new Date(NOW + minutes * 60_000).toISOString();

test('a state offers its steps in the order of whoever looks; the server may say otherwise', () => {
  const missed = { status: 'Missed' };
  expect(allowedTaskActions(missed, TASK_ASSIGNEE_ACTION_ORDER)).toEqual([
    'note',
    'reschedule',
    'requestReassignment',
    'skip',
  ]);
  // An empty list from the server counts as an answer: it isn't taken for a missing one and filled
  // with the steps of the state.
  expect(allowedTaskActions({ ...missed, allowedActions: [] })).toEqual([]);
  // A state that the rules don't know offers nothing instead of failing.
  expect(allowedTaskActions({ status: 'archived' })).toEqual([]);
  // Nobody may tick off a round of medicines without its doses, whatever the server offers.
  const round = { status: 'missed', medicationOrderIds: ['m'], allowedActions: ['complete', 'skip'] };
  expect(allowedTaskActions(round)).toEqual(['skip']);
  // One that somebody wrote by hand has no doses that would ever end it.
  expect(allowedTaskActions({ status: 'pending', type: 'medication' })).toContain('complete');
  // Spaces at the ends don't count: " too short  " has 12 characters but only 9 once trimmed, too
  // few to decline. For a hold, a single letter is enough.
  expect([isTaskReasonTooShort('decline', ' too short  '), isTaskReasonTooShort('hold', ' x ')]).toEqual([
    true,
    false,
  ]);
});

test('an open task that somebody wants to give on says why, until another person has it', () => {
  // The latest entry that asks or gives on decides. In the third case that is "reassigned", so the
  // older request is silent; in the second the request is still the latest, but the task is
  // closed.
  const asked = { action: 'request_reassignment', reason: 'I have six patients' };
  const why = (status: string, ...actionHistory: object[]) => whyGiveOn({ status, actionHistory });
  expect([
    why('pending', asked),
    why('completed', asked),
    why('pending', asked, { action: 'reassigned' }),
  ]).toEqual(['I have six patients', '', '']);
});

test('what became of several tasks is one true sentence', () => {
  const late = { code: 'LATE_REASON_REQUIRED' };
  // All three failures lack only a reason for being late, so they are split off to be asked about.
  // What remains is 4 - 3 = 1 task without a failure, which is why the sentence is a plain
  // success.
  const reply = { data: { requested: 4, failed: 3, errors: ['a', 'b', 'c'].map(id => ({ id, ...late })) } };
  const { lateIds, rest } = splitLateReasonFailures(reply);
  expect([lateIds, summarizeBulkTaskResult(rest, 'Marked done')]).toEqual([
    ['a', 'b', 'c'],
    { ok: true, message: 'Marked done 1 task.' },
  ]);
  // 5 asked for less 2 failed makes 3 done. Both failures have the same cause, and it is told
  // once.
  const errors = [{ error: 'It is closed' }, { error: 'It is closed' }];
  expect(summarizeBulkTaskResult({ requested: 5, failed: 2, errors }, 'Reassigned')).toEqual({
    ok: false,
    message: "Reassigned 3 of 5. 2 couldn't be: It is closed.",
  });
  // The server's message names a field and comes inside a list; the person reads a plain sentence
  // that keeps the limit of 10.
  const refusal = { data: { message: ['declineReason must be longer than or equal to 10 characters'] } };
  expect(taskErrorMessage(refusal, '')).toBe('The reason must be at least 10 characters.');
});

// The cases sit on the edges of rounding: half a minute late already reads 1m and not 0m, 90
// minutes late is still 1h, and 59.7 minutes ahead becomes "in 1h" rather than "in 60m".
test.each([
  [-0.5, '1m overdue'],
  [-90, '1h overdue'],
  [-25 * 60, '1d overdue'],
  [59.7, 'in 1h'],
  [30, 'in 30m'],
])('due in %d minutes reads "%s"', (minutes, text) => {
  expect(dueRelativeText(after(minutes), NOW)).toEqual({ label: text, overdue: minutes < 0 });
});

test('how a task ended takes the place of when it was due; a missed one stays late', () => {
  const due = { dueAt: after(-120) };
  // All three were due 120 minutes before `NOW`; only the missed one still says so. The capitals
  // of "NOTED" make no difference.
  const texts = [
    { ...due, status: 'completed', completedAt: '2026-03-05T09:00:00' },
    { ...due, status: 'NOTED' },
    { ...due, status: 'missed' },
  ].map(task => taskStatusOrDueText(task, NOW).label);
  expect(texts).toEqual(['Completed 5 Mar', 'Noted', '2h overdue']);
});

// 15:00 lies outside the morning for which the task was made, hence the addition. 02:00 on 6 March
// still belongs to the night that began on 5 March, so shift and date agree and nothing is added.
// Without a time the task's own shift is used, and without either the dash.
test.each([
  [{ dueAt: '2026-03-05T15:00:00', shiftType: 'morning', shiftDate: '2026-03-05' }, 'Afternoon (your time)'],
  [{ dueAt: '2026-03-06T02:00:00', shiftType: 'night', shiftDate: '2026-03-05' }, 'Night'],
  [{ shiftType: 'twilight' }, 'Twilight'],
  [{}, '—'],
])('the shift of %o reads "%s"', (task, label) => {
  expect(taskShiftLabel(task)).toBe(label);
});

test('a task made here stands in the lists to which it belongs, and in no other', () => {
  // It has no status, as a task made here may not, and must still be found among the pending ones.
  // Its "normal" priority has to match "medium".
  const task = {
    assignedToId: 'anna',
    dueDate: after(60),
    priority: 'normal',
    wardId: 'w1',
    title: 'Dressing',
  };
  const fits = (query: object) => fitsTaskQuery(task, query, NOW);
  const belongs = [
    { assigneeId: 'anna', status: 'pending,missed' },
    { dueWithinHours: 2 },
    { priority: 'medium' },
  ];
  // Each query fails on one condition alone: another person, a due time still 60 minutes ahead,
  // somebody assigned, a ward present.
  const doesNot = [{ assigneeId: 'ruth' }, { overdue: true }, { unassignedOnly: true }, { wardId: 'none' }];
  expect(belongs.map(fits)).toEqual([true, true, true]);
  // The title holds "dressing" but nothing holds "kila": one matching word isn't enough.
  expect([...doesNot, { search: 'dressing kila' }].map(fits)).toEqual([false, false, false, false, false]);
});

test('a nurse takes along what she has begun, not what was planned for another shift', () => {
  const yesterday = { assigneeId: 'anna', shiftDate: '2026-03-04', shiftType: 'morning' };
  const shift = { shiftDate: '2026-03-05', shiftType: 'morning' };
  // The first two go along whatever the shift. Pending and completed ones would count only in
  // their own shift, and cancelled ones in none.
  const states = ['in_progress', 'on_hold', 'pending', 'completed', 'cancelled'];
  const hers = states.filter(status => isNurseTask({ ...yesterday, status }, 'anna', shift));
  expect(hers).toEqual(['in_progress', 'on_hold']);
  expect(isNurseTask({ assigneeId: 'ruth', status: 'in_progress' }, 'anna', shift)).toBe(false);
});

test('a board is read from a list, from columns, and from both without anybody standing there twice', () => {
  const task = (_id: string, status: string): ClinicalTask => ({ _id, status });
  const sizes = (answer: unknown) => {
    const board = readTaskBoard(answer);
    return BOARD_COLUMNS.map(({ id }) => [board[id].tasks.length, board[id].count]);
  };
  // A status that fits no column puts the task into the first one, so that it can't vanish from
  // the board.
  const [a, b] = [task('a', 'pending'), task('b', 'who knows')];
  expect(sizes([a, b])[0]).toEqual([2, 2]);
  // Task a stands both in its column and in the loose list but is shown once; b is added, which
  // lifts the count from 40 to 41. The count may exceed the tasks at hand, and a column may also
  // be a bare list.
  expect(sizes({ data: { todo: { tasks: [a], count: 40 }, in_progress: [], tasks: [a, b] } })).toEqual([
    [2, 41],
    [0, 0],
    [0, 0],
    [0, 0],
    [0, 0],
  ]);
  expect(() => readTaskBoard({ success: true })).toThrow();
  // An empty list that only means "never stored on this device" must not pass for an empty board.
  expect(() => readTaskBoard({ data: [], _offlineCache: true, _notCached: true })).toThrow(/no copy/);
});

test('what is late stands on top, what has ended below', () => {
  const task = (title: string, minutes: number, status = 'pending') => ({
    title,
    dueAt: after(minutes),
    status,
  });
  // Late ones come first, the longest overdue on top (-60 before -20), then the coming ones by
  // time. Ended ones go last, however early they were due: -300 stands before -500 here.
  const tasks = [
    task('tomorrow', 1440),
    task('done', -300, 'completed'),
    task('late', -20),
    task('soon', 30),
    task('later still', -60),
    task('declined', -500, 'declined'),
  ];
  expect(overdueFirst(tasks, NOW).map(({ title }) => title)).toEqual([
    ...['later still', 'late', 'soon', 'tomorrow', 'done', 'declined'],
  ]);
});
