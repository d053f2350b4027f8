/*
 * Turns laboratory orders into inbox rows and decides where each row stands, what its pill says
 * and what can be done about it next. `mergeIncoming` joins the laboratory's own requests with
 * outside orders through `toIncomingRequestRow`, and the other functions read the finished rows
 * without changing them. They share the lists of states below and `isAccepted`, so a new state has
 * to be placed there first. A refused sample outranks approval and urgency throughout, but a
 * closed or dispatched request leaves the inbox and offers nothing even then.
 */
import { formatDateTime, parseMoment, timeNow } from '#core/kit/dates';
import type { TimelineEvent } from '#ui/page/Timeline';
import { patientName, patientNumber } from '#ui/people/patientFacts';
import type { TestNames } from '../services/labCatalogService';
import { type LabOrder, orderedTestNames } from '../services/labOrder';
import { displayRequestPatientId, labPatient } from '../shared/requests/labIdentity';
import { byNeed, turnaroundStatus } from '../shared/requests/turnaround';
import { conditionText, inWords } from '../shared/samples/specimenChoices';

/** One entry of the inbox: a request of the laboratory's own server, or an order of an outside provider. */
export interface IncomingRequestRow extends LabOrder {
  /**
   * The `_id` of the order, by which the two sources are compared.
   */
  id: string;
  /**
   * The request number, or the id where there is none.
   */
  rxId: string;
  veltoId: string;
  /** Who asked for it. */
  doctor: string;
  /** The ordered tests by their names. */
  testLabel: string;
  /**
   * The time of the request as text; `requestAge` falls back to it when that time cannot be read.
   */
  dateTime: string;
  /**
   * Exactly one of these two marks is set by `toIncomingRequestRow`.
   */
  _isLabRequest?: boolean;
  _isExternalOrder?: boolean;
}

/**
 * Missing facts become a dash or a default here, so that the functions below can compare with "—",
 * "routine" and "pending" instead of testing for gaps.
 */
export function toIncomingRequestRow(
  source: LabOrder,
  isExternal = false,
  names: TestNames = {},
): IncomingRequestRow {
  // For an outside order the approval decides the status: "AUTO_APPROVED" becomes "auto_approved",
  // whatever `status` says. Only an empty approval lets `status` through. The laboratory's own
  // request keeps its `status`.
  const { _id: id, approvalStatus, status } = source;
  // The source is spread first, so the derived fields replace those of the same name.
  return {
    ...source,
    id,
    rxId: source.requestNumber || id,
    veltoId: displayRequestPatientId(source),
    doctor: source.requester || '—',
    testLabel: orderedTestNames(source, names).join(', ') || '—',
    dateTime: formatDateTime(source.requestedAt),
    priority: source.priority || 'routine',
    status: (isExternal && approvalStatus.toLowerCase()) || status || 'pending',
    ...(isExternal ? { _isExternalOrder: true } : { _isLabRequest: true }),
  };
}

/** The laboratory's requests, and those outside orders that are not among them. */
export function mergeIncoming(
  requests: readonly LabOrder[],
  external: readonly LabOrder[],
  names: TestNames = {},
): IncomingRequestRow[] {
  // Where both lists hold an id, the laboratory's own request wins and the outside order is
  // dropped. Only outside orders are checked against this set.
  const known = new Set(requests.map(({ _id }) => _id));
  return [
    ...requests.map(request => toIncomingRequestRow(request, false, names)),
    ...external.filter(order => !known.has(order._id)).map(order => toIncomingRequestRow(order, true, names)),
  ].sort(byNeed);
}

/**
 * Written in lower case, because `isAccepted` lowers the approval before it looks here.
 */
const ACCEPTED = ['approved', 'auto_approved'];
const CLOSED = ['completed', 'cancelled', 'rejected', 'dispatched'];
/**
 * The sample is there already, so these are in no tab unless the sample was refused.
 */
const TAKEN = ['sample_collected', 'in_progress'];

/**
 * Either field is enough: a request with the status "pending" and the approval "AUTO_APPROVED" is
 * accepted.
 */
const isAccepted = ({ status, approvalStatus }: LabOrder) =>
  [status, approvalStatus.toLowerCase()].some(state => ACCEPTED.includes(state));

/** Orders reach the laboratory before their content does. */
const isHollow = ({ source, patient, patientId, tests }: LabOrder) =>
  source.toUpperCase() === 'FHIR_API' &&
  !patient.name &&
  !patientId &&
  patient.numbers.length === 0 &&
  tests.length === 0;

export type InboxTab = 'pending' | 'approved' | 'rejected' | 'all';

/**
 * An empty `urgency` or `test` lets every row through; `tab` always applies.
 */
export interface InboxFilters {
  tab: InboxTab;
  urgency: string;
  test: string;
}

/** Whether a request still belongs into the inbox, and into which of its tabs. */
export function isInTab(row: IncomingRequestRow, tab: InboxTab): boolean {
  // The order of the checks matters. What has left the inbox goes first, then refused samples, and
  // only then does approval count. A cancelled request with a refused sample is therefore in no
  // tab.
  const { status } = row;
  // The sample may have been refused long before the request was cancelled.
  if (isHollow(row) || row.isReferredOut || row.dispatchedAt || CLOSED.includes(status)) return false;
  // Some servers still call a request "sample_collected" whose sample was refused: a new one clears the mark.
  if (row.isSampleRejected) return tab === 'rejected' || tab === 'all';
  // From here on no sample is refused, so nothing is left for the "rejected" tab.
  if (tab === 'rejected' || TAKEN.includes(status)) return false;
  // Approval by itself does not count for this tab: a pending request that was "AUTO_APPROVED"
  // stands in "all" only.
  if (tab === 'approved') return status === 'approved' || row.approvalStatus === 'APPROVED';
  return tab !== 'pending' || !isAccepted(row);
}

