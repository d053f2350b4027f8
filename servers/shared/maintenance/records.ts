import { isFinished, isPurchaseOver, type STATUS_WORDS } from '#areas/maintenance/services/maintenanceWords';
import { formatOpsDateShort } from '#core/display/facilityTime';
import { sumMoney, timesMoney } from '#core/kit/cents';
import { accountName } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Fields, Row, Table } from '#servers/kit/table';
import { clockOf, now, personNamed, settingsOf } from './workshop';

interface Here {
  facilityId: string;
  [more: string]: unknown;
}

export interface Line {
  id: string;
  name: string;
  qty: number;
  unit: string | null;
  unitPrice: number | null;
  received: number;
  partId: string | null;
}

/** What belongs to a request carries its round: what is still broken after the work goes the same road again. */
export interface StoredRequest extends Here {
  number: string;
  source: string;
  requestedBy: string;
  requestedByName: string;
  departmentName: string;
  location: string;
  description: string;
  priority: string;
  trade: string | null;
  assetId: string | null;
  receivedAt: string;
  triagedAt?: string;
  round?: number;
  confirmedAt?: string;
  problemAt?: string;
  cancelledAt?: string;
}
export interface StoredInspection extends Here {
  number: string;
  requestId: string;
  round?: number;
  inspectorId: string;
  plannedAt?: string;
  startedAt?: string;
  doneAt?: string;
  /** When the server heard of it. */
  recordedAt?: string;
  outcome?: string;
  materials?: Line[];
  findings?: string;
  scope?: string;
  estimatedHours?: number | null;
}
export interface StoredPurchase extends Here {
  number: string;
  status: string;
  source: string;
  requestId?: string;
  inspectionId?: string;
  round?: number;
  lines: Line[];
  supplierId: string | null;
  supplierName: string | null;
  revision: number;
  /** When its present state began. */
  stateSince: string;
  createdBy: string;
  createdAt: string;
}
export interface StoredOrder extends Here {
  number: string;
  kind: string;
  requestId?: string;
  round?: number;
  planId?: string;
  serviceDue?: string;
  assetId?: string | null;
  title: string;
  location: string;
  priority: string;
  assignedIds: string[];
  contractor: string | null;
  plannedDate: string | null;
  issuedAt: string;
  startedAt?: string;
  completedAt?: string;
  /** When the server heard of it. */
  recordedAt?: string;
  cancelledAt?: string;
  totalCost?: number;
  hours?: number | null;
  workDone?: string;
}
export interface StoredAsset extends Here {
  code: string;
  name: string;
  location: string;
  trade: string | null;
  condition: string;
}
export interface StoredPlan extends Here {
  assetId: string;
  work: string;
  frequency: string;
  nextDue: string;
  /** The day of the month on which it is due, where that month has it. */
  monthDay?: number;
  assignedIds: string[];
  contractor: string | null;
  stoppedAt?: string;
}

export const requestsOf = (call: Call) => call.table<StoredRequest>('ehr:maintenance-requests');
export const inspectionsOf = (call: Call) => call.table<StoredInspection>('ehr:maintenance-inspections');
export const purchasesOf = (call: Call) => call.table<StoredPurchase>('ehr:maintenance-procurements');
export const ordersOf = (call: Call) => call.table<StoredOrder>('ehr:maintenance-orders');
export const assetsOf = (call: Call) => call.table<StoredAsset>('ehr:maintenance-assets');
export const plansOf = (call: Call) => call.table<StoredPlan>('ehr:maintenance-plans');

type HereTable<T extends Here> = Table<T>;
export const here = <T extends Here>(call: Call, table: HereTable<T>): (T & Row)[] =>
  table.by('facilityId' as keyof T & string, call.facilityId);

/** A record of this facility. */
export function need<T extends Here>(call: Call, table: HereTable<T>, id: unknown): T & Row {
  const found = table.need(id);
  return found.facilityId === call.facilityId ? found : refuse(404, 'This belongs to another facility');
}

interface Event extends Here {
  about: string[];
  summary: string;
  at: string;
}
const eventsOf = (call: Call) => call.table<Event>('ehr:maintenance-history');

