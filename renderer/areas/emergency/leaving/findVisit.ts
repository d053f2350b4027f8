import { asText, firstOf, idOf } from '#core/kit/answers';
import { isOpenEdVisit } from '../services/emergencyRules';
import { type EmergencyVisit, emergencyService } from '../services/emergencyService';
import type { LeavingPatient } from '../shared/emergencyTypes';

export const patientIdOf = ({ patientUUID, _id, id }: LeavingPatient): string =>
  asText(firstOf(patientUUID, _id, id));

export interface FoundVisit {
  visitId: string;
  /** When the patient came, for the reasons of a long stay. */
  began?: string;
}

const beginOf = (patient: LeavingPatient, visit?: EmergencyVisit): string | undefined =>
  asText(
    firstOf(
      patient.arrivalDate,
      visit?.arrivalDate,
      patient.arrivalTime,
      patient.createdAt,
      patient.admissionDate,
    ),
  ) || undefined;

/**
 * The visit that ends. Lists may carry the patient's or the row's own identifier as that of the encounter, and a copy on
 * this device holds visits of everybody: only what is certainly this patient's counts.
 */
export async function findVisit(patient: LeavingPatient): Promise<FoundVisit | undefined> {
  const patientId = patientIdOf(patient);
  const isOwn = (id: string) => id !== '' && ![patientId, patient._id, patient.id].includes(id);
  const given = asText(patient.emergencyVisitId) || [asText(patient.encounterId)].find(isOwn);
  if (given) return { visitId: given, began: beginOf(patient) };
  const ways = [
    () => emergencyService.getByDoctor({ patientId, limit: 10 }),
    () => emergencyService.getAllV2({ patientId, limit: 50 }),
  ];
  let failure: unknown;
  let former: EmergencyVisit | undefined;
  for (const look of ways) {
    try {
      const own = (await look()).filter(
        visit => asText(firstOf(visit.patientId, idOf(visit.patient))) === patientId,
      );
      const open = own.find(isOpenEdVisit);
      if (open) return { visitId: idOf(open), began: beginOf(patient, open) };
      former ??= own[0];
      failure = undefined;
    } catch (error) {
      failure = error;
    }
  }
  // "None" would be a claim that no look-up has shown, and a former visit is not the one that ends now.
  if (failure) throw failure;
  return former && { visitId: idOf(former), began: beginOf(patient, former) };
}
