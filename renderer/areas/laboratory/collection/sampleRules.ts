import { asText, type Fields, firstOf, idOf, inside } from '#core/kit/answers';
import { formatDateTime, formatTime, isToday, parseMoment } from '#core/kit/dates';
import { labCatalogService, type TestNames } from '../services/labCatalogService';
import type { LabRequest, LabSample } from '../services/labRecords';
import { displayRequestPatientId, testNames } from '../shared/requests/labIdentity';
import { isUrgent } from '../shared/requests/turnaround';

/** A line of the worklist: a sample, or an approved request from which nothing was taken yet. */
export interface SampleRow extends Fields {
  id: string;
  /** The request that it belongs to; empty where a sample names none. */
  requestId: string;
  /** The request's and the sample's own fields about the patient, for cells and labels. */
  whose: Fields;
  patientMrn: string;
  veltoId: string;
  rxId: string;
  requestNumber: string;
  barcode: string;
  /** Who took it. */
  doctor: string;
  tests: unknown;
  testLabel: string;
  sampleType: string;
  department: string;
  place: string;
  collectionTime: string;
  timeSlot: string;
  urgency: string;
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
}

const lower = (value: unknown) => asText(value).toLowerCase();

/** The request of a sample, from whichever field names it. */
export const requestIdOf = (sample: LabSample): string =>
  idOf(sample.request) || asText(firstOf(sample.requestId, sample.labRequestId));

const slotOf = (time: string) => (isToday(time) ? formatTime(time, '—') : formatDateTime(time));

export function toSampleRow(sample: LabSample, names: TestNames = {}): SampleRow {
  const request = inside(sample.request);
  const whose = { ...sample, ...request, patient: firstOf(request.patient, sample.patient) };
  const number = displayRequestPatientId(whose);
  const tests = firstOf(request.tests, sample.tests);
  const kind = asText(firstOf(sample.sampleType, sample.specimenTypeDescription, sample.specimenType));
  const collectionTime = asText(firstOf(sample.collectionTime, sample.collectedAt, sample.receivedAt));
  const approval = asText(firstOf(sample.approvalStatus, request.approvalStatus));
  const status = asText(firstOf(request.status, sample.status));
  return {
    ...sample,
    id: idOf(sample),
    requestId: requestIdOf(sample),
    whose,
    patientMrn: asText(firstOf(request.patientMrn, sample.patientMrn)) || '—',
    veltoId: number === '—' ? '' : number,
    rxId: asText(
      firstOf(
        sample.barcode,
        request.requestNumber,
        sample.sampleId,
        sample.accessionNumber,
        sample.serviceRequestId,
        sample.rxId,
        idOf(sample),
      ),
    ),
    requestNumber: asText(firstOf(request.requestNumber, sample.requestNumber)),
    barcode: asText(sample.barcode),
    doctor:
      asText(
        firstOf(
          sample.collectedByName,
          sample.collectorDisplay,
          sample.orderedBy,
          sample.doctor,
          sample.doctorName,
        ),
      ) || '—',
    tests,
    testLabel: labCatalogService.resolveTestLabel(
      tests,
      names,
      testNames({ tests, testName: firstOf(request.testName, sample.testType) }) || kind || '—',
    ),
    sampleType: kind || '—',
    department: asText(firstOf(request.department, sample.department, sample.departmentName)) || '—',
    place: [request.ward, request.bedNumber].map(asText).filter(Boolean).join(' · '),
    collectionTime,
    timeSlot: collectionTime ? slotOf(collectionTime) : '',
    urgency: asText(firstOf(request.priority, sample.urgency, sample.priority)) || 'routine',
    status: status || '—',
    requestStatus: status,
    requestDispatchedAt: asText(request.dispatchedAt) || undefined,
    notes: asText(firstOf(sample.notes, sample.clinicalNotes)),
    isEdpOrder: approval !== '' && approval !== 'NOT_REQUIRED' && request.isExternal === true,
    isWaiting: false,
  };
}

/** An approved request that waits for its sample. One that was collected here meanwhile says so. */
export function toWaitingRow(request: LabRequest, names: TestNames = {}): SampleRow {
  const id = idOf(request);
  const row = toSampleRow({ request, requestId: id }, names);
  const isTaken = request.status === 'sample_collected';
  const status = isTaken ? 'collected' : request.specimenRejected ? 'recollect' : 'approved';
  return {
    ...row,
    id,
    doctor: '—',
    status,
    requestStatus: isTaken ? 'collected' : 'approved',
    isWaiting: !isTaken,
    isUnsent: isTaken,
    _isLocal: request._isLocal,
  };
}

export type SampleTab = 'all' | 'urgent' | 'awaiting' | 'collected';

const AWAITING = ['awaiting', 'pending', 'approved', 'recollect'];
const DONE = ['completed', 'cancelled', 'rejected'];
const statusOf = (row: SampleRow) => lower(firstOf(row.status === '—' ? '' : row.status, row.requestStatus));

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
/** What was found can be put right until it has left the laboratory. */
export const takesCorrection = (row: SampleRow): boolean =>
  !row.isWaiting && !row.isUnsent && isCompleted(row) && !row.requestDispatchedAt;

const DAYS: Record<string, number> = { daily: 1, weekly: 7, monthly: 30 };

/** Work that is open always stays in sight; what is finished only as long as the period reaches. */
function isInPeriod(row: SampleRow, period: string, now: number): boolean {
  if (!isCompleted(row)) return true;
  const taken = parseMoment(row.collectionTime);
  const start = new Date(now);
  start.setHours(0, 0, 0, 0);
  start.setDate(start.getDate() + 1 - (DAYS[period] ?? 1));
  return !taken || taken >= start;
}

export interface SampleFilters {
  tab: SampleTab;
  urgency: string;
  test: string;
  period: string;
}

/** What has left the laboratory, or is wanted by nobody any more, is no work. */
export const isWork = (row: SampleRow): boolean =>
  !row.requestDispatchedAt && lower(row.requestStatus) !== 'cancelled';

export const fitsSamples = (
  row: SampleRow,
  { tab, urgency, test, period }: SampleFilters,
  now = Date.now(),
): boolean =>
  isWork(row) &&
  isInPeriod(row, period, now) &&
  isInSampleTab(row, tab) &&
  (!urgency || lower(row.urgency) === lower(urgency)) &&
  (!test || lower(row.testLabel).split(', ').includes(lower(test)));

export const searchedText = ({ whose, rxId, requestNumber, doctor, barcode, ...row }: SampleRow): string => {
  const patient = inside(whose.patient);
  const numbers = [row.veltoId, row.patientMrn, patient.mrn, rxId, requestNumber, barcode];
  return [whose.patientName, patient.name, ...numbers, doctor, whose.orderedBy].map(asText).join('\n');
};

const codesOf = (row: SampleRow): string[] => {
  const patient = inside(row.whose.patient);
  return [row.veltoId, row.patientMrn, patient.mrn, row.barcode, row.requestNumber, row.rxId, row.id]
    .map(lower)
    .filter(code => code && code !== '—');
};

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
  const code = lower(typed.trim());
  const found = code ? rows.filter(row => codesOf(row).includes(code)) : [];
  const waiting = found.filter(needsSample);
  const exact = found.find(row => lower(row.barcode) === code);
  if (exact && !needsSample(exact)) return { row: exact, more: 0 };
  const [first = found.find(takesResults) ?? found[0]] = [
    ...waiting.filter(isUrgent),
    ...waiting.filter(row => !isUrgent(row)),
  ];
  return { row: first, more: Math.max(0, waiting.length - 1) };
}
