/*
 * Turns research answers, which arrive as untyped Fields, into the typed values that screens work
 * with. Most shapes are tables of field readers given to recordReader, and their types are derived
 * from the tables, so a field added to a table reaches its type as well. Small readers are nested
 * in larger ones through many and part, while answers that need their own assembly or defaults are
 * built by plain functions. The tables are built while the module loads, so a reader has to be
 * declared above any table that nests it.
 */
import { asNumber, asText, type Fields, inside, isRecord } from '#core/kit/answers';
import {
  code,
  flag,
  many,
  number,
  part,
  person,
  type RecordBy,
  recordReader,
  reference,
  text,
  texts,
} from '#core/kit/records';
import { readDefinition } from './cohortCriteria';

/** A figure that a server may withhold: `count` is null then, and `display` says "Fewer than 10". */
export interface Count {
  /**
   * Also null where the answer held no readable number, so test it before calculating or
   * comparing.
   */
  count: number | null;
  display: string;
}

/**
 * Accepts both forms of a figure. A bare 7 becomes count 7 with display "7"; a record with only
 * the text "Fewer than 10" keeps that text with a null count. Anything else gives undefined, so
 * callers have to tell "no figure at all" (undefined) from "figure withheld" (null count).
 */
function readCount(value: unknown): Count | undefined {
  if (typeof value === 'number') return { count: value, display: String(value) };
  if (!isRecord(value)) return undefined;
  const count = asNumber(value.count) ?? null;
  // An empty display falls through to the number, because of `||`. The count is compared with null
  // and not tested for truth, so a real 0 is shown as "0" and only a missing number as the dash.
  return { count, display: asText(value.display) || (count === null ? '–' : String(count)) };
}

/**
 * Returns a reader, so it fits in a table beside text or flag. The name is the field in the answer
 * and may differ from the table's key.
 */
const count = (name: string) => (record: Fields) => readCount(record[name]);

/**
 * A value that is no array gives an empty list, and entries without text are dropped, so the
 * result can be shorter than the input and its positions don't match the server's.
 */
const textsIn = (value: unknown): string[] => (Array.isArray(value) ? value : []).map(asText).filter(Boolean);

/** Numbers by name, such as the candidates of each stage. */
const numbers = (name: string) => (record: Fields) =>
  Object.fromEntries(
    Object.entries(inside(record[name])).flatMap(([key, value]) => {
      const found = asNumber(value);
      // An unreadable entry is left out instead of becoming 0. A missing name therefore means "not
      // told", which is why the result type is Partial and lookups need a fallback.
      return found === undefined ? [] : [[key, found] as const];
    }),
  ) as Partial<Record<string, number>>;

/** True or false, or nothing where nobody has answered. */
const answer = (name: string) => (record: Fields) =>
  typeof record[name] === 'boolean' ? (record[name] as boolean) : null;

/**
 * Shared by `criteria`, `approvedCriteria` and `criteriaVersions` of a trial, so a change here
 * shows in all three.
 */
const criteriaVersion = recordReader('criteria version', {
  version: number('version'),
  status: code('status'),
  createdAt: text('createdAt'),
  createdByName: text('createdByName'),
  approvedAt: text('approvedAt'),
  approvedByName: text('approvedByName'),
  changeNote: text('changeNote'),
  // The raw value goes to readDefinition even when the answer has no definition, so that function
  // has to cope with undefined.
  definition: record => readDefinition(record.definition),
});
export type CriteriaVersion = RecordBy<typeof criteriaVersion>;

const optionalItem = recordReader('item', { key: text('key'), label: text('label') });

const consentForm = recordReader('consent form', {
  version: text('version'),
  languages: texts('languages'),
  approvedOn: text('approvedOn'),
  fileKey: text('fileKey'),
  fileName: text('fileName'),
  isCurrent: flag('isCurrent'),
  optionalItems: many(optionalItem, 'optionalItems'),
});
export type ConsentForm = RecordBy<typeof consentForm>;

const teamMember = recordReader('member', {
  userId: reference('userId', 'user'),
  name: person('name', 'user'),
  studyRole: code('studyRole'),
  /** Those of their account, where the server tells them. */
  roles: texts('roles'),
});
/**
 * Inside this module the name hides the browser's global `document`.
 */
const document = recordReader('document', { key: text('key'), name: text('name'), kind: text('kind') });

