import { afterEach, expect, test, vi } from 'vitest';
import type { Call } from '../kit/routes';
import { hasExpired } from './bloodUnits';

afterEach(() => void vi.useRealTimers());

test.each([
  // Two in the morning of the 3rd, while it is the 2nd in Greenwich.
  ['Pacific/Kiritimati', '2027-01-02', true],
  ['Pacific/Kiritimati', '2027-01-03', false],
  // One in the morning of the 2nd.
  ['Pacific/Pago_Pago', '2027-01-01', true],
  ['Pacific/Pago_Pago', '2027-01-02T00:00:00.000Z', false],
])('in %s, a unit that keeps until %s has expired: %s', (zone, expiryDate, isOver) => {
  vi.setSystemTime('2027-01-02T12:00:00Z');
  const call = { headers: { 'x-timezone': zone } } as unknown as Call;
  expect(hasExpired(call, { expiryDate })).toBe(isOver);
});
