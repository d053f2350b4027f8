import { momentText, parseMoment, timeNow } from '#core/kit/dates';
import type { TestNames } from '../services/labCatalogService';
import { type LabOrder, type OrderedTest, orderedTestNames } from '../services/labOrder';
import type { LabSample } from '../services/labSample';
import { displayRequestPatientId } from '../shared/requests/labIdentity';
import { byNeed, isUrgent } from '../shared/requests/turnaround';

/** A line of the worklist: a sample, or an approved request from which nothing was taken yet. */
export interface SampleRow {
  id: string;
  /** The request that it belongs to; empty where a sample names none. */
  requestId: string;
  /** What was ordered, and for whom. */
  whose: LabOrder;
  veltoId: string;
  rxId: string;
  requestNumber: string;
  barcode: string;
  /** Who took it. */
  doctor: string;
  tests: readonly OrderedTest[];
  testLabel: string;
  sampleType: string;
  /** In what it was taken, and how: "EDTA", "Capillary". Empty where nobody said it. */
  container?: string;
  method?: string;
  place: string;
  collectionTime: string;
  timeSlot: string;
  /** "stat", "urgent" or "routine". */
  priority: string;
  status: string;
  requestStatus: string;
  requestDispatchedAt?: string;
  notes: string;
  isEdpOrder: boolean;
  /** No sample yet: there is nothing to edit or to delete. */
  isWaiting: boolean;
  /** Taken without a connection: the server has neither the sample nor a place for its results yet. */
  isUnsent?: boolean;
  /** Its place in the list that is shown: "001". */
  position?: string;
  /** It waits on this device. */
  _isLocal?: unknown;
}

const slotOf = (time: string) => momentText(time, undefined, '—');

/** What a row says of the order, whether its sample is there or not. */
function ofOrder(order: LabOrder, names: TestNames) {
  const number = displayRequestPatientId(order);
  const { tests, ward, bedNumber, priority, dispatchedAt, approvalStatus, isExternal } = order;
  return {
    whose: order,
    veltoId: number === '—' ? '' : number,
    requestNumber: order.requestNumber,
    tests,
    testLabel: orderedTestNames(order, names).join(', '),
    place: [ward, bedNumber].filter(Boolean).join(' · '),
    priority: priority || 'routine',
    requestDispatchedAt: dispatchedAt || undefined,
    isEdpOrder: approvalStatus !== '' && approvalStatus !== 'NOT_REQUIRED' && isExternal,
  };
}

export function toSampleRow(sample: LabSample, names: TestNames = {}): SampleRow {
  const { _id: id, barcode, number, sampleType, collectedAt, status } = sample;
  const row = ofOrder(sample.order, names);
  return {
    ...sample,
    ...row,
    id,
    rxId: number || id,
    barcode,
    doctor: sample.collectedBy || '—',
    testLabel: row.testLabel || sampleType || '—',
    sampleType: sampleType || '—',
    collectionTime: collectedAt,
    timeSlot: collectedAt ? slotOf(collectedAt) : '',
    status: status || '—',
    requestStatus: status,
    isWaiting: false,
  };
}

/** An approved request that waits for its sample. One that was collected here meanwhile says so. */
export function toWaitingRow(order: LabOrder, names: TestNames = {}): SampleRow {
  const { _id: id } = order;
  const isTaken = order.status === 'sample_collected';
  const status = isTaken ? 'collected' : order.isSampleRejected ? 'recollect' : 'approved';
  const row = ofOrder(order, names);
  return {
    ...row,
    id,
    requestId: id,
    rxId: order.requestNumber || id,
    barcode: '',
    doctor: '—',
    testLabel: row.testLabel || '—',
    sampleType: '—',
    collectionTime: '',
    timeSlot: '',
    notes: order.notes,
    status,
    requestStatus: isTaken ? 'collected' : 'approved',
    isWaiting: !isTaken,
    isUnsent: isTaken,
    ...('_isLocal' in order && { _isLocal: order._isLocal }),
  };
}

export type SampleTab = 'all' | 'urgent' | 'awaiting' | 'collected';

const AWAITING = ['awaiting', 'pending', 'approved', 'recollect'];
const DONE = ['completed', 'cancelled', 'rejected'];
const statusOf = ({ status, requestStatus }: SampleRow) => (status === '—' ? requestStatus : status);

