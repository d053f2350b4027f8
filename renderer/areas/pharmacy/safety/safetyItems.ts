import { counted } from '#core/display/counts';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { formatDateTime, parseMoment, timeNow } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { vocabulary } from '#ui/badges/vocabulary';
import { byGravity } from '../prescriptions/cdsAlertTier';
import type { PharmacyPrescriptionRow } from '../services/prescriptionRows';

/** In the words and colours in which decision support tells them of a prescription. */
export const SAFETY_SEVERITIES = vocabulary({
  contraindicated: ['Contraindicated', 'critical'],
  critical: ['Critical'],
  high: ['Major', 'critical'],
  medium: ['Moderate', 'warning'],
  low: ['Minor', 'info'],
  flagged: ['Flagged', 'neutral'],
});
type SafetySeverity = Exclude<(typeof SAFETY_SEVERITIES.codes)[number], 'contraindicated'>;

export const SAFETY_STATUSES = vocabulary({
  open: ['Open'],
  reviewing: ['Reviewing', 'info'],
  resolved: ['Resolved'],
});
export type SafetyStatus = (typeof SAFETY_STATUSES.codes)[number];

/** One matter of safety, wherever it came from. */
export interface MedicationSafetyItem {
  key: string;
  /** Of the filed issue; empty for an alert that nobody has filed yet. */
  issueId: string;
  /** The medication orders concerned. */
  orderIds: string[];
  eventType: string;
  severity: SafetySeverity;
  title: string;
  description: string;
  patientName: string;
  patientId: string;
  drugName: string;
  ward: string;
  department: string;
  caughtBy: string;
  reportedAt: string;
  resolvedAt: string;
  resolutionNotes: string;
  /** It was noticed before the medicine was handed out. */
  caughtPreDispense: boolean;
  status: SafetyStatus;
  /** Resolved because its order waits no longer. */
  autoResolved: boolean;
}

/** What somebody has reported may be critical; what decision support says of an order has a word of its own. */
export const shownSeverity = ({ severity, issueId }: Pick<MedicationSafetyItem, 'severity' | 'issueId'>) =>
  severity === 'critical' && issueId === '' ? 'contraindicated' : severity;

/** The text of a value that may be a text, a number or a record with a name. */
export function displayText(value: unknown): string {
  if (!isRecord(value)) return typeof value === 'boolean' ? '' : asText(value).trim();
  const named = firstOf(value.name, value.fullName, value.label, value.title, value.displayName);
  if (named !== undefined) return asText(named).trim();
  const first = asText(firstOf(value.firstName, value.givenName));
  const last = asText(firstOf(value.lastName, value.familyName, value.surname));
  return [first, last].filter(Boolean).join(' ');
}

const SEVERITY_WORDS: readonly [SafetySeverity, RegExp][] = [
  ['critical', /contra|critical|severe|fatal/],
  ['high', /major|high/],
  ['medium', /moderate|medium/],
  ['low', /minor|low|info/],
];

export function normaliseCdsSeverity(value: unknown): SafetySeverity | undefined {
  const text = displayText(value).toLowerCase();
  return SEVERITY_WORDS.find(([, means]) => means.test(text))?.[0];
}

/** "wrong_dose" as people read it. */
export function readableTitle(code: unknown): string {
  const text = displayText(code).replace(/[_-]+/g, ' ').trim();
  return text && capital(text);
}

/** How long ago something was reported. */
export function formatTimeAgo(moment: string, now = timeNow().getTime()): string {
  const at = parseMoment(moment)?.getTime();
  if (at === undefined) return '—';
  const minutes = Math.max(0, Math.round((now - at) / 60_000));
  if (minutes < 1) return 'just now';
  if (minutes < 60) return `${minutes} min ago`;
  const [hours, rest] = [Math.floor(minutes / 60), minutes % 60];
  if (hours < 24) return rest > 0 ? `${hours} h ${rest} m ago` : `${hours} h ago`;
  const days = Math.floor(hours / 24);
  return `${counted(days, 'day')} ago`;
}

/** The first value given under any of these names, in the order of the names. */
const pick = (holders: readonly unknown[], ...names: string[]): unknown =>
  firstOf(...names.flatMap(name => holders.map(holder => (isRecord(holder) ? holder[name] : undefined))));

