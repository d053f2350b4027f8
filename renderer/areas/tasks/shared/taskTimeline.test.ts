/*
 * Feeds small hand-made tasks to the timeline builder and compares the titles, details, notes'
 * authors and order that come out. Where snoozing matters, "now" is fixed at 12 o'clock, so the
 * results do not hang on the day of the run.
 */
import { expect, test } from 'vitest';
import type { ClinicalTask } from '../services/clinicalTask';
import { buildTaskTimeline } from './taskTimeline';

const at = (hour: number) => `2026-03-05T${String(hour).padStart(2, '0')}:00:00`;
const titles = (task: ClinicalTask) => buildTaskTimeline(task, Date.parse(at(12))).map(event => event.title);

test('the history runs in order, each event once, and leaves out what is over', () => {
  const holds = [
    { heldAt: at(9), resumedAt: at(10) },
    { heldAt: at(11), reason: 'In theatre' },
  ];
  // The start at 7 lies before the making at 8, yet 'Created' leads. The hold list outranks
  // blockedAt, which would repeat the hold of 11, and a snooze until 11 is over by 12.
  const task = {
    createdAt: at(8),
    startedAt: at(7),
    holdHistory: holds,
    blockedAt: at(11),
    snoozeUntil: at(11),
  };
  expect(titles(task)).toEqual(['Created', 'Started', 'Put on hold', 'Resumed', 'Put on hold']);
  expect(titles({ blockedAt: at(9), snoozeUntil: at(13) })).toEqual(['Put on hold', 'Snoozed until']);
});

test('a declined task tells why, from its history or from itself', () => {
  const declined = { status: 'declined', declineReason: 'Not my patient', updatedAt: at(9) };
  // The history and the task's own fields tell of the same refusal; one event must come of it.
  const history = [{ action: 'declined', at: at(9), reason: 'Not my patient' }];
  expect([titles(declined), titles({ ...declined, actionHistory: history })]).toEqual([
    ['Declined'],
    ['Declined'],
  ]);
});

test('what was begun without a connection and reached the server after its end says whose time it shows', () => {
  const events = buildTaskTimeline({ startedAt: at(11), completedAt: at(10) }, Date.parse(at(12)));
  expect(events.map(({ title, detail }) => [title, detail || ''])).toEqual([
    ['Completed', ''],
    ['Started', 'when the server heard of it'],
  ]);
});

test('notes that the server lists stand in the history with their author', () => {
  const notes = [
    { text: 'Patient in theatre', createdAt: at(9) },
    { note: 'Back on the ward', at: at(10), createdBy: { firstName: 'Ann', lastName: 'Bell' } },
  ];
  // A note without an author is put down to 'Nurse'.
  expect(buildTaskTimeline({ notes }).map(({ title, who }) => [title, who])).toEqual([
    ['Note', 'Nurse'],
    ['Note', 'Ann Bell'],
  ]);
  // Notes in a plain text are no list, so they give no event.
  expect(titles({ notes: 'Take the blood pressure twice' })).toEqual([]);
});
