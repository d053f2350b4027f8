/*
 * Checks the worklist rules on rows made by the same converters the page uses, so a change in how
 * an order or a sample is read shows here as well. The small builders give every request the same
 * patient, which lets one code match several rows at once. Covered are the lookup by code, what
 * each row permits, the bench order, the period filter and the fallbacks for absent fields.
 */
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { labOrderOf } from '../services/labOrder';
import { labSampleOf } from '../services/labSample';
import {
  benchOrder,
  canBeRejected,
  findSample,
  fitsSamples,
  needsSample,
  takesResults,
  toSampleRow,
  toWaitingRow,
} from './sampleRules';

const request = (id: string, more: object = {}): Fields => ({
  id,
  requestNumber: `LAB-${id}`,
  patientName: 'Rose Kila',
  patient: { mrn: 'MRN7', veltoId: 'VEL-7' },
  status: 'approved',
  tests: ['FBC'],
  ...more,
});
const sample = (id: string, ofRequest: Fields, more: Fields = {}) =>
  toSampleRow(labSampleOf({ id, barcode: `B${id}`, request: ofRequest, status: 'collected', ...more }));
const waiting = (id: string, more?: object) => toWaitingRow(labOrderOf(request(id, more)));

/**
 * Two requests wait, the second of them stat, and two samples were taken, the second already
 * completed. The tests below rely on this order, by position and by slice.
 */
const rows = [
  waiting('1'),
  waiting('2', { priority: 'stat' }),
  sample('s3', request('3', { status: 'sample_collected' })),
  sample('s4', request('4', { status: 'completed' })),
];

test('a scanned patient gives the most urgent request that waits, never one whose sample was taken', () => {
  // All four rows carry this patient number, but only requests 1 and 2 wait. The stat one is
  // chosen and the other is counted, hence more is 1. With the waiting rows cut off, the sample
  // that still takes results is found.
  expect(findSample(rows, 'vel-7')).toMatchObject({ row: { id: '2', requestId: '2' }, more: 1 });
  expect(findSample(rows, 'MRN7').row?.id).toBe('2');
  expect(findSample(rows, ' lab-1 ').row?.id).toBe('1');
  expect(findSample(rows.slice(2), 'VEL-7').row).toMatchObject({ id: 's3', requestId: '3' });
});

test('the code on a tube gives that sample', () => {
  // A tube's code wins even though this sample is completed, because an exact barcode is settled
  // before the waiting rows are looked at.
  expect(findSample(rows, 'bs4').row?.id).toBe('s4');
  expect(findSample(rows, 'nothing')).toEqual({ row: undefined, more: 0 });
  expect(findSample(rows, ' ')).toEqual({ row: undefined, more: 0 });
});

test('each row offers what its state allows', () => {
  // The columns are needsSample, takesResults and canBeRejected. The last row is completed, so it
  // takes no results, yet it can still be rejected because it was not dispatched.
  expect(rows.map(row => [needsSample(row), takesResults(row), canBeRejected(row)])).toEqual([
    [true, false, false],
    [true, false, false],
    [false, true, true],
    [false, false, true],
  ]);
  // Taken without a connection: the server still has it among those that wait.
  const unsent = waiting('5', { status: 'sample_collected', _isLocal: true });
  expect([needsSample(unsent), takesResults(unsent)]).toEqual([false, false]);
});

test('of the samples on the bench the most urgent comes first, and what is done last', () => {
  const at = (id: string, priority: string, hour: string, status = 'sample_collected') =>
    sample(id, request(id, { priority, status, requestDate: `2026-12-30T${hour}:00` }));
  // The completed row is stat and has the earliest hour, so it would come first if being done did
  // not outweigh urgency. The two routine rows differ only in their hour.
  const bench = [
    at('done', 'stat', '06', 'completed'),
    at('new', 'routine', '09'),
    at('old', 'routine', '07'),
    at('stat', 'stat', '08'),
  ];
  expect(bench.sort(benchOrder).map(({ id }) => id)).toEqual(['stat', 'old', 'new', 'done']);
});

/**
 * Daily reaches back to the earlier of midnight and twelve hours before now, here 22:00 on the
 * 29th. Work completed at 23:00 that night is therefore still shown, although its sample was taken
 * at 21:00, before the limit.
 */
const NOW = Date.parse('2026-12-30T10:00:00');
test.each([
  ['what was sent', request('a', { dispatchedAt: 'x' }), {}, false],
  ['what was cancelled', request('a', { status: 'cancelled' }), {}, false],
  [
    'last week, finished',
    request('a', { status: 'completed' }),
    { collectedAt: '2026-12-22T08:00:00' },
    false,
  ],
  [
    'finished in the night',
    request('a', { status: 'completed', completedAt: '2026-12-29T23:00:00' }),
    { collectedAt: '2026-12-29T21:00:00' },
    true,
  ],
  [
    'last week, finished today',
    request('a', { status: 'completed', completedAt: '2026-12-30T09:00:00' }),
    { collectedAt: '2026-12-22T08:00:00' },
    true,
  ],
  [
    'last week, still open',
    request('a', { status: 'in_progress' }),
    { collectedAt: '2026-12-22T08:00:00' },
    true,
  ],
])('%s: shown today %s', (_, ofRequest, more, isShown) => {
  const filters = { tab: 'all' as const, urgency: '', test: '', period: 'daily' };
  expect(fitsSamples(sample('x', ofRequest, more), filters, NOW)).toBe(isShown);
});

test('a patient record in the place of a name is never drawn as one', () => {
  // With no number, collector, test or sample type given, rxId falls back to the id and the other
  // two to a dash.
  const row = toSampleRow(labSampleOf({ id: 's', patient: { name: 'Mary' } }));
  expect([row.rxId, row.doctor, row.testLabel]).toEqual(['s', '—', '—']);
});
