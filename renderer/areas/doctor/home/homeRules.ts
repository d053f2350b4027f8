/*
 * Turns what the server answers into what the doctor's home page shows, without loading anything
 * or keeping state between calls. Worklist rows go into the filters, the status words and the
 * count of risks, whose result `riskRing` draws as a CSS gradient. Raw appointments, referrals and
 * critical results are each mapped to a flat row with fallbacks for missing fields. Laboratory and
 * outside results share the shape `CriticalResultItem`, so that `newestResults` can sort them in
 * one list.
 */
import { ED_STATUS_CHIPS } from '#areas/emergency/vocabulary';
import { appointmentOf, CLOSED_APPOINTMENT_STATUSES } from '#areas/frontdesk/services/appointment';
import { isInDanger } from '#areas/patients/shared/ConditionTag';
import { mayTake, type Referral } from '#areas/referrals/services/referralsService';
import type { AnalyticsChartSeries } from '#areas/reports/services/analyticsCharts';
import { readableUnits } from '#core/display/measures';
import { getUserDisplayName, type NamedPerson, withDoctorTitle } from '#core/display/names';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { type DateValue, dateOnly, parseMoment, timeNow } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { capital } from '#core/kit/words';
import { namesakeFacts } from '#ui/people/namesakeFacts';
import type {
  CriticalField,
  CriticalLabAlert,
  DoctorStats,
  PatientOverviewDay,
  RiskSummary,
} from '../services/doctorDashboardService';
import type { DoctorPatient } from '../services/worklistRow';

/** "Dr. Alice Namaliu"; the name alone where only one part of it is known. */
export function greetingOf(user: NamedPerson): string {
  const name = getUserDisplayName(user);
  // With no name at all the greeting is this bare word, so that a title never stands alone.
  if (!name) return 'Doctor';
  return user.firstName && user.lastName ? withDoctorTitle(name) : name;
}

/**
 * The locale is fixed, so the wording does not follow the browser's language: "Tuesday, March 10,
 * 2026".
 */
export const todayInWords = (now = timeNow()): string =>
  now.toLocaleDateString('en-US', { weekday: 'long', month: 'long', day: 'numeric', year: 'numeric' });

/** How many are under way now, in wards, clinics and the emergency department together. */
export const activePatients = ({ ipd, opd, ed }: DoctorStats): number =>
  [ipd, opd, ed].reduce<number>((sum, count) => sum + (Number(count) || 0), 0);

/**
 * Apart from "all", a value has to be the patient type in lower case, because `filterWorklist`
 * compares it with the lowercased type of a row.
 */
export const WORKLIST_TABS = [
  { value: 'all', label: 'All' },
  { value: 'ipd', label: 'IPD' },
  { value: 'opd', label: 'OPD' },
  { value: 'ed', label: 'ED' },
] as const;
export type WorklistTab = (typeof WORKLIST_TABS)[number]['value'];

export interface WorklistFilters {
  tab: WorklistTab;
  search: string;
  /**
   * False means that the flag does not matter, not that patients with it are left out; the same
   * goes for `pendingLabs`.
   */
  dischargeReady: boolean;
  pendingLabs: boolean;
}

export const NO_FILTERS: WorklistFilters = {
  tab: 'all',
  search: '',
  dischargeReady: false,
  pendingLabs: false,
};

/**
 * The spaces keep the end of one field from running into the start of the next, and a missing
 * field adds nothing but a space. As the ward is part of the text, "kila med" finds Mary Kila in
 * the ward Medical.
 */
const textOf = ({ name, patientId, mrn, veltoId, ward }: DoctorPatient) =>
  [name, patientId, mrn, veltoId, ward].join(' ');

/**
 * A row has to pass every condition, so each further filter can only shorten the list. The order
 * of the rows stays as it came.
 */
export function filterWorklist(rows: readonly DoctorPatient[], filters: WorklistFilters): DoctorPatient[] {
  const { tab, search, dischargeReady, pendingLabs } = filters;
  return rows.filter(
    row =>
      (tab === 'all' || row.type.toLowerCase() === tab) &&
      (!dischargeReady || row.dischargeReady) &&
      (!pendingLabs || row.hasPendingLabs) &&
      holdsTyped(textOf(row), search),
  );
}

