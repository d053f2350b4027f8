import type { Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { lisClient } from '#core/lab/lisClient';

/** An order as the laboratory keeps it. No field is certain. */
export interface LabRequest extends Fields {
  _id?: string;
  id?: string;
  requestNumber?: string;
  tests?: unknown[];
  testName?: string;
  testNames?: string[];
  status?: string;
  priority?: string;
  requestDate?: string;
  createdAt?: string;
  /** Set once the result has left the laboratory, whatever `status` says. */
  dispatchedAt?: string;
  laboratoryId?: string;
  referredFromLaboratoryName?: string;
}

/** The results of one order. */
export interface LabReport extends Fields {
  tests?: Fields[];
  hasCritical?: boolean;
}

type Query = Readonly<Record<string, unknown>>;

/** Orders on the laboratory server. */
export const labRequestsService = {
  getByPatient: (patientId: string, query?: Query, signal?: AbortSignal): Promise<unknown> =>
    lisClient.get(path`/laboratory/requests/patient/${patientId}`, { _noMerge: true, ...query }, { signal }),
  /** What one clinician ordered, wherever from. */
  getByRequester: (requesterId: string, query?: Query, signal?: AbortSignal): Promise<unknown> =>
    lisClient.get(
      '/laboratory/incoming-requests/search',
      { requestedBy: requesterId, limit: 100, _noMerge: true, ...query },
      { signal },
    ),
  getReport: (id: string, query?: Query, signal?: AbortSignal): Promise<unknown> =>
    lisClient.get(path`/laboratory/requests/${id}/report`, query, { noOffline: true, signal }),
  /** By the identifier that the order has in the health records. */
  getReportByFhir: (id: string, query?: Query, signal?: AbortSignal): Promise<unknown> =>
    lisClient.get(path`/laboratory/reports/by-fhir/${id}`, query, { noOffline: true, signal }),
};
