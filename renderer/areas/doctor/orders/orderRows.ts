/*
 * Merges the health record's and the laboratory's copies of orders and turns each order into a row
 * that can be shown, filtered and acted on. mergeOrders keeps one copy under each key, chosen by
 * how far its status has come. toOrderRow then works out the state that the doctor reads, which
 * can differ from the stored status. The filters and the checks for what may be done read that
 * worked-out state, so they need finished rows. Statuses are compared through keyOf, since their
 * spelling varies.
 */
import type { TestNames } from '#areas/laboratory/services/labCatalogService';
import { orderedTestNames } from '#areas/laboratory/services/labOrder';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import type { OrderStock } from '#areas/pharmacy/services/medicationOrdersService';
import { formatOrderPriority } from '#areas/pharmacy/vocabulary';
import { type MedicineFacts, medicineFactsOf } from '#core/clinical/medicineFacts';
import { counted } from '#core/display/counts';
import { asText, type Fields } from '#core/kit/answers';
import { formatDay, parseMoment, toIsoDay } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { capital } from '#core/kit/words';
import { vocabulary } from '#ui/badges/vocabulary';
import type { DoctorOrder } from '../services/doctorOrder';

export interface OrderRow {
  id: string;
  patientId: string;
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
  /** As the server writes it. */
  priorityCode: string;
  clinicalNotes: string;
  /** Why a restricted medicine was not allowed. */
  refusedBecause: string;
  targetPharmacyId: string;
  stockAvailability: OrderStock | null;
  isMedicine: boolean;
  medicine?: MedicineFacts;
  /** "20 tablets, 2 repeats" */
  handedOut: string;
  /** "YYYY-MM-DD" of a medicine that begins later than it was ordered. */
  beginsOn: string;
}

const words = (text: string) => text.trim().split(/\s+/);

/** Of two copies of one order the one that has come further counts; what has ended has come furthest. */
const RANKS: [number, string[]][] = [
  [10, words('completed resulted reported cancelled revoked discontinued rejected entered_in_error')],
  [9, words('dispensed dispatched referred_out')],
  [8, words('approved auto_approved in_progress')],
  [7, words('sample_collected')],
  [1, words('pending requested draft scheduled')],
];

/**
 * Brings the spellings of a code together: "On-Hold" and "on hold" both become "on_hold". The code
 * lists here have to be written in that form to be found.
 */
const keyOf = (text: unknown) =>
  asText(text)
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_');
/**
 * A status in none of the lists ranks 0, below "pending" with 1.
 */
const rankOf = ({ status }: DoctorOrder) =>
  RANKS.find(([, codes]) => codes.includes(keyOf(status)))?.[0] ?? 0;

/**
 * Holds stored statuses as well as states that stateOf works out, such as "routed",
 * "results_pending" and "awaiting_approval". A new one needs an entry here and a place in a status
 * group.
 */
const orderStates = vocabulary({
  pending: ['Pending'],
  draft: ['Draft'],
  requested: ['Requested'],
  scheduled: ['Scheduled'],
  sent: ['Sent to Pharmacy', 'info'],
  routed: ['Sent to Pharmacy', 'info'],
  stock_unavailable: ['Stock Unavailable', 'critical'],
  approved: ['Approved'],
  auto_approved: ['Approved'],
  confirmed: ['Confirmed'],
  active: ['Active'],
  in_progress: ['In Progress'],
  results_pending: ['Processing'],
  processing: ['Processing'],
  on_hold: ['On Hold'],
  completed: ['Completed'],
  dispensed: ['Dispensed'],
  dispatched: ['Dispatched'],
  reported: ['Reported', 'neutral'],
  resulted: ['Resulted'],
  sample_collected: ['Sample Collected', 'info'],
  cancelled: ['Cancelled'],
  revoked: ['Revoked', 'neutral'],
  discontinued: ['Discontinued', 'neutral'],
  rejected: ['Rejected'],
  entered_in_error: ['Rejected'],
  referred_out: ['Referred Out', 'info'],
  awaiting_approval: ['Waits for approval', 'warning'],
  approval_refused: ['Approval refused', 'critical'],
});

/** A state that no table knows, as it came. */
export const stateLabel = (state: string): string => {
  // Known states are looked up by their key; others keep their own text with a capital. An empty
  // one reads "Pending".
  const key = keyOf(state);
  if (orderStates.has(key)) return orderStates.label(key);
  return state ? capital(state) : 'Pending';
};
export const stateColor = (state: string): string =>
  orderStates.has(keyOf(state)) ? orderStates.color(keyOf(state)) : 'warning';