/** Notes what happened to a record, and to the request that it belongs to. */
export function note(call: Call, about: readonly (string | undefined)[], summary: string, at = now()): void {
  const ids = about.filter(each => each !== undefined);
  eventsOf(call).add({
    about: ids,
    summary: `${summary}, ${accountName(call.user)}`,
    at,
    facilityId: call.facilityId,
  });
}

// People give whole minutes: within one, the order of entry counts.
const keyOf = ({ at, createdAt }: Event): string => `${at.slice(0, 16)} ${createdAt ?? ''}`;

export const historyOf = (call: Call, id: string): Fields[] =>
  eventsOf(call)
    .by('about', id)
    .sort((a, b) => keyOf(b).localeCompare(keyOf(a)))
    .map(({ summary, at }) => ({ summary, at }));

const MINUTE = 60_000;
const targetOf = (call: Call, { priority }: { priority: string }) =>
  settingsOf(call).priorities.find(each => each.key === priority);

const named = (call: Call, asset: unknown): Fields | undefined => {
  const found = asset ? assetsOf(call).get(asset) : undefined;
  if (!found) return undefined;
  const { _id, code, name, location, condition } = found;
  return { _id, code, name, location, condition };
};

const ofRound =
  ({ _id, round = 0 }: StoredRequest & Row) =>
  (each: { requestId?: string; round?: number }) =>
    each.requestId === _id && (each.round ?? 0) === round;

/** The purchases for a request of which something has come, also where the rest was called off. */
export const arrivedFor = (call: Call, request: StoredRequest & Row): (StoredPurchase & Row)[] =>
  purchasesOf(call)
    .by('requestId', request._id)
    .filter(ofRound(request))
    .filter(({ lines }) => lines.some(({ received }) => received > 0));

/** What belongs to a request now, without what was called off. */
export const partsOf = (call: Call, request: StoredRequest & Row) => ({
  inspection: inspectionsOf(call)
    .by('requestId', request._id)
    .filter(ofRound(request))
    .findLast(({ cancelledAt, doneAt }) => doneAt || !cancelledAt),
  purchase: purchasesOf(call)
    .by('requestId', request._id)
    .filter(ofRound(request))
    .findLast(({ status }) => status !== 'cancelled'),
  order: ordersOf(call)
    .by('requestId', request._id)
    .filter(ofRound(request))
    .findLast(({ cancelledAt }) => !cancelledAt),
});

const PURCHASE_PROGRESS: Readonly<Record<string, string>> = {
  draft: 'Parts are being chosen',
  returned: 'Parts are being chosen',
  awaiting_approval: 'Parts wait for approval',
  approved: 'Parts are being ordered',
  ordered: 'Waiting for parts',
  part_received: 'Waiting for parts',
};

const SUPERVISOR = 'Maintenance Supervisor';
const APPROVER = 'Approver';

const supplierOf = (call: Call, { supplierId, supplierName }: StoredPurchase): string => {
  const known = supplierId ? call.table('ehr:maintenance-suppliers').get(supplierId) : undefined;
  return String(known?.name ?? supplierName ?? '');
};

function withWhomIs(call: Call, purchase: StoredPurchase): string {
  if (purchase.status === 'awaiting_approval') return APPROVER;
  const isOrdered = ['ordered', 'part_received'].includes(purchase.status);
  return isOrdered ? supplierOf(call, purchase) || 'Supplier' : SUPERVISOR;
}

export interface Road {
  stage: string;
  status: string;
  progress: string;
  withWho: string;
  since: string;
  completedAt?: string;
  confirmedAt?: string;
  confirmation?: string;
}

