import type { LabOrder } from '#areas/laboratory/services/labOrder';
import { isAwaited } from '#core/clinical/orderStates';
import { formatDateTime, parseMoment, timeNow } from '#core/kit/dates';
import { isRefusedEntry } from '#core/offline/localIds';

const DAY = 86_400_000;
const WITHDRAWN = /cancel|reject|revok|discontinu|declin|refus|error|expired/;

type Ordered = Pick<LabOrder, '_id' | 'tests' | 'status' | 'requestedAt' | 'dispatchedAt'>;

/** Tests whose result is awaited, or that were ordered within a day, by their codes: a second one is seldom meant. */
export function orderedBefore(orders: readonly Ordered[], now = timeNow().getTime()): Map<string, string> {
  const found = new Map<string, string>();
  for (const order of orders) {
    // Nobody will examine what the server refused.
    if (isRefusedEntry(order)) continue;
    const at = parseMoment(order.requestedAt)?.getTime() ?? 0;
    const awaited = isAwaited(order);
    if (WITHDRAWN.test(order.status) || (!awaited && now - at > DAY)) continue;
    const when = order.requestedAt ? `Ordered ${formatDateTime(order.requestedAt)}` : 'Ordered already';
    const text = `${when}, ${awaited ? 'result awaited' : 'result is there'}`;
    for (const { code } of order.tests) if (code && !found.has(code)) found.set(code, text);
  }
  return found;
}
