import type { Call } from '#servers/kit/routes';
import { todayOf } from '#servers/kit/wallClock';

/**
 * "DR-2027-0401". Of a deleted entry the number is not given again: it may stand on a paper, and two people with one would be
 * taken for the same.
 */
export function nextRegisterNumber(call: Call, register: 'births' | 'deaths', prefix: string): string {
  const given = call
    .table<{ registrationNumber?: string }>(register)
    .all()
    .map(({ registrationNumber }) => Number(/\d+$/.exec(String(registrationNumber))?.[0] ?? 0));
  const counters = call.table<{ last: number }>('register-numbers');
  const known = counters.get(register);
  const last = Math.max(0, known?.last ?? 0, ...given) + 1;
  if (known) counters.update(register, { last });
  else counters.add({ _id: register, last });
  return `${prefix}-${todayOf(call).slice(0, 4)}-${String(last).padStart(4, '0')}`;
}
