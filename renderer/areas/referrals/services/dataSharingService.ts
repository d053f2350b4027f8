import { apiClient } from '#core/http/apiClient';
import { expectList, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';

/** One facility asking another for a patient's records. */
export interface DataSharingRequest extends Fields {
  id?: string;
  patientId?: string;
  requestingFacilityId?: string;
  sourceFacilityId?: string;
  sourceFacilityName?: string;
  /** "approved" and "emergency" give access. */
  status?: string;
}

/** Whether records of a patient may be seen across facilities. */
export const dataSharingService = {
  getForPatient: async (patientId: string, signal?: AbortSignal): Promise<DataSharingRequest[]> =>
    expectList<DataSharingRequest>(
      await apiClient.get(path`/data-sharing/patient/${patientId}`, undefined, { noOffline: true, signal }),
      'requests',
    ),
};
