import { readOfPatient } from '#areas/patients/services/patientReads';
import { apiClient } from '#core/http/apiClient';
import { type Fields, isRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { nicuCalls } from './nicuCalls';

/** A vaccination that was given, refused or not given. No field is certain. */
export interface Immunization extends Fields {
  _id?: string;
  id?: string;
  status?: string;
  fhirStatus?: string;
  administeredDate?: string;
  occurrenceDateTime?: string;
  createdAt?: string;
  vaccineName?: string;
  vaccineCode?: string;
  doseNumber?: number | string;
  seriesTotal?: number | string;
  manufacturer?: string;
  lotNumber?: string;
  batchNumber?: string;
  administeredBy?: string | { name?: string; role?: string };
  hasAdverseReaction?: boolean;
  adverseReactions?: string;
  nextDueDate?: string;
}

const isVoidedRecord = (record: unknown): boolean =>
  isRecord(record) && (record.fhirStatus === 'entered-in-error' || Boolean(record.voidedAt));

const withoutVoided = (list: unknown[]) => list.filter(record => !isVoidedRecord(record));

/** Registers of births, deaths and vaccinations, and the documents that they issue. */
export const registryService = {
  ...nicuCalls,
  /** Numbers a document; only the server can. */
  generateDocument: (documentType: string, sourceRecordId: string, extra: Fields = {}): Promise<unknown> =>
    apiClient.post('/documents/generate', { documentType, sourceRecordId, ...extra }, { noOffline: true }),
  recordImmunization: (record: Fields): Promise<unknown> =>
    apiClient.post('/immunization', record, { collection: 'immunization' }),
  /** With what waits on this device, without what was entered in error. */
  async getPatientImmunizationHistory(
    patientId: string,
    query?: Readonly<Record<string, unknown>>,
    signal?: AbortSignal,
  ): Promise<unknown> {
    const answer = await readOfPatient(patientId, id => path`/immunization/patient/${id}`, {
      query,
      signal,
      collection: 'immunization',
    });
    if (Array.isArray(answer)) return withoutVoided(answer);
    return isRecord(answer) && Array.isArray(answer.data)
      ? { ...answer, data: withoutVoided(answer.data) }
      : answer;
  },
};
