import type { Fields } from '#core/kit/answers';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';

/** One patient's hold on one bed. */
export interface BedAllocation extends Fields {
  _id?: string;
  id?: string;
  status?: string;
  admissionId?: string;
  admissionType?: string;
  allocatedAt?: string;
  allocationDate?: string;
  releasedAt?: string;
  releaseDate?: string;
  transferredToBedId?: string;
  ward?: string | { name?: string };
  wardName?: string;
  bed?: string | { bedNumber?: string; ward?: { name?: string } };
  bedNumber?: string;
  notes?: string;
}

/** Wards, beds and who lies in them. */
export const bedManagementService = {
  /** The facility's wards with how many beds they have and how many are taken. */
  getWards: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent('/bed-management/wards', query, signal),
  getOverview: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent('/bed-management/overview', query, signal),
  getIcuOverview: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent('/bed-management/overview/icu', query, signal),
  /** With `patientId` those of one patient; `status` "all" also gives the beds they have left. */
  getAllocations: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readAsSent('/bed-management/allocations', query, signal),
};
