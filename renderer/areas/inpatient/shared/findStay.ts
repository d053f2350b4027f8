import { emergencyService } from '#areas/emergency/services/emergencyService';
import { isOfflineError } from '#core/http/ApiError';
import { asText } from '#core/kit/answers';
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

async function findVisit(stay: StayToEnd): Promise<FoundStay> {
  if (stay.emergencyVisitId) return stay;
  const visit = await emergencyService.getOpenVisit(stay.patientId);
  return visit ? { ...stay, emergencyVisitId: visit._id } : { ...stay, unavailable: NO_VISIT };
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
  if (known.admissionId && known.doctorId && known.bedNumber) return known;
  try {
    const found = await inpatientAdmissionsService.getPresentStay(stay.patientId);
    if (!found && !known.admissionId)
      return {
        ...known,
        unavailable: asText(stay.type).toUpperCase() === 'OPD' ? OUTPATIENT : NEVER_ADMITTED,
      };
    return {
      ...known,
      admissionId: known.admissionId || found?._id,
      doctorId: known.doctorId || found?.doctorId,
      bedNumber: known.bedNumber || found?.bedNumber,
    };
  } catch (error) {
    if (known.admissionId || isOfflineError(error)) return known;
    throw error;
  }
}
