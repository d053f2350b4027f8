import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import type { Patient } from '../sample/patients';
import type { Department } from '../sample/places';
import { headsOf } from './departmentAccess';
import { type Enrolment, enrolmentsOf } from './enrolments';
import { notify } from './notifications';
import { carersNow } from './patientNow';
import { suicideWarnings } from './patientWarnings';
import { riskLevelOf } from './riskFactors';
import { isMentalHealth, isPresentRisk, type SuicideRisk, suicideRiskOf } from './suicideRisk';

/** Whoever answers for a patient in a clinic: the case officer, else those who answer for the clinic. */
const officersOf = (call: Call, { assignedOfficerId, departmentId }: Enrolment): string[] =>
  assignedOfficerId
    ? [assignedOfficerId]
    : headsOf(call, call.table<Department>('ehr:departments').get(departmentId));

/** Everybody but who has just done it. */
function tellAll(call: Call, hearers: readonly unknown[], patientId: string, title: string, message: string) {
  for (const userId of new Set(hearers.filter(Boolean).map(String)))
    if (userId !== call.user._id)
      notify(call, userId, {
        title,
        message,
        type: 'critical',
        priority: 'urgent',
        patientId,
        patientName: call.table<Patient>('ehr:patients').get(patientId)?.fullName,
      });
}

const RANKS: Readonly<Record<string, number>> = { high: 1, critical: 2 };

/** Thoughts of last year, of which everybody has heard, must not keep those of today quiet. */
function isNews(call: Call, before: SuicideRisk | undefined, after: SuicideRisk | undefined): boolean {
  const isHeardOf = before && (isPresentRisk(call, before) || before.since === after?.since);
  return after !== undefined && !isHeardOf;
}

const RISK = 'Risk of suicide';

const DAY = 86_400_000;

/** Whoever was told not to leave somebody alone hears that it was a slip. */
function tellOfCorrection(call: Call, patientId: string, name = ''): void {
  const told = call
    .table<Fields & { _id: string }>('ehr:notifications')
    .by('patientId', patientId)
    .filter(({ title, createdAt }) => title === RISK && Date.parse(String(createdAt)) > Date.now() - DAY);
  const hearers = told.map(({ recipientUserId }) => recipientUserId);
  tellAll(
    call,
    hearers,
    patientId,
    'Corrected: no risk of suicide',
    `Thoughts of suicide were noted of ${name} by mistake.`,
  );
}

/**
 * Makes a change to a form, which may be the first to tell that somebody thinks of taking their life: those hear of it who
 * have the patient before them, and Mental Health where it knows them.
 */
export function tellingOfSelfHarm<T>(call: Call, patientId: string, change: () => T): T {
  const before = suicideRiskOf(call, patientId);
  const changed = change();
  const after = suicideRiskOf(call, patientId);
  const name = call.table<Patient>('ehr:patients').get(patientId)?.fullName;
  if (before && !after) tellOfCorrection(call, patientId, name);
  if (!isNews(call, before, after)) return changed;
  const known = enrolmentsOf(call)
    .by('patientId', patientId)
    .filter(each => each.status === 'active' && isMentalHealth(call, each.departmentId));
  const hearers = [
    ...known.flatMap(each => officersOf(call, each)),
    ...carersNow(call, patientId, call.facilityId),
  ];
  tellAll(call, hearers, patientId, RISK, `Don’t leave ${name} alone.`);
  return changed;
}

/**
 * Makes a change to what a clinic knows of somebody's risks, and tells who has to act on what is new: the case officer,
 * else the head; of a risk of suicide also those who have the patient before them. What was said stays in the clinic.
 */
export function tellingOfRisk<T>(call: Call, enrolment: Enrolment, change: () => T): T {
  const { patientId, departmentId, facilityId } = enrolment;
  const known = () => ({
    risk: suicideRiskOf(call, patientId),
    rank: RANKS[riskLevelOf(call, enrolment._id) ?? ''] ?? 0,
  });
  const before = known();
  const changed = change();
  const after = known();
  const isNew = isNews(call, before.risk, after.risk);
  if (!isNew && after.rank <= before.rank) return changed;
  const department = call.table<Department>('ehr:departments').get(departmentId);
  const name = call.table<Patient>('ehr:patients').get(patientId)?.fullName;
  const clinic = department && !department.confidential ? department.name : '';
  const hearers = [...officersOf(call, enrolment), ...(isNew ? carersNow(call, patientId, facilityId) : [])];
  const title = isNew ? RISK : 'New high-risk patient';
  const message = isNew
    ? `Don’t leave ${name} alone.${clinic && ` Ask ${clinic}.`}`
    : [name, clinic].filter(Boolean).join(' · ');
  tellAll(call, hearers, patientId, title, message);
  return changed;
}

/**
 * Before a stay ends because somebody has run away or left against advice: who may take their life is looked for by those
 * who know them, in Mental Health and in each clinic that has found the risk.
 */
export function tellOfLeaving(call: Call, patientId: string): void {
  if (suicideWarnings(call, patientId).length === 0) return;
  const known = enrolmentsOf(call)
    .by('patientId', patientId)
    .filter(({ status }) => status === 'active')
    .filter(
      ({ _id, departmentId }) => isMentalHealth(call, departmentId) || riskLevelOf(call, _id) === 'critical',
    );
  const hearers = [...known.flatMap(each => officersOf(call, each)), ...carersNow(call, patientId)];
  const name = call.table<Patient>('ehr:patients').get(patientId)?.fullName;
  const message = `${name} has left the hospital against advice. Find out where they are: they must not be alone.`;
  tellAll(call, hearers, patientId, 'Left with a risk of suicide', message);
}
