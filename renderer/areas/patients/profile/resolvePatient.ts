import { isOfflineError, statusOf } from '#core/http/ApiError';
import { isRecord } from '#core/kit/answers';
import { type PatientRecord, patientOf } from '../services/patientRecord';
import { patientService } from '../services/patientService';

export interface ResolvedPatient {
  /** Empty when the row stands for no patient record. */
  patientId: string;
  record?: PatientRecord;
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
      const record = patientOf(await patientService.getById(patientId, signal));
      if (isRecord(record) && (record._id || record.id || record.firstName)) return { patientId, record };
    } catch (error) {
      if (!saysNo(error)) failure ??= error;
    }
  }
  if (failure) throw failure;
  return { patientId: '' };
}
