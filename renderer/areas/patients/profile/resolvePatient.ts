import { isOfflineError, statusOf } from '#core/http/ApiError';
import type { Patient } from '../services/patient';
import { patientService } from '../services/patientService';

export interface ResolvedPatient {
  /** Empty when the row stands for no patient record. */
  patientId: string;
  record?: Patient;
}

/** Refused because there is no such patient, and not because nobody could look. */
const saysNo = (error: unknown) => {
  const status = statusOf(error) ?? 0;
  return !isOfflineError(error) && status >= 400 && status < 500 && status !== 401 && status !== 429;
};

/**
 * Finds out which of the identifiers of a row is a patient's. "None" is an answer only when every one of
 * them was looked up; otherwise this fails.
 */
export async function resolveProfilePatient(
  candidates: readonly string[],
  signal?: AbortSignal,
): Promise<ResolvedPatient> {
  let failure: unknown;
  for (const patientId of candidates) {
    try {
      const record = await patientService.getById(patientId, signal);
      if (record._id || record.name) return { patientId, record };
    } catch (error) {
      if (!saysNo(error)) failure ??= error;
    }
  }
  if (failure) throw failure;
  return { patientId: '' };
}
