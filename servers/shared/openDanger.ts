import type { Call } from '../kit/routes';
import { keptOf } from './clinics';
import type { Enrolment } from './enrolments';
import type { Pregnancy } from './maternity';
import { shortDay } from './roster/times';
import { isMentalHealth, suicideRiskOf } from './suicideRisk';

/** What this department has found, and nobody may look after once the enrolment is closed. */
export function openDanger(call: Call, enrolment: Enrolment): string | undefined {
  const isPregnant = keptOf<Pregnancy>(call, 'pregnancies', enrolment).some(
    ({ status }) => status === 'active',
  );
  if (isPregnant) return 'Her pregnancy goes on';
  const factors = call.table<{ enrolmentId: string; factorCode: string }>('enrolment-risk-factors');
  const isFoundHere =
    isMentalHealth(call, enrolment.departmentId) ||
    keptOf(call, 'psych-measures', enrolment).length > 0 ||
    keptOf(call, 'psych-risk-assessments', enrolment).length > 0 ||
    factors.by('enrolmentId', enrolment._id).some(({ factorCode }) => factorCode === 'suicidal');
  const risk = isFoundHere ? suicideRiskOf(call, enrolment.patientId) : undefined;
  if (!risk) return undefined;
  const since = shortDay(risk.since.slice(0, 10));
  return risk.level === 'high'
    ? `High risk of suicide, assessed ${since}`
    : `Thoughts of suicide since ${since}, not assessed yet`;
}
