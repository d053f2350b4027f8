import { labCatalogService, type TestNames } from '#areas/laboratory/services/labCatalogService';
import { withSide } from '#areas/laboratory/services/studySide';
import { patientOf } from '#areas/patients/services/patient';
import type { OrderStock } from '#areas/pharmacy/services/medicationOrdersService';
import { formatOrderPriority } from '#areas/pharmacy/vocabulary';
import { asText, type Fields, firstOf, idOf, inside, isRecord } from '#core/kit/answers';
import { formatDay, parseMoment, toIsoDay } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { vocabulary } from '#ui/badges/vocabulary';

/** An order as either server sends it; `fromLab` marks the laboratory's own. */
export type SourceOrder = Fields & { fromLab?: true };

export interface OrderRow {
  id: string;
  patient: Fields;
  /** The patient's stored picture. */
  avatar: string;
  orderType: string;
  orderState: string;
  /** Milliseconds; 0 without a readable time. */
  time: number;
  /** "2026-04-05" of the local calendar. */
  day: string;
  orderDate: string;
  number: string;
  orderTo: string;
  orderDetails: string;
  visitType: string;
  priority: string;
  clinicalNotes: string;
  targetPharmacyId: string;
  stockAvailability: OrderStock | null;
  isMedicine: boolean;
  raw: SourceOrder;
}

const words = (text: string) => text.trim().split(/\s+/);

/** Of two copies of one order the one that has come further counts; what has ended has come furthest. */
const RANKS: [number, string[]][] = [
  [10, words('completed resulted reported cancelled revoked discontinued rejected entered_in_error')],
  [9, words('dispensed referred_out')],
  [8, words('approved auto_approved in_progress')],
  [7, words('sample_collected')],
  [1, words('pending requested draft scheduled')],
];

const keyOf = (text: unknown) =>
  asText(text)
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_');
const statusOf = (order: SourceOrder) => asText(firstOf(order.status, order.state)) || 'Pending';
const rankOf = (order: SourceOrder) =>
  RANKS.find(([, codes]) => codes.includes(keyOf(statusOf(order))))?.[0] ?? 0;

export const orderStates = vocabulary({
  pending: ['Pending'],
  draft: ['Draft'],
  requested: ['Requested'],
  scheduled: ['Scheduled'],
  sent: ['Sent to Pharmacy', 'info'],
  routed: ['Sent to Pharmacy', 'info'],
  stock_unavailable: ['Stock Unavailable', 'critical'],
  approved: ['Approved'],
  auto_approved: ['Approved'],
  active: ['Active'],
  in_progress: ['In Progress'],
  results_pending: ['Processing'],
  processing: ['Processing'],
  on_hold: ['On Hold'],
  completed: ['Completed'],
  dispensed: ['Dispensed'],
  reported: ['Reported', 'neutral'],
  resulted: ['Resulted'],
  sample_collected: ['Sample Collected', 'info'],
  cancelled: ['Cancelled'],
  revoked: ['Revoked', 'critical'],
  discontinued: ['Discontinued', 'critical'],
  rejected: ['Rejected'],
  entered_in_error: ['Rejected'],
  referred_out: ['Referred Out', 'violet'],
  awaiting_approval: ['Waits for approval', 'warning'],
  approval_refused: ['Approval refused', 'critical'],
});

/** A state that no table knows, as it came. */
export const stateLabel = (state: string): string => {
  const key = keyOf(state);
  if (orderStates.has(key)) return orderStates.label(key);
  return state ? state.charAt(0).toUpperCase() + state.slice(1) : 'Pending';
};
export const stateColor = (state: string): string =>
  orderStates.has(keyOf(state)) ? orderStates.color(keyOf(state)) : 'warning';

export const ORDER_STATUS_GROUPS = {
  pending: words('pending draft requested scheduled awaiting_approval approval_refused'),
  approved: words(
    'approved active auto_approved in_progress on_hold results_pending processing sample_collected routed sent stock_unavailable referred_out',
  ),
  completed: words('completed dispensed reported resulted'),
};

/** What to ask the server for: some states are told only by what else an order says. */
export const ASKED_STATUSES: Record<keyof typeof ORDER_STATUS_GROUPS, string[]> = {
  pending: words('pending draft requested scheduled'),
  approved: [...ORDER_STATUS_GROUPS.approved, 'pending', 'completed', 'resulted', 'reported', 'on-hold'],
  completed: ORDER_STATUS_GROUPS.completed,
};

