import { apiClient } from '#core/http/apiClient';
import { readAllPages } from '#core/kit/allPages';
import { expectList, expectRecord, type Fields, writtenRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { person } from '#core/kit/records';

type Query = Readonly<Record<string, unknown>>;

/** One department's opinion that a doctor asked for. No field is certain. */
export interface ConsultationRequest extends Fields {
  _id?: string;
  id?: string;
  consultationNumber?: string;
  patientId?: string;
  patientName?: string;
  departmentId?: string;
  departmentName?: string;
  department?: { specialtyCode?: string };
  /** The department keeps its patients to itself. */
  confidential?: boolean;
  provisionalDiagnosis?: string;
  /** Codes of `CONSULTATION_OBJECTIVES`, in the order in which they were ticked. */
  objectOfConsultation?: string[];
  clinicalNotes?: string;
  urgency?: string;
  /** A code of `CONSULTATION_STATUSES`; missing while the server has not decided. */
  status?: string;
  admissionId?: string;
  encounterId?: string;
  consultantName?: string;
  requestingDoctorId?: string;
  requestingDoctorName?: string;
  consultantReport?: string;
  declineReason?: string;
  /** Who ended it, and when; a colleague may cover for whoever asked. */
  cancelledByName?: string;
  cancelledAt?: string;
  transferredByName?: string;
  transferredAt?: string;
  completedByName?: string;
  completedAt?: string;
  /** Who took the case over. */
  consultantId?: string;
  createdAt?: string;
}

export interface NewConsultationRequest {
  patientId: string;
  departmentId: string;
  provisionalDiagnosis: string;
  objectOfConsultation: string[];
  clinicalNotes: string;
  urgency: string;
  admissionId?: string;
  encounterId?: string;
}

/** What the department answers. */
export interface ConsultationResponse {
  acceptanceDecision: boolean;
  consultantReport: string;
  consultantId?: string;
  formAssignments?: { formCode: string; formName: string; required: boolean; assignedToId: string }[];
  declineReason?: string;
}

/** A form that an accepted request needs. */
export interface ConsultationFormLink extends Fields {
  _id?: string;
  id?: string;
  formCode?: string;
  formName?: string;
  required?: boolean;
  status?: string;
  assignedToName?: string;
}

const collection = 'consultation-requests';
/** What confidential clinics are asked stands among the others. */
const mixed = { collection, confidential: 'marked' } as const;
const one = (id: string) => ({ collection, itemId: id });
type Fits = (request: ConsultationRequest) => boolean;
const doctorWhoAsks = person('requestingDoctorName', 'requestingDoctor');

/** Some servers name who asks in a record of its own. */
const named = (request: ConsultationRequest): ConsultationRequest => {
  const requestingDoctorName = doctorWhoAsks(request);
  return requestingDoctorName ? { ...request, requestingDoctorName } : request;
};

const list = async (address: string, query?: Query, signal?: AbortSignal, fits?: Fits) =>
  expectList<ConsultationRequest>(
    await apiClient.get(address, query, { ...mixed, signal, fits }),
    'consultations',
  ).map(named);

/** To its end, page after page: older ones still wait for an answer. */
async function everyPage(address: string, query?: Query, signal?: AbortSignal, fits?: Fits) {
  const readPage = (page: number, limit: number) =>
    apiClient.get(address, { ...query, limit, ...(page > 1 && { page }) }, { ...mixed, signal, fits });
  return (await readAllPages<ConsultationRequest>(readPage, { keys: ['consultations'] })).rows.map(named);
}

const step =
  <Body extends object = Fields>(name: string) =>
  (id: string, body?: Body, confidential = false): Promise<unknown> =>
    apiClient.patch(`${path`/consultation-requests/${id}`}/${name}`, body ?? {}, {
      ...one(id),
      confidential,
    });

/** Requests for another department's opinion. */
export const consultationRequestsService = {
  /**
   * What the server tells of it: one that only says yes has it all the same. A confidential one leaves no copy on the device, and
   * needs the server now.
   */
  create: async (
    request: NewConsultationRequest,
    confidential = false,
  ): Promise<Partial<ConsultationRequest>> =>
    writtenRecord<ConsultationRequest>(
      await apiClient.post('/consultation-requests', request, { collection, confidential }),
      'consultation',
    ),
  getAll: (query?: Query, signal?: AbortSignal) => list('/consultation-requests', query, signal),
  /** Those of the whole facility. */
  getEverything: (query?: Query, signal?: AbortSignal) => everyPage('/consultation-requests', query, signal),
  getById: async (id: string, signal?: AbortSignal): Promise<ConsultationRequest> =>
    named(
      expectRecord<ConsultationRequest>(
        await apiClient.get(path`/consultation-requests/${id}`, undefined, {
          confidential: 'marked',
          signal,
        }),
        'consultation',
      ),
    ),
  getByPatient: (patientId: string, query?: Query, signal?: AbortSignal) =>
    list(
      path`/consultation-requests/patient/${patientId}`,
      query,
      signal,
      request => request.patientId === patientId,
    ),
  getByDepartment: (departmentId: string, query?: Query, signal?: AbortSignal) =>
    everyPage(
      path`/consultation-requests/department/${departmentId}`,
      query,
      signal,
      request => request.departmentId === departmentId,
    ),
  getStats: async (query?: Query, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await apiClient.get('/consultation-requests/stats', query, { signal })),
  respond: step<ConsultationResponse>('respond'),
  markTransferred: (id: string) => step('transfer')(id),
  complete: (id: string) => step('complete')(id),
  cancel: (id: string) => step('cancel')(id),
  // A list of its own: requests that this device knows are no forms.
  getFormLinks: async (id: string, signal?: AbortSignal): Promise<ConsultationFormLink[]> =>
    expectList<ConsultationFormLink>(
      await apiClient.get(path`/consultation-requests/${id}/forms`, undefined, { _noMerge: true, signal }),
      'forms',
    ),
  addFormLink: (id: string, link: ConsultationFormLink): Promise<unknown> =>
    apiClient.post(path`/consultation-requests/${id}/forms`, link, { collection: 'consultation-forms' }),
  updateFormLink: (id: string, linkId: string, changes: Pick<ConsultationFormLink, 'status'>) =>
    apiClient.patch(path`/consultation-requests/${id}/forms/${linkId}`, changes, {
      collection: 'consultation-forms',
      itemId: linkId,
    }),
};
