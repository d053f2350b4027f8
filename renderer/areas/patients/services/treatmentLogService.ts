import { apiClient } from '#core/http/apiClient';
import { listOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { readOfPatient } from './patientReads';

/** A treatment that somebody gave, signed by who wrote it down. */
export interface TreatmentLogEntry {
  _id?: string;
  id?: string;
  treatmentProvided?: string;
  dateTime?: string;
  officerId?: string;
  officerName?: string;
  _isLocal?: boolean;
}

const collection = 'treatment-logs';

/** The running list of treatments of one patient. */
export const treatmentLogService = {
  getByPatient: (
    patientId: string,
    query?: { page?: number; limit?: number },
    signal?: AbortSignal,
  ): Promise<unknown> =>
    readOfPatient(patientId, id => path`/patients/${id}/treatment-log`, { query, signal, collection }),
  create: (patientId: string, entry: Pick<TreatmentLogEntry, 'treatmentProvided' | 'dateTime'>) =>
    apiClient.post(path`/patients/${patientId}/treatment-log`, entry, {
      collection,
      localOnlyFields: { patientId },
    }),
  delete: (patientId: string, entryId: string): Promise<unknown> =>
    apiClient.delete(path`/patients/${patientId}/treatment-log/${entryId}`, { collection, itemId: entryId }),
};

export const treatmentsOf = (answer: unknown): TreatmentLogEntry[] => listOf<TreatmentLogEntry>(answer);
