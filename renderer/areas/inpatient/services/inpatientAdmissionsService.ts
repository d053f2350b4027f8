import { apiClient } from '#core/http/apiClient';
import {
  asText,
  expectList,
  expectRecord,
  type Fields,
  firstOf,
  idOf,
  isRecord,
  listOf,
  recordOf,
  recordOrNone,
} from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';
import { moving } from './placeChanges';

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

/** What an admission begins with. */
export interface NewAdmission extends Fields {
  patientId: string;
  /** Now, as the person saves it. */
  admissionDate: string;
  admissionType: 'emergency' | 'elective';
  condition: string;
  department: string;
  ward: string;
  wardId?: string;
  bedNumber: string;
  bedId?: string;
  provisionalDiagnosis: string;
  chiefComplaint: string;
  admittingDoctorId?: string;
  admissionNotes?: string;
  facilityId?: string;
}

/** A move to another bed: at once, or a request that an administrator decides about. */
export interface NewTransfer extends Fields {
  admissionId: string;
  toWardId: string;
  toBedId?: string;
  reason: string;
  notes?: string;
  isRequest: boolean;
}

/** A doctor's wish for a bed. */
export interface NewAdmissionRequest extends Fields {
  patientId: string;
  toWardId: string;
  toBedId?: string;
  reason: string;
  notes?: string;
  requestMeta: Fields;
}

/** Whom a write places, where its body does not say it: so the bed shows them while the write waits here. */
export interface PlacedPatient {
  patientId: string;
  patientName: string;
  condition?: string;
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

/** The present admission of a patient, as the appointments know it. */
export interface AdmissionSummary {
  /** Empty where only the number is known. */
  admissionId: string;
  admissionNumber: string;
  doctorId: string;
}

/** A discharge summary as it was published, or that there is none yet. */
export interface PublishedSummary {
  published: boolean;
  fields?: Record<string, string>;
  publishedAt: string;
  publishedByName: string;
}

const collection = 'admissions';
const place = (address: string, body: Fields, patient: PlacedPatient | undefined, of = collection) =>
  moving(apiClient.post(address, body, { collection: of, localOnlyFields: { ...patient } }), 'create');
const one = (id: string) => ({ collection, itemId: id });

const list =
  (address: string, fixed: ReadQuery = {}) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<Admission[]> =>
    expectList<Admission>(await readOfFacility(address, { ...query, ...fixed }, { signal }), 'admissions');

const getAll = list('/inpatient/admissions/v2');

const isEmpty = (record: unknown) => isRecord(record) && Object.keys(record).length === 0;

/** Nothing only where the server says that the patient is not admitted; a failed look-up fails. */
async function getAdmissionSummary(
  patientId: string,
  signal?: AbortSignal,
): Promise<AdmissionSummary | undefined> {
  const address = '/appointments/patient-admission-summary';
  const answer = await apiClient.get(address, { patientId }, { _noMerge: true, signal });
  if (isEmpty(recordOf(answer))) return undefined;
  const summary = recordOrNone(answer, 'admission');
  if (!summary) return undefined;
  const { admissionId, id, _id, admissionNumber, admissionNo } = summary;
  const { admittingDoctorId, doctorId, assignedDoctorId } = summary;
  return {
    admissionId: asText(firstOf(admissionId, id, _id)),
    admissionNumber: asText(firstOf(admissionNumber, admissionNo)),
    doctorId: asText(firstOf(admittingDoctorId, doctorId, assignedDoctorId)),
  };
}

const publishedSummaryOf = (record: Fields): PublishedSummary => ({
  published: record.published === true,
  fields: recordOf(record.report, 'fields'),
  publishedAt: asText(record.publishedAt),
  publishedByName: asText(record.publishedByName),
});

/** Fails where it can't be read: publishing over a summary that only could not be loaded would replace it. */
async function getDischargeSummary(id: string, signal?: AbortSignal): Promise<PublishedSummary> {
  const answer = await apiClient.get(path`/inpatient/admissions/${id}/discharge-summary`, undefined, {
    noOffline: true,
    signal,
  });
  return publishedSummaryOf(recordOrNone(answer) ?? {});
}

/** Stays in wards, from the request for a bed to the discharge summary. */
export const inpatientAdmissionsService = {
  create: async (admission: NewAdmission, patient?: PlacedPatient): Promise<Admission> =>
    expectRecord(await place('/inpatient/admissions', admission, patient), 'admission'),
  getAll,
  getActive: list('/inpatient/admissions/v2', { status: 'active' }),
  getByDoctor: list('/inpatient/admissions/by-doctor/v2'),
  getByPatient: (patientId: string, query?: ReadQuery, signal?: AbortSignal) =>
    getAll({ ...query, search: patientId }, signal),
  getById: async (id: string, signal?: AbortSignal): Promise<Admission> =>
    expectRecord(await apiClient.get(path`/inpatient/admissions/${id}`, undefined, { signal }), 'admission'),
  update: (id: string, changes: Fields): Promise<unknown> =>
    apiClient.patch(path`/inpatient/admissions/${id}`, changes, one(id)),
  discharge: (id: string, body: Discharge = {}): Promise<unknown> =>
    moving(apiClient.patch(path`/inpatient/admissions/${id}/discharge`, body, one(id))),
  dischargeByPatient: (patientId: string, body: Discharge = {}): Promise<unknown> =>
    moving(
      apiClient.patch('/inpatient/admissions/discharge-by-patient', { patientId, ...body }, { collection }),
    ),
  admitFromEmergency: (body: Fields, patient?: PlacedPatient): Promise<unknown> =>
    place('/inpatient/admissions/from-emergency', body, patient),
  admitFromOutpatient: (body: Fields, patient?: PlacedPatient): Promise<unknown> =>
    place('/inpatient/admissions/from-outpatient', body, patient),
  createTransfer: (transfer: NewTransfer, patient?: PlacedPatient): Promise<unknown> =>
    place('/inpatient/transfers', transfer, patient, 'transfers'),
  createAdmissionRequest: (request: NewAdmissionRequest): Promise<unknown> =>
    place(
      '/inpatient/transfers',
      { ...request, requestType: 'admission', isRequest: true },
      undefined,
      'transfers',
    ),
  getAdmissionSummary,
  getDischargeSummary,
  publishDischargeSummary: (id: string, body: { report: Fields; publishedByName?: string }) =>
    apiClient
      .patch<unknown>(path`/inpatient/admissions/${id}/discharge-summary`, body, one(id))
      .then(answer => publishedSummaryOf(recordOf(answer) ?? {})),
};

export const admissionsOf = (answer: unknown): Admission[] => listOf<Admission>(answer, 'admissions');

/** The admission that an answer of `getAdmissionSummary` names; an empty text when there is none. */
export const admissionIdOf = (answer: unknown): string => asText(recordOf(answer)?.admissionId);

/** Whether the patient is still in the ward. */
export const isActiveAdmission = (admission: Admission): boolean =>
  ['active', 'admitted'].includes(asText(admission.status).toLowerCase()) && idOf(admission) !== '';
