import { isOpenEdVisit } from '#areas/emergency/services/emergencyRules';
import { emergencyService } from '#areas/emergency/services/emergencyService';
import { isOfflineError } from '#core/http/ApiError';
import { asText, idOf, listOf } from '#core/kit/answers';
import { normalizeRoleName } from '#core/kit/roles';
import { getCurrentUser } from '#core/session/sessionStore';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import type { StayToEnd } from './dischargeTypes';

const NO_VISIT = 'No open emergency visit was found for this patient. Refresh the worklist and try again.';
const OUTPATIENT = 'OPD patients do not require a discharge process. Their visit is completed automatically.';
const NEVER_ADMITTED =
  'No active inpatient admission found for this patient. They may be listed as IPD but were never formally admitted. Please check with the backend team or admit the patient first.';

export interface FoundStay extends StayToEnd {
  /** Why there is nothing to discharge from. */
  unavailable?: string;
}

/** "EMERGENCY" is how some rows say "ED". */
export const isEmergency = ({ type, emergencyVisitId }: StayToEnd): boolean =>
  Boolean(emergencyVisitId) || ['ED', 'EMERGENCY'].includes(asText(type).toUpperCase());

/** The emergency visit that the patient is in now; an empty text where there is none. */
export async function findOpenVisit(patientId: string): Promise<string> {
  const visits = listOf(await emergencyService.getAllV2({ patientId, _noMerge: true }), 'visits');
  const own = visits.filter(visit => asText(visit.patientId) === patientId);
  return idOf(own.find(isOpenEdVisit));
}

async function findVisit(stay: StayToEnd): Promise<FoundStay> {
  if (stay.emergencyVisitId) return stay;
  const emergencyVisitId = await findOpenVisit(stay.patientId);
  return emergencyVisitId ? { ...stay, emergencyVisitId } : { ...stay, unavailable: NO_VISIT };
}

/**
 * What the patient is to be discharged from, and by whom. Without a connection the server finds the admission
 * later; any other look-up that fails fails, since "none" would send somebody home twice or never.
 */
export async function findStay(stay: StayToEnd): Promise<FoundStay> {
  if (isEmergency(stay)) return findVisit(stay);
  const user = getCurrentUser();
  const self = normalizeRoleName(user?.role) === 'doctor' ? user?.id : undefined;
  const known = { ...stay, doctorId: self || stay.doctorId };
  if (known.admissionId && known.doctorId) return known;
  try {
    const found = await inpatientAdmissionsService.getAdmissionSummary(stay.patientId);
    if (!found && !known.admissionId)
      return {
        ...known,
        unavailable: asText(stay.type).toUpperCase() === 'OPD' ? OUTPATIENT : NEVER_ADMITTED,
      };
    return {
      ...known,
      admissionId: known.admissionId || found?.admissionId,
      doctorId: known.doctorId || found?.doctorId,
    };
  } catch (error) {
    if (known.admissionId || isOfflineError(error)) return known;
    throw error;
  }
}
