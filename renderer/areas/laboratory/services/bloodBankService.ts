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

/** A unit of blood that was given out for one request. No field is certain. */
export interface BloodIssueRecord extends Fields {
  _id?: string;
  id?: string;
  status?: string;
  issuedAt?: string;
  /** An issued unit that has it is being given. */
  transfusionStartedAt?: string;
  transfusionRequest?: { patientId?: string; patientNameSnapshot?: string };
  bloodUnit?: { unitNumber?: string; bloodGroup?: string; component?: string };
}

/** What becomes of an issued unit, and how it looks here until the server has heard of it. */
const issued = (itemId: string, localOnlyFields?: Fields) => ({
  collection: 'bloodIssueRecords',
  itemId,
  localOnlyFields,
});
const issuePath = (id: string) => path`/blood-bank/issue-records/${id}`;

/** The blood bank: what is asked of it, and what becomes of the blood that it gives out. */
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

  getIssueRecords: async (signal?: AbortSignal): Promise<BloodIssueRecord[]> =>
    expectList<BloodIssueRecord>(
      await apiClient.get('/blood-bank/issue-records', undefined, {
        _noMerge: true,
        collection: 'bloodIssueRecords',
        signal,
      }),
    ),
  startTransfusion: (id: string): Promise<unknown> =>
    apiClient.patch(
      `${issuePath(id)}/start`,
      {},
      issued(id, { transfusionStartedAt: new Date().toISOString() }),
    ),
  completeTransfusion: (id: string): Promise<unknown> =>
    apiClient.patch(`${issuePath(id)}/complete`, {}, issued(id, { status: 'transfused' })),
  returnUnit: (id: string, returnReason?: string): Promise<unknown> =>
    apiClient.patch(`${issuePath(id)}/return`, { returnReason }, issued(id, { status: 'returned' })),
  recordAdverseReaction: (id: string, adverseReactionNotes?: string): Promise<unknown> =>
    apiClient.post(
      `${issuePath(id)}/adverse-reaction`,
      { adverseReactionNotes },
      { ...issued(id), operation: 'update' },
    ),
};
