import { ApiError, isOfflineError } from '#core/http/ApiError';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { type Bed, bedManagementService } from '../services/bedManagementService';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { isHeld } from './bedFacts';
import { findOpenVisit } from './findStay';

const NEEDS_CONNECTION = 'A bed can only be released with a connection. Tell the ward meanwhile.';
const OTHERS =
  'Nothing was changed: this is no longer who lies in the bed. Close this and look at the bed again.';

/** Reads the bed from its server: a copy would not tell whether somebody lies there. */
export async function readPresentBed(id: string): Promise<Bed> {
  const { value, fromDevice } = await watchDeviceAnswers(() => bedManagementService.getById(id));
  if (fromDevice) throw new ApiError(NEEDS_CONNECTION, { isOffline: true });
  return value;
}

/** Some servers name the patient only in the list of a ward: then the bed's state has to tell. */
const hasGone = (bed: Bed, patientId: string): boolean =>
  bed.patientId ? bed.patientId !== patientId : patientId !== '' && !isHeld(bed);

/** Fails unless this patient still lies in the bed, or nobody where no patient was known. */
export async function needOccupant(bedId: string, patientId = ''): Promise<void> {
  if (hasGone(await readPresentBed(bedId), patientId)) throw new Error(OTHERS);
}

/** What somebody in a bed has come with: a stay in a ward, or a visit to the emergency department. */
export interface Occupant {
  admissionId?: string;
  emergencyVisitId?: string;
  /** Nobody has ended their hold on the bed, though they have left the hospital. */
  isOver?: boolean;
  /** Somebody else, or nobody, lies there by now. */
  isGone?: boolean;
}

/** Looks up who lies in a bed now. Without a connection what the screen knows has to do. */
export async function findOccupant(bed: Bed, knownAdmissionId?: string): Promise<Occupant> {
  const known = { admissionId: knownAdmissionId };
  const patientId = bed.patientId ?? '';
  try {
    if (hasGone(await readPresentBed(bed.id), patientId)) return { isGone: true };
    if (!patientId) return known;
    const stay = await inpatientAdmissionsService.getAdmissionSummary(patientId);
    if (stay) return { admissionId: stay.admissionId || knownAdmissionId };
    const emergencyVisitId = await findOpenVisit(patientId);
    return emergencyVisitId ? { emergencyVisitId } : { isOver: true };
  } catch (error) {
    if (isOfflineError(error)) return known;
    throw error;
  }
}