/** Where a request stands: worked out from what was done, and kept nowhere. */
export function roadOf(call: Call, request: StoredRequest & Row): Road {
  const { inspection, purchase, order } = partsOf(call, request);
  if (request.cancelledAt)
    return {
      stage: 'done',
      status: 'cancelled',
      progress: 'Cancelled',
      withWho: '',
      since: request.cancelledAt,
    };
  const isNoWork = inspection?.outcome === 'no_work' && !order;
  const completedAt = order ? order.completedAt : isNoWork ? inspection?.doneAt : undefined;
  if (completedAt) {
    // Whoever is asked has that long from when they could know of it: the work may have been sent late.
    const recordedAt = (order ?? inspection)?.recordedAt ?? '';
    const askedAt = recordedAt > completedAt ? recordedAt : completedAt;
    const closesAt = new Date(Date.parse(askedAt) + settingsOf(call).autoCloseDays * 1440 * MINUTE);
    const isAuto = !request.confirmedAt && closesAt.getTime() <= Date.now();
    const confirmedAt = request.confirmedAt ?? (isAuto ? closesAt.toISOString() : undefined);
    return {
      stage: confirmedAt ? 'done' : 'completion',
      status: 'completed',
      completedAt,
      confirmedAt,
      progress: confirmedAt
        ? 'Closed'
        : isNoWork
          ? 'No work needed, please confirm'
          : 'Fixed, please confirm',
      withWho: confirmedAt ? '' : request.requestedByName,
      since: confirmedAt ?? completedAt,
      ...(confirmedAt && { confirmation: isAuto ? 'auto' : 'yes' }),
    };
  }
  if (purchase && !isPurchaseOver(purchase.status))
    return {
      stage: 'procurement',
      status: 'waiting_parts',
      since: purchase.stateSince,
      progress: PURCHASE_PROGRESS[purchase.status] ?? purchase.status,
      withWho: withWhomIs(call, purchase),
    };
  if (order) {
    const people = [...order.assignedIds.map(id => personNamed(call, id)), order.contractor].filter(Boolean);
    const isBegun = Boolean(order.startedAt);
    return {
      stage: 'work_order',
      status: isBegun ? 'in_progress' : 'open',
      progress: isBegun
        ? 'Being repaired'
        : order.plannedDate
          ? `Planned for ${formatOpsDateShort(order.plannedDate)}`
          : 'Work order issued',
      withWho: people.join(', ') || SUPERVISOR,
      since: order.startedAt ?? order.issuedAt,
    };
  }
  if (inspection?.doneAt)
    return {
      stage: 'work_order',
      status: 'open',
      progress: 'Work is being planned',
      withWho: SUPERVISOR,
      since: inspection.doneAt,
    };
  if (inspection)
    return {
      stage: 'inspection',
      status: inspection.startedAt ? 'in_progress' : 'open',
      progress: inspection.startedAt ? 'Being inspected' : 'Inspection planned',
      withWho: personNamed(call, inspection.inspectorId) || SUPERVISOR,
      since: inspection.startedAt ?? request.triagedAt ?? request.receivedAt,
    };
  return {
    stage: 'request',
    status: 'pending',
    withWho: SUPERVISOR,
    progress: request.problemAt ? 'Still a problem' : 'Received',
    since: request.problemAt ?? request.receivedAt,
  };
}

export function shownRequest(call: Call, request: StoredRequest & Row): Fields & Road {
  const road = roadOf(call, request);
  const target = targetOf(call, request);
  const since = Date.parse(request.problemAt ?? request.receivedAt);
  const dueAt = target && since + target.completeMins * MINUTE;
  const isOpen = !isFinished(road.status);
  const { inspection } = partsOf(call, request);
  return {
    ...request,
    ...road,
    dueAt: dueAt && new Date(dueAt).toISOString(),
    pastTarget: isOpen && dueAt !== undefined && dueAt < Date.now(),
    pastInspect: Boolean(
      isOpen && target && !inspection?.doneAt && since + target.inspectMins * MINUTE < Date.now(),
    ),
    asset: named(call, request.assetId),
  };
}

const requestNamed = (call: Call, id: unknown): Fields | undefined => {
  const found = id ? requestsOf(call).get(id) : undefined;
  return found && shownRequest(call, found);
};

export const shownInspection = (call: Call, inspection: StoredInspection & Row): Fields => ({
  ...inspection,
  status: inspection.doneAt
    ? 'completed'
    : inspection.cancelledAt || requestsOf(call).get(inspection.requestId)?.cancelledAt
      ? 'cancelled'
      : 'pending',
  inspectorName: personNamed(call, inspection.inspectorId),
  request: requestNamed(call, inspection.requestId),
});

