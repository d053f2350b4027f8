import { recruitmentHalt, STAGE_KEYS } from '#areas/research/services/researchRules';
import { accountsOf, roleName } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import type { StoredCriteria } from '#servers/sample/research';
import { dayThere } from '../../kit/wallClock';
import { countsShown } from './cohort';
import {
  approvedCriteria,
  candidatesOf,
  currentForm,
  nameOf,
  newestCriteria,
  settingsOf,
  stageOf,
  type Trial,
} from './unit';

export interface StoredRun {
  studyId: string;
  facilityId: string;
  at: string;
  trigger: string;
  match: number;
  newCandidates: number;
  /** The whole answer of a run that somebody started. */
  result?: Fields;
}

export const runsOf = (call: Call, studyId: string): (StoredRun & Row)[] =>
  call
    .table<StoredRun>('ehr:research-runs')
    .by('studyId', studyId)
    .sort((a, b) => b.at.localeCompare(a.at));

/** Whoever has withdrawn is in no stage any more. */
const stagesOf = (call: Call, trial: Trial): Record<string, number> => {
  const counts = Object.fromEntries(STAGE_KEYS.map(stage => [stage, 0])) as Record<string, number>;
  for (const each of candidatesOf(call).by('studyId', trial._id)) {
    if (each.withdrawn) continue;
    const { stage } = stageOf(call, each);
    counts[stage] = (counts[stage] ?? 0) + 1;
  }
  return counts;
};

const hasExpired = (call: Call, { ethicsExpiresAt }: Trial, at?: string) =>
  Boolean(ethicsExpiresAt) && String(ethicsExpiresAt).slice(0, 10) < dayThere(call, at || undefined);

/** Of a trial that has stopped since. */
export const wasRecruiting = ({ recruitingFrom = '', recruitingUntil = '' }: Trial, at: string): boolean =>
  at >= recruitingFrom && at < recruitingUntil;

export const haltOf = (call: Call, trial: Trial, at?: string): string | undefined =>
  recruitmentHalt({
    ...trial,
    ...(at && wasRecruiting(trial, at) && { status: 'recruiting' }),
    ethicsExpired: hasExpired(call, trial, at),
  });

/** Before somebody new is spoken to, signs or takes part; `at` is when they did, which may reach the server later. */
export function needRecruiting(call: Call, trial: Trial, at?: string): void {
  const halt = haltOf(call, trial, at);
  if (halt) refuse(409, halt, { code: 'RECRUITMENT_HALTED' });
}

/** What is missing before anybody can be asked to take part. */
export const readinessOf = (call: Call, trial: Trial): string[] =>
  [
    !trial.ethicsReference && 'record the ethics approval',
    hasExpired(call, trial) && 'renew the ethics approval, which has expired',
    !approvedCriteria(trial) && 'the principal investigator approves the eligibility criteria',
    !trial.team.some(({ studyRole }) => studyRole === 'pi') && 'name the principal investigator',
    !currentForm(trial) && 'add the approved consent form',
  ].filter(each => each !== false);

export function trialSummary(call: Call, trial: Trial): Fields {
  const [last] = runsOf(call, trial._id);
  const criteria = newestCriteria(trial);
  const { _id, protocolNumber, title, phase, sponsor, status, enrolmentTarget, studyType } = trial;
  return {
    id: _id,
    protocolNumber,
    title,
    phase,
    sponsor,
    status,
    enrolmentTarget,
    studyType,
    ethicsReference: trial.ethicsReference,
    ethicsExpiresAt: trial.ethicsExpiresAt,
    ethicsExpired: hasExpired(call, trial),
    stages: stagesOf(call, trial),
    criteria: criteria && { id: criteria.id, version: criteria.version, status: criteria.status },
    lastRunAt: last?.at,
    lastRunMatch: last && countsShown(settingsOf(call).smallCountThreshold)(last.match),
  };
}

const criteriaShown = (call: Call, criteria: StoredCriteria): Fields => ({
  ...criteria,
  createdByName: nameOf(call, criteria.createdBy),
  approvedByName: nameOf(call, criteria.approvedBy),
});

/** A trial with all that belongs to it. */
export function trialShown(call: Call, trial: Trial): Fields {
  const { codePrefix: _, ...fields } = trial;
  const [newest, approved] = [newestCriteria(trial), approvedCriteria(trial)];
  return {
    ...fields,
    ...trialSummary(call, trial),
    team: trial.team.map(each => ({
      ...each,
      id: each.userId,
      name: nameOf(call, each.userId),
      roles: accountsOf(call.world).get(each.userId)?.roles.map(roleName),
    })),
    readiness: readinessOf(call, trial),
    criteria: newest && criteriaShown(call, newest),
    approvedCriteria: approved && criteriaShown(call, approved),
    criteriaVersions: trial.criteriaVersions.toReversed().map(each => criteriaShown(call, each)),
    consentForms: trial.consentForms
      .toReversed()
      .map(form => ({ ...form, isCurrent: form.id === currentForm(trial)?.id })),
  };
}
