import { apiClient } from '#core/http/apiClient';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';

export interface DoctorAssignment {
  /** The admission, the emergency visit or the visit. */
  entityId: string;
  entityType: 'IPD' | 'ED' | 'OPD';
  doctorId: string;
}

/** The facility's patients in their current encounters, a clinician's patients, and who cares for whom. */
export const encountersService = {
  getFacilityPatients: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent('/encounters/facility-patients', query, signal),
  getDoctorFacilityPatients: (doctorId: string, query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent(path`/encounters/doctor/${doctorId}/facility-patients`, query, signal),
  getDoctorFacilityPatientCounts: (
    doctorId: string,
    query?: ReadQuery,
    signal?: AbortSignal,
  ): Promise<unknown> =>
    readAsSent(path`/encounters/doctor/${doctorId}/facility-patient-counts`, query, signal),
  getPatientEncounters: (
    patientId: string,
    { facilityId }: { facilityId?: string } = {},
    signal?: AbortSignal,
  ): Promise<unknown> =>
    readAsSent(path`/encounters/patient/${patientId}`, facilityId ? { facilityId } : {}, signal),
  assignDoctor: (body: DoctorAssignment): Promise<unknown> =>
    apiClient.post('/encounters/assign-doctor', body, {
      collection: 'encounters',
      operation: 'update',
      itemId: body.entityId,
    }),
};
