import type { Call } from '../kit/routes';
import type { Patient } from '../sample/patients';
import type { Department } from '../sample/places';
import type { Enrolment } from './enrolments';
import { notify } from './notifications';
import { carersNow } from './patientNow';
import { riskLevelOf } from './riskFactors';
import { isPresentRisk, suicideRiskOf } from './suicideRisk';

const RANKS: Readonly<Record<string, number>> = { high: 1, critical: 2 };

/**
 * Makes a change to what a clinic knows of somebody's risks, and tells who has to act on what is new: the case officer,
 * else the head; of a risk of suicide also those who have the patient before them. What was said stays in the clinic.
 */
export function tellingOfRisk<T>(call: Call, enrolment: Enrolment, change: () => T): T {
  const { patientId, departmentId, assignedOfficerId, facilityId } = enrolment;
  const known = () => ({
    risk: suicideRiskOf(call, patientId),
    rank: RANKS[riskLevelOf(call, enrolment._id) ?? ''] ?? 0,
  });
  const before = known();
  const changed = change();
  const after = known();
  // Thoughts of last year, of which everybody has heard, must not keep those of today quiet.
  const isHeardOf =
    before.risk && (isPresentRisk(call, before.risk) || before.risk.since === after.risk?.since);
  const isNew = after.risk !== undefined && !isHeardOf;
  if (!isNew && after.rank <= before.rank) return changed;
  const department = call.table<Department>('ehr:departments').get(departmentId);
  const name = call.table<Patient>('ehr:patients').get(patientId)?.fullName;
  const clinic = department && !department.confidential ? department.name : '';
  const hearers = [
    assignedOfficerId || department?.headOfDepartmentId,
    ...(isNew ? carersNow(call, patientId, facilityId) : []),
  ];
  for (const userId of new Set(hearers.filter(Boolean).map(String)))
    if (userId !== call.user._id)
      notify(call, userId, {
        title: isNew ? 'Risk of suicide' : 'New high-risk patient',
        message: isNew
          ? `Don’t leave ${name} alone.${clinic && ` Ask ${clinic}.`}`
          : [name, clinic].filter(Boolean).join(' · '),
        type: 'critical',
        priority: 'urgent',
        patientId,
        patientName: name,
      });
  return changed;
}
