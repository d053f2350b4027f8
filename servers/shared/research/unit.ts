import type { CriterionOf } from '#areas/research/services/cohortCriteria';
import {
  mayInResearch,
  RESEARCH_RIGHTS,
  type ResearchEvent,
  type ResearchRight,
  type ResearchRole,
} from '#areas/research/services/researchRules';
import { ageOf } from '#core/kit/dates';
import { plainText } from '#core/kit/words';
import { accountName, accountsOf, isAdmin, roleName } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import type { Call, RouteRules } from '#servers/kit/routes';
import type { Fields, Row, Table } from '#servers/kit/table';
import type { Patient } from '#servers/sample/patients';
import type {
  StoredCandidate,
  StoredConsent,
  StoredConsentForm,
  StoredContact,
  StoredCriteria,
  StoredEvent,
  StoredTrial,
} from '#servers/sample/research';
import { permission, permissionsOf } from '../rights';

export type Trial = StoredTrial & Row;
export type Candidate = StoredCandidate & Row;

/** Every route of research belongs to the facility's module. */
export const OF_RESEARCH: RouteRules = { feature: 'research' };

export const now = () => new Date().toISOString();

export const trialsOf = (call: Call): Table<StoredTrial> => call.table<StoredTrial>('ehr:research-studies');
export const candidatesOf = (call: Call): Table<StoredCandidate> =>
  call.table<StoredCandidate>('ehr:research-candidates');
export const consentsOf = (call: Call): Table<StoredConsent> =>
  call.table<StoredConsent>('ehr:research-consents');

const CLINICIANS = ['doctor', 'nurse', 'head nurse', 'registered nurse'];

/** The words of accounts in those of the table of rights. */
function rolesOf(call: Call): ResearchRole[] {
  const names = call.user.roles.map(roleName);
  return [
    ...(isAdmin(call.user) ? (['administrator'] as const) : []),
    ...(names.some(name => CLINICIANS.includes(name)) ? (['clinician'] as const) : []),
    ...(names.map(name => name.replace(/ /g, '_')) as ResearchRole[]),
  ];
}

/** By role; the way into research can also be taken from one person in their access rights. */
export const may = (call: Call, right: ResearchRight): boolean =>
  mayInResearch(rolesOf(call), right) &&
  (right !== 'readStudies' ||
    permissionsOf(call, call.user).some(({ id }) => id === permission('research_study', 'read').id));

export function needResearch(call: Call, right: ResearchRight): void {
  if (!may(call, right))
    refuse(403, `Your research role does not allow this: ${RESEARCH_RIGHTS[right].label.toLowerCase()}`, {
      code: 'NO_RESEARCH_RIGHT',
    });
}

export const rightsShown = (call: Call): Record<string, boolean> =>
  Object.fromEntries(
    Object.keys(RESEARCH_RIGHTS).map(right => [right, may(call, right as ResearchRight)] as const),
  );

export const isOfTeam = (call: Call, trial: StoredTrial, role?: string): boolean =>
  trial.team.some(each => each.userId === call.user._id && (!role || each.studyRole === role));

export const nameOf = (call: Call, userId: unknown): string | undefined => {
  const account = accountsOf(call.world).get(userId);
  return account && accountName(account);
};

const SETTINGS = {
  smallCountThreshold: 10,
  dateShiftMaxDays: 180,
  requireIdentityReason: true,
  notifyPiOnRefusedAccess: true,
  nightlyRunHourUtc: 16,
  checkOnNewData: true,
  alertsEnabled: true,
  neverAlertInEmergency: true,
  onlyAlertContactAgreed: true,
  maxAlertsPerVisit: 2,
  answerRegionQueries: true,
  answerNationalQueries: false,
  dataSharingAgreementRef: null as string | null,
  askAtRegistration: true,
};
export type Settings = typeof SETTINGS;

export function settingsOf(call: Call, facilityId = call.facilityId): Settings {
  const kept = call.table('ehr:research-settings').get(facilityId) ?? {};
  const own = Object.entries(kept).filter(([name]) => name in SETTINGS);
  return { ...SETTINGS, ...Object.fromEntries(own) };
}

export function log(call: Call, event: ResearchEvent, about: Partial<StoredEvent> = {}): void {
  const { facilityId, user } = call;
  call
    .table<StoredEvent>('ehr:research-events')
    .add({ facilityId, at: now(), event, by: user._id, ...about });
}

