import { asNumber, asText, type Fields, inside, isRecord } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { capital, twoDigits } from '#core/kit/words';
import { PLAIN_CSV, toCsv } from '#ui/files/csv';
import type { EventSummary, PatientIdentityPair, RecordVersion } from '../services/patientIdentityPair';
import type { SurveillanceAuditLog } from '../services/surveillanceAuditLog';

export const AUDIT_ACTION_LABELS: Readonly<Record<string, string>> = {
  LOGIN_SUCCESS: 'User logged in',
  LOGIN_FAILED: 'Login failed',
  LOGOUT: 'User logged out',
  USER_CREATED: 'User account created',
  USER_UPDATED: 'User account updated',
  USER_DELETED: 'User account removed',
  PASSWORD_CHANGED: 'Password changed',
  TWO_FA_ENABLED: '2FA enabled',
  TWO_FA_DISABLED: '2FA disabled',
  EVENT_CREATED: 'Surveillance event created',
  EVENT_UPDATED: 'Surveillance event updated',
  EVENT_DELETED: 'Surveillance event deleted',
  PATIENT_VIEWED: 'Patient record viewed',
  PATIENT_CREATED: 'Patient registered',
  PATIENT_UPDATED: 'Patient record updated',
  REPORT_GENERATED: 'Report generated',
  REPORT_EXPORTED: 'Report exported',
  ALERT_CREATED: 'Alert triggered',
  ALERT_ACKNOWLEDGED: 'Alert acknowledged',
  ALERT_RESOLVED: 'Alert resolved',
  BREACH_DECLARED: 'Data breach declared',
  BREACH_ACKNOWLEDGED: 'Breach acknowledged',
  BREACH_RESOLVED: 'Breach resolved',
  CONFLICT_CREATED: 'PMI conflict detected',
  CONFLICT_RESOLVED: 'PMI conflict resolved',
  STOCK_SYNCED: 'Stock data synced',
  AGGREGATE_GENERATED: 'Aggregate data generated',
  WEBHOOK_RECEIVED: 'Webhook data received',
};

const MODULES = [
  ...['Authentication', 'Patient Management', 'Surveillance', 'Alert Management', 'Reports', 'Data Quality'],
  ...['Aggregate Data', 'General'],
];
export const AUDIT_MODULE_FILTERS = [
  { value: '', label: 'All Modules' },
  ...MODULES.map(name => ({ value: name, label: name })),
];

/** The first group with a word that stands in the code says what kind of act it was. */
const ACTION_TYPES: readonly [type: string, words: RegExp][] = [
  ['Authentication', /LOGIN|LOGOUT|AUTH|2FA|PASSWORD|OTP|SESSION/],
  ['Create', /CREATE|INGEST|REGISTER|ADD/],
  ['Update', /UPDATE|EDIT|ACKNOWLEDGE|RESOLVE|INVESTIGATE|MODIFY/],
  ['Delete', /DELETE|REMOVE|REVOKE/],
  ['Read', /VIEW|READ|EXPORT|SEARCH|LIST|DOWNLOAD/],
];

export function classifyAuditAction({ actionType, actionDescription, action }: SurveillanceAuditLog): string {
  const code = action.toUpperCase();
  return actionType || actionDescription || (ACTION_TYPES.find(([, words]) => words.test(code))?.[0] ?? '—');
}

/** What was done, in words. */
export const auditActionText = ({ action, actionDescription }: SurveillanceAuditLog): string =>
  actionDescription ||
  (Object.hasOwn(AUDIT_ACTION_LABELS, action)
    ? AUDIT_ACTION_LABELS[action]!
    : action.replace(/_/g, ' ').toLowerCase() || '—');

/** "SurveillancePmiReview" reads "Pmi Review". */
export const readableResource = (type: string): string =>
  type
    .replace('Surveillance', '')
    .replace(/([A-Z])/g, ' $1')
    .trim();

export const auditActor = (entry: SurveillanceAuditLog): string =>
  entry.performedByName || entry.payloadEmail || entry.performedBy;

