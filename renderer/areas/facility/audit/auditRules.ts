/*
 * Holds the rules by which audit events are asked for and put into words. A filter becomes a flat
 * query in which empty entries are missing. An event becomes a badge, a sentence, an actor, a
 * subject and session details, each with a fallback for what the event lacks. Events come in
 * several shapes, so metadata is read through auditMetadata, which also accepts it as JSON text.
 * Values of records are meant to pass through formatAuditValue, which relies on isSecret to hide
 * what stands under a secret name.
 */
import { parseUserAgent } from '#core/display/devices';
import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, firstOf, idOf, inside, isRecord } from '#core/kit/answers';
import { endOfDay, monthsBefore, parseDay, parseMoment, timeNow } from '#core/kit/dates';
import { daysOfPeriod, type PeriodPreset } from '#core/kit/periods';
import { capital, inWords } from '#core/kit/words';
import type { AuditEvent } from '../services/activityLogService';

/**
 * startOf knows "weekly" and "monthly" by these values and takes any other as today, so a new
 * preset needs a case there as well.
 */
export const AUDIT_PERIODS: readonly PeriodPreset[] = [
  { value: 'today', label: 'Today' },
  { value: 'weekly', label: 'Last 7 days' },
  { value: 'monthly', label: 'Last month' },
];

export interface AuditFilter {
  /** "weekly", "monthly", any other word for today; or a month or days that somebody chose. */
  period: string;
  /**
   * "All" stands for no restriction and is left out of the query.
   */
  type: string;
  /** An action, with a module behind "|" or a resource behind "|res:". */
  action: string;
  /**
   * Wins over a module that is named behind the "|" of the action.
   */
  module: string;
  userId: string;
  patientId: string;
  /** "true" for those alone that somebody has to look at. */
  flagged: string;
}

/**
 * Leads to a query with nothing but the two dates of the last 7 days, as "All" and empty texts are
 * dropped.
 */
export const FIRST_FILTER: AuditFilter = {
  period: 'weekly',
  type: 'All',
  action: '',
  module: '',
  userId: '',
  patientId: '',
  flagged: '',
};

/**
 * Either end may be missing; the query then has no bound on that side.
 */
interface Days {
  from?: string;
  to?: string;
}

/** The first moment of a period. */
function startOf(period: string, now: Date): Date {
  // Built from local parts, so it is midnight here and not in UTC. Going back 7 days may cross a
  // month: 3 January gives 27 December.
  const start = new Date(now.getFullYear(), now.getMonth(), now.getDate());
  if (period === 'weekly') start.setDate(start.getDate() - 7);
  return period === 'monthly' ? monthsBefore(start, 1) : start;
}

/** What list, file and paper ask the server for, alike. */
export function buildAuditFilters(
  { period, type, action, module, userId, patientId, flagged }: AuditFilter,
  {
    search = '',
    days = chosenDays(period),
    now = timeNow(),
  }: { search?: string; days?: Days; now?: Date } = {},
): Record<string, string> {
  // "create|outpatient" gives the verb create and the module outpatient; "delete|res:Care Team"
  // gives the resource Care Team. A plain "create" leaves the second part empty.
  const [verb = '', of = ''] = action.split('|');
  const resource = of.startsWith('res:') ? of.slice(4) : '';
  // Chosen days run to the last millisecond of the end day, while a period ends at this very
  // moment.
  const span = days
    ? { startDate: parseDay(days.from)?.toISOString(), endDate: endOfDay(days.to)?.toISOString() }
    : { startDate: startOf(period, now).toISOString(), endDate: now.toISOString() };
  const query = {
    ...span,
    type: type === 'All' ? '' : type,
    search: search.trim(),
    action: verb,
    resource,
    module: module || (resource ? '' : of),
    userId,
    patientId,
    flagged,
  };
  // Empty and undefined entries are removed rather than sent, so an unused filter does not appear
  // in the query at all.
  return Object.fromEntries(
    Object.entries(query).flatMap(([name, value]) => (value ? [[name, value] as const] : [])),
  );
}

/**
 * Undefined tells buildAuditFilters to count back from now instead.
 */
function chosenDays(period: string): Days | undefined {
  const days = daysOfPeriod(period, AUDIT_PERIODS);
  return days && { from: days.start, to: days.end };
}

const PROFILES = ['admin', 'doctor', 'nurse', 'pharmacist'];

