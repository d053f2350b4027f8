import { emergencyService } from '#areas/emergency/services/emergencyService';
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import { firstOf } from '#core/kit/answers';
import type { NamedVisit } from '../services/patient';
import type { PatientVisit } from '../services/patientVisit';
import { type EncounterType, outpatientVisitOf, type PresentEncounter } from '../shared/presentVisit';

/** What is known of a patient when something has to be written on their present encounter. */
export interface EncounterContext {
  patientId: string;
  named: NamedVisit;
  encounter: PresentEncounter;
  visits: readonly PatientVisit[];
}

/** The admission, emergency visit or visit of a patient; nothing when there is none. A failed look-up fails. */
export async function resolveEncounterId(
  type: EncounterType | undefined,
  { patientId, named, encounter, visits }: EncounterContext,
): Promise<string | undefined> {
  if (type === 'IPD')
    return (
      encounter.admissionId ??
      firstOf(patientId && (await inpatientAdmissionsService.getPresentStay(patientId))?._id)
    );
  if (type === 'ED')
    return (
      encounter.emergencyVisitId ??
      firstOf(patientId && (await emergencyService.getOpenVisit(patientId))?._id)
    );
  return firstOf(named.outpatientVisitId, named._id, outpatientVisitOf(visits, [patientId]));
}