export const totalOf = (lines: readonly Line[]): number =>
  sumMoney(lines.map(({ qty, unitPrice }) => timesMoney(unitPrice, qty)));

export function shownPurchase(call: Call, purchase: StoredPurchase & Row): Fields {
  const inspection = purchase.inspectionId ? inspectionsOf(call).get(purchase.inspectionId) : undefined;
  return {
    ...purchase,
    supplierName: supplierOf(call, purchase),
    createdByName: personNamed(call, purchase.createdBy),
    total: totalOf(purchase.lines),
    waitingDays: Math.max(0, Math.floor((Date.now() - Date.parse(purchase.stateSince)) / (1440 * MINUTE))),
    request: requestNamed(call, purchase.requestId),
    inspection: inspection && shownInspection(call, inspection),
  };
}

/** What an order waits for, if it does. */
export function openPurchaseOf(call: Call, order: StoredOrder): (StoredPurchase & Row) | undefined {
  const request = order.requestId ? requestsOf(call).get(order.requestId) : undefined;
  const purchase = request && partsOf(call, request).purchase;
  return purchase && !isPurchaseOver(purchase.status) ? purchase : undefined;
}

/** The open purchase that brings more of a part into the store; what a job needs goes to the job. */
export const storePurchaseOf = (call: Call, partId: string): (StoredPurchase & Row) | undefined =>
  here(call, purchasesOf(call)).find(
    ({ status, requestId, lines }) =>
      !isPurchaseOver(status) &&
      !requestId &&
      lines.some(line => line.partId === partId && line.received < line.qty),
  );

export function statusOfOrder(call: Call, order: StoredOrder & Row): keyof typeof STATUS_WORDS {
  if (order.cancelledAt) return 'cancelled';
  if (order.completedAt) return 'completed';
  if (openPurchaseOf(call, order)) return 'waiting_parts';
  if (order.startedAt) return 'in_progress';
  return order.plannedDate ? 'open' : 'pending';
}

export function shownOrder(call: Call, order: StoredOrder & Row): Fields {
  const status = statusOfOrder(call, order);
  const request = requestNamed(call, order.requestId);
  const stored = order.requestId ? requestsOf(call).get(order.requestId) : undefined;
  const { purchase, inspection } = stored ? partsOf(call, stored) : {};
  const arrived = stored ? arrivedFor(call, stored) : [];
  const today = clockOf(call).date;
  const due = order.serviceDue ?? order.plannedDate;
  return {
    ...order,
    status,
    workRequestId: order.requestId,
    request,
    inspection: inspection && shownInspection(call, inspection),
    procurementId: purchase?._id,
    procurement: purchase && shownPurchase(call, purchase),
    procurements: arrived.map(({ _id, number, lines }) => ({ _id, id: _id, number, lines })),
    asset: named(call, order.assetId),
    assigned: order.assignedIds.map(id => ({ id, name: personNamed(call, id) })),
    overdue: !isFinished(status) && (request ? request.pastTarget === true : Boolean(due && due < today)),
  };
}

export const countsBy = (rows: readonly Fields[], field = 'status'): Record<string, number> => {
  const counts: Record<string, number> = {};
  for (const row of rows) counts[String(row[field])] = (counts[String(row[field])] ?? 0) + 1;
  return counts;
};

/** The newest first. */
export const latest = <T extends Fields>(rows: readonly T[], field: string): T[] =>
  [...rows].sort((a, b) => String(b[field]).localeCompare(String(a[field])));

/** Lines as a form sends them, each with a name of its own. */
export const linesOf = (value: unknown, before: readonly Line[] = []): Line[] =>
  (Array.isArray(value) ? (value as Fields[]) : [])
    .filter(line => String(line.name ?? '').trim() && Number(line.qty) > 0)
    .map((line, at) => ({
      id: String(line.id || before[at]?.id || `l${at + 1}`),
      name: String(line.name).trim(),
      qty: Number(line.qty),
      unit: line.unit ? String(line.unit) : null,
      unitPrice: line.unitPrice === null || line.unitPrice === undefined ? null : Number(line.unitPrice),
      received: 0,
      partId: line.partId ? String(line.partId) : null,
    }));
