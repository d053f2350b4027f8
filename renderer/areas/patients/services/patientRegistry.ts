import { apiClient } from '#core/http/apiClient';
import { serverNow } from '#core/http/serverTime';
import { type Fields, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type Duplicate, duplicateOf, type Patient, patientOf } from './patient';
import { PATIENT_UPDATE_FIELDS, PATIENT_WRITABLE_FIELDS } from './patientRecord';

/** What a registration says; only `PATIENT_WRITABLE_FIELDS` of it are sent. */
export interface NewPatient extends Fields {
  firstName?: string;
  lastName?: string;
  dateOfBirth?: string;
  village?: string;
  bornInFacility?: boolean;
  /** The user has confirmed the birth here although no record of it was found. */
  confirmBornInFacility?: boolean;
  /** The user has seen the possible duplicates and it is somebody else. */
  forceCreateNew?: boolean;
}

/** Each only when it is known. */
export interface DuplicateQuery {
  firstName?: string;
  lastName?: string;
  name?: string;
  dateOfBirth?: string;
  /** Then a few years more or less may be the same person. */
  dateOfBirthEstimated?: boolean;
  gender?: string;
  phone?: string;
  identifier?: string;
}

const only = (fields: readonly string[], patient: object) =>
  Object.fromEntries(Object.entries(patient).filter(([name]) => fields.includes(name)));

const one = (id: string) => ({ collection: 'patients', itemId: id });
const asked = (body: object, signal?: AbortSignal) => ({
  method: 'POST',
  body: JSON.stringify(body),
  signal,
});

/** Who is a patient, and where. Searches are asked by POST, so that names and numbers stay out of addresses. */
export const patientRegistry = {
  create: async (patient: NewPatient): Promise<Patient> => {
    const body = only(PATIENT_WRITABLE_FIELDS, patient);
    return patientOf.written(await apiClient.post('/patients', body, { collection: 'patients' }));
  },
  /** `lists`: those among the changes, such as the allergies, as the person knew them. */
  update: (id: string, changes: object, lists?: Record<string, unknown[]>): Promise<unknown> => {
    const sent = only(PATIENT_UPDATE_FIELDS, changes);
    // It may reach the server hours later, when somebody else has judged how the patient is.
    const body = 'condition' in sent ? { ...sent, conditionAt: serverNow().toISOString() } : sent;
    return apiClient.patch(path`/patients/${id}`, body, { ...one(id), lists });
  },
  /** Takes the patient out of this hospital; the record itself stays. */
  delete: (id: string, reason: string): Promise<unknown> =>
    apiClient.delete(path`/patients/${id}`, one(id), { reason }),
  // Whether somebody may restore or add a record is the server's word: neither waits in the queue.
  activate: (id: string): Promise<unknown> =>
    apiClient.post(path`/patients/${id}/activate`, undefined, {
      ...one(id),
      operation: 'update',
      noOffline: true,
    }),
  addToFacility: (id: string, facilityId: string): Promise<unknown> =>
    apiClient.post(
      path`/patients/${id}/facilities`,
      { facilityId },
      { ...one(id), operation: 'update', noOffline: true },
    ),
  findDuplicates: async (query: DuplicateQuery, signal?: AbortSignal): Promise<Duplicate[]> =>
    duplicateOf.list(await apiClient.request('/patients/find-duplicates', asked(query, signal))),
  globalLookup: async (query: DuplicateQuery, signal?: AbortSignal): Promise<Duplicate[]> =>
    duplicateOf.list(await apiClient.request('/patients/global-lookup', asked(query, signal))),
  /** Whose card it is; nothing for a card that no patient has. */
  resolveHealthIdCard: async (card: { token: string }): Promise<Patient | undefined> =>
    patientOf.oneOrNone(await apiClient.request('/patients/health-id-card/resolve', asked(card))),
  /** What is printed on the card. */
  getHealthIdCard: async (id: string, signal?: AbortSignal): Promise<Fields | undefined> =>
    recordOf(await apiClient.get(path`/patients/${id}/health-id-card`, undefined, { signal })),
};