/**
 * Also reads the trials within the home answer, through readHome. A field that is filled for a
 * single trial may therefore be empty in that list, and screens that take a Trial have to allow
 * for both.
 */
export const trialOf = recordReader(
  'study',
  {
    title: text('title'),
    protocolNumber: text('protocolNumber'),
    status: code('status'),
    phase: text('phase'),
    studyType: code('studyType'),
    sponsor: text('sponsor'),
    therapeuticArea: text('therapeuticArea'),
    registryNumber: text('registryNumber'),
    enrolmentTarget: number('enrolmentTarget'),
    recruitmentOpens: text('recruitmentOpens'),
    recruitmentCloses: text('recruitmentCloses'),
    ethicsCommittee: text('ethicsCommittee'),
    ethicsReference: text('ethicsReference'),
    ethicsExpiresAt: text('ethicsExpiresAt'),
    ethicsExpired: flag('ethicsExpired'),
    regulatorApproval: text('regulatorApproval'),
    documents: many(document, 'documents'),
    eligibilityText: text('eligibilityText'),
    nightlyRerun: flag('nightlyRerun'),
    alertsEnabled: flag('alertsEnabled'),
    alertDepartments: texts('alertDepartments'),
    includeInNetwork: flag('includeInNetwork'),
    team: many(teamMember, 'team'),
    readiness: texts('readiness'),
    stages: numbers('stages'),
    consentForms: many(consentForm, 'consentForms'),
    criteria: part(criteriaVersion, 'criteria'),
    approvedCriteria: part(criteriaVersion, 'approvedCriteria'),
    criteriaVersions: many(criteriaVersion, 'criteriaVersions'),
    lastRunAt: text('lastRunAt'),
    lastRunMatch: count('lastRunMatch'),
    // The home page sends its trials with these instead of `stages`.
    enrolled: number('enrolled', 'stages.enrolled'),
    identified: number('identified', 'stages.identified'),
    inScreening: number('inScreening', 'stages.screening'),
    consented: number('consented', 'stages.consented'),
  },
  'studies',
  'trials',
);
export type Trial = RecordBy<typeof trialOf>;

/**
 * Already a reader of the whole list: it is called with the record that holds `memberships`, not
 * with the array itself.
 */
const memberships = many(
  recordReader('membership', { studyId: reference('studyId', 'study'), studyRole: code('studyRole') }),
  'memberships',
);

/** What the signed-in person may do in research, and in which trials they work. */
export interface ResearchProfile {
  /**
   * Keys are the names the server sends. One it didn't send is undefined here, which counts as not
   * allowed in a plain truth test.
   */
  can: Readonly<Partial<Record<string, boolean>>>;
  memberships: ReturnType<typeof memberships>;
  userId: string;
  /** Below it, nobody learns who is in a cohort. */
  threshold: number;
}

/**
 * Stands in where the server names no threshold, in the profile, the home page and feasibility
 * alike. The fallback uses `??`, so a threshold of 0 from the server is kept.
 */
const USUAL_THRESHOLD = 10;

export function readProfile(record: Fields): ResearchProfile {
  // Only a real true grants a right: "true" or 1 from the server becomes false, so a malformed
  // answer takes rights away and doesn't add them.
  const rights = Object.entries(inside(record.can)).map(([name, may]) => [name, may === true] as const);
  return {
    can: Object.fromEntries(rights),
    memberships: memberships(record),
    userId: asText(record.userId),
    threshold: asNumber(record.threshold) ?? USUAL_THRESHOLD,
  };
}

/**
 * Looks at the signed-in person's own memberships and not at the team list of a Trial, so it works
 * without the trial being loaded. Someone with a different role in the study, or none, gets false.
 */
export const isInvestigatorOf = (me: ResearchProfile, studyId: string): boolean =>
  me.memberships.some(each => each.studyId === studyId && each.studyRole === 'pi');

const attention = recordReader('entry', { key: text('key'), count: number('count'), label: text('label') });
const clinicReferrals = recordReader('referral', {
  clinicianName: person('clinicianName'),
  clinic: text('clinic'),
  count: number('count'),
});

/**
 * `networkTrials` stays undefined when the server doesn't give it, whereas `threshold` falls back
 * to the usual one. `totals` holds just the names that came with a number.
 */
