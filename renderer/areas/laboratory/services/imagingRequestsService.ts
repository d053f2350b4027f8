import { readOfPatient } from '#areas/patients/services/patientReads';
import { apiClient } from '#core/http/apiClient';
import { expectList, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';

/** An X-ray, scan or other picture that a clinician asked for. No field is certain. */
export interface ImagingRequest extends Fields {
  _id?: string;
  id?: string;
  requestNumber?: string;
  modality?: string;
  bodyPart?: string;
  studyDescription?: string;
  clinicalIndication?: string;
  priority?: string;
  status?: string;
  requestedAt?: string;
  createdAt?: string;
  performedAt?: string;
  reportedAt?: string;
  reportedByName?: string;
  requestingClinicianName?: string;
  findings?: string;
  impression?: string;
  recommendations?: string;
}

/** Imaging requests and their reports. */
export const imagingRequestsService = {
  createRequest: (request: Fields): Promise<unknown> =>
    apiClient.post('/imaging/requests', request, { collection: 'imaging-requests' }),
  getPatientRequests: async (patientId: string, signal?: AbortSignal): Promise<ImagingRequest[]> =>
    expectList(
      await readOfPatient(patientId, id => path`/imaging/patients/${id}/requests`, { signal }),
      'requests',
    ),
};
