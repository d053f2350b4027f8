/*
 * Works out how far a maintenance request has come, as one entry per stage with its state, the
 * person and a time or a reason to wait. roadOf first narrows the records to the present round
 * through presentParts, then describes each stage as if it stood alone, and only at the end
 * compares its position with the present one to settle the state. That last pass may replace the
 * text of a stage that was skipped, cancelled or begun without a record. lateText stands apart and
 * needs only the request and a clock value.
 */
import { formatOpsDateShort } from '#core/display/facilityTime';
import type { MaintenanceRequest } from '../services/maintenanceRecords';
import { MAINTENANCE_STAGES } from '../services/maintenanceWords';
import { formatMaintenanceWhen } from '../shared/times';

export type StageState = 'done' | 'now' | 'next' | 'skipped';

export interface StageOfRoad {
  key: (typeof MAINTENANCE_STAGES)[number];
  state: StageState;
  /** Who has it or had it. */
  who: string;
  /** Since when, or what it waits for. */
  when: string;
  /** Of its own register. */
  number?: string;
  /**
   * Filled only for inspection, procurement and work order, and only when the present round has
   * such a record.
   */
  id?: string;
}

/** The newest record of a list that was not called off. */
const last = <Row extends { status: string }>(rows: readonly Row[]): Row | undefined =>
  rows.findLast(({ status }) => status !== 'cancelled');

/** What belongs to the present round: after "still a problem" the road begins anew. */
export function presentParts(request: MaintenanceRequest) {
  // The round is filtered before the last uncancelled record is picked, so an earlier round's
  // order never stands in for a missing one.
  const isNow = ({ round }: { round: number }) => round === request.round;
  return {
    inspection: last(request.inspections.filter(isNow)),
    purchase: last(request.procurements.filter(isNow)),
    order: last(request.orders.filter(isNow)),
  };
}

/** The five stages with who has each and since when. */
export function roadOf(
  request: MaintenanceRequest,
  zone: string | undefined,
  closesAfter: number,
): StageOfRoad[] {
  const { stage, status, requestedByName, withWho, since } = request;
  const { inspection, purchase, order } = presentParts(request);
  // A finished request gets the position after the last stage, which puts all five behind it. A
  // stage that is not in the list gives -1, and then no stage is "now". The cast only satisfies
  // the type of indexOf.
  const place = stage === 'done' ? MAINTENANCE_STAGES.length : MAINTENANCE_STAGES.indexOf(stage as 'request');
  const when = (moment: string | undefined) => formatMaintenanceWhen(moment, zone);
  const sinceNow = `since ${when(since)}`;
  // The trim removes the space left over when the order has a date but no start time.
  const planned = order?.plannedDate
    ? `planned for ${formatOpsDateShort(order.plannedDate)} ${order.plannedStart}`.trim()
    : '';
  // Without an order this is an empty text; the filter also drops an empty contractor, so no stray
  // comma appears.
  const people = [...(order?.assigned.map(({ name }) => name) ?? []), order?.contractor]
    .filter(Boolean)
    .join(', ');

  // isSkipped has three values: true when the stage has no record, false when it has one, and
  // undefined for request and completion, which have no register of their own. The times are tried
  // from the latest event back, so a completed order shows its completion even if it was planned
  // and started.
  const known: Record<StageOfRoad['key'], Omit<StageOfRoad, 'key' | 'state'> & { isSkipped?: boolean }> = {
    request: { who: requestedByName, when: when(request.receivedAt) },
    inspection: {
      number: inspection?.number,
      id: inspection?._id,
      who: inspection?.inspectorName ?? '',
      when: inspection?.doneAt
        ? when(inspection.doneAt)
        : inspection?.startedAt
          ? `started ${when(inspection.startedAt)}`
          : inspection?.plannedAt
            ? `planned ${when(inspection.plannedAt)}`
            : inspection
              ? sinceNow
              : 'after triage',
      isSkipped: !inspection,
    },
    procurement: {
      number: purchase?.number,
      id: purchase?._id,
      who: purchase ? (stage === 'procurement' ? withWho : purchase.supplierName) : '',
      when: purchase?.receivedAt
        ? `received ${when(purchase.receivedAt)}`
        : purchase?.orderedAt
          ? `ordered ${when(purchase.orderedAt)}`
          : purchase
            ? sinceNow
            : 'only if something has to be bought',
      isSkipped: !purchase,
    },
    work_order: {
      number: order?.number,
      id: order?._id,
      who: people,
      when: order?.completedAt
        ? when(order.completedAt)
        : stage === 'procurement'
          ? 'when the parts arrive'
          : order?.startedAt
            ? `started ${when(order.startedAt)}`
            : planned || (order ? 'not planned yet' : 'after the inspection'),
      isSkipped: !order,
    },
    completion: {
      who: request.confirmation === 'auto' ? 'Nobody answered' : request.confirmedByName || requestedByName,
      when: request.confirmedAt
        ? when(request.confirmedAt)
        : stage === 'completion'
          ? `closes by itself after ${closesAfter} days`
          : 'after the work',
    },
  };
  return MAINTENANCE_STAGES.map((key, at) => {
    // isSkipped is taken out here so that it does not reach the returned stage.
    const { isSkipped, ...more } = known[key];
    // In a cancelled request the stages without a record, completion included, are marked
    // cancelled. The first stage and those with a record go on to the ordinary comparison.
    if (status === 'cancelled' && at > 0 && isSkipped !== false && !more.id)
      return { key, ...more, state: 'skipped', when: 'cancelled' };
    // Nothing has a number yet, as before a work order: somebody has it all the same.
    if (at === place && isSkipped) return { key, ...more, state: 'now', who: withWho, when: sinceNow };
    // At work_order with an inspection but no purchase, positions 0 and 1 are done, 2 is skipped
    // and 4 is next.
    const state = at < place ? (isSkipped ? 'skipped' : 'done') : at === place ? 'now' : 'next';
    return { key, ...more, state, ...(state === 'skipped' && { when: 'not needed' }) };
  });
}

const HOUR = 3_600_000;

/** "1 day past its target"; empty while there is time. */
export function lateText({ pastTarget, dueAt }: MaintenanceRequest, now: number): string {
  if (!pastTarget || !dueAt) return '';
  // At least one hour is shown: ten minutes late rounds to 0 and is raised to 1.
  const hours = Math.max(1, Math.round((now - Date.parse(dueAt)) / HOUR));
  // The limit applies to rounded hours: 23.4 hours reads "23 hours", 23.5 becomes 24 and so "1
  // day", and 36 hours gives 1.5, shown as "2 days".
  const [count, unit] = hours < 24 ? [hours, 'hour'] : [Math.round(hours / 24), 'day'];
  return `${count} ${unit}${count === 1 ? '' : 's'} past its target`;
}
