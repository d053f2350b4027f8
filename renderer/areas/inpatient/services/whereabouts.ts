import { emergencyService } from '#areas/emergency/services/emergencyService';
import type { EmergencyVisit } from '#areas/emergency/services/emergencyVisit';
import { inpatientAdmissionsService } from './inpatientAdmissionsService';
import type { Stay } from './stay';

/** Where somebody is now. A stay in a ward counts first: the emergency visit that led to it may still be open. */
export interface Whereabouts {
  stay?: Stay;
  emergencyVisit?: EmergencyVisit;
}

/** Whoever admits, moves or discharges somebody asks here. A look-up that fails fails: "nowhere" would be a claim. */
export async function findWhereabouts(patientId: string, signal?: AbortSignal): Promise<Whereabouts> {
  const [stay, emergencyVisit] = await Promise.all([
    inpatientAdmissionsService.getPresentStay(patientId, signal),
    emergencyService.getOpenVisit(patientId, signal),
  ]);
  return { stay, emergencyVisit };
}

/** "MW-01, Medical Ward"; empty where somebody is admitted and has no bed yet. */
export const placeOfStay = ({ bedNumber, ward }: Pick<Stay, 'bedNumber' | 'ward'>): string =>
  [bedNumber, ward].filter(Boolean).join(', ');