export const ORDER_TYPE_TABS = [
  { value: 'all', label: 'All Orders' },
  { value: 'Lab', label: 'Lab' },
  { value: 'Rx', label: 'Pharmacy' },
  { value: 'Imaging', label: 'Imaging' },
  { value: 'Procedure', label: 'Procedures' },
] as const;

const typeOf = (order: SourceOrder) => asText(firstOf(order.orderType, order.type)) || 'Rx';
const listText = (value: unknown, by: string) => (Array.isArray(value) ? value.map(asText).join(by) : '');
const patientIdIn = (order: SourceOrder) => asText(order.patientId) || idOf(order.patient) || 'unknown';

function contentKey(order: SourceOrder): string {
  const type = typeOf(order);
  if (type === 'Lab') return listText(order.tests, ',') || listText(order.testNames, ',');
  if (type !== 'Imaging') return asText(firstOf(order.medicationName, order.details));
  const study = asText(order.studyDescription) || [order.modality, order.bodyPart].map(asText).join('-');
  return withSide(study, order.laterality);
}

/** Under what both servers know the same order. */
function orderKey(order: SourceOrder): string {
  const { requestNumber, orderNumber, fhirServiceRequestId, externalOrderId } = order;
  const named = asText(firstOf(requestNumber, orderNumber, fhirServiceRequestId, externalOrderId));
  // The medicines of one prescription may share its number: each of them is an order.
  if (named) return typeOf(order) === 'Rx' ? `${named}_${contentKey(order)}` : named;
  return order.fromLab ? [patientIdIn(order), typeOf(order), contentKey(order)].join('_') : idOf(order);
}

const changedAt = (order: SourceOrder) =>
  parseMoment(asText(firstOf(order.updatedAt, order.createdAt)))?.getTime() ?? 0;

/** One copy of each order, whichever servers know it. */
export function mergeOrders(
  healthRecord: readonly SourceOrder[],
  laboratory: readonly SourceOrder[],
  facilityId: string | undefined,
): SourceOrder[] {
  const isOurs = (order: SourceOrder) =>
    typeOf(order) !== 'Rx' || !facilityId || !order.facilityId || order.facilityId === facilityId;
  const own = healthRecord.filter(order => !order._isLocal && !order._postPending && isOurs(order));
  const known = new Set(own.filter(order => typeOf(order) === 'Lab').map(idOf));
  const others = laboratory
    .filter(order => !known.has(idOf(order)))
    .map((order): SourceOrder => ({ ...order, orderType: 'Lab', fromLab: true }));
  const kept = new Map<string, SourceOrder>();
  for (const order of [...own, ...others]) {
    const key = orderKey(order);
    const before = kept.get(key);
    const further = before ? rankOf(order) - rankOf(before) : 1;
    if (!before || further > 0 || (further === 0 && changedAt(order) > changedAt(before)))
      kept.set(key, order);
  }
  return [...kept.values()];
}

/** A restricted medicine goes nowhere before somebody has allowed it. */
const APPROVALS: Readonly<Record<string, string>> = {
  requested: 'awaiting_approval',
  rejected: 'approval_refused',
};

function stateOf(order: SourceOrder): string {
  const status = statusOf(order);
  const type = typeOf(order);
  const isReported = ['completed', 'resulted', 'reported'].includes(keyOf(status));
  if (type === 'Lab' && isReported && !order.dispatchedAt) return 'results_pending';
  const isAtPharmacy = Boolean(order.targetPharmacyId || idOf(inside(order.targetPharmacy)));
  const approval = APPROVALS[keyOf(order.approvalStatus)];
  if (type === 'Rx' && approval && rankOf(order) < 9) return approval;
  return type === 'Rx' && keyOf(status) === 'pending' && isAtPharmacy ? 'routed' : status;
}

