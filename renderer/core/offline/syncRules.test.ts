/*
 * Pins what verdictOf makes of a 404, depending on operation and method.
 */
import { expect, test } from 'vitest';
import { verdictOf } from './syncRules';

test.each([
  ['delete', 'DELETE', 'gone already'],
  // Its lists go on showing it as deleted.
  ['update', 'DELETE', 'gone already'],
  ['update', 'PATCH', 'refused'],
] as const)('a record that its server does not have: %s by %s is %s', (operation, method, verdict) => {
  // Without the message, hasReason is false and each verdict would be "failed".
  const failure = { status: 404, data: { message: 'There is no such rule' } };
  expect(verdictOf({ operation, method }, failure)).toBe(verdict);
});
