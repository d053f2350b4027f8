import type { DirectoryRow } from '#areas/patients/services/directoryRow';
import { patientService } from '#areas/patients/services/patientService';
import { localCache } from '#core/cache/localCache';
import { isOfflineError, statusOf } from '#core/http/ApiError';

const NO_REASON = 'Removed from hospital by admin';

/**
 * Takes a patient out of this hospital; offline that waits in the queue like any other change. False where
 * somebody else had done it before.
 */
export async function removePatient(row: DirectoryRow, reason?: string): Promise<boolean> {
  const patientId = row._id;
  if (!patientId) throw new Error('There is no patient record behind this entry yet.');
  try {
    await patientService.delete(patientId, reason || NO_REASON);
    return true;
  } catch (error) {
    if (isOfflineError(error) || statusOf(error) !== 404) throw error;
    // Somebody else was quicker: what is left here is only this device's copy.
    localCache.deleteItem('patients', patientId);
    localCache.untrackDeletion('patients', patientId);
    return false;
  }
}