function detailsOf(order: SourceOrder, names: TestNames): string {
  const type = typeOf(order);
  if (type === 'Lab') {
    const named = asText(firstOf(order.details, order.name));
    const fallback = listText(order.testNames, ', ') || listText(order.tests, ', ') || named;
    const isListed = Array.isArray(order.tests) && order.tests.length > 0;
    return isListed ? labCatalogService.resolveTestLabel(order.tests, names, fallback) : fallback;
  }
  if (type === 'Imaging') {
    const parts = [asText(order.modality).replaceAll('_', ' '), asText(order.bodyPart)];
    const study = asText(order.studyDescription) || parts.filter(Boolean).join(' — ') || asText(order.name);
    return withSide(study, order.laterality);
  }
  return asText(firstOf(order.medicationName, order.details, order.name));
}

function numberOf(order: SourceOrder): string {
  const given = asText(firstOf(order.requestNumber, order.orderNumber));
  const id = idOf(order).replaceAll('-', '');
  return given || (id && `ORD-${id.slice(-6).toUpperCase()}`) || '—';
}

export function toOrderRow(order: SourceOrder, names: TestNames = {}): OrderRow {
  const orderType = typeOf(order);
  const isMedicine = orderType !== 'Lab' && orderType !== 'Imaging';
  const at = parseMoment(
    asText(firstOf(order.createdAt, order.requestDate, order.requestedAt, order.prescribedAt)),
  );
  const person = patientOf({
    ...{ patientId: order.patientId, mrn: order.patientMrn, patientName: order.patientName },
    ...{ avatar: order.patientAvatar, ...inside(order.patient) },
  });
  const pharmacy = inside(order.targetPharmacy);
  const priority = asText(firstOf(order.priority, order.fhirPriority));
  return {
    id: idOf(order),
    patient: { ...person, name: person.name || 'Unknown' },
    avatar: person.profilePhoto,
    orderType,
    orderState: stateOf(order),
    time: at?.getTime() ?? 0,
    day: at ? toIsoDay(at) : '',
    orderDate: at ? formatDay(at, 'numeric') : '',
    number: numberOf(order),
    orderTo: asText(firstOf(order.pharmacyName, pharmacy.name, order.orderTo)),
    orderDetails: detailsOf(order, names),
    visitType: asText(order.visitType),
    priority: isMedicine ? formatOrderPriority(priority) : priority,
    clinicalNotes: asText(firstOf(order.clinicalNotes, order.clinicalIndication)),
    targetPharmacyId: asText(order.targetPharmacyId) || idOf(pharmacy),
    stockAvailability: isRecord(order.stockAvailability) ? (order.stockAvailability as OrderStock) : null,
    isMedicine,
    raw: order,
  };
}

export const newestFirst = (rows: readonly OrderRow[]): OrderRow[] =>
  rows.toSorted((a, b) => b.time - a.time);

export interface OrderFilters {
  group: 'all' | keyof typeof ORDER_STATUS_GROUPS;
  type: string;
  priority: string;
  from: string;
  to: string;
  text: string;
}

/** Whether a row is what was asked for. Servers filter too, but not by the states that are worked out here. */
export function fitsFilters(row: OrderRow, { group, type, priority, from, to, text }: OrderFilters): boolean {
  if (group !== 'all' && !ORDER_STATUS_GROUPS[group].includes(keyOf(row.orderState))) return false;
  if (type !== 'all' && row.orderType !== type) return false;
  const { raw, patient } = row;
  if (priority !== 'all' && keyOf(firstOf(raw.priority, raw.fhirPriority)) !== priority) return false;
  if (row.day && ((from && row.day < from) || (to && row.day > to))) return false;
  const looked = [patient.name, patient.veltoId, patient.mrn, row.orderDetails, row.number]
    .map(asText)
    .join(' ');
  return holdsTyped(looked, text);
}

const state = (row: OrderRow) => keyOf(row.orderState);

export const canReferOut = (row: OrderRow): boolean =>
  row.orderType === 'Rx' &&
  state(row) === 'pending' &&
  (!row.targetPharmacyId || row.stockAvailability?.available === false);
export const canReroute = (row: OrderRow): boolean =>
  row.orderType === 'Rx' && ['routed', 'sent', 'stock_unavailable'].includes(state(row));

/** The pharmacy has given it out: from then on the ward gives it, or the patient takes it. */
export const isHandedOut = (row: OrderRow): boolean => ['dispensed', 'collected'].includes(state(row));

const ENDED = [...RANKS[0]![1], 'stopped', 'referred_out'];
export const canDiscontinue = (row: OrderRow): boolean =>
  row.orderType === 'Rx' && !ENDED.includes(state(row));