/** What the search looks in. */
export const searchedText = (row: IncomingRequestRow): string =>
  [
    patientName(labPatient(row)),
    patientNumber(labPatient(row)),
    ...[row.requester, row.rxId, row.veltoId],
  ].join('\n');

/**
 * Takes the joined label apart again, so the filter compares the same names that people read. The
 * dash for "no tests" gives an empty list.
 */
export const testsIn = ({ testLabel }: IncomingRequestRow): string[] =>
  testLabel
    .split(',')
    .map(name => name.trim())
    .filter(name => name && name !== '—');

/**
 * Only the chosen urgency is lowered, so the row's priority has to be in lower case already.
 */
export const fitsInbox = (row: IncomingRequestRow, { tab, urgency, test }: InboxFilters): boolean =>
  isInTab(row, tab) &&
  (!urgency || row.priority === urgency.toLowerCase()) &&
  (!test || testsIn(row).some(name => name.toLowerCase() === test.toLowerCase()));

export interface StatusPill {
  label: string;
  /** Why, in a line of its own. */
  detail?: string;
  color: 'warning' | 'critical' | 'urgent' | 'good' | 'info' | 'neutral';
}

/**
 * States beyond approval. One that is not listed here is worded by `requestStatusPill` as approved
 * or pending.
 */
const FURTHER: Record<string, StatusPill> = {
  sample_collected: { label: 'Sample collected', color: 'info' },
  in_progress: { label: 'In progress', color: 'info' },
  completed: { label: 'Completed', color: 'neutral' },
  dispatched: { label: 'Dispatched', color: 'info' },
  rejected: { label: 'Rejected', color: 'urgent' },
  cancelled: { label: 'Cancelled', color: 'neutral' },
};

/** How far a request is. */
export function requestState(row: IncomingRequestRow): StatusPill {
  // A time of dispatch counts for more than the status, which may still say "approved".
  const further = row.dispatchedAt ? 'dispatched' : row.status;
  if (row.isSampleRejected) {
    return { label: 'Recollect', detail: conditionText(row.sampleCondition), color: 'warning' };
  }
  // Looks at own keys only, so a status that happens to be called like a built-in object property
  // is not taken for an entry.
  if (Object.hasOwn(FURTHER, further)) return FURTHER[further]!;
  // The priority is set to routine on a copy, or a stat request would read "STAT" here instead of
  // how far it is.
  return requestStatusPill({ ...row, priority: 'routine' });
}

/** What is most worth knowing about a request's state. */
export function requestStatusPill(row: IncomingRequestRow): StatusPill {
  if (row.isSampleRejected) {
    // "too_old" gives "Recollect · too old"; without a condition the label is "Recollect" alone.
    const condition = inWords(row.sampleCondition);
    return { label: `Recollect${condition && ` · ${condition}`}`, color: 'warning' };
  }
  const { priority } = row;
  if (priority === 'stat') return { label: 'STAT', color: 'critical' };
  if (['urgent', 'high'].includes(priority)) return { label: 'Urgent', color: 'urgent' };
  return isAccepted(row) ? { label: 'Approved', color: 'info' } : { label: 'Pending', color: 'warning' };
}

/** How long ago it was asked for, in words. */
export function requestAge(row: IncomingRequestRow, now = timeNow().getTime()): string {
  const start = parseMoment(row.requestedAt);
  if (!start) return row.dateTime;
  // A time slightly ahead of this device's clock gives a negative difference and counts as zero,
  // which reads "just now".
  const minutes = Math.max(0, Math.round((now - start.getTime()) / 60_000));
  const ago = (count: number, word: string) => `${count} ${word}${count > 1 ? 's' : ''} ago`;
  if (minutes < 1) return 'just now';
  if (minutes < 60) return ago(minutes, 'min');
  // Hours and days are cut, not rounded: 119 minutes are still 1 hour and 47 hours still 1 day.
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? ago(hours, 'hr') : ago(Math.floor(hours / 24), 'day');
}

/** What has happened to a request, and what it waits for. */
export function requestTimeline(row: IncomingRequestRow): TimelineEvent[] {
  const { requestedAt: at, priority } = row;
  const condition = inWords(row.sampleCondition);
  const events: TimelineEvent[] = [
    { title: `Request received${row.doctor === '—' ? '' : ` from ${row.doctor}`}`, at },
  ];
  if (priority === 'stat' || priority === 'urgent') {
    const word = priority === 'stat' ? 'STAT' : 'urgent';
    events.push({
      title: `Marked ${word} — TAT ${turnaroundStatus(row).targetMin}m`,
      at,
      color: priority === 'stat' ? 'critical' : 'urgent',
    });
  }
  if (row.referredFromLaboratoryName)
    events.push({ title: `Referred from ${row.referredFromLaboratoryName}`, at: row.referredAt });
  // The closing entry of each timeline; it has no time because it has not happened yet.
  const waiting = (title: string): TimelineEvent => ({ title, detail: 'Pending', color: 'gray' });
  // Returns early, so a request that waits for a new sample shows neither its approval nor the
  // wait for approval.
  if (row.isSampleRejected) {
    events.push({
      title: `Specimen rejected${condition && ` — ${condition}`}`,
      at: row.sampleRejectedAt,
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
  const { status } = row;
  // Has to come before the check for a refused sample, or a cancelled request would still offer a
  // collection.
  if (row.dispatchedAt || CLOSED.includes(status)) return 'nothing';
  if (row.isSampleRejected || isAccepted(row) || status === 'sample_collected') return 'collect';
  return 'review';
}
