import { ApiError, isOfflineError } from '#core/http/ApiError';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { type Bed, bedManagementService } from '../services/bedManagementService';
import { findWhereabouts } from '../services/whereabouts';
import { isHeld } from './bedFacts';

const NEEDS_CONNECTION = 'A bed can only be released with a connection. Tell the ward meanwhile.';
const OTHERS =
  'Nothing was changed: this patient no longer lies in the bed. Close this and look at the bed again.';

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

/** Whether this patient holds the bed, by the word of its server. */
export async function isStillHeld(bedId: string, patientId: string): Promise<boolean> {
  const bed = await readPresentBed(bedId);
  return isHeld(bed) && !hasGone(bed, patientId);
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

/**
 * Looks up who lies in a bed now, and what they lie there for. The bed's own word counts: the same person may have
 * another stay. Without a connection what the screen knows has to do.
 */
export async function findOccupant(bed: Bed, knownAdmissionId?: string): Promise<Occupant> {
  const known = { admissionId: knownAdmissionId };
  const { patientId } = bed;
  try {
    const now = await readPresentBed(bed.id);
    if (hasGone(now, patientId)) return { isGone: true };
    if (now.admissionId) return { admissionId: now.admissionId };
    if (!patientId) return known;
    const { stay, emergencyVisit } = await findWhereabouts(patientId);
    if (stay) return { admissionId: stay._id || knownAdmissionId };
    return emergencyVisit ? { emergencyVisitId: emergencyVisit._id } : { isOver: true };
  } catch (error) {
    if (isOfflineError(error)) return known;
    throw error;
  }
}