export const logOf = (
  call: Call,
  event: ResearchEvent,
  candidate: Candidate,
  detail?: string,
  flagged?: boolean,
) => log(call, event, { studyId: candidate.studyId, studyCode: candidate.studyCode, detail, flagged });

export const eventShown = (call: Call, each: StoredEvent & Row): Fields => ({
  id: each._id,
  at: each.at,
  event: each.event,
  actorName: nameOf(call, each.by) ?? 'Server',
  actorRole: accountsOf(call.world).get(each.by)?.title,
  protocolNumber: trialsOf(call).get(each.studyId)?.protocolNumber,
  studyCode: each.studyCode,
  detail: each.detail,
  flagged: each.flagged === true,
});

export const needTrial = (call: Call, id: unknown): Trial => {
  const trial = trialsOf(call).need(id);
  if (trial.facilityId !== call.facilityId) refuse(404, 'This trial is registered at another facility');
  return trial;
};

export function needOpenTrial(call: Call, id: unknown): Trial {
  const trial = needTrial(call, id);
  if (trial.status === 'closed')
    refuse(409, `${trial.protocolNumber} is closed. Its records can only be read.`, { code: 'TRIAL_CLOSED' });
  return trial;
}

export const newestCriteria = (trial: StoredTrial): StoredCriteria | undefined =>
  trial.criteriaVersions.at(-1);
export const approvedCriteria = (trial: StoredTrial): StoredCriteria | undefined =>
  trial.criteriaVersions.findLast(({ status }) => status === 'approved');
/** What was approved last holds for whoever is not in the trial yet; who is was judged by what held then. */
export function criteriaFor(
  { stage, criteriaVersion }: StoredCandidate,
  trial: StoredTrial,
): StoredCriteria | undefined {
  const isJudged = ['enrolled', 'screen_failed'].includes(stage);
  const then = trial.criteriaVersions.find(({ version }) => isJudged && version === criteriaVersion);
  return then ?? approvedCriteria(trial);
}
export const currentForm = (trial: StoredTrial): StoredConsentForm | undefined => trial.consentForms.at(-1);

const patientOf = (call: Call, { patientId }: Pick<StoredCandidate, 'patientId'>) =>
  call.table<Patient>('ehr:patients').get(patientId);

export const isDead = (call: Call, candidate: StoredCandidate): boolean =>
  patientOf(call, candidate)?.isDeceased === true;

const TAKES_PART = ['consented', 'enrolled', 'screen_failed'];

/** Nobody screens or calls somebody who has died: they have left, whoever has noted it. */
export const stageOf = (
  call: Call,
  candidate: StoredCandidate,
): Pick<StoredCandidate, 'stage' | 'screenFailReason'> =>
  isDead(call, candidate) && !TAKES_PART.includes(candidate.stage)
    ? { stage: 'screen_failed', screenFailReason: 'died' }
    : candidate;

/** What is being tried on somebody now; whoever only answers questions for a study is treated as everybody else. */
export const treatmentTrialsOf = (call: Call, patientId: string): Trial[] =>
  candidatesOf(call)
    .by('patientId', patientId)
    .filter(({ stage, withdrawn }) => stage === 'enrolled' && !withdrawn)
    .flatMap(({ studyId }) => trialsOf(call).get(studyId) ?? [])
    .filter(({ status, studyType }) => status !== 'closed' && studyType === 'interventional');

/** Whether a criterion means a medicine, by any of its names. */
export function meansMedicine(
  { terms, codes }: Pick<CriterionOf<'medication'>, 'terms' | 'codes'>,
  names: readonly unknown[],
): boolean {
  const wanted = [...terms, ...codes].map(plainText).filter(Boolean);
  return names.map(plainText).some(name => wanted.some(word => name.includes(word)));
}

/** The trials that treat somebody now, and shut out whoever takes this medicine. */
export const trialsAgainst = (call: Call, patientId: string, names: readonly unknown[]): Trial[] =>
  treatmentTrialsOf(call, patientId).filter(trial =>
    approvedCriteria(trial)?.definition.exclusion.some(
      each => each.type === 'medication' && meansMedicine(each, names),
    ),
  );

