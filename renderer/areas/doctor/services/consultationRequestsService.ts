import { apiClient } from '#core/http/apiClient';
import type { Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';

type Query = Readonly<Record<string, unknown>>;

/** One department's opinion that a doctor asked for. No field is certain. */
export interface ConsultationRequest extends Fields {
  _id?: string;
  id?: string;
  consultationNumber?: string;
  patientId?: string;
  departmentName?: string;
  provisionalDiagnosis?: string;
  clinicalNotes?: string;
  urgency?: string;
  status?: string;
  consultantName?: string;
  requestingDoctorName?: string;
  consultantReport?: string;
  declineReason?: string;
  createdAt?: string;
}

const collection = 'consultation-requests';
const one = (id: string) => ({ collection, itemId: id });
const read = (address: string, query?: Query, signal?: AbortSignal): Promise<unknown> =>
  apiClient.get(address, query, { signal });
const step =
  (name: string) =>
  (id: string, body: Fields = {}): Promise<unknown> =>
    apiClient.patch(`${path`/consultation-requests/${id}`}/${name}`, body, one(id));

/** Requests for another department's opinion. */
export const consultationRequestsService = {
  create: (request: Fields): Promise<unknown> =>
    apiClient.post('/consultation-requests', request, { collection }),
  getAll: (query?: Query, signal?: AbortSignal) => read('/consultation-requests', query, signal),
  getById: (id: string, signal?: AbortSignal) => read(path`/consultation-requests/${id}`, undefined, signal),
  getByPatient: (patientId: string, query?: Query, signal?: AbortSignal) =>
    read(path`/consultation-requests/patient/${patientId}`, { ...query, _noMerge: true }, signal),
  getByDepartment: (departmentId: string, query?: Query, signal?: AbortSignal) =>
    read(path`/consultation-requests/department/${departmentId}`, query, signal),
  getStats: (query?: Query, signal?: AbortSignal) => read('/consultation-requests/stats', query, signal),
  respond: step('respond'),
  markTransferred: (id: string) => step('transfer')(id),
  complete: (id: string) => step('complete')(id),
  cancel: (id: string) => step('cancel')(id),
  getFormLinks: (id: string, signal?: AbortSignal) =>
    read(path`/consultation-requests/${id}/forms`, undefined, signal),
  addFormLink: (id: string, link: Fields): Promise<unknown> =>
    apiClient.post(path`/consultation-requests/${id}/forms`, link),
  updateFormLink: (id: string, linkId: string, changes: Fields): Promise<unknown> =>
    apiClient.patch(path`/consultation-requests/${id}/forms/${linkId}`, changes, { collection }),
};
