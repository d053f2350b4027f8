import { apiClient } from '#core/http/apiClient';
import type { Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';

/** Blood that was asked for. No field is certain. */
export interface TransfusionRequest extends Fields {
  _id?: string;
  id?: string;
  patientId?: string;
  /** See `fromBloodGroupCode` and `fromBloodComponentCode`. */
  bloodGroupRequired?: string;
  componentRequired?: string;
  unitsRequested?: number;
  indication?: string;
  urgency?: string;
  status?: string;
  createdAt?: string;
}

/** The blood bank: what is asked of it. */
export const bloodBankService = {
  getRequests: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readOfFacility('/blood-bank/transfusion-requests', query, { signal }),
  cancelRequest: (id: string, reason?: string): Promise<unknown> =>
    apiClient.patch(
      path`/blood-bank/transfusion-requests/${id}/cancel`,
      { reason },
      { collection: 'transfusionRequests', itemId: id },
    ),
};
