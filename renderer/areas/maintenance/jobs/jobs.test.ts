/*
 * Checks the rules for jobs without drawing anything: who may work on one, what has to be planned,
 * how a week is laid out and what parts cost. Each test builds small records with the helpers from
 * maintenanceRecords and passes the day in as text, so no result depends on the real clock.
 */
import { expect, test } from 'vitest';
import { procurement, storePart, workOrder } from '../services/maintenanceRecords';
import {
  boughtParts,
  jobsToPlan,
  mayStart,
  mayWorkOn,
  needsDay,
  totalCost,
  unfinishedPart,
  usedBody,
  weekRows,
} from './jobRules';

const [tom, ana] = [
  { _id: 'tom', name: 'Tom Aihi' },
  { _id: 'ana', name: 'Ana Kila' },
];
/**
 * An open job unless the fields say otherwise, as they are spread last. The helper takes id and
 * gives a record with _id, for assigned people as well.
 */
const job = (fields: object) => workOrder({ id: 'w1', status: 'open', ...fields });

// Each row holds the case, the job's fields, who is asking, whether that is the supervisor, and
// the expected answer.
test.each([
  ['nobody is on it', {}, 'ana', false, true],
  ['only a contractor is on it', { contractor: 'Lift Services' }, 'ana', false, true],
  ['somebody else is on it', { assigned: [{ id: 'tom' }] }, 'ana', false, false],
  ['somebody else is on it, for the supervisor', { assigned: [{ id: 'tom' }] }, 'ana', true, true],
  ['it is done', { status: 'completed' }, 'ana', true, false],
  ['it was completed here and waits to be sent', { savedHere: 'completed' }, 'ana', true, false],
])('may work on a job: %s', (_, fields, id, isSupervisor, may) => {
  expect(mayWorkOn(job(fields), { me: { id }, isSupervisor })).toBe(may);
});

test('a job that waits for parts can’t be started, and neither can one that has begun', () => {
  expect(
    [job({}), job({ status: 'waiting_parts' }), job({ startedAt: '2026-03-02T08:00:00Z' })].map(mayStart),
  ).toEqual([true, false, false]);
});

// Job b is on the Sunday, the last day that counts, and f on the Monday after, which is out. Job d
// belongs to somebody who isn't among the workers and so lands under "Not assigned" instead of
// vanishing.
test('the week has every job of it, also one that nobody is on', () => {
  const rows = weekRows(
    [
      job({ id: 'a', plannedDate: '2026-03-02', assigned: [{ id: 'tom' }, { id: 'ana' }] }),
      job({ id: 'b', plannedDate: '2026-03-08', contractor: 'Lift Services' }),
      job({ id: 'c', plannedDate: '2026-03-04' }),
      job({ id: 'd', plannedDate: '2026-03-04', assigned: [{ id: 'left the hospital' }] }),
      job({ id: 'e', plannedDate: '2026-03-04', status: 'cancelled' }),
      job({ id: 'f', plannedDate: '2026-03-09' }),
    ],
    [tom, ana],
    '2026-03-02',
  );
  // Each row becomes one text with a bar between days, so "||c,d||||" means both jobs are on
  // Wednesday.
  const jobs = rows.map(({ name, days }) => [
    name,
    days.map(day => day.map(({ _id }) => _id).join()).join('|'),
  ]);
  expect(jobs).toEqual([
    ['Tom Aihi', 'a||||||'],
    ['Ana Kila', 'a||||||'],
    ['Contractors', '||||||b'],
    ['Not assigned', '||c,d||||'],
  ]);
});

test('a job whose day has passed without work is to be planned anew', () => {
  // No day, yesterday and today, seen from 2026-03-02. Today still counts as planned, because only
  // an earlier day has passed.
  const days = ['', '2026-03-01', '2026-03-02'].map(plannedDate => job({ plannedDate }));
  // Its day has passed too, but it has begun, so it needs no new one.
  const begun = job({ plannedDate: '2026-03-01', startedAt: '2026-03-01T08:00:00Z' });
  expect([...days, begun].map(each => needsDay(each, '2026-03-02'))).toEqual([true, true, false, false]);
});

test('no emergency is left to be planned behind a dripping tap', () => {
  // Put in the reverse of the expected order, so the test fails if nothing is sorted. The
  // emergency isn't overdue and still goes before the job that is.
  const orders = [
    job({ id: 'tap' }),
    job({ id: 'generator', overdue: true }),
    job({ id: 'suction', priority: 'emergency' }),
  ];
  expect(jobsToPlan(orders, '2026-03-02').map(({ _id }) => _id)).toEqual(['suction', 'generator', 'tap']);
});

test('what has come is paid for, not what was ordered', () => {
  // Three of four have come, so the cost is 3 × 2.5 = 7.5. The pump has not come at all and gives
  // no line.
  const seal = { id: 'l1', name: 'Seal', qty: 4, received: 3, unitPrice: 2.5 };
  const bought = boughtParts([
    procurement({ id: 'p1', lines: [seal, { id: 'l2', name: 'Pump', qty: 1, received: 0, unitPrice: 900 }] }),
  ]);
  const washer = storePart({ id: 'p1', name: 'Washer', unitCost: 0.8 });
  // A store line takes its price from the part, so the cost copied from the bought line has no
  // effect: 2 × 0.8 = 1.6.
  const used = [...bought, { ...bought[0]!, id: 'x', source: 'store' as const, partId: 'p1', qty: 2 }];
  // 7.5 bought, 1.6 from the store and 10 of other costs.
  expect(totalCost(used, [washer], 10)).toBe(19.1);
  // A line from the store is sent without a cost, just the part and how many.
  expect(usedBody(used, 'PR 1')).toEqual([
    { name: 'Seal', qty: 3, cost: 7.5, from: 'PR 1' },
    { partId: 'p1', qty: 2 },
  ]);
});

test('a part with a cost and no name is asked about, and never left out', () => {
  // The name is a single space, which counts as no name once trimmed.
  const line = { id: 'x', source: 'bought' as const, partId: '', name: ' ', qty: 1, cost: 12 };
  expect(unfinishedPart([line])).not.toBe('');
  expect(unfinishedPart([{ ...line, name: 'Pipe' }])).toBe('');
  // An empty quantity becomes 0, which isn't enough, and the message names the part so that its
  // line can be found.
  expect(unfinishedPart([{ ...line, name: 'Pipe', qty: '' }])).toContain('Pipe');
});