export const contactOf = (call: Call, patientId: string): Partial<StoredContact> =>
  call.table<StoredContact>('ehr:research-contact-preferences').get(patientId) ?? { status: 'not_asked' };

/** What a trial asks of each candidate, with the answers so far. */
export function questionsOf(call: Call, candidate: StoredCandidate, trial: StoredTrial) {
  const criteria = criteriaFor(candidate, trial);
  const { inclusion = [], exclusion = [] } = criteria?.definition ?? {};
  return [...inclusion, ...exclusion].flatMap((each, at) => {
    if (each.type !== 'manual') return [];
    const given = candidate.answers.findLast(({ criterionId }) => criterionId === each.id);
    return [
      {
        id: each.id,
        question: each.question,
        excludes: at >= inclusion.length,
        answer: given?.answer ?? null,
        answeredByName: nameOf(call, given?.by),
        answeredAt: given?.at,
      },
    ];
  });
}

export const consentNow = (call: Call, candidate: Row): (StoredConsent & Row) | undefined =>
  consentsOf(call)
    .by('candidateId', candidate._id)
    .find(({ status }) => status === 'valid');

/** A candidate as research screens get them: nothing of who it is. */
export function candidateShown(call: Call, candidate: Candidate): Fields {
  const trial = trialsOf(call).get(candidate.studyId);
  const patient = patientOf(call, candidate);
  const { status, channel, language, recordedAt } = contactOf(call, candidate.patientId);
  const consent = consentNow(call, candidate);
  const { stage, screenFailReason } = stageOf(call, candidate);
  return {
    id: candidate._id,
    studyId: candidate.studyId,
    studyCode: candidate.studyCode,
    protocolNumber: trial?.protocolNumber,
    studyTitle: trial?.title,
    age: ageOf(patient?.dateOfBirth),
    sex: patient?.gender,
    stage,
    screenFailReason,
    deceased: isDead(call, candidate),
    withdrawn: candidate.withdrawn,
    source: candidate.source,
    referredByName: nameOf(call, candidate.referredBy),
    criteriaVersion: trial && criteriaFor(candidate, trial)?.version,
    contact: { status, channel, language, recordedAt },
    assignedToId: candidate.assignedTo,
    assignedToName: nameOf(call, candidate.assignedTo),
    openQuestions: trial
      ? questionsOf(call, candidate, trial).filter(({ answer }) => answer === null).length
      : 0,
    // Also of one that was withdrawn since: whoever had no answer learns by it that it arrived.
    consentedAt: consentsOf(call)
      .by('candidateId', candidate._id)
      .map(({ consentedAt }) => consentedAt)
      .sort()
      .at(-1),
    needsNewVersion: Boolean(consent && consentShown(call, consent).needsNewVersion),
  };
}

export const candidatesOfTrial = (call: Call, studyId: string): Candidate[] =>
  candidatesOf(call)
    .by('studyId', studyId)
    .sort((a, b) => a.studyCode.localeCompare(b.studyCode));

export const consentShown = (call: Call, consent: StoredConsent & Row): Fields => {
  const trial = trialsOf(call).get(consent.studyId);
  const form = trial?.consentForms.find(({ id }) => id === consent.consentFormId);
  const candidate = candidatesOf(call).get(consent.candidateId);
  const isOutdated = form !== undefined && form.id !== currentForm(trial!)?.id;
  return {
    id: consent._id,
    candidateId: consent.candidateId,
    studyCode: candidate?.studyCode,
    protocolNumber: trial?.protocolNumber,
    formVersion: form?.version,
    needsNewVersion:
      isOutdated &&
      consent.status === 'valid' &&
      candidate !== undefined &&
      trial?.status !== 'closed' &&
      // Whoever has left the trial signs nothing more.
      candidate.stage !== 'screen_failed' &&
      !isDead(call, candidate),
    reconsentFlagged: consent.reconsentFlagged === true,
    language: consent.language,
    items: consent.items,
    consentedAt: consent.consentedAt,
    signatureMethod: consent.signatureMethod,
    takenByName: nameOf(call, consent.takenBy),
    status: consent.status,
    withdrawnAt: consent.withdrawnAt,
    // Both tell who the participant is.
    ...(trial &&
      isOfTeam(call, trial) && { witnessName: consent.witnessName, documentKey: consent.documentKey }),
  };
};