const CAUGHT: Readonly<Record<string, string>> = {
  dispensing: 'Dispensing check',
  verification: 'Pharmacy check',
  administration: 'Nurse, before giving',
  patient: 'Patient',
};

const NOTHING = { eventType: '', department: '', resolvedAt: '', resolutionNotes: '', autoResolved: false };

/** Something that staff have reported. */
function fromFiledIssue(issue: Fields, at: number): MedicationSafetyItem {
  const given = asText(issue.status).toLowerCase();
  const status = /resolv|closed/.test(given)
    ? 'resolved'
    : /review|progress/.test(given)
      ? 'reviewing'
      : 'open';
  const id = idOf(issue);
  const caught = displayText(pick([issue], 'caughtAt', 'caughtBy', 'reporterName', 'reportedBy'));
  return {
    ...NOTHING,
    key: `filed-${id || at}`,
    issueId: id,
    orderIds: [asText(firstOf(issue.medicationOrderId, issue.orderId))].filter(Boolean),
    severity: normaliseCdsSeverity(issue.severity) ?? 'flagged',
    title: readableTitle(firstOf(issue.issueType, issue.type)) || 'Medication issue',
    description: displayText(pick([issue], 'description', 'summary', 'notes')),
    patientName: displayText(firstOf(issue.patient, issue.patientName)) || '—',
    patientId: displayText(pick([issue, issue.patient], 'mrn', 'patientNumber', 'veltoId')),
    drugName: displayText(pick([issue], 'medication', 'medicationName', 'drugName')) || '—',
    ward: displayText(firstOf(issue.wardLabel, issue.ward)),
    caughtBy: CAUGHT[caught] ?? caught,
    reportedAt: asText(pick([issue], 'noticedAt', 'createdAt', 'reportedAt')),
    resolvedAt: asText(issue.resolvedAt),
    resolutionNotes: displayText(issue.resolutionNotes),
    caughtPreDispense: issue.caughtBeforeDispensing === true,
    status,
  };
}

const orderIdsOfRow = (row: PharmacyPrescriptionRow): string[] => [
  ...new Set([row.id, ...row.lines.map(({ orderId }) => orderId)].filter(Boolean)),
];

const ALERT_TITLES: Readonly<Record<string, string>> = {
  dose: 'Dose alert',
  kidneys: 'Kidney alert',
  pregnancy: 'Pregnancy alert',
  result: 'Laboratory alert',
  duplicate: 'Taken already',
};

/** What decision support found in a prescription that has not been handed out. */
function fromOrderAlert(
  row: PharmacyPrescriptionRow,
  source: 'prescription' | 'dispensing',
): MedicationSafetyItem | undefined {
  const severity = row.cdsSeverity === 'none' ? undefined : normaliseCdsSeverity(row.cdsSeverity);
  // What waits for a review is shown even without a severity: somebody has flagged it.
  if (!severity && source === 'dispensing') return undefined;
  const issues = byGravity(row.detectedIssues);
  const [gravest] = issues;
  const word = severity && SAFETY_SEVERITIES.label(shownSeverity({ severity, issueId: '' })).toLowerCase();
  return {
    ...NOTHING,
    key: `${source}-${row.id}`,
    issueId: '',
    orderIds: orderIdsOfRow(row),
    severity: severity ?? 'flagged',
    title: (gravest ? gravest.isAllergy || /allerg/i.test(gravest.detail) : row.hasAllergyWarning)
      ? 'Allergy alert'
      : severity
        ? (ALERT_TITLES[gravest?.kind ?? ''] ?? 'Drug interaction')
        : 'CDS safety alert',
    description:
      row.overrideReason ||
      issues
        .map(({ detail }) => detail)
        .filter(Boolean)
        .join(' · ') ||
      (word
        ? `Clinical decision support flagged a ${word} interaction on this order.`
        : 'Clinical decision support flagged a safety issue on this order.'),
    patientName: row.patient,
    patientId: displayText(pick([row.person], 'mrn', 'patientNumber', 'veltoId', 'patientCode')),
    drugName: row.lines.map(({ name }) => name).join(', ') || row.medications,
    ward: '',
    department: row.department,
    caughtBy: source === 'dispensing' ? 'Dispensing check' : 'Pharmacy check',
    reportedAt: row.createdAtRaw,
    caughtPreDispense: true,
    status: row.hasOverride && row.isOverrideAcknowledged ? 'reviewing' : 'open',
  };
}

