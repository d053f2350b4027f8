import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { formatDateTime, parseMoment } from '#core/kit/dates';
import type { TimelineEvent } from '#ui/page/Timeline';
import { patientName, patientNumber } from '#ui/people/patientFacts';
import { labCatalogService, type TestNames } from '../services/labCatalogService';
import type { LabRequest } from '../services/labRecords';
import { displayRequestPatientId, labPatient, testNames } from '../shared/requests/labIdentity';
import { priorityOf, turnaroundStatus } from '../shared/requests/turnaround';
import { inWords } from '../shared/samples/specimenChoices';

/** One entry of the inbox: a request of the laboratory's own server, or an order of an outside provider. */
export interface IncomingRequestRow extends LabRequest {
  id: string;
  rxId: string;
  veltoId: string;
  /** Who asked for it. */
  doctor: string;
  /** The ordered tests by their names. */
  testLabel: string;
  dateTime: string;
  urgency: string;
  status: string;
  _isLabRequest?: boolean;
  _isExternalOrder?: boolean;
}

const startOf = (row: Fields) => asText(firstOf(row.requestDate, row.orderDate, row.createdAt));

export function toIncomingRequestRow(
  source: LabRequest,
  isExternal = false,
  names: TestNames = {},
): IncomingRequestRow {
  const id = idOf(source);
  const { approvalStatus, status, requestDate, orderDate, createdAt } = source;
  return {
    ...source,
    id,
    rxId: asText(firstOf(source.requestNumber, source.externalOrderId, id)),
    veltoId: displayRequestPatientId(source),
    doctor: asText(firstOf(source.requestingClinicianName, source.requestedBy)) || '—',
    testLabel: labCatalogService.resolveTestLabel(source.tests, names, testNames(source) || '—'),
    department: asText(source.department) || '—',
    dateTime: formatDateTime(firstOf(isExternal ? orderDate : requestDate, createdAt)),
    urgency: asText(source.priority) || 'routine',
    status: asText(isExternal ? firstOf(approvalStatus, status) : status) || 'pending',
    ...(isExternal ? { _isExternalOrder: true } : { _isLabRequest: true }),
  };
}

const URGENCY: Record<string, number> = { stat: 0, urgent: 1, routine: 2 };

/** What cannot wait first, and of those the ones that have waited longest. */
export const byNeed = (a: IncomingRequestRow, b: IncomingRequestRow): number =>
  URGENCY[priorityOf(a)]! - URGENCY[priorityOf(b)]! || startOf(a).localeCompare(startOf(b));

/** The laboratory's requests, and those outside orders that are not among them. */
export function mergeIncoming(
  requests: readonly LabRequest[],
  external: readonly LabRequest[],
  names: TestNames = {},
): IncomingRequestRow[] {
  const known = new Set(requests.map(idOf));
  return [
    ...requests.map(request => toIncomingRequestRow(request, false, names)),
    ...external
      .filter(order => !known.has(idOf(order)))
      .map(order => toIncomingRequestRow(order, true, names)),
  ].sort(byNeed);
}

const upper = (value: unknown) => asText(value).toUpperCase();
const lower = (value: unknown) => asText(value).toLowerCase();
const ACCEPTED = ['APPROVED', 'AUTO_APPROVED'];
const CLOSED = ['completed', 'cancelled', 'rejected', 'dispatched'];
const GONE = ['sample_collected', 'in_progress', ...CLOSED];

const isAccepted = ({ status, approvalStatus }: LabRequest) =>
  [status, approvalStatus].some(state => ACCEPTED.includes(upper(state)));

/** Orders reach the laboratory before their content does. */
const isHollow = ({ source, patientName, patientMrn, patient, veltoId, testName, tests }: LabRequest) =>
  upper(source) === 'FHIR_API' &&
  !firstOf(patientName, patientMrn, patient) &&
  (!veltoId || veltoId === '—') &&
  !testName &&
  !(Array.isArray(tests) && tests.length > 0);

export type InboxTab = 'pending' | 'approved' | 'rejected' | 'all';

export interface InboxFilters {
  tab: InboxTab;
  urgency: string;
  test: string;
}

/** Whether a request still belongs into the inbox, and into which of its tabs. */
export function isInTab(row: IncomingRequestRow, tab: InboxTab): boolean {
  const status = lower(row.status);
  if (isHollow(row) || row.isReferredOut === true) return false;
  // The sample may have been refused long before the request was cancelled, and some servers still call a request
  // "sample_collected" whose sample was refused: a new one clears the mark.
  if (tab === 'rejected')
    return row.specimenRejected === true && !row.dispatchedAt && !CLOSED.includes(status);
  if (row.specimenRejected || row.dispatchedAt || GONE.includes(status)) return false;
  if (tab === 'approved') return row.status === 'approved' || row.approvalStatus === 'APPROVED';
  return tab !== 'pending' || !isAccepted(row);
}

