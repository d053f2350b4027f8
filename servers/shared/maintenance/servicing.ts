import { addDaysIso } from '#core/display/facilityTime';
import type { Call } from '#servers/kit/routes';
import { assetsOf, here, ordersOf, plansOf, type StoredOrder } from './records';
import { clockOf, nextNumber, now } from './workshop';

const MONTHS: Readonly<Record<string, number>> = { monthly: 1, quarterly: 3, half_yearly: 6, yearly: 12 };

function after(day: string, frequency: string, own?: number): string {
  const months = MONTHS[frequency];
  if (!months) return addDaysIso(day, 7);
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number);
  const last = new Date(Date.UTC(year, month - 1 + months + 1, 0)).getUTCDate();
  return new Date(Date.UTC(year, month - 1 + months, Math.min(own ?? date, last))).toISOString().slice(0, 10);
}

/** The next due date behind the day on which it was done; what is due on a 31st comes back to it. */
export function nextDue(due: string, frequency: string, doneOn: string, monthDay?: number): string {
  const own = monthDay ?? Number(due.slice(8));
  let next = after(due, frequency, own);
  while (next <= doneOn) next = after(next, frequency, own);
  return next;
}

const AHEAD = 7;

/** A servicing job stands in the register a week before it is due. */
export function issueServicing(call: Call): void {
  const until = addDaysIso(clockOf(call).date, AHEAD);
  for (const plan of here(call, plansOf(call))) {
    if (plan.stoppedAt || plan.nextDue > until) continue;
    const isThere = ordersOf(call)
      .by('planId', plan._id)
      .some(order => order.serviceDue === plan.nextDue);
    const asset = assetsOf(call).get(plan.assetId);
    if (isThere || !asset) continue;
    const order: StoredOrder = {
      number: nextNumber(call, 'WO'),
      kind: 'servicing',
      planId: plan._id,
      serviceDue: plan.nextDue,
      assetId: plan.assetId,
      title: `${plan.work}, ${asset.name}`,
      scope: plan.work,
      location: asset.location,
      trade: asset.trade,
      priority: 'routine',
      assignedIds: plan.assignedIds,
      contractor: plan.contractor,
      plannedDate: null,
      issuedAt: now(),
      issuedByName: 'Velto',
      facilityId: call.facilityId,
    };
    ordersOf(call).add(order);
  }
}
