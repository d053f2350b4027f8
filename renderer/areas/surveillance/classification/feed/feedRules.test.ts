/*
 * Pins the order in which feedRules picks a status and a chain start, the bounds of the confidence
 * grades, and which signals belong to a capture. The events are built by surveillanceEventOf from
 * a few fields, so its defaults take part in the results.
 */
import { expect, test } from 'vitest';
import { surveillanceEventOf } from '../../services/surveillanceEvent';
import { chainStart, confidenceOf, dedupStatus, EVENT_MAPPING_INDICATORS, ownSignals } from './feedRules';

const QUICK = { captureMode: 'gp_quick_capture' };

// The second row meets the conditions of Duplicate, Derived and Processed at once, and Duplicate
// wins. The first has a dedupKey but no duplicateOf, so it stays New.
test.each([
  [{ dedupKey: 'k', status: 'pending' }, 'New', 'direct'],
  [{ dedupKey: 'k', duplicateOf: 'e1', status: 'processed', payload: QUICK }, 'Duplicate', 'gp-capture'],
  [{ status: 'Completed' }, 'Processed', 'direct'],
  [{ status: 'processed', payload: QUICK }, 'Derived', 'gp-capture'],
  [{ payload: { captureMode: 'batch' } }, 'New', undefined],
])('%o is %s, and came as %s', (fields, status, word) => {
  const event = surveillanceEventOf({ id: '1', ...fields });
  expect([dedupStatus(event), chainStart(event).word]).toEqual([status, word]);
});

test('a confidence is graded by its exact value', () => {
  // 84.6 is shown as 85% but lies below the bound of 85.
  expect(confidenceOf(84.6)).toEqual({ text: '85%', grade: 'medium' });
  expect([65, 64.9, undefined].map(value => confidenceOf(value)?.grade)).toEqual([
    'medium',
    'low',
    undefined,
  ]);
});

test('a capture shows its own signals, not those of another one of that day', () => {
  const events = ['c1', 'c2', undefined].map((derivedFrom, at) =>
    surveillanceEventOf({ id: String(at), payload: { derivedFrom } }),
  );
  expect(ownSignals(events, 'c1').map(({ _id }) => _id)).toEqual(['0', '2']);
  expect(EVENT_MAPPING_INDICATORS).toHaveLength(24);
});
