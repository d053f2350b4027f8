import { apiClient } from '#core/http/apiClient';
import { asText, type Fields, firstOf, idOf, isRecord, listOf, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';

type Person = string | { id?: string; _id?: string; name?: string };

/** One stay in a ward. No field is certain. */
export interface Admission extends Fields {
  _id?: string;
  id?: string;
  admissionNumber?: string;
  patientId?: string | { id?: string; _id?: string };
  /** "active" (some answers say "admitted") until the patient is "discharged". */
  status?: string;
  admissionDate?: string;
  dischargeDate?: string;
  expectedDischargeDate?: string;
  admissionType?: string;
  condition?: string;
  department?: string;
  ward?: string;
  wardId?: string;
  bedNumber?: string;
  bedId?: string;
  chiefComplaint?: string;
  provisionalDiagnosis?: string;
  finalDiagnosis?: string;
  attendingDoctor?: Person;
  admittingDoctor?: Person;
  dischargingDoctor?: Person;
  dischargeSummary?: string;
  followUpInstructions?: string;
  dischargeOutcome?: string;
  dischargeSummaryPublishedAt?: string;
  notes?: string;
}

export interface Discharge {
  dischargingDoctorId?: string;
  dischargeSummary?: string;
  followUpInstructions?: string;
  /** A code of `DISCHARGE_OUTCOMES`. */
  dischargeOutcome?: string;
  finalDiagnosis?: string;
  finalDiagnosisCode?: string;
  finalDiagnosisCodeSet?: string;
  isInfectious?: boolean;
  continueAsOutpatient?: boolean;
}

const collection = 'admissions';
const transfers = { collection: 'transfers' };
const one = (id: string) => ({ collection, itemId: id });

const list =
  (address: string, fixed: ReadQuery = {}) =>
  (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readOfFacility(address, { ...query, ...fixed }, { signal });

const getAll = list('/inpatient/admissions/v2');

/** Stays in wards, from the request for a bed to the discharge summary. */
export const inpatientAdmissionsService = {
  create: (admission: Fields): Promise<unknown> =>
    apiClient.post('/inpatient/admissions', admission, { collection }),
  getAll,
  getActive: list('/inpatient/admissions/v2', { status: 'active' }),
  getByDoctor: list('/inpatient/admissions/by-doctor/v2'),
  getByPatient: (patientId: string, query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    getAll({ ...query, search: patientId }, signal),
  getById: (id: string, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get(path`/inpatient/admissions/${id}`, undefined, { signal }),
  update: (id: string, changes: Fields): Promise<unknown> =>
    apiClient.patch(path`/inpatient/admissions/${id}`, changes, one(id)),
  discharge: (id: string, body: Discharge = {}): Promise<unknown> =>
    apiClient.patch(path`/inpatient/admissions/${id}/discharge`, body, one(id)),
  dischargeByPatient: (patientId: string, body: Discharge = {}): Promise<unknown> =>
    apiClient.patch('/inpatient/admissions/discharge-by-patient', { patientId, ...body }, { collection }),
  admitFromEmergency: (body: Fields): Promise<unknown> =>
    apiClient.post('/inpatient/admissions/from-emergency', body, { collection }),
  admitFromOutpatient: (body: Fields): Promise<unknown> =>
    apiClient.post('/inpatient/admissions/from-outpatient', body, { collection }),
  createTransfer: (transfer: Fields): Promise<unknown> =>
    apiClient.post('/inpatient/transfers', transfer, transfers),
  createAdmissionRequest: (request: Fields): Promise<unknown> =>
    apiClient.post(
      '/inpatient/transfers',
      { ...request, requestType: 'admission', isRequest: true },
      transfers,
    ),
  /** The present admission of a patient, see `admissionIdOf`. */
  getAdmissionSummary: (patientId: string, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get('/appointments/patient-admission-summary', { patientId }, { _noMerge: true, signal }),
  getDischargeSummary: (id: string, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get(path`/inpatient/admissions/${id}/discharge-summary`, undefined, {
      noOffline: true,
      signal,
    }),
  publishDischargeSummary: (id: string, body: Fields): Promise<unknown> =>
    apiClient.patch(path`/inpatient/admissions/${id}/discharge-summary`, body, one(id)),
};

export const admissionsOf = (answer: unknown): Admission[] => listOf<Admission>(answer, 'admissions');

/** The admission that an answer of `getAdmissionSummary` names; an empty text when there is none. */
export function admissionIdOf(answer: unknown): string {
  const summary = recordOf(answer) ?? {};
  const admission = isRecord(summary.admission) ? summary.admission : summary;
  return asText(firstOf(admission.admissionId, admission.id, admission._id, summary.admissionId));
}

/** Whether the patient is still in the ward. */
export const isActiveAdmission = (admission: Admission): boolean =>
  ['active', 'admitted'].includes(asText(admission.status).toLowerCase()) && idOf(admission) !== '';
