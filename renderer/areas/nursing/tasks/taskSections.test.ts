/*
 * Checks the sections, the filters and the sentences about rounds at fixed moments in May 2026.
 * The present time is handed in, so the results do not hang on when the tests run. One test moves
 * the hospital's clock away from the computer's to show that the day is the hospital's.
 */
import { expect, onTestFinished, test } from 'vitest';
import { followHospital } from '#core/kit/dates';
import { drugRoundOutcome, drugRoundsOf, roundingOf, roundingOutcome } from './rounds';
import { EVERYTHING, filterTasks, taskSections } from './taskListRules';

const now = new Date(2026, 4, 5, 10, 0).getTime();
/**
 * Months count from 0, so 4 is May. The hour is local and is then written as ISO text.
 */
const at = (hour: number) => new Date(2026, 4, 5, hour).toISOString();
const tasks = [
  { _id: 'done', status: 'completed', dueAt: at(8) },
  { _id: 'late', status: 'missed', dueAt: at(9), priority: 'STAT', patientName: 'Mary' },
  { _id: 'later', status: 'pending', dueAt: at(9), priority: 'normal' },
  { _id: 'any', status: 'pending', type: 'IV fluids' },
];

test('overdue comes first, done last, and filters narrow', () => {
  // At 10:00 both tasks of 09:00 are overdue, the missed one as well. The finished one was due
  // earlier still, but is closed.
  expect(taskSections(tasks, now).map(each => [each.id, each.tasks.map(task => task._id)])).toEqual([
    ['overdue', ['late', 'later']],
    ['later', ['any']],
    ['closed', ['done']],
  ]);
  const found = (filter: object) =>
    filterTasks(tasks, { ...EVERYTHING, ...filter }, now).map(task => task._id);
  expect(found({ priority: 'high' })).toEqual(['late']);
  // Two of these have no priority and one says "normal"; all three count as medium. Filtering
  // keeps the order of the input.
  expect(found({ priority: 'medium' })).toEqual(['done', 'later', 'any']);
  expect(found({ status: 'overdue' })).toEqual(['late', 'later']);
  expect(found({ category: 'iv_update' })).toEqual(['any']);
  expect(found({ search: 'mar' })).toEqual(['late']);
});

test('at night the work of the shift goes on after midnight', () => {
  const task = (_id: string, day: number, hour: number) => ({
    _id,
    status: 'pending',
    dueAt: new Date(2026, 4, day, hour).toISOString(),
  });
  // From 22:30 the next hour takes in 23:00. At 02:00 the same night shift still runs, and noon is
  // outside it.
  const night = new Date(2026, 4, 5, 22, 30).getTime();
  const sections = taskSections([task('now', 5, 23), task('two', 6, 2), task('noon', 6, 12)], night);
  expect(sections.map(({ title, tasks: own }) => [title, own[0]!._id])).toEqual([
    ['NOW (Next 60m)', 'now'],
    ['Later this shift', 'two'],
    ['Later, or at no fixed time', 'noon'],
  ]);
});

test('what is due today by the hospital’s clock is of today on every computer', () => {
  // The hospital is ten hours ahead: 23:00 on the 5th is 09:00 on the 6th there. The tasks fall at
  // 12:00 on the 6th and 01:00 on the 7th, so just the first is of today.
  followHospital(moment => new Date(moment.getTime() + 10 * 3_600_000));
  // The clock is shared by the module, so it must be put back even when an expectation fails.
  onTestFinished(() => followHospital(moment => moment));
  const due = (hour: number) => ({ status: 'pending', dueAt: new Date(2026, 4, 6, hour).toISOString() });
  const sections = taskSections([due(2), due(15)], new Date(2026, 4, 5, 23).getTime());
  expect(sections.map(({ title }) => title)).toEqual(['Later today', 'Later, or at no fixed time']);
});

test('rounds are told with their next time, and starting them says what came of it', () => {
  const round = { type: 'Rounding', status: 'pending', dueAt: at(11), recurrence: { intervalMinutes: 60 } };
  const drugs = { type: 'medication', status: 'pending', dueAt: at(12), medicationOrderIds: ['a', 'b'] };
  expect(roundingOf([round])).toEqual({ next: Date.parse(at(11)), count: 1, every: 60 });
  // The copy without orders is no round, which leaves one round with two doses.
  expect(drugRoundsOf([drugs, { ...drugs, medicationOrderIds: [] }])).toMatchObject({ count: 1, doses: 2 });
  expect(roundingOutcome({ created: 1, alreadyStarted: 2 }, 60)).toBe(
    'Rounding every 60m — 1 bed started, 2 already running',
  );
  // Empty beds alone do not make a round.
  expect(roundingOutcome({ skipped: 3 }, 60)).toBe('No occupied beds to round on');
  expect(drugRoundOutcome({ created: 2, doses: 1 })).toBe('Drug rounds: 2 rounds (1 dose)');
  expect(drugRoundOutcome({ bedsConsidered: 2 })).toBe('No doses scheduled for your beds this shift');
});
