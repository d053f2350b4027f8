import { recordIdOf } from '#areas/patients/services/patient';
import { asText, firstOf } from '#core/kit/answers';
import { emergencyService } from '../services/emergencyService';
import type { LeavingPatient } from '../shared/emergencyTypes';

export const patientIdOf = (patient: LeavingPatient): string => recordIdOf(patient);

export interface FoundVisit {
  visitId: string;
  /** When the patient came, for the reasons of a long stay. */
  began?: string;
}

const beganOf = ({ arrivalDate, arrivalTime, createdAt, admissionDate }: LeavingPatient, visit = '') =>
  firstOf(arrivalDate, visit, arrivalTime, createdAt, admissionDate);

/** The visit that ends. Lists may carry the patient's or the row's own identifier as that of the encounter. */
export async function findVisit(patient: LeavingPatient): Promise<FoundVisit | undefined> {
  const patientId = patientIdOf(patient);
  const isOwn = (id: string) => id !== '' && ![patientId, patient._id, patient.id].includes(id);
  const given = asText(patient.emergencyVisitId) || [asText(patient.encounterId)].find(isOwn);
  if (given) return { visitId: given, began: beganOf(patient) };
  const visit = await emergencyService.getOpenVisit(patientId);
  return visit && { visitId: visit._id, began: beganOf(patient, visit.arrivalDate) };
}