/** An event with what some servers keep one level deeper. */
const holdersOf = (event: Fields) => [
  event,
  ...['metadata', 'details', 'data', 'payload', 'event'].map(name => event[name]),
];

const eventTypeOf = (event: Fields) =>
  displayText(pick(holdersOf(event), 'eventType', 'type', 'action', 'event')).toLowerCase();
const orderIdOf = (event: Fields) =>
  asText(pick(holdersOf(event), 'orderId', 'medicationOrderId', 'prescriptionId'));
const TIMES = ['timestamp', 'time', 'createdAt', 'occurredAt', 'eventTime', 'date', 'loggedAt'];
const timeOf = (event: Fields) => asText(pick(holdersOf(event), ...TIMES));

const isAcknowledgement = (type: string) => type.includes('acknowledg');

function statusOfEvent(event: Fields, type: string): SafetyStatus {
  const holders = holdersOf(event);
  const word = displayText(pick(holders, 'status', 'resolutionStatus', 'state')).toLowerCase();
  if (/resolv|closed|complete/.test(word)) return 'resolved';
  const isSeen = ['acknowledged', 'isAcknowledged', 'acknowledgedAt', 'resolvedAt'].some(name =>
    Boolean(pick(holders, name)),
  );
  const isReviewed = /review|progress|ack|pending.?review/.test(word) || isAcknowledgement(type) || isSeen;
  return isReviewed ? 'reviewing' : 'open';
}

/** An event of the audit trail that concerns safety; most concern something else. */
export function fromAuditEvent(event: Fields, at: number): MedicationSafetyItem | undefined {
  const holders = holdersOf(event);
  const eventType = eventTypeOf(event);
  const severity =
    normaliseCdsSeverity(
      pick(
        holders,
        ...[
          'severity',
          'alertSeverity',
          'interactionSeverity',
          'cdsSeverity',
          'riskLevel',
          'level',
          'priority',
        ],
      ),
    ) ?? (eventType.includes('override') ? 'high' : undefined);
  if (!severity) return undefined;
  const text = (...names: string[]) => displayText(pick(holders, ...names));
  const patient = pick(holders, 'patient', 'patientName', 'patientFullName');
  const numbers = ['mrn', 'patientMrn', 'patientNumber', 'veltoId', 'patientCode', 'patientDisplayId'];
  return {
    ...NOTHING,
    key: text('id', '_id', 'eventId', 'auditId') || `mi-${at}`,
    issueId: '',
    orderIds: [orderIdOf(event)].filter(Boolean),
    eventType,
    severity,
    title:
      readableTitle(
        pick(holders, 'alertType', 'issueType', 'category', 'interactionType', 'reason', 'ruleType'),
      ) ||
      readableTitle(eventType) ||
      'Medication safety alert',
    description: text(
      ...['description', 'message', 'alertMessage', 'note', 'notes', 'overrideReason', 'reason', 'summary'],
      'detail',
    ),
    patientName: displayText(patient) || '—',
    patientId: displayText(pick([...holders, patient], ...numbers)),
    drugName: text('drugName', 'medicationName', 'drug', 'medication', 'itemName', 'productName') || '—',
    ward: text('ward', 'wardName', 'location', 'bed'),
    department: text('department'),
    caughtBy:
      text(
        ...[
          'caughtBy',
          'actorName',
          'performedBy',
          'userName',
          'user',
          'pharmacistName',
          'actor',
          'createdBy',
        ],
        'role',
      ) || '—',
    reportedAt: timeOf(event),
    caughtPreDispense: false,
    status: statusOfEvent(event, eventType),
  };
}

/** When each order's warning was first taken note of, whether or not the event says how grave it was. */
function firstAcknowledgements(events: readonly Fields[]): Map<string, string> {
  const first = new Map<string, string>();
  for (const event of events) {
    const [order, at] = [orderIdOf(event), timeOf(event)];
    if (!order || !at || !isAcknowledgement(eventTypeOf(event))) continue;
    if (!first.has(order) || at < first.get(order)!) first.set(order, at);
  }
  return first;
}

