import { selfHarmIn } from '#core/clinical/selfHarm';
import { addDays, formatDay } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import { dayThere, todayOf } from '../kit/wallClock';
import type { Department } from '../sample/places';
import { answersInForms } from './formNumbers';
import { latestRisk, type PsychMeasure, type RiskAssessment, unassessedSelfHarm } from './mentalHealth';

export interface SuicideRisk {
  /** high: somebody has assessed it. open: thoughts that nobody has assessed. */
  level: 'high' | 'open';
  since: string;
  /** The moment, where `since` is only a day: a judgement of the same morning did not know of it. */
  writtenAt?: string;
}

/** Questionnaires ask of the last two weeks: what is older is told with its day. */
const PRESENT = 14;
/** What was said longer ago and never assessed is part of the history, which the clinic knows. */
const REMEMBERED = 365;

export const isPresentRisk = (call: Call, { since }: SuicideRisk): boolean =>
  since.slice(0, 10) >= addDays(todayOf(call), -PRESENT);

export function suicideRiskText(call: Call, risk: SuicideRisk): string {
  const day = isPresentRisk(call, risk) ? '' : formatDay(risk.since, 'short');
  if (risk.level === 'high') return `High risk of suicide${day && `, assessed ${day}`}`;
  return day ? `Thoughts of suicide on ${day}, never assessed` : 'Thoughts of suicide, not assessed yet';
}

const isHigh = ({ riskToSelf, suicidePlan, suicideIntent }: RiskAssessment): boolean =>
  riskToSelf === 'high' || suicidePlan === true || suicideIntent === true;

/** A clinic other than Mental Health may have noted it as a risk. */
function notedAsRisk(call: Call, patientId: string, after: string): string | undefined {
  return call
    .table<{ patientId: string }>('ehr:department-enrolments')
    .by('patientId', patientId)
    .flatMap(({ _id }) =>
      call
        .table<{ enrolmentId: string; factorCode: string; value: unknown; recordedAt: string }>(
          'ehr:enrolment-risk-factors',
        )
        .by('enrolmentId', _id),
    )
    .filter(
      ({ factorCode, value, recordedAt }) =>
        factorCode === 'suicidal' && value === true && recordedAt > after,
    )
    .map(({ recordedAt }) => recordedAt)
    .sort()
    .at(-1);
}

/** What anybody has found of it is this clinic's work. */
export const isMentalHealth = (call: Call, departmentId: unknown): boolean =>
  call.table<Department>('ehr:departments').get(departmentId)?.specialtyModule === 'psychiatry';

/** A mental state examination, or a hospital's own form, may have found it. */
function toldInForm(call: Call, patientId: string, latest?: RiskAssessment): string | undefined {
  const isAssessed = (at: string, answers: readonly string[]) =>
    latest !== undefined &&
    (at <= latest.createdAt ||
      // Whoever assesses the risk first writes down the same thoughts once more in the examination.
      (latest.suicidalIdeation === true &&
        !answers.includes('plan') &&
        dayThere(call, at) === latest.assessedOn));
  return answersInForms(call, patientId, { asked: 'selfHarm', read: selfHarmIn })
    .map(({ writtenAt, answers }) => ({ at: new Date(writtenAt()).toISOString(), answers }))
    .filter(({ at, answers }) => !isAssessed(at, answers))
    .map(({ at }) => at)
    .sort()
    .at(-1);
}

/**
 * Whether somebody may take their life, wherever it was found; worked out anew each time, so that a later assessment ends
 * it. What they have told stays in the clinic.
 */
export function suicideRiskOf(call: Call, patientId: unknown): SuicideRisk | undefined {
  const id = String(patientId);
  const assessments = call.table<RiskAssessment>('ehr:psych-risk-assessments').by('patientId', id);
  const measures = call.table<PsychMeasure>('ehr:psych-measures').by('patientId', id);
  const latest = latestRisk(assessments);
  if (latest && isHigh(latest))
    return { level: 'high', since: latest.assessedOn, writtenAt: latest.createdAt };
  const found = [
    unassessedSelfHarm(measures, assessments)?.since ?? '',
    notedAsRisk(call, id, latest?.createdAt ?? '') ?? '',
    toldInForm(call, id, latest) ?? '',
  ];
  const since = found.sort().at(-1);
  if (!since || since.slice(0, 10) < addDays(todayOf(call), -REMEMBERED)) return undefined;
  const asked = measures.findLast(({ administeredOn }) => administeredOn === since);
  return { level: 'open', since, writtenAt: asked?.createdAt };
}

/** What Mental Health has yet to assess: answers to its own questionnaire, else what a form or another clinic tells. */
export function unassessedRisk(
  call: Call,
  patientId: string,
  measures: readonly PsychMeasure[],
  assessments: readonly RiskAssessment[],
) {
  const needsRiskAssessment = unassessedSelfHarm(measures, assessments);
  const told = needsRiskAssessment ? undefined : suicideRiskOf(call, patientId);
  return {
    needsRiskAssessment,
    notedElsewhere: told?.level === 'open' ? { since: told.since } : undefined,
  };
}