export function isInSampleTab(row: SampleRow, tab: SampleTab): boolean {
  const status = statusOf(row);
  if (tab === 'urgent') return isUrgent(row);
  if (tab === 'awaiting') return AWAITING.includes(status);
  if (tab === 'collected')
    return ['collected', 'sample_collected', 'in_progress', 'completed'].includes(status);
  return true;
}

export const needsSample = (row: SampleRow): boolean => row.isWaiting && AWAITING.includes(statusOf(row));
export const takesResults = (row: SampleRow): boolean =>
  !row.isWaiting && !row.isUnsent && !DONE.includes(statusOf(row));
export const isCompleted = (row: SampleRow): boolean => statusOf(row) === 'completed';
/** What has to be measured, by need; below it what is done, the newest first. */
export const benchOrder = (a: SampleRow, b: SampleRow): number =>
  Number(isCompleted(a)) - Number(isCompleted(b)) ||
  (isCompleted(a) ? b.collectionTime.localeCompare(a.collectionTime) : byNeed(a.whose, b.whose));
/** What was found can be put right until it has left the laboratory. */
export const takesCorrection = (row: SampleRow): boolean =>
  !row.isWaiting && !row.isUnsent && isCompleted(row) && !row.requestDispatchedAt;
/** That two tubes were mixed up shows only once both are measured. */
export const canBeRejected = (row: SampleRow): boolean => takesResults(row) || takesCorrection(row);

const DAYS: Record<string, number> = { daily: 1, weekly: 7, monthly: 30 };
/** A night shift goes on after midnight. */
const SHIFT_MS = 12 * 3_600_000;

/** Work that is open always stays in sight; what is finished only as long as the period reaches. */
function isInPeriod(row: SampleRow, period: string, now: number): boolean {
  if (!isCompleted(row) || row._isLocal) return true;
  // A slip in what was just entered is mended here, whenever the sample was taken.
  const done = parseMoment(row.whose.completedAt || row.collectionTime);
  const start = new Date(now);
  start.setHours(0, 0, 0, 0);
  start.setDate(start.getDate() + 1 - (DAYS[period] ?? 1));
  return !done || done.getTime() >= Math.min(start.getTime(), now - SHIFT_MS);
}

export interface SampleFilters {
  tab: SampleTab;
  urgency: string;
  test: string;
  period: string;
}

/** What has left the laboratory, or is wanted by nobody any more, is no work. */
export const isWork = (row: SampleRow): boolean =>
  !row.requestDispatchedAt && row.requestStatus !== 'cancelled';

export const fitsSamples = (
  row: SampleRow,
  { tab, urgency, test, period }: SampleFilters,
  now = timeNow().getTime(),
): boolean =>
  isWork(row) &&
  isInPeriod(row, period, now) &&
  isInSampleTab(row, tab) &&
  (!urgency || row.priority === urgency.toLowerCase()) &&
  (!test || row.testLabel.toLowerCase().split(', ').includes(test.toLowerCase()));

export const searchedText = ({ whose, rxId, requestNumber, doctor, barcode, veltoId }: SampleRow): string =>
  [
    whose.patient.name,
    veltoId,
    ...whose.patient.numbers,
    rxId,
    requestNumber,
    barcode,
    doctor,
    whose.requester,
  ].join('\n');

const codesOf = ({ whose, veltoId, barcode, requestNumber, rxId, id }: SampleRow): string[] =>
  [veltoId, ...whose.patient.numbers, barcode, requestNumber, rxId, id]
    .map(code => code.toLowerCase())
    .filter(Boolean);

export interface FoundSample {
  /** The request to collect for, or the sample to measure. */
  row?: SampleRow;
  /** Further requests of the same person that wait. */
  more: number;
}

/**
 * What a scanned or typed code stands for: a request that waits for its sample, the most urgent first, else the
 * sample that carries it. Samples that were taken already are never taken twice.
 */
export function findSample(rows: readonly SampleRow[], typed: string): FoundSample {
  const code = typed.trim().toLowerCase();
  const found = code ? rows.filter(row => codesOf(row).includes(code)) : [];
  const waiting = found.filter(needsSample);
  const exact = found.find(row => row.barcode.toLowerCase() === code);
  if (exact && !needsSample(exact)) return { row: exact, more: 0 };
  const [first = found.find(takesResults) ?? found[0]] = [
    ...waiting.filter(isUrgent),
    ...waiting.filter(row => !isUrgent(row)),
  ];
  return { row: first, more: Math.max(0, waiting.length - 1) };
}