/** Others are discharged from their bed at any time; a newborn back beside its mother has none. */
export const offersDischarge = ({ type, state, bed, dischargeReady }: DoctorPatient): boolean =>
  type !== 'OPD' && (dischargeReady || (state === 'Admitted' && !bed));

/**
 * "stable" is also where a text ends up that matches none of the patterns; "notAssessed" is kept
 * for an empty one.
 */
type ConditionClass = 'critical' | 'high' | 'moderate' | 'stable' | 'notAssessed';

/**
 * The order matters, since the first match wins: "serious, now critical" is critical although it
 * fits the second pattern, too. The patterns are parts of words in lower case and are tested
 * against lowercased text, so "Guarded" is found by "guard".
 */
const CLASSES: [ConditionClass, RegExp][] = [
  ['critical', /crit|emerg|resus/],
  ['high', /warn|high|urgent|serious|concern|deterior/],
  ['moderate', /moder|guard|fair|observ/],
];

/** How worrying a condition is, in whichever words the server put it. */
export const conditionClass = (condition: unknown): ConditionClass =>
  asText(condition) === ''
    ? 'notAssessed'
    : (CLASSES.find(([, words]) => words.test(asText(condition).toLowerCase()))?.[0] ?? 'stable');

const NOT_ASSESSED = 'Not assessed';

/**
 * Looked up by the lowercased code and only after the emergency vocabulary, so a key with a
 * capital letter would never be found.
 */
const STATUS_LABELS: Record<string, string> = {
  active: 'Active',
  in_progress: 'In Progress',
  completed: 'Completed',
  critical: 'Critical',
  warning: 'Warning',
  stable: 'Stable',
};

/**
 * Empty parts are dropped, so doubled or leading underscores leave no gaps: "seen_by_team" becomes
 * "Seen By Team", and an empty code stays empty.
 */
export const wordsOf = (code: string): string =>
  code
    .split(/[_\s]+/)
    .filter(Boolean)
    .map(capital)
    .join(' ');

/** The state of a visit, else of the patient, in words. */
export function statusText({ state, condition }: Pick<DoctorPatient, 'state' | 'condition'>): string {
  // "N/A" counts as no state at all, so the condition of the patient speaks instead.
  const status = state && state !== 'N/A' ? state : condition;
  const code = status.toLowerCase();
  // The emergency vocabulary goes first: a code known to both lists gets its emergency label.
  const known = ED_STATUS_CHIPS.has(code) ? ED_STATUS_CHIPS.label(code) : STATUS_LABELS[code];
  // Only a text with an underscore is taken for a code and rewritten. Anything else keeps its own
  // spelling, and where state and condition are both empty the result is "Not assessed".
  return known ?? (status.includes('_') ? wordsOf(status) : status || NOT_ASSESSED);
}

/**
 * An empty list joins to an empty string, which lets the next action, and after it the dash, take
 * its place.
 */
export const pendingText = ({ pendingItems, nextAction }: DoctorPatient): string =>
  pendingItems.join(', ') || nextAction || '—';

/**
 * These are numbers of patients, not percentages; `riskRing` works out the shares from them.
 */
export interface RiskMix {
  total: number;
  high: number;
  moderate: number;
  low: number;
  notAssessed: number;
  insights: string[];
}

