import { expect, test } from 'vitest';
import { readStatistics, readWorkload } from '../services/labFigures';
import { labOrderOf } from '../services/labOrder';
import {
  changeText,
  homeTiles,
  isOver,
  resultArcs,
  toHomeTask,
  waitsForApproval,
  withPressing,
} from './homeRules';

test('figures are found under whichever name a server gives them, and what is not known is no zero', () => {
  const statistics = readStatistics({
    data: { total: 0, urgent: 1, completed: 3, in_progress: 4, byStatus: { pending: 2 } },
  });
  const workload = readWorkload({ completion_rate: 80, urgentChange: -3, workloadChange: 0 });
  const tiles = homeTiles(workload, statistics, null);
  expect(tiles.map(({ value }) => value)).toEqual(['80%', 1, 2, 4, 3, null]);
  expect(tiles[4]?.detail).toBe('of 10 total requests');
  expect(tiles.map(({ change }) => changeText(change))).toEqual(['↑ 0%', '↓ 3%', '', '', '', '']);
  const loading = homeTiles(undefined, undefined, undefined);
  expect(loading.map(({ value }) => value)).toEqual(Array(6).fill(undefined));
  expect(loading[4]?.detail).toBe('of all requests');
});

test.each([
  [{}, true, false],
  [{ status: 'pending' }, true, false],
  [{ approvalStatus: 'NEW' }, true, false],
  [{ status: 'pending_review' }, false, false],
  [{ status: 'completed' }, false, false],
  [{ status: 'completed', dispatchedAt: '2026-12-31T08:00:00Z' }, false, true],
  [{ status: 'rejected' }, false, true],
])('a request with %o waits for approval: %s; is over: %s', (request, waits, over) => {
  const order = labOrderOf(request);
  expect([waitsForApproval(order), isOver(order)]).toEqual([waits, over]);
});

test('what is urgent or late stands first, whichever page of the server it is on', () => {
  const order = (_id: string, priority: string, hours: number, status = 'pending') =>
    labOrderOf({
      _id,
      priority,
      status,
      requestDate: new Date(Date.now() - hours * 3_600_000).toISOString(),
    });
  const newest = [
    order('done', 'stat', 0, 'approved'),
    order('new', 'urgent', 0),
    order('calm', 'routine', 1),
  ];
  const waiting = [newest[1]!, newest[2]!, order('late', 'routine', 30), order('old', 'stat', 3)];
  expect(withPressing(newest, waiting).map(({ _id }) => _id)).toEqual(['old', 'new', 'late', 'done', 'calm']);
  expect(withPressing(newest, [])).toEqual(newest);
});

test('a task without names is still told from others', () => {
  expect(
    toHomeTask({ code: { coding: [{ display: 'Glucose' }] }, patient: { display: 'Mary Kila' } }),
  ).toMatchObject({ testName: 'Glucose', name: 'Mary Kila', progress: 'Pending' });
  expect(toHomeTask({ id: 'a', requestNumber: 'LAB-7' })).toMatchObject({ testName: 'Req LAB-7' });
});

test('the ring of results is closed, and empty without any', () => {
  expect(resultArcs({ normal: 0, abnormal: 0, critical: 0 })).toEqual([]);
  const arcs = resultArcs({ normal: 2, abnormal: 1, critical: 1 });
  expect(arcs.map(({ length }) => Math.round(length))).toEqual([157, 79, 79]);
  expect(arcs.map(({ offset }) => Math.round(offset))).toEqual([79, -79, -157]);
});
