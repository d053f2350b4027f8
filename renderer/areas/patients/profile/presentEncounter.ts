import { isOpenEdVisit } from '#areas/doctor/services/emergencyRules';
import type { EmergencyVisit } from '#areas/doctor/services/emergencyService';
import { type Admission, isActiveAdmission } from '#areas/inpatient/services/inpatientAdmissionsService';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { type EncounterType, encounterTypeOf, type ProfilePatientView } from './profileView';

/** Where the patient is now. */
export interface PresentEncounter {
  type?: EncounterType;
  admissionId?: string;
  emergencyVisitId?: string;
}

interface EncounterSources {
  view: ProfilePatientView;
  /** Undefined when they could not be loaded. */
  admissions?: readonly Admission[];
  emergencyVisits?: readonly EmergencyVisit[];
}

/**
 * A stay in a ward wins: an emergency visit that led to it stays open on paper, and closing that one would
 * leave the patient in their bed.
 */
export function presentEncounter({ view, admissions, emergencyVisits }: EncounterSources): PresentEncounter {
  const type = encounterTypeOf(view.type);
  const admission = admissions?.find(isActiveAdmission);
  if (admission) return { type: 'IPD', admissionId: idOf(admission) };
  const open = emergencyVisits?.find(isOpenEdVisit);
  // As long as the admissions are not known, whoever may lie in a ward is taken to.
  if (!admissions && (type === 'IPD' || asText(open?.status).toLowerCase() === 'admitted'))
    return { type: 'IPD', admissionId: firstOf(asText(view.admissionId)) };
  const emergencyVisitId = firstOf(idOf(open), asText(view.emergencyVisitId));
  if (open || type === 'ED') return { type: 'ED', emergencyVisitId };
  return { type };
}

const PATIENT_IDS = ['patientId', '_id', 'id'];
const OPEN = ['', 'active', 'in_progress', 'scheduled', 'checked_in'];
const CLOSED = ['completed', 'cancelled', 'discharged', 'closed'];

/** The outpatient visit that something belongs to: the present one, else the last that is not over. */
export function outpatientVisitOf(
  visits: readonly Fields[],
  patients: readonly (Fields | undefined)[],
): string | undefined {
  const ids = new Set(patients.flatMap(each => PATIENT_IDS.map(name => asText(each?.[name]).trim())));
  ids.delete('');
  const own = visits.filter(visit => {
    const patient = firstOf(visit.patientId, isRecord(visit.patient) ? idOf(visit.patient) : undefined);
    return ids.has(asText(patient).trim());
  });
  const state = (visit: Fields) => asText(visit.status).toLowerCase();
  const visit =
    own.find(each => OPEN.includes(state(each))) ?? own.find(each => !CLOSED.includes(state(each))) ?? own[0];
  return firstOf(idOf(visit));
}
