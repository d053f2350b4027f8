/*
 * An order stays awaited with a missing or unfinished status, and a dispatch time ends the wait
 * whatever the status says.
 */
import { expect, test } from 'vitest';
import { isAwaited } from './orderStates';

test.each([
  [{}, true],
  [{ status: 'approved' }, true],
  [{ status: 'sample_collected' }, true],
  [{ status: 'In Progress' }, true],
  [{ status: 'no_show' }, true],
  [{ status: 'completed' }, false],
  [{ status: 'Entered-in-error' }, false],
  [{ status: 'in_progress', dispatchedAt: '2026-04-05T08:00:00Z' }, false],
])('an order is awaited until its result is out: %j', (order, awaited) => {
  expect(isAwaited(order)).toBe(awaited);
});
