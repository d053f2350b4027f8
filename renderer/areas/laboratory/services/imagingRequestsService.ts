import { readOfPatient } from '#areas/patients/services/patientReads';
import { apiClient } from '#core/http/apiClient';
import type { DecidedOn } from '#core/http/decisions';
import { expectList, expectPage, expectRecord, type Fields, type Page } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { path } from '#core/kit/paths';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';
import { pacsService } from './pacsService';

/** An X-ray, scan or other picture that a clinician asked for. No field is certain. */
export interface ImagingRequest extends Fields {
  _id?: string;
  id?: string;
  requestNumber?: string;
  patientId?: string;
  patientName?: string;
  patient?: Fields;
  modality?: string;
  bodyPart?: string;
  studyDescription?: string;
  /** "left", "right" or "bilateral". */
  laterality?: string;
  clinicalIndication?: string;
  specialInstructions?: string;
  requiresContrast?: boolean;
  priority?: string;
  status?: string;
  requestedAt?: string;
  createdAt?: string;
  scheduledAt?: string;
  schedulingLocation?: string;
  performedAt?: string;
  reportedAt?: string;
  reportedByName?: string;
  requestingClinicianName?: string;
  requestingClinician?: Fields;
  findings?: string;
  impression?: string;
  recommendations?: string;
  /** "normal", "abnormal" or "critical". */
  resultStatus?: string;
  /** The archive's own identifier of the pictures, and the one that they carry themselves. */
  orthancStudyId?: string;
  studyInstanceUid?: string;
}

export interface ImagingReport {
  findings: string;
  impression?: string;
  recommendations?: string;
  resultStatus?: string;
}

/** Something that happened to a request. */
export interface ImagingAuditEvent extends Fields {
  id?: string;
  at?: string;
  action?: string;
  performedByName?: string;
  note?: string;
  requestNumber?: string;
  patientName?: string;
}

const collection = 'imaging-requests';

/** The appointment as the screen showed it: a colleague may have given the patient another one since, or begun. */
export type KnownAppointment = Pick<ImagingRequest, 'scheduledAt' | 'status'>;

/** `next` is what the act leaves there: it may have arrived though its answer was lost. */
export const appointmentKnown = (
  read: string,
  { scheduledAt, status }: KnownAppointment,
  next: KnownAppointment,
): DecidedOn => ({
  read,
  facts: { appointment: [scheduledAt, 'scheduledAt'], status: [status, 'status'] },
  done: {
    status: [next.status, 'status'],
    ...(next.scheduledAt && { appointment: [next.scheduledAt, 'scheduledAt'] }),
  },
});

/** The next step of a request, and how it looks here until the server has heard of it. */
const step = (
  id: string,
  name: string,
  body: object,
  localOnlyFields?: Fields,
  known?: KnownAppointment,
): Promise<unknown> =>
  apiClient.patch(`${path`/imaging/requests/${id}`}/${name}`, body, {
    collection,
    itemId: id,
    localOnlyFields,
    decidedOn:
      known && appointmentKnown(path`/imaging/requests/${id}`, known, { ...localOnlyFields, ...body }),
  });

/** Imaging requests, their way through the department, and their reports. */
export const imagingRequestsService = {
  createRequest: (request: Fields): Promise<unknown> =>
    apiClient.post('/imaging/requests', request, {
      collection,
      localOnlyFields: { status: 'requested', requestedAt: timeNow().toISOString() },
    }),
  /** One page of the facility's requests. */
  getRequests: async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<ImagingRequest>> =>
    expectPage<ImagingRequest>(
      await readOfFacility('/imaging/requests', query, { collection, signal }),
      'requests',
    ),
  getRequestById: async (id: string, signal?: AbortSignal): Promise<ImagingRequest> =>
    expectRecord<ImagingRequest>(
      await apiClient.get(path`/imaging/requests/${id}`, undefined, { collection, signal }),
      'request',
    ),
  getPatientRequests: async (patientId: string, signal?: AbortSignal): Promise<ImagingRequest[]> =>
    expectList(
      await readOfPatient(patientId, id => path`/imaging/patients/${id}/requests`, {
        signal,
        collection,
      }),
      'requests',
    ),
  getPatientStudies: async (patientId: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(
      await readOfPatient(patientId, id => path`/imaging/patients/${id}/studies`, { signal }),
      'studies',
    ),
  cancelRequest: (id: string, body: Fields = {}, known?: KnownAppointment) =>
    step(id, 'cancel', body, { status: 'cancelled' }, known),
  scheduleRequest: (
    id: string,
    body: { scheduledAt: string; schedulingLocation?: string },
    known?: KnownAppointment,
  ) => step(id, 'schedule', body, { status: 'scheduled' }, known),
  addReport: (id: string, report: ImagingReport) =>
    step(id, 'report', report, { status: 'reported', reportedAt: timeNow().toISOString() }),
  /** With what somebody said who may be pregnant, where they had to be asked. */
  markPerformed: (id: string, pregnancyAnswer?: string) =>
    step(id, 'mark-performed', pregnancyAnswer ? { pregnancyAnswer } : {}, {
      status: 'in_progress',
      performedAt: timeNow().toISOString(),
    }),
  markNoShow: (id: string, known?: KnownAppointment) => step(id, 'no-show', {}, { status: 'no_show' }, known),
  dispatchResult: (id: string) => step(id, 'dispatch', {}, { status: 'dispatched' }),
  /** Names the pictures of a request: by the archive's identifier of the study, or by a body of its own. */
  linkPacs: (id: string, study: string | Fields): Promise<unknown> =>
    apiClient.post(
      path`/imaging/requests/${id}/link-pacs`,
      typeof study === 'string' ? { orthancStudyId: study } : study,
      { collection, itemId: id, operation: 'update' },
    ),
  getAuditLog: async (days?: number, signal?: AbortSignal): Promise<ImagingAuditEvent[]> =>
    expectList<ImagingAuditEvent>(
      await apiClient.get('/imaging/audit/events', days ? { days } : undefined, { signal }),
      'events',
    ),
  getFhirImagingStudies: (patientId: string) => pacsService.getFhirImagingStudies(patientId),
};