/** Whatever has a sample, or was decided against, is no longer the inbox's business. */
export const isInInbox = (row: IncomingRequestRow): boolean =>
  isInTab(row, 'all') || isInTab(row, 'rejected');

const SEARCHED = ['doctor', 'doctorName', 'clinician', 'orderedBy', 'rxId', 'veltoId'];

/** What the search looks in. */
export const searchedText = (row: IncomingRequestRow): string =>
  [
    patientName(labPatient(row)),
    patientNumber(labPatient(row)),
    ...SEARCHED.map(field => asText(row[field])),
  ].join('\n');

export const testsIn = ({ testLabel }: IncomingRequestRow): string[] =>
  testLabel
    .split(',')
    .map(name => name.trim())
    .filter(name => name && name !== '—');

export const fitsInbox = (row: IncomingRequestRow, { tab, urgency, test }: InboxFilters): boolean =>
  isInTab(row, tab) &&
  (!urgency || lower(row.urgency) === lower(urgency)) &&
  (!test || testsIn(row).some(name => lower(name) === lower(test)));

export interface StatusPill {
  label: string;
  color: 'warning' | 'critical' | 'good';
}

/** What is most worth knowing about a request's state. */
export function requestStatusPill(row: IncomingRequestRow): StatusPill {
  if (row.specimenRejected) {
    const condition = inWords(row.specimenCondition);
    return { label: `Recollect${condition && ` · ${condition}`}`, color: 'warning' };
  }
  const urgency = lower(row.urgency);
  if (['stat', 'urgent', 'high'].includes(urgency))
    return { label: urgency === 'stat' ? 'STAT' : 'Urgent', color: 'critical' };
  return isAccepted(row) ? { label: 'Approved', color: 'good' } : { label: 'Pending', color: 'warning' };
}

/** How long ago it was asked for, in words. */
export function requestAge(row: IncomingRequestRow, now = Date.now()): string {
  const start = parseMoment(startOf(row));
  if (!start) return row.dateTime;
  const minutes = Math.max(0, Math.round((now - start.getTime()) / 60_000));
  const ago = (count: number, word: string) => `${count} ${word}${count > 1 ? 's' : ''} ago`;
  if (minutes < 1) return 'just now';
  if (minutes < 60) return ago(minutes, 'min');
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? ago(hours, 'hr') : ago(Math.floor(hours / 24), 'day');
}

/** What has happened to a request, and what it waits for. */
export function requestTimeline(row: IncomingRequestRow): TimelineEvent[] {
  const at = startOf(row);
  const urgency = lower(row.urgency);
  const condition = inWords(row.specimenCondition);
  const events: TimelineEvent[] = [
    { title: `Request received${row.doctor === '—' ? '' : ` from ${row.doctor}`}`, at },
  ];
  if (urgency === 'stat' || urgency === 'urgent') {
    const word = urgency === 'stat' ? 'STAT' : 'urgent';
    events.push({
      title: `Marked ${word} — TAT ${turnaroundStatus(row).targetMin}m`,
      at,
      color: 'critical',
    });
  }
  if (row.referredFromLaboratoryName)
    events.push({ title: `Referred from ${row.referredFromLaboratoryName}`, at: row.referredAt });
  const waiting = (title: string): TimelineEvent => ({ title, detail: 'Pending', color: 'gray' });
  if (row.specimenRejected) {
    events.push({
      title: `Specimen rejected${condition && ` — ${condition}`}`,
      at: row.specimenRejectedAt,
      color: 'warning',
    });
    return [...events, waiting('Awaiting recollection')];
  }
  if (!isAccepted(row)) return [...events, waiting('Awaiting approval')];
  events.push({ title: 'Approved by laboratory', at: row.updatedAt, color: 'good' });
  return [...events, waiting('Awaiting sample collection')];
}

/** What can be done about a request now. */
export function requestOffers(row: IncomingRequestRow): 'collect' | 'nothing' | 'review' {
  const status = upper(row.status);
  if (row.dispatchedAt || ['COMPLETED', 'REJECTED', 'CANCELLED', 'DISPATCHED'].includes(status))
    return 'nothing';
  if (row.specimenRejected || isAccepted(row) || status === 'SAMPLE_COLLECTED') return 'collect';
  return 'review';
}