export const readHome = (record: Fields) => ({
  totals: numbers('totals')(record),
  trials: many(trialOf, 'trials')(record),
  referralsByClinic: many(clinicReferrals, 'referralsByClinic')(record),
  needsAttention: many(attention, 'needsAttention')(record),
  networkTrials: asNumber(record.networkTrials),
  threshold: asNumber(record.threshold) ?? USUAL_THRESHOLD,
});

const contact = recordReader('contact preference', {
  status: code('status'),
  channel: code('channel'),
  language: text('language'),
  recordedAt: text('recordedAt'),
});
export type ResearchContact = RecordBy<typeof contact>;

/** One line of the check of a candidate's record. */
const finding = recordReader('finding', {
  label: text('label'),
  /** Whether it speaks for taking part; nothing where the record can't tell. */
  fits: answer('fits'),
  found: text('found'),
  at: text('at'),
  /** True since that day, not only on it. */
  isSince: flag('isSince'),
});
export type Finding = RecordBy<typeof finding>;

/**
 * `answer` has three states. Compare it with null to find open questions, as `!answer` would count
 * a "No" as unanswered too.
 */
const question = recordReader('question', {
  question: text('question'),
  /** Asked among the exclusion criteria: "Yes" speaks against taking part. */
  excludes: flag('excludes'),
  answer: answer('answer'),
  answeredByName: text('answeredByName'),
  answeredAt: text('answeredAt'),
});
export type ScreeningQuestion = RecordBy<typeof question>;

/**
 * Used for a candidate's history and for the screening log, so both show the same fields for a
 * move.
 */
const stageChange = recordReader('stage change', {
  at: text('at'),
  studyCode: text('studyCode'),
  fromStage: code('fromStage'),
  toStage: code('toStage'),
  reason: code('reason'),
  note: text('note'),
  actorName: text('actorName'),
});
export type StageChange = RecordBy<typeof stageChange>;

/**
 * The table's keys are what screens read, and the arguments are names in the answer: what the
 * server calls `note` is `text` here.
 */
const candidateNote = recordReader('note', {
  at: text('at', 'createdAt'),
  text: text('note', 'text'),
  byName: text('byName', 'actorName'),
});

/** What the record says about the criteria, as of the last check. */
const eligibility = (record: Fields) => ({
  checkedAt: asText(record.checkedAt),
  inclusionLogic: record.inclusionLogic === 'any' ? 'any' : 'all',
  inclusion: many(finding, 'inclusion')(record),
  exclusion: many(finding, 'exclusion')(record),
});

/**
 * Holds no name, date of birth or phone: those come only with identityOf. A field of that kind
 * added here would reach every screen that holds a Candidate. `eligibility` is a plain function
 * and not a recordReader, which part accepts too; an inclusion logic other than "any" is read as
 * "all", the stricter of the two.
 */
export const candidateOf = recordReader('candidate', {
  studyId: reference('studyId', 'study'),
  studyCode: text('studyCode'),
  protocolNumber: text('protocolNumber', 'study.protocolNumber'),
  studyTitle: text('studyTitle', 'study.title'),
  age: number('age'),
  sex: code('sex'),
  stage: code('stage'),
  withdrawn: flag('withdrawn'),
  screenFailReason: code('screenFailReason'),
  deceased: flag('deceased', 'isDeceased'),
  source: code('source'),
  referredByName: text('referredByName'),
  criteriaVersion: number('criteriaVersion'),
  contact: part(contact, 'contact'),
  assignedToId: reference('assignedToId', 'assignedTo'),
  assignedToName: text('assignedToName'),
  /** How many questions wait for their answer. */
  openQuestions: number('openQuestions'),
  questions: many(question, 'questions'),
  eligibility: part(eligibility, 'eligibility'),
  history: many(stageChange, 'history'),
  notes: many(candidateNote, 'notes'),
  /** Signed on an older form than the present one: a new consent can be taken. */
  needsNewVersion: flag('needsNewVersion'),
});
export type Candidate = RecordBy<typeof candidateOf>;

/** Who a candidate is: for the one card that asked with a reason, and nowhere else. */
export const identityOf = recordReader('identity', {
  name: person('name', 'patient'),
  dateOfBirth: text('dateOfBirth'),
  sex: code('sex'),
  number: text('mrn', 'number'),
  phone: text('phone'),
});
export type Identity = RecordBy<typeof identityOf>;

/**
 * `items` is handed on with its values unchecked. Compare them with true and false explicitly,
 * because a refusal and a question that was never asked are both falsy.
 */
