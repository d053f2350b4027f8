import { expect, test } from 'vitest';
import { readStatistics, readWorkload } from '../services/labFigures';
import { labOrderOf } from '../services/labOrder';
import {
  changeText,
  homeTiles,
  resultArcs,
  stateWords,
  toHomeRequest,
  toHomeTask,
  waitsForApproval,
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
  [{}, true, ''],
  [{ status: 'pending' }, true, 'Pending'],
  [{ status: 'pending_review' }, false, 'Pending Review'],
  [{ approvalStatus: 'NEW' }, true, 'New'],
])('a request with %o waits for approval: %s', (request, waits, words) => {
  const order = labOrderOf(request);
  expect([waitsForApproval(order), stateWords(order)]).toEqual([waits, words]);
});

test('a request without names is still told from others', () => {
  expect(toHomeRequest(labOrderOf({ id: 'a', requestNumber: 'LAB-7' }), {})).toMatchObject({
    test: 'Req LAB-7',
    urgency: 'Routine',
    shownId: '—',
  });
  expect(
    toHomeTask({ code: { coding: [{ display: 'Glucose' }] }, patient: { display: 'Mary Kila' } }),
  ).toMatchObject({ testName: 'Glucose', name: 'Mary Kila', progress: 'Pending' });
});

test('the ring of results is closed, and empty without any', () => {
  expect(resultArcs({ normal: 0, abnormal: 0, critical: 0 })).toEqual([]);
  const arcs = resultArcs({ normal: 2, abnormal: 1, critical: 1 });
  expect(arcs.map(({ length }) => Math.round(length))).toEqual([157, 79, 79]);
  expect(arcs.map(({ offset }) => Math.round(offset))).toEqual([79, -79, -157]);
});
