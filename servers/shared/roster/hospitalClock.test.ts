/*
 * Checks that isSoon takes tomorrow from the hospital's time zone, not from the one in the
 * request's header.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Call } from '#servers/kit/routes';
import { isSoon } from './hospitalClock';

afterEach(() => void vi.useRealTimers());

test('whoever is on call tomorrow hears of it in any case, also where the planner’s computer has another day', () => {
  // The third of January at the hospital, the second at the planner's.
  vi.useFakeTimers({ now: Date.parse('2027-01-02T18:00:00Z') });
  const call = {
    headers: { 'x-timezone': 'Pacific/Pago_Pago' },
    table: () => ({ get: () => ({ timezone: 'Pacific/Kiritimati' }), by: () => [] }),
  } as unknown as Call;
  // It is 08:00 on the 3rd in Kiritimati and 07:00 on the 2nd in Pago Pago; by the latter the
  // first day would be false too.
  expect(['2027-01-04', '2027-01-05'].map(day => isSoon(call, day))).toEqual([true, false]);
});