/** How ill the doctor's patients are: as the server judges it, else counted from the worklist. */
export function riskMix(summary: RiskSummary | undefined, rows: readonly DoctorPatient[]): RiskMix {
  if (summary) {
    // A count that the server left out is taken as 0, so that the sums below never become NaN.
    const [high = 0, moderate = 0, low = 0] = [summary.highRisk, summary.moderateRisk, summary.lowRisk];
    // An insight may be a plain string or a record with a `text`; those that turn out empty are
    // dropped on return.
    const insights = (summary.insights ?? []).map(each => asText(isRecord(each) ? each.text : each));
    // The total of the server is preferred, because it may include patients in none of the three
    // groups. With a total of 10 and groups of 2, 3 and 4, one is not assessed; without a total
    // the sum is used and nobody is.
    const total = summary.total ?? high + moderate + low;
    const notAssessed = total - high - moderate - low;
    return { total, high, moderate, low, notAssessed, insights: insights.filter(Boolean) };
  }
  // What was found since, and an urgent triage, count before the word that somebody chose earlier.
  const classOf = (row: DoctorPatient) => (isInDanger(row) ? 'critical' : conditionClass(row.condition));
  // Each row has exactly one class, so nobody is counted twice, and a row in danger is critical
  // even if its condition says "stable".
  const count = (wanted: ConditionClass) => rows.filter(row => classOf(row) === wanted).length;
  return {
    total: rows.length,
    high: count('critical'),
    moderate: count('high'),
    low: count('stable'),
    notAssessed: count('notAssessed'),
    insights: [],
  };
}

/**
 * A whole percentage; the check of the total avoids a division by zero, which would put NaN into
 * the gradient.
 */
export const shareOf = (count: number, total: number): number =>
  total > 0 ? Math.round((count / total) * 100) : 0;

/** The ring: red, amber, green, each for its share; grey for whom nobody has judged, and where there is nobody. */
export function riskRing({ total, high, moderate, low }: RiskMix): string {
  // Without anybody there is nothing to divide, so a plain colour is returned instead of a
  // gradient.
  if (total <= 0) return 'var(--mantine-color-gray-3)';
  // The three values are the points where a colour ends, each added to the one before, not the
  // shares themselves. Of 4 patients with 2 high, 0 moderate and 1 low they are 50, 50 and 75,
  // which leaves the last quarter grey.
  const first = shareOf(high, total);
  const second = first + shareOf(moderate, total);
  // Rounded shares need not add up to 100: three groups of one patient each give 33, 66 and 99.
  // Where everybody is judged the last point is therefore set to 100, or a thin grey line would
  // show.
  const third = high + moderate + low >= total ? 100 : second + shareOf(low, total);
  // Each colour starts at the very point where the last one ended, which gives hard edges and lets
  // a share of 0 vanish.
  return `conic-gradient(var(--mantine-color-red-6) 0 ${first}%, var(--mantine-color-yellow-5) ${first}% ${second}%, var(--mantine-color-green-6) ${second}% ${third}%, var(--mantine-color-gray-3) ${third}% 100%)`;
}

/**
 * The position in this list is the number of the day, Monday being 0, and the entries have to stay
 * three lowercase letters because labels are cut to that form.
 */
const WEEKDAYS = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun'];

export interface DayCount {
  label: string;
  value: number;
}

/** The appointments of a week by weekday, however the server named the days. */
export function weeklyActivity({ labels, appointments }: AnalyticsChartSeries): DayCount[] {
  // New objects for every call, since the counts are added into them below.
  const days = WEEKDAYS.map(day => ({ label: capital(day), value: 0 }));
  // The longer list decides, so appointments without a label are counted, too.
  const count = Math.max(labels.length, appointments.length);
  for (let at = 0; at < count; at++) {
    const label = asText(labels[at]);
    // "Monday" and "Mon" both become "mon" and give 0; a date gives -1 and is parsed on the next
    // line.
    const named = WEEKDAYS.indexOf(label.slice(0, 3).toLowerCase());
    const date = named < 0 ? parseMoment(label) : undefined;
    // `getDay` starts with Sunday as 0, so the shift by 6 turns Sunday into 6 and Tuesday from 2
    // into 1. A label that is neither a name nor a date falls back to its position, the first one
    // being Monday.
    const day = named >= 0 ? named : date ? (date.getDay() + 6) % 7 : at % 7;
    // Added rather than set, because two labels may mean the same day; a missing or unreadable
    // number counts as 0.
    days[day]!.value += Number(appointments[at]) || 0;
  }
  // An empty answer gives an empty list, not seven zeros, so that "no data" can be told from a
  // week without appointments.
  return count > 0 ? days : [];
}