export const consentOf = recordReader('consent', {
  candidateId: reference('candidateId', 'candidate'),
  studyCode: text('studyCode'),
  protocolNumber: text('protocolNumber'),
  formVersion: text('formVersion'),
  needsNewVersion: flag('needsNewVersion'),
  reconsentFlagged: flag('reconsentFlagged'),
  language: text('language'),
  consentedAt: text('consentedAt'),
  signatureMethod: code('signatureMethod'),
  /** What was agreed to, by key: true, false, or nothing where it was not asked. */
  items: (record: Fields) => inside(record.items),
  /** For the study team only, as they tell who the participant is. */
  witnessName: text('witnessName'),
  documentKey: text('documentKey'),
  takenByName: text('takenByName'),
  status: code('status'),
  withdrawnAt: text('withdrawnAt'),
});
export type Consent = RecordBy<typeof consentOf>;

const step = recordReader('step', { label: text('label'), count: count('count') });
const included = recordReader('criterion', { count: count('count') });
/**
 * The figure of an exclusion criterion is how many it removed, and the answer names it so. Reading
 * it into `count` lets inclusion and exclusion lines have the same shape, though the numbers mean
 * different things.
 */
const excluded = recordReader('criterion', { count: count('removed') });

/**
 * `base` and `final` are undefined when the answer lacks them, and may have a null count when
 * withheld. `identitiesReleasable` needs a real true, so a missing field reads as not releasable.
 */
export const readRun = (record: Fields) => ({
  base: readCount(record.base),
  final: readCount(record.final),
  inclusion: many(included, 'inclusion')(record),
  exclusion: many(excluded, 'exclusion')(record),
  funnel: many(step, 'funnel')(record),
  warnings: textsIn(record.warnings),
  ranAt: asText(record.ranAt),
  identitiesReleasable: record.identitiesReleasable === true,
});
export type CohortRun = ReturnType<typeof readRun>;

const pastRun = recordReader('run', {
  at: text('at'),
  trigger: text('trigger'),
  match: count('match'),
  newCandidates: number('newCandidates'),
});

/**
 * The isRecord check has to come first: with a null `last`, readRun would throw on its first
 * field. An undefined `last` tells screens that there is no run to show.
 */
export const readRuns = (record: Fields) => ({
  last: isRecord(record.last) ? readRun(record.last) : undefined,
  history: many(pastRun, 'history')(record),
});

const site = recordReader('site', {
  facilityId: reference('facilityId'),
  name: text('name'),
  isHome: flag('isHome'),
  match: count('match'),
  completeness: number('completeness'),
});

/**
 * Of the total only the text and the rounding mark are kept, so there is no number to calculate
 * with. The sites keep theirs in `match`, where the count can be null.
 */
export const readFeasibility = (record: Fields) => ({
  total: asText(inside(record.total).display),
  isRounded: inside(record.total).rounded === true,
  threshold: asNumber(record.threshold) ?? USUAL_THRESHOLD,
  warnings: textsIn(record.warnings),
  sites: many(site, 'sites')(record),
  agreement: asText(record.dataSharingAgreementRef),
});
export type Feasibility = ReturnType<typeof readFeasibility>;

const conversion = recordReader('stage', {
  stage: code('stage'),
  reached: number('reached'),
  fromPrevious: number('fromPrevious'),
});
const leftReason = recordReader('reason', {
  reason: code('reason'),
  fromStage: code('fromStage'),
  count: number('count'),
});

/**
 * `items` has the shape of a candidate's history, so whatever displays one can display the other.
 */
export const readScreeningLog = (record: Fields) => ({
  conversion: many(conversion, 'conversion')(record),
  leftReasons: many(leftReason, 'leftReasons')(record),
  items: many(stageChange, 'items')(record),
});

export const exportOf = recordReader('export', {
  kind: code('kind'),
  studyId: reference('studyId', 'study'),
  title: text('title'),
  format: text('format'),
  purpose: text('purpose'),
  /** What a dataset holds, and of whom. */
  fieldGroups: texts('fieldGroups'),
  population: text('population'),
  requestedBy: reference('requestedBy'),
  requestedByName: text('requestedByName'),
  requestedAt: text('requestedAt'),
  status: code('status'),
  decidedByName: text('decidedByName'),
  decisionNote: text('decisionNote'),
  downloadCount: number('downloadCount'),
});
export type ResearchExport = RecordBy<typeof exportOf>;

