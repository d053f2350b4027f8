/*
 * Checks the plain functions behind rebalancing and behind the form for a new task, without
 * rendering anything or asking a server.
 */
import { expect, test } from 'vitest';
import { checkNewTask, EMPTY_TASK, newTaskBody, newTaskError } from '../shared/newTaskRules';
import { proposeRebalance, rebalanceSummary } from './rebalanceRules';

const load = (assigneeId: string, totalTasks: number, overdueTasks: number) => ({
  assigneeId,
  assigneeName: assigneeId,
  totalTasks,
  overdueTasks,
});

test('overdue work goes from whoever is most behind to the lightest other person, 25 at most', () => {
  // Ruth and Anna tie at 40 overdue tasks; the sort is stable, so Ruth, who comes first, gives.
  // Her 40 are cut to 25, and Sina has the fewest tasks in total.
  const loads = [load('ruth', 50, 40), load('anna', 60, 40), load('sina', 3, 0)];
  const plan = proposeRebalance(loads);
  expect(plan).toEqual({ from: 'ruth', to: 'sina', count: 25 });
  expect(rebalanceSummary(loads, { ...plan, count: 1 }).text).toBe(
    'Move the 1 oldest overdue task from ruth to sina.',
  );
  expect(rebalanceSummary(loads, { ...plan, to: 'ruth' }).ready).toBe(false);
  // With nothing overdue the proposed count falls back from 0 to 1, yet the summary is not ready
  // because the giver has nothing to move.
  const calm = [load('ruth', 2, 0), load('anna', 4, 0)];
  expect([proposeRebalance(calm), rebalanceSummary(calm, proposeRebalance(calm)).ready]).toEqual([
    { from: 'ruth', to: 'anna', count: 1 },
    false,
  ]);
});

test('a new task needs a title, a time and somebody: a person, or a ward for its nurses', () => {
  const task = { ...EMPTY_TASK, title: ' ', wardId: '' };
  expect(Object.keys(checkNewTask(task))).toEqual(['title', 'staff', 'dueDate']);
  const complete = { ...task, title: 'Dressing', wardId: 'w1', dueDate: '2026-03-05T10:00' };
  expect(checkNewTask(complete)).toEqual({});
  const turned = { ...complete, repeats: true, intervalMinutes: '120' };
  // Keeps the end times that are refused. With an interval of 120 minutes from 10:00, no end and
  // 12:00 pass, while 11:00 comes before the first repeat.
  const wrong = ['', '2026-03-05T12:00', '2026-03-05T11:00'].filter(
    repeatsUntil => checkNewTask({ ...turned, repeatsUntil }).repeatsUntil,
  );
  expect(wrong).toEqual(['2026-03-05T11:00']);
  const body = newTaskBody(complete, { ward: 'Surgical Ward' });
  // The round trip through JSON gives dates as ISO text. The expected date is built from the same
  // local time, so the test holds in any time zone.
  expect(JSON.parse(JSON.stringify(body))).toMatchObject({
    wardId: 'w1',
    patientWard: 'Surgical Ward',
    dueDate: new Date('2026-03-05T10:00').toISOString(),
    recurrence: { enabled: false },
  });
  expect([body.assignedToId, body.tags, body.department]).toEqual([undefined, undefined, undefined]);
  const refusal = { data: { message: ['dueDate must be a Date instance', 'patientId is unknown'] } };
  expect(newTaskError(refusal)).toBe('Due date is required. Patient is unknown');
});