/** Who did it, under whichever of its names the server has kept them. */
export function auditActorName(event: AuditEvent): string {
  const { user, actor } = event;
  if (isRecord(user)) {
    // The first profile in the order of PROFILES is taken, even an empty one; its name then trims
    // to nothing and the account's own names follow.
    const profile = PROFILES.map(name => user[name]).find(isRecord);
    const own = profile && `${asText(profile.firstName)} ${asText(profile.lastName)}`.trim();
    return own || asText(firstOf(user.name, user.fullName, user.username, user.email)) || '--';
  }
  const others = inside(actor);
  return asText(firstOf(event.actorName, others.name, others.fullName, event.userName)) || '--';
}

/**
 * Anchored at both ends, so a sentence that merely contains a date stays a sentence.
 */
const DATED = /^\d{4}-\d{2}-\d{2}(T\d{2}:\d{2}.*)?$/;
const DAY = { day: '2-digit', month: 'short', year: 'numeric' } as const;
const TIME = { hour: '2-digit', minute: '2-digit', hour12: true } as const;

/** Names of what nobody but its owner may ever read, whatever record it comes from. */
const SECRET =
  /\b(pass ?words?|pass ?codes?|pass ?phrases?|passwd|pwd|pins?|secrets?|tokens?|t?otp|jwt|hash|salt|credentials?|(api|private|access) keys?)\b/;
/**
 * Names are split into words before the pattern looks for whole ones: newPassword becomes "new
 * password" and API-Key becomes "api key", while pinnedNote becomes "pinned note" and does not
 * match. The split at capitals has to come before lowercasing, and underscores must become spaces
 * because \b sees no boundary beside them.
 */
export const isSecret = (field: string): boolean =>
  SECRET.test(
    field
      .replace(/([a-z\d])([A-Z])/g, '$1 $2')
      .replace(/[\s_.-]+/g, ' ')
      .toLowerCase(),
  );

const HIDDEN = '(hidden)';
/**
 * Called by JSON.stringify for each key, first with an empty name for the whole value. A hidden
 * value is replaced before its contents are visited, so { pin: { old: 1 } } becomes
 * {"pin":"(hidden)"}.
 */
const withoutSecrets = (name: string, value: unknown) => (name && isSecret(name) ? HIDDEN : value);