export const auditEntryOf = recordReader('entry', {
  at: text('at', 'createdAt'),
  event: code('event'),
  actorName: text('actorName'),
  actorRole: text('actorRole'),
  protocolNumber: text('protocolNumber'),
  studyCode: text('studyCode'),
  detail: text('detail'),
  flagged: flag('flagged'),
});
export type AuditEntry = RecordBy<typeof auditEntryOf>;

export const staffOf = recordReader('member', { name: person('name'), roles: texts('roles') }, 'staff');
export type ResearchStaff = RecordBy<typeof staffOf>;

const alert = recordReader('alert', {
  studyId: reference('studyId', 'study'),
  protocolNumber: text('protocolNumber'),
  message: text('message'),
  matched: texts('matched'),
  toConfirm: texts('toConfirm'),
});
export type TrialAlert = RecordBy<typeof alert>;
/**
 * Takes the answer that holds `alerts`, not the bare list.
 */
export const readAlerts = many(alert, 'alerts');

const ownTrial = recordReader('trial', {
  candidateId: reference('candidateId'),
  protocolNumber: text('protocolNumber'),
  title: text('title'),
  stage: code('stage'),
  withdrawn: flag('withdrawn'),
  referredByClinician: flag('referredByClinician'),
  stageChangedAt: text('stageChangedAt'),
});

/**
 * The preference goes through `inside` and straight to `contact`, so the reader gets a record to
 * work on even when the answer has no preference.
 */
export const readPatientSummary = (record: Fields) => ({
  contactPreference: contact(inside(record.contactPreference)),
  trials: many(ownTrial, 'trials')(record),
});
export type PatientResearch = ReturnType<typeof readPatientSummary>;

/** The unit's rules. Fields that this client doesn't know go back as they came. */
export interface ResearchSettings {
  /**
   * The empty string means that no number is set, which is different from 0. Check for it before
   * calculating, since JavaScript turns '' into 0 in arithmetic.
   */
  smallCountThreshold: number | '';
  dateShiftMaxDays: number | '';
  requireIdentityReason: boolean;
  notifyPiOnRefusedAccess: boolean;
  nightlyRunHourUtc: number;
  checkOnNewData: boolean;
  alertsEnabled: boolean;
  neverAlertInEmergency: boolean;
  onlyAlertContactAgreed: boolean;
  /**
   * Reads as 1 when the server gives no number; a 0 it did send stays 0.
   */
  maxAlertsPerVisit: number;
  answerRegionQueries: boolean;
  answerNationalQueries: boolean;
  dataSharingAgreementRef: string;
  askAtRegistration: boolean;
}

/**
 * `facilityId` and `saved` are taken out here so that they don't travel back with the other fields
 * when the settings are sent. The remaining fields stay in `record`, including those the type
 * doesn't list.
 */
export function readSettings({ facilityId: _, saved: __, ...record }: Fields): ResearchSettings {
  const is = (name: string) => record[name] === true;
  // The spread has to come first, so that the checked values below replace the raw ones. From {
  // newRule: 5, alertsEnabled: 'yes', saved: true } come newRule 5 unchanged and alertsEnabled
  // false, while saved is gone. With the spread last, 'yes' would win and break the declared type.
  return {
    ...record,
    smallCountThreshold: asNumber(record.smallCountThreshold) ?? '',
    dateShiftMaxDays: asNumber(record.dateShiftMaxDays) ?? '',
    requireIdentityReason: is('requireIdentityReason'),
    notifyPiOnRefusedAccess: is('notifyPiOnRefusedAccess'),
    nightlyRunHourUtc: asNumber(record.nightlyRunHourUtc) ?? 0,
    checkOnNewData: is('checkOnNewData'),
    alertsEnabled: is('alertsEnabled'),
    neverAlertInEmergency: is('neverAlertInEmergency'),
    onlyAlertContactAgreed: is('onlyAlertContactAgreed'),
    maxAlertsPerVisit: asNumber(record.maxAlertsPerVisit) ?? 1,
    answerRegionQueries: is('answerRegionQueries'),
    answerNationalQueries: is('answerNationalQueries'),
    dataSharingAgreementRef: asText(record.dataSharingAgreementRef),
    askAtRegistration: is('askAtRegistration'),
  };
}
