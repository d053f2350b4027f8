/*
 * Sends raw fields through workRequest and checks what roadOf and lateText make of the result, so
 * the record reader is exercised along with the road.
 */
import { expect, test } from 'vitest';
import { workRequest } from '../services/maintenanceRecords';
import { lateText, roadOf } from './road';

/**
 * It names no round, and neither does the base request, so the two match until a test sets a
 * round.
 */
const inspection = {
  id: 'i1',
  number: 'IN 1',
  status: 'completed',
  doneAt: '2026-03-02T08:00:00Z',
  inspectorName: 'Tom',
};
const order = { id: 'o1', number: 'WO 1', status: 'completed', completedAt: '2026-03-03T08:00:00Z' };
const request = (fields: object) =>
  workRequest({ id: 'r1', status: 'open', stage: 'request', requestedByName: 'Ana', ...fields });
const states = (fields: object) => roadOf(request(fields), 'UTC', 3).map(({ state }) => state);

// The second case has no order yet, but its fourth stage is still "now": the present stage is not
// skipped for want of a record.
test.each([
  [{}, ['now', 'next', 'next', 'next', 'next']],
  [{ stage: 'work_order', inspections: [inspection] }, ['done', 'done', 'skipped', 'now', 'next']],
  [
    { stage: 'completion', status: 'completed', orders: [order] },
    ['done', 'skipped', 'skipped', 'done', 'now'],
  ],
  [
    { stage: 'done', status: 'completed', inspections: [inspection], orders: [order] },
    ['done', 'done', 'skipped', 'done', 'done'],
  ],
])('the road of %j', (fields, expected) => {
  expect(states(fields)).toEqual(expected);
});

test('what is still broken after the work begins anew, without the former inspection', () => {
  // The request is in round 1 while both records keep the round they read without one, so
  // presentParts leaves them out.
  const again = { round: 1, inspections: [inspection], orders: [order] };
  expect(states(again)).toEqual(['now', 'next', 'next', 'next', 'next']);
  expect(roadOf(request(again), 'UTC', 3)[1]).toMatchObject({ number: undefined, when: 'after triage' });
});

test('a stage that has no record yet is with somebody too', () => {
  const planning = { stage: 'work_order', withWho: 'Maintenance Supervisor', since: '2026-03-02T08:00:00Z' };
  expect(roadOf(request({ ...planning, inspections: [inspection] }), 'UTC', 3)[3]).toMatchObject({
    state: 'now',
    who: 'Maintenance Supervisor',
    when: 'since 2 Mar, 08:00',
  });
});

test('how late it is, in words', () => {
  // Ten past ten is 2.17 hours late and rounds to 2; the next morning is 25 hours, which rounds to
  // 1 day. Without pastTarget the text is empty, however old dueAt is.
  const late = request({ pastTarget: true, dueAt: '2026-03-02T08:00:00Z' });
  expect(lateText(late, Date.parse('2026-03-02T10:10:00Z'))).toBe('2 hours past its target');
  expect(lateText(late, Date.parse('2026-03-03T09:00:00Z'))).toBe('1 day past its target');
  expect(lateText(request({ dueAt: '2026-03-02T08:00:00Z' }), Date.parse('2026-03-03T09:00:00Z'))).toBe('');
});