/** The widest bar of a week; never zero, so that shares can be taken of it. */
export const largestDay = (days: readonly PatientOverviewDay[]): number =>
  Math.max(1, ...days.flatMap(({ inpatient = 0, outpatient = 0 }) => [inpatient, outpatient]));

export interface ScheduleItem {
  /**
   * Without an id of its own a row is named by its position among those kept, such as "schedule
   * 0", so that name can pass to another row when the list changes.
   */
  id: string;
  time: string;
  title: string;
  detail: string;
  status: string;
  /**
   * The patient's record as it came, with `_id` and `name` overwritten by what was read from the
   * appointment.
   */
  patient: Fields;
}

/** What is still to come today: the doctor's own, and whatever their patients have with others. */
export function scheduleOf(
  rows: readonly Fields[],
  {
    doctorId,
    facilityId,
    patientIds,
  }: { doctorId: string; facilityId?: string; patientIds: ReadonlySet<string> },
): ScheduleItem[] {
  // The raw row is kept beside the appointment read from it, because the assignee and the title
  // are still taken from the raw fields.
  return rows
    .map(row => ({ row, found: appointmentOf(row), assigned: [row.assignedTo, row.assignedToId].map(idOf) }))
    .filter(({ found, assigned }) => {
      // A row is dropped only if both facilities are known and differ; one that names no facility
      // stays.
      if (facilityId && found.facilityId && found.facilityId !== facilityId) return false;
      if (CLOSED_APPOINTMENT_STATUSES.includes(found.status)) return false;
      // Either link is enough: the doctor is named on the appointment or assigned to it, or the
      // patient is one of theirs.
      return [...found.doctorIds, ...assigned].includes(doctorId) || patientIds.has(found.patientId);
    })
    .map(({ row, found }, index) => ({
      id: found._id || `schedule ${index}`,
      time: found.scheduledDate,
      title: found.patientName || asText(row.title) || 'Unknown patient',
      detail: [wordsOf(found.type), found.reasonForVisit].filter(Boolean).join(' · '),
      status: found.status,
      patient: { ...found.patient, _id: found.patientId, name: found.patientName },
    }));
}

/**
 * Sent as the limit of the inbox request, so a list of this length need not be complete.
 */
export const MOST_REFERRALS = 15;

export interface ReferralInboxRow {
  id: string;
  patientName: string;
  /** Two patients may have one name. */
  mrn: string;
  from: string;
  reason: string;
  specialty: string;
  priority: string;
  createdAt: string;
  /** Who sent it, and so takes it from nobody. */
  sentBy: string;
  status: string;
  /** Who has it by now. */
  assigneeName?: string;
  mayAccept: boolean;
  mayDelegate: boolean;
}

/**
 * A sender given as a bare id yields an empty string, so that the id is not shown as a name.
 */
const nameIn = (value: unknown) => (isRecord(value) ? asText(value.name) : '');

export function referralRow(referral: Referral): ReferralInboxRow {
  // The patient may come as a record or as something else, such as an id; the empty object then
  // lets the lookups of name and record number find nothing instead of failing.
  const patient = isRecord(referral.patient) ? referral.patient : {};
  const { fromFacilityName, referredFromFacilityName, referringClinician, referredBy, referredFromFacility } =
    referral;
  // In order of preference: the names of the facility, then the clinician, then the less specific
  // fields.
  const from = [
    fromFacilityName,
    referredFromFacilityName,
    nameIn(referringClinician),
    referredBy,
    referredFromFacility,
  ];
  const { toDepartmentName, referredToDepartmentName, referredToDepartment, specialty, type } = referral;
  return {
    id: idOf(referral),
    patientName: asText(referral.patientName) || getUserDisplayName(patient) || 'Unknown Patient',
    mrn: asText(firstOf(referral.patientMrn, patient.mrn)),
    from: asText(firstOf(...from)),
    reason: asText(firstOf(referral.reason, referral.reasonShort, referral.reasonForReferral)),
    specialty:
      asText(firstOf(toDepartmentName, referredToDepartmentName, referredToDepartment, specialty, type)) ||
      'General',
    priority: asText(referral.priority).toLowerCase() || 'routine',
    createdAt: dateOnly(firstOf(referral.referralDate, referral.sentAt, referral.createdAt)),
    sentBy: idOf(referringClinician),
    status: asText(referral.status).toLowerCase() || 'pending',
    assigneeName: referral.assigneeName,
    mayAccept: mayTake(referral, 'accept'),
    mayDelegate: mayTake(referral, 'assign'),
  };
}

