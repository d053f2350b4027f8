import { apiClient } from '#core/http/apiClient';
import { expectList, type Fields } from '#core/kit/answers';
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

/** A nurse who can be given a transfusion. */
export interface AssignableNurse {
  id: string;
  name?: string;
  employeeId?: string;
  email?: string;
  wardName?: string;
  shiftType?: string;
  /** Of a general ward today. */
  isGeneralWard?: boolean;
  hasActiveShift?: boolean;
}

/** The blood bank: what is asked of it. */
export const bloodBankService = {
  getRequests: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    readOfFacility('/blood-bank/transfusion-requests', query, { signal }),
  createRequest: (request: Fields): Promise<unknown> =>
    apiClient.post('/blood-bank/transfusion-requests', request, { collection: 'transfusionRequests' }),
  getAssignableNurses: async (search?: string, signal?: AbortSignal): Promise<AssignableNurse[]> =>
    expectList<AssignableNurse>(
      await apiClient.get(
        '/blood-bank/transfusion-requests/assignable-nurses',
        search ? { search } : undefined,
        { _noMerge: true, signal },
      ),
      'nurses',
    ),
  cancelRequest: (id: string, reason?: string): Promise<unknown> =>
    apiClient.patch(
      path`/blood-bank/transfusion-requests/${id}/cancel`,
      { reason },
      { collection: 'transfusionRequests', itemId: id },
    ),
};
