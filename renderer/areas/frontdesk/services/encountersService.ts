/*
 * Reads patients by facility or by doctor, and the encounters of one patient, and assigns a doctor
 * to an encounter. Reads go through readAsSent, the one write through apiClient. Patient rows and
 * counts stay as plain fields, while encounters pass through encounterOf, so only those have its
 * uniform names.
 */
import { apiClient } from '#core/http/apiClient';
import { expectPage, expectRecord, type Fields, type Page } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';
import { type Encounter, type EncounterType, encounterOf } from './encounter';

export interface DoctorAssignment {
  /** The admission, the emergency visit or the visit. */
  entityId: string;
  entityType: EncounterType;
  doctorId: string;
}

/**
 * Takes the promise itself, so a failed read rejects here and reaches the caller unchanged.
 */
const patientsOf = async (answer: Promise<unknown>): Promise<Page<Fields>> =>
  expectPage<Fields>(await answer, 'patients');

/** The facility's patients in their current encounters, a clinician's patients, and who cares for whom. */
export const encountersService = {
  getFacilityPatients: (query?: ReadQuery, signal?: AbortSignal) =>
    patientsOf(readAsSent('/encounters/facility-patients', query, signal)),
  getDoctorFacilityPatients: (doctorId: string, query?: ReadQuery, signal?: AbortSignal) =>
    patientsOf(readAsSent(path`/encounters/doctor/${doctorId}/facility-patients`, query, signal)),
  getDoctorFacilityPatientCounts: async (
    doctorId: string,
    query?: ReadQuery,
    signal?: AbortSignal,
  ): Promise<Fields> =>
    expectRecord(
      await readAsSent(path`/encounters/doctor/${doctorId}/facility-patient-counts`, query, signal),
    ),
  // Without a facilityId, or with an empty one, the query is empty and nothing here narrows the
  // encounters to one facility.
  getPatientEncounters: async (
    patientId: string,
    { facilityId }: { facilityId?: string } = {},
    signal?: AbortSignal,
  ): Promise<Encounter[]> =>
    encounterOf.list(
      await readAsSent(path`/encounters/patient/${patientId}`, facilityId ? { facilityId } : {}, signal),
    ),
  assignDoctor: async (body: DoctorAssignment): Promise<Encounter> => {
    // Although sent as a POST, this changes an encounter that exists, hence "update" and the
    // encounter's own id as itemId.
    const options = { collection: 'encounters', operation: 'update', itemId: body.entityId } as const;
    return encounterOf.written(await apiClient.post('/encounters/assign-doctor', body, options));
  },
};