/**
 * Groups of worked-out states, not of stored statuses. Cancelled, revoked, discontinued and
 * rejected orders stand in no group, so they appear only under "all".
 */
export const ORDER_STATUS_GROUPS = {
  pending: words('pending draft requested scheduled awaiting_approval approval_refused'),
  approved: words(
    'approved confirmed active auto_approved in_progress on_hold results_pending processing sample_collected routed sent stock_unavailable referred_out',
  ),
  completed: words('completed dispensed reported resulted dispatched'),
};

/** What to ask the server for: some states are told only by what else an order says. */
export const ASKED_STATUSES: Record<keyof typeof ORDER_STATUS_GROUPS, string[]> = {
  pending: words('pending draft requested scheduled'),
  approved: [...ORDER_STATUS_GROUPS.approved, 'pending', 'completed', 'resulted', 'reported', 'on-hold'],
  completed: ORDER_STATUS_GROUPS.completed,
};

/**
 * fitsFilters compares `value` with the row's orderType exactly, so "Rx" has to stay although the
 * label says Pharmacy.
 */
export const ORDER_TYPE_TABS = [
  { value: 'all', label: 'All Orders' },
  { value: 'Lab', label: 'Lab' },
  { value: 'Rx', label: 'Pharmacy' },
  { value: 'Imaging', label: 'Imaging' },
  { value: 'Procedure', label: 'Procedures' },
] as const;

const medicineOf = ({ medicine, details }: DoctorOrder) => medicine?.medicationName || details;

/**
 * What was ordered, as text: the tests of a laboratory order by code, or by name without one, such
 * as "FBC,CRP"; otherwise the study, or else the medicine.
 */
const contentKey = (order: DoctorOrder): string =>
  order.type === 'Lab'
    ? order.tests.map(test => test.code || test.name).join(',')
    : order.study || medicineOf(order);

/** Under what both servers know the same order. */
function orderKey(order: DoctorOrder): string {
  // Two medicines under RX-1 get "RX-1_Warfarin 5 mg" and "RX-1_Aspirin 75 mg", while a laboratory
  // order with the number R1 is just "R1" on both servers.
  const { sharedNumber, type, patientId } = order;
  // The medicines of one prescription may share its number: each of them is an order.
  if (sharedNumber) return type === 'Rx' ? `${sharedNumber}_${contentKey(order)}` : sharedNumber;
  return order.fromLab ? [patientId || 'unknown', type, contentKey(order)].join('_') : order._id;
}

/**
 * An unreadable time counts as 0, so such a copy never replaces another of the same rank.
 */
const changedAt = (order: DoctorOrder) => parseMoment(order.changedAt)?.getTime() ?? 0;