export interface SafetySources {
  issues: readonly Fields[];
  reviews: readonly PharmacyPrescriptionRow[];
  pending: readonly PharmacyPrescriptionRow[];
  events: readonly Fields[];
  /** Both lists of orders were read to their end: only then does a missing order wait no longer. */
  knowsAllOrders: boolean;
}

/** The start of a range in milliseconds; nothing for all time. */
export function rangeStart(range: string, now = timeNow().getTime()): number | undefined {
  if (range === 'all') return undefined;
  if (range === 'today') return new Date(now).setHours(0, 0, 0, 0);
  return now - (range === 'week' ? 604_800_000 : 2_592_000_000);
}

/** One list of four: each matter once, the gravest first, and what has waited longest before the rest. */
export function mergeSafetyItems(
  sources: SafetySources,
  range: string,
  now = timeNow().getTime(),
): MedicationSafetyItem[] {
  const filed = sources.issues.map(fromFiledIssue);
  const filedOrders = new Set(filed.flatMap(({ orderIds }) => orderIds));
  const isNew = (known: ReadonlySet<string>) => (item: MedicationSafetyItem) =>
    !item.orderIds.some(id => known.has(id));
  const ofRows = (rows: readonly PharmacyPrescriptionRow[], source: 'prescription' | 'dispensing') =>
    rows.map(row => fromOrderAlert(row, source)).filter(item => item !== undefined);
  const reviews = ofRows(sources.reviews, 'prescription');
  // Some servers list an order that waits for its review among those to dispense, too.
  const inReview = new Set(reviews.flatMap(({ orderIds }) => orderIds));
  const alerts = [...reviews, ...ofRows(sources.pending, 'dispensing').filter(isNew(inReview))].filter(
    isNew(filedOrders),
  );
  const known = new Set([...filedOrders, ...alerts.flatMap(({ orderIds }) => orderIds)]);
  const waiting = new Set([...sources.reviews, ...sources.pending].flatMap(orderIdsOfRow));
  const acknowledged = firstAcknowledgements(sources.events);
  const audited = sources.events
    .map(fromAuditEvent)
    .filter(item => item !== undefined)
    .filter(({ eventType }) => !isAcknowledgement(eventType))
    .filter(isNew(known))
    .map((item): MedicationSafetyItem => {
      const [order = ''] = item.orderIds;
      const resolvedAt = acknowledged.get(order) ?? '';
      const autoResolved = sources.knowsAllOrders && order !== '' && resolvedAt === '' && !waiting.has(order);
      const status = resolvedAt || autoResolved ? 'resolved' : item.status;
      return { ...item, resolvedAt, autoResolved, status };
    });
  const start = rangeStart(range, now);
  const timed = (item: MedicationSafetyItem) => parseMoment(item.reportedAt)?.getTime() ?? 0;
  const rank = ({ severity }: MedicationSafetyItem) => SAFETY_SEVERITIES.codes.indexOf(severity);
  return [...filed, ...alerts, ...audited]
    .filter(item => start === undefined || timed(item) >= start)
    .sort((a, b) => rank(a) - rank(b) || timed(a) - timed(b));
}

export interface AuditSummary {
  type: string;
  patient: string;
  actor: string;
  when: string;
  headline: string;
}

/** One event of the audit trail in a line. */
export function summariseAuditEvent(event: Fields): AuditSummary {
  const holders = holdersOf(event);
  const text = (...names: string[]) => displayText(pick(holders, ...names));
  const person = text('patientName', 'patient');
  const [mrn, role] = [text('patientMrn'), text('actorRole')];
  const actor = text('actorName', 'userName', 'performedBy', 'pharmacistName', 'user', 'actor');
  return {
    type: eventTypeOf(event) || 'event',
    patient: person && mrn ? `${person} (${mrn})` : person,
    actor: actor && role ? `${actor}, ${role}` : actor,
    when: formatDateTime(timeOf(event), 'short', ''),
    headline: text('description', 'detail', 'message', 'summary', 'medicationName') || person || '—',
  };
}