/** A record that came as text is a record all the same, with all that it may hold. */
function parsed(value: unknown): unknown {
  // Only text that begins like an object or an array is parsed, so "007" or "true" stays exactly
  // as stored. Text that turns out not to be JSON is returned unchanged.
  if (typeof value !== 'string' || !/^\s*[{[]/.test(value)) return value;
  try {
    return JSON.parse(value) as unknown;
  } catch {
    return value;
  }
}

/** A value of a record as the audit trail shows it; nothing secret that stands deeper in it comes along. */
export function formatAuditValue(given: unknown): string {
  // Parsing has to come first: a record kept as text would otherwise be printed whole, with the
  // secrets in it.
  const value = parsed(given);
  // 0 and false are real values and are shown.
  if (value === null || value === undefined || value === '') return '-';
  if (typeof value === 'object') {
    try {
      return JSON.stringify(value, withoutSecrets);
    } catch {
      // Reached where JSON.stringify throws, as it does for circular objects.
      return String(value);
    }
  }
  const text = String(value);
  const date = DATED.test(text) ? parseMoment(text) : undefined;
  if (!date) return text;
  // None of the three can be negative, so the sum is 0 only at local midnight, which is shown as a
  // day: "Dec 31, 2026". 08:05 gives "Dec 31, 2026, 08:05 AM". Seconds count here but are not
  // printed.
  const isDay = date.getHours() + date.getMinutes() + date.getSeconds() === 0;
  return date.toLocaleString('en-US', isDay ? DAY : { ...DAY, ...TIME });
}

export function auditMetadata({ metadata }: AuditEvent): Fields {
  return inside(parsed(metadata));
}

/**
 * Derived from the keys below, so a new kind needs a colour before KINDS can name it.
 */
type ActionKind = keyof typeof ACTION_COLORS;
export const ACTION_COLORS = {
  create: 'neutral',
  update: 'neutral',
  delete: 'critical',
  read: 'neutral',
  breakglass: 'critical',
  auth: 'neutral',
  logout: 'neutral',
  export: 'neutral',
  pharmacy: 'neutral',
  system: 'neutral',
} as const;

/**
 * Actions that are missing here become pharmacy if they start with "pharmacy_", otherwise system.
 */
const KINDS: Readonly<Record<string, ActionKind>> = {
  create: 'create',
  update: 'update',
  edit: 'update',
  delete: 'delete',
  remove: 'delete',
  view: 'read',
  read: 'read',
  breakglass_view: 'breakglass',
  login: 'auth',
  logout: 'logout',
  export: 'export',
  print: 'export',
  refer_out: 'pharmacy',
};

/** What a creation is called, by the part of the system. */
export const CREATED: Readonly<Record<string, string>> = {
  outpatient: 'OPD Visit',
  inpatient: 'Admit',
  emergency: 'ED Visit',
  patient: 'New Patient',
  appointment: 'Book Appt',
  medication: 'Prescribe',
  laboratory: 'Order Lab',
  'bed-management': 'Assign Bed',
  birth: 'Register Birth',
  'birth-registry': 'Register Birth',
  death: 'Register Death',
  'death-registry': 'Register Death',
  referral: 'Refer',
  staff: 'Add Staff',
  department: 'New Dept',
};

const DEPARTMENT_STAFF: Readonly<Record<string, string>> = {
  requested: 'Requested',
  approved: 'Approved',
  rejected: 'Declined',
  assigned: 'Assigned',
  removed: 'Removed',
};

const isDepartmentStaff = ({ resource }: AuditEvent) =>
  resource === 'DepartmentStaff' || resource === 'DepartmentStaffRequest';

/** The badge of a row. */
export function auditAction(event: AuditEvent): { label: string; kind: ActionKind } {
  // The checks run from the special to the general: nurse actions, department staff, care team,
  // then the plain action. Lowercasing lets "CREATE" and "create" get the same badge.
  const action = asText(event.action).toLowerCase();
  const module = asText(event.module).toLowerCase();
  const { nurseReachAction, departmentStaffAction } = auditMetadata(event);
  if (nurseReachAction === 'take_over') return { label: 'Took over care', kind: 'update' };
  if (nurseReachAction === 'break_glass') return { label: 'Emergency access', kind: 'breakglass' };
  if (isDepartmentStaff(event)) {
    const done = asText(departmentStaffAction);
    const label = DEPARTMENT_STAFF[done] ?? (action === 'delete' ? 'Removed' : 'Assigned');
    // The kind sets the look rather than naming the deed: a declined request borrows delete and an
    // approved one create.
    return { label, kind: done === 'rejected' ? 'delete' : done === 'approved' ? 'create' : 'update' };
  }
  const usual = KINDS[action] ?? (action.startsWith('pharmacy_') ? 'pharmacy' : 'system');
  // Emergency access changes the kind but not the label: a view made that way still reads "View".
  const kind = event.isBreakglass ? 'breakglass' : usual;
  if (event.resource === 'Care Team' && action === 'create') return { label: 'Assigned', kind };
  if (event.resource === 'Care Team' && action === 'delete') return { label: 'Unassigned', kind };
  if (action === 'create') return { label: CREATED[module] ?? 'Create', kind };
  const words = action.replaceAll('_', ' ');
  // "refer_out" becomes "Refer out".
  return { label: capital(words), kind };
}

/**
 * Keyed by the action and the resource in lower case, with one space between them.
 */
const SENTENCES: Readonly<Record<string, string>> = {
  'create laboratory': 'Ordered Lab Test',
  'create medication': 'Prescribed Medication',
  'create imaging': 'Ordered Imaging',
  'create appointment': 'Booked Appointment',
  'create inpatient': 'Admitted Patient (IPD)',
  'create outpatient': 'Registered OPD Visit',
  'create emergency': 'Registered Emergency Case',
  'update inpatient': 'Updated IPD Record',
  'delete patient': 'Deleted Patient Record',
};
const VERBS: Readonly<Record<string, string>> = {
  create: 'Created',
  read: 'Viewed',
  update: 'Updated',
  delete: 'Deleted',
  view: 'Viewed',
  export: 'Exported',
  print: 'Printed',
};

/** The sentence above an opened event. Actions are compared as they are stored. */
export function describeAuditAction({ action = '', resource = '' }: AuditEvent): string {
  const what = resource.toLowerCase();
  if (what === 'departmentstaff')
    return action === 'delete' ? 'Removed from Department' : 'Assigned to Department';
  // A fixed sentence comes before the general verb, so creating "laboratory" reads "Ordered Lab
  // Test" and not "Created laboratory".
  const sentence = SENTENCES[`${action} ${what}`];
  if (sentence) return sentence;
  if (action === 'login') return 'User Login';
  if (action === 'logout') return 'User Logout';
  if (action === 'breakglass_view') return `Emergency Access${resource && `: ${resource}`}`;
  // Object.hasOwn keeps an action such as "constructor" from finding what plain objects inherit.
  const verb = Object.hasOwn(VERBS, action) ? VERBS[action] : undefined;
  if (verb && resource === 'Unknown') return verb;
  // Both parts are needed for a sentence. An unknown action leaves the resource alone, and a verb
  // without a resource gives "--".
  return verb && resource ? `${verb} ${resource}` : resource || '--';
}

export interface AuditSubject {
  name: string;
  detail?: string;
  picture?: string;
  /** Not a thing: shown with a face. */
  isPerson: boolean;
}

const patientIn = (event: AuditEvent): Fields | undefined =>
  isRecord(event.patient) ? event.patient : undefined;

/** The patient whom an event is about, by the name that they have now. */
export function auditPatient(event: AuditEvent): (Fields & { name: string }) | undefined {
  const metadata = auditMetadata(event);
  const patient = patientIn(event);
  // Where the event carries a patient record, the patientName stored beside it is not consulted.
  const name = patient
    ? getUserDisplayName(patient) || asText(patient.name)
    : asText(firstOf(event.patientName, metadata.patientName));
  const id = idOf(patient) || asText(firstOf(event.patientId, metadata.patientId));
  const isPatient = event.resourceType === 'Patient' || asText(event.resource).toLowerCase() === 'patient';
  // An event on the resource Patient counts even without name or id and is then called by its
  // summary or "Unknown patient".
  if (!name && !id && !isPatient) return undefined;
  // _id and name come after the spread so that they replace those of the record.
  return { ...patient, _id: id, name: name || asText(event.summary) || 'Unknown patient' };
}

/** What an event is about, where that is no patient. */
export const auditResource = (event: AuditEvent): string =>
  asText(firstOf(event.resourceName, event.summary)) ||
  inWords(firstOf(event.resource, event.resourceType)) ||
  inWords(event.module) ||
  '--';

/** Whom or what a row names. */
export function auditSubject(event: AuditEvent): AuditSubject {
  // The first case that fits wins. Sign-ins come first because they are about whoever signed in,
  // and the general patient case comes after those that name a colleague or need another detail.
  const action = asText(event.action).toLowerCase();
  const metadata = auditMetadata(event);
  const patient = auditPatient(event);
  const person = (name: string, detail = '', picture: unknown = undefined): AuditSubject => ({
    name,
    detail: detail || undefined,
    picture: asText(picture) || undefined,
    isPerson: true,
  });
  const portrait = firstOf(patient?.profilePhoto, patient?.profilePicture);
  if (action === 'login' || action === 'logout')
    return person(auditActorName(event), '', inside(event.user).profilePicture);
  if (isDepartmentStaff(event)) {
    const [colleague = '', department = ''] = [metadata.departmentStaffName, metadata.departmentName].map(
      asText,
    );
    // The department becomes the detail only if a colleague is named; otherwise it may already be
    // the name.
    return person(colleague || department || 'Department staff', colleague && department);
  }
  if (metadata.nurseReachAction)
    return person(patient?.name ?? auditResource(event), asText(metadata.patientMrn), portrait);
  if (event.resource === 'Care Team')
    return person(asText(metadata.assignedDoctorName) || 'Clinician', patient && `for ${patient.name}`);
  if (patient) return person(patient.name, inWords(event.resource), portrait);
  const what = inWords(event.resource);
  const name = auditResource(event);
  // The detail is left out where it would only repeat the name.
  return { name, detail: name === what ? undefined : what || undefined, isPerson: false };
}

/**
 * Takes 24 or more hexadecimal digits or hyphens, which covers UUIDs too; "MRN000046" does not fit
 * and stays whole.
 */
const SYSTEM_ID = /^[\da-f-]{24,}$/i;
/** Identifiers that people know are shown whole, those of the system by their beginning. */
export const shortId = (id: string): string => (SYSTEM_ID.test(id) ? `${id.slice(0, 8)}…` : id);

/** Those of one moment begin alike: where several stand below each other, their ends tell them apart. */
export const endOfId = (id: string): string => (SYSTEM_ID.test(id) ? `…${id.slice(-8)}` : id);

/** From where somebody did it. */
export function auditSession(event: AuditEvent): [label: string, value: string][] {
  // Events keep the same thing under different names, so the names are tried in the given order.
  const given = (...names: string[]) => asText(firstOf(...names.map(name => event[name])));
  const { application, system, platform } = parseUserAgent(
    given('userAgent', 'user_agent', 'device', 'deviceName'),
  );
  const address = given('ipAddress', 'ip', 'ip_address', 'clientIp', 'remoteAddress');
  const session = given('sessionId', 'session_id', 'session');
  // The rows and their order are fixed. Address, session and location fall back to "--", and the
  // IPv6 loopback "::1" is shown in its IPv4 form.
  return [
    ['Application', application],
    ['Operating System', system],
    ['IP Address', address === '::1' ? '127.0.0.1 (Local)' : address || '--'],
    ['Session', session ? `#${session}` : '--'],
    ['Location', given('location', 'geo', 'place') || '--'],
    ['Platform', platform],
  ];
}