/** One copy of each order, whichever servers know it. */
export function mergeOrders(
  healthRecord: readonly DoctorOrder[],
  laboratory: readonly DoctorOrder[],
  facilityId: string | undefined,
): DoctorOrder[] {
  // Only a prescription that names another facility is left out. Where either facility is unknown
  // it stays, and other types stay wherever they were ordered.
  const isOurs = (order: DoctorOrder) =>
    order.type !== 'Rx' || !facilityId || !order.facilityId || order.facilityId === facilityId;
  const own = healthRecord.filter(order => !order._isLocal && !order._postPending && isOurs(order));
  // A laboratory copy with the id of one of our own laboratory orders is dropped before ranks are
  // compared, even if its status is further on.
  const known = new Set(own.filter(({ type }) => type === 'Lab').map(({ _id }) => _id));
  const others = laboratory.filter(({ _id }) => !known.has(_id));
  const kept = new Map<string, DoctorOrder>();
  // Our own copies go first, so at equal rank and equal time the health record's copy is kept.
  // "resulted" (10) replaces "requested" (1), but "in_progress" (8) does not replace "cancelled"
  // (10).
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

/**
 * The checks run in order: an undispatched laboratory result first, then the approval of a
 * prescription, then its way to a pharmacy. Where none applies, the status is returned as it was
 * written.
 */
function stateOf(order: DoctorOrder): string {
  const { status, type, targetPharmacyId } = order;
  const isReported = ['completed', 'resulted', 'reported'].includes(keyOf(status));
  if (type === 'Lab' && isReported && !order.dispatchedAt) return 'results_pending';
  const approval = APPROVALS[order.approval];
  // From rank 9 on, the prescription has been given out or has ended, and its own status says more
  // than the approval. "pending" (1) with a requested approval becomes "awaiting_approval".
  if (type === 'Rx' && approval && rankOf(order) < 9) return approval;
  return type === 'Rx' && keyOf(status) === 'pending' && targetPharmacyId ? 'routed' : status;
}

function numberOf({ number, _id }: DoctorOrder): string {
  // Without a number the last six characters of the id serve: "abcdef-123456" becomes
  // "ORD-123456". With neither, a dash is shown.
  const id = _id.replaceAll('-', '');
  return number || (id && `ORD-${id.slice(-6).toUpperCase()}`) || '—';
}

function handedOutOf({ quantityPrescribed, quantityUnit, repeatsAllowed }: MedicationOrder): string {
  // A missing quantity drops out of the text with its unit. Repeats are left out only when
  // undefined, so zero repeats still go through `counted`.
  const quantity = quantityPrescribed && `${quantityPrescribed} ${quantityUnit}`.trim();
  const repeats = repeatsAllowed !== undefined && counted(repeatsAllowed, 'repeat');
  return [quantity, repeats].filter(Boolean).join(', ');
}

/**
 * `names` translates test codes; without it the tests are named from the order alone. A medicine's
 * start is compared as text with the local day of the order: ordered on 5 March, a start on
 * 2026-03-09 is kept in `beginsOn`, and one on the same day gives an empty text.
 */
export function toOrderRow(order: DoctorOrder, names: TestNames = {}): OrderRow {
  const { type: orderType, medicine, priority, patient } = order;
  const isMedicine = orderType !== 'Lab' && orderType !== 'Imaging';
  const at = parseMoment(order.orderedAt);
  return {
    id: order._id,
    patientId: order.patientId,
    patient: { ...patient, name: patient.name || 'Unknown' },
    avatar: patient.profilePhoto,
    orderType,
    orderState: stateOf(order),
    time: at?.getTime() ?? 0,
    day: at ? toIsoDay(at) : '',
    orderDate: at ? formatDay(at, 'numeric') : '',
    number: numberOf(order),
    orderTo: order.orderTo,
    orderDetails: orderedTestNames(order, names).join(', ') || order.study || medicineOf(order),
    visitType: order.visitType,
    priority: formatOrderPriority(priority),
    priorityCode: priority,
    clinicalNotes: order.clinicalNotes,
    refusedBecause: stateOf(order) === 'approval_refused' ? order.approvalNotes : '',
    targetPharmacyId: order.targetPharmacyId,
    stockAvailability: order.stockAvailability,
    isMedicine,
    ...(medicine && { medicine: medicineFactsOf(medicine) }),
    handedOut: medicine ? handedOutOf(medicine) : '',
    beginsOn: medicine && at && medicine.startDate.slice(0, 10) > toIsoDay(at) ? medicine.startDate : '',
  };
}

/**
 * Rows without a readable time have 0 and go last. The list passed in stays as it was.
 */
export const newestFirst = (rows: readonly OrderRow[]): OrderRow[] =>
  rows.toSorted((a, b) => b.time - a.time);

/**
 * "all" and empty texts set no limit. `from` and `to` are days like "2026-04-05", written as in
 * the row's `day`.
 */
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
  const { patient } = row;
  // Only the row's code is normalised, so the filter has to arrive in lower case with underscores.
  if (priority !== 'all' && keyOf(row.priorityCode) !== priority) return false;
  // Days in this form sort as text in the order of the calendar, and both ends belong to the
  // range. A row without a day passes whatever the range is.
  if (row.day && ((from && row.day < from) || (to && row.day > to))) return false;
  const looked = [patient.name, patient.veltoId, patient.mrn, row.orderDetails, row.number]
    .map(asText)
    .join(' ');
  return holdsTyped(looked, text);
}

const state = (row: OrderRow) => keyOf(row.orderState);

/**
 * A prescription that waits for approval has the state "awaiting_approval" here, not "pending", so
 * it cannot be referred before it was allowed.
 */
export const canReferOut = (row: OrderRow): boolean =>
  row.orderType === 'Rx' &&
  state(row) === 'pending' &&
  (!row.targetPharmacyId || row.stockAvailability?.available === false);
export const canReroute = (row: OrderRow): boolean =>
  row.orderType === 'Rx' && ['routed', 'sent', 'stock_unavailable'].includes(state(row));

/** The pharmacy has given it out: from then on the ward gives it, or the patient takes it. */
export const isHandedOut = (row: OrderRow): boolean => ['dispensed', 'collected'].includes(state(row));

/**
 * The first row of RANKS has to remain the one of ended states, because it is taken by its place.
 * "dispensed" is not among them: what was given out can still be discontinued.
 */
const ENDED = [...RANKS[0]![1], 'stopped', 'returned', 'referred_out'];
export const canDiscontinue = (row: OrderRow): boolean =>
  row.orderType === 'Rx' && !ENDED.includes(state(row));