/** A result that somebody has to take note of at once: of the own laboratory or imaging, or of an outside provider. */
export interface CriticalResultItem {
  /**
   * Starts with the source ("lab:", "ext:", "img:"), so that equal ids from two sources do not
   * clash in one list.
   */
  key: string;
  source: 'lab' | 'imaging' | 'external';
  /** What is acknowledged. */
  id: string;
  name: string;
  value: string;
  isDoubtful?: boolean;
  unit: string;
  domain: string;
  patientId: string;
  patientName: string;
  /** The number and the age that tell two of one name apart. */
  whose: string;
  location: string;
  /**
   * Left undefined where no time is known, which `newestResults` sorts to the end.
   */
  resultedAt?: string;
  timeAgo: string;
  fields: CriticalField[];
  requestNumber?: string;
  orderedBy?: string;
}

/**
 * The time at which somebody was notified stands in for a missing time of the result, so that the
 * alert still finds its place in the order.
 */
export const labCritical = (alert: CriticalLabAlert): CriticalResultItem => ({
  key: `lab:${alert.id}`,
  source: 'lab',
  id: asText(alert.id),
  name: alert.testName || 'Lab Result',
  value: asText(alert.value),
  isDoubtful: alert.isDoubtful,
  unit: '',
  domain: 'lab',
  patientId: asText(alert.patientId),
  patientName: asText(alert.patientName),
  whose: namesakeFacts({ ...alert }),
  location: asText(alert.room),
  resultedAt: firstOf(alert.resultedAt, alert.criticalNotifiedAt),
  timeAgo: asText(alert.timeAgo),
  fields: alert.fields ?? [],
  requestNumber: alert.requestNumber,
  orderedBy: alert.orderedBy,
});

/**
 * The row is untyped, so its texts go through `asText`, and optional ones that end up empty become
 * undefined. The location stays empty because the order number of the provider is no place; it is
 * kept as `requestNumber`.
 */
export const externalCritical = (row: Fields): CriticalResultItem => ({
  key: `ext:${asText(row.itemId)}`,
  source: 'external',
  id: asText(row.itemId),
  name: asText(row.name) || 'Result',
  value: asText(row.value),
  unit: asText(row.unit),
  domain: asText(row.domain),
  patientId: asText(row.patientId),
  patientName: asText(row.patientName),
  whose: namesakeFacts(row),
  location: '',
  resultedAt: asText(row.resultedAt) || undefined,
  timeAgo: asText(row.timeAgo),
  fields: Array.isArray(row.fields) ? row.fields : [],
  requestNumber: asText(firstOf(row.placerOrderNumber, row.requestNumber)) || undefined,
  orderedBy: asText(row.orderedBy) || undefined,
});

/**
 * Items without a moment share minus infinity. The sort below compares for equality first, because
 * subtracting one infinity from the other would give NaN, which is no usable order.
 */
const momentOf = ({ resultedAt }: CriticalResultItem) =>
  parseMoment(resultedAt as DateValue)?.getTime() ?? Number.NEGATIVE_INFINITY;

/** The newest first; those without a time last. */
export const newestResults = (items: readonly CriticalResultItem[]): CriticalResultItem[] =>
  items.toSorted((a, b) => (momentOf(a) === momentOf(b) ? 0 : momentOf(b) - momentOf(a)));

/** "6.8 mmol/L" */
export const valueText = ({
  value,
  unit,
  isDoubtful,
}: Pick<CriticalField, 'value' | 'unit' | 'isDoubtful'>) =>
  readableUnits([asText(value), asText(unit)].filter(Boolean).join('\u00a0')) +
  (isDoubtful ? ', may be wrong' : '');