const dayAndMonth = new Intl.DateTimeFormat('en-GB', { day: '2-digit', month: 'short' });
const withYear = new Intl.DateTimeFormat('en-GB', { day: '2-digit', month: 'short', year: 'numeric' });

function shortDay(value: string): string {
  const date = parseMoment(value);
  return date ? dayAndMonth.format(date) : '—';
}
export function longDay(value: string): string {
  const date = parseMoment(value);
  return date ? withYear.format(date) : '—';
}

/** The day and, to the second, the time of an entry; "N/A" alone where it has none. */
export function auditStamp({ createdAt, timestamp }: SurveillanceAuditLog): { day: string; time: string } {
  const date = parseMoment(createdAt || timestamp);
  if (!date) return { day: 'N/A', time: '' };
  const clock = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':');
  return { day: dayAndMonth.format(date), time: clock };
}

export const auditCsv = (entries: readonly SurveillanceAuditLog[]): string =>
  toCsv(
    entries,
    [
      { title: 'Date', value: entry => entry.createdAt || entry.timestamp },
      { title: 'Action', value: entry => entry.action },
      { title: 'Module', value: entry => entry.module },
      { title: 'Action Type', value: classifyAuditAction },
      { title: 'Facility', value: entry => entry.facilityName },
      { title: 'Facility Type', value: entry => entry.facilityType },
      { title: 'Performed By', value: auditActor },
      { title: 'Patient', value: entry => entry.patientName },
      { title: 'IP Address', value: entry => entry.ipAddress },
      { title: 'Session ID', value: entry => entry.sessionId },
    ],
    { ...PLAIN_CSV, quoted: true },
  );

const many = (count: number | string, noun: string) => `${count} ${noun}${count === 1 ? '' : 's'}`;

/** What the server did with figures that had come late. */
export function reprocessedText(answer: unknown): string {
  const root = inside(answer);
  const result: Fields = isRecord(root.data) ? root.data : root;
  const days =
    asNumber(result.datesProcessed) ??
    (Array.isArray(result.processedDates) ? result.processedDates.length : '?');
  return `✓ Reprocessed ${many(days, 'day')} · ${many(asNumber(result.alertsCreated) ?? 0, 'alert')} generated`;
}

/** An event of a pair in one line; without its summary the beginning of its identifier. */
export function eventLine(event: EventSummary | undefined, id: string): string {
  if (event) return `${event.programCode || '—'} · ${shortDay(event.eventDate)}`;
  return id ? `${id.slice(0, 8)}…` : '—';
}

/** How a pair reads in the audit; what nobody has decided for good still waits. */
export function pairDecision({ status }: PatientIdentityPair): string {
  if (status === 'auto_matched') return 'Auto-Matched';
  return ['accepted', 'rejected', 'resolved'].includes(status) ? capital(status) : 'Pending';
}

/** What was chosen of several versions of one record, as the queue is told. */
export function chosenVersion(version: RecordVersion, at: number) {
  const name = version.versionLabel || version.authorName || `Version ${at + 1}`;
  return {
    chosenVersion: version.versionLabel || version._id || String(at),
    resolutionNote: `Manually resolved — version "${name}" chosen`,
  };
}

/** "sessionId" reads "Session Id", "ip_address" reads "Ip address". */
export const readableKey = (key: string): string =>
  key
    .replace(/([A-Z])/g, ' $1')
    .replace(/_/g, ' ')
    .replace(/^[a-z]/, letter => letter.toUpperCase())
    .trim();

const entriesText = (value: Fields, show: (part: unknown) => string) =>
  Object.entries(value)
    .map(([key, part]) => `${key}: ${show(part)}`)
    .join(' · ');

const plain = (value: unknown): string =>
  isRecord(value) || Array.isArray(value) ? JSON.stringify(value) : asText(value);

/** A value of the payload as one line; `inWords` reads true and false as "Yes" and "No". */
export function payloadText(value: unknown, inWords: boolean): string {
  if (value === null || value === undefined) return 'N/A';
  if (inWords && typeof value === 'boolean') return value ? 'Yes' : 'No';
  if (Array.isArray(value)) return value.map(plain).join(', ');
  return isRecord(value) ? entriesText(value, plain) : asText(value);
}
