import { emitDataChanged } from '#core/events/dataChanged';
import { apiClient } from '#core/http/apiClient';
import {
  expectList,
  expectPage,
  expectRecord,
  type Fields,
  type Page,
  writtenRecord,
} from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { path } from '#core/kit/paths';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';

/** Somebody who gives blood. No field is certain. */
export interface BloodDonor extends Fields {
  _id?: string;
  id?: string;
  donorNumber?: string;
  firstName?: string;
  lastName?: string;
  name?: string;
  bloodGroup?: string;
  phone?: string;
  phoneNumber?: string;
  nationalId?: string;
  dateOfBirth?: string;
  gender?: string;
  lastDonationDate?: string;
  lastDonation?: string;
}

/** What was taken from a donor; it becomes a unit of the stock. */
export interface BloodDonation {
  volumeMl: number;
  collectionDate?: string;
  expiryDate: string;
  storageLocation?: string;
}

/** A bag of blood, or of what was made from it. No field is certain. */
export interface BloodUnit extends Fields {
  _id?: string;
  id?: string;
  unitNumber?: string;
  /** See `fromBloodGroupCode` and `fromBloodComponentCode`. */
  bloodGroup?: string;
  component?: string;
  volumeMl?: number;
  collectionDate?: string;
  expiryDate?: string;
  storageLocation?: string;
  donorId?: string;
  donorName?: string;
  status?: string;
  /** When it was last found to go with the blood of whom it is kept for. */
  crossmatchedAt?: string;
}

/** A part of a unit of whole blood that is split. */
export interface SplitOutput {
  component: string;
  volumeMl: number;
  expiryDate?: string;
}

/** What the server counts in its stock; older servers leave some of it out. */
export interface BloodInventorySummary {
  totalUnits?: number;
  total?: number;
  available?: number;
  expiringSoon?: number;
  expired?: number;
  byBloodGroup?: Fields;
  groups?: Fields;
}

/** What a crossmatch for a request has shown. */
export interface Crossmatch extends Fields {
  _id?: string;
  unitNumber?: string;
  method?: string;
  result?: string;
  notes?: string;
  performedByName?: string;
  createdAt?: string;
}

/** Blood that was asked for. No field is certain. */
export interface TransfusionRequest extends Fields {
  _id?: string;
  id?: string;
  patientId?: string;
  patientNameSnapshot?: string;
  patientName?: string;
  patient?: Fields;
  /** See `fromBloodGroupCode` and `fromBloodComponentCode`. */
  bloodGroupRequired?: string;
  componentRequired?: string;
  unitsRequested?: number;
  indication?: string;
  urgency?: string;
  status?: string;
  cancelReason?: string;
  /** Also of units that did not go with the patient, and are offered no more. */
  crossmatches?: Crossmatch[];
  createdAt?: string;
  requestedAt?: string;
}

/** Whether a unit goes with a patient's own blood, and how that was found out. */
export interface CrossmatchResult {
  bloodUnitId: string;
  method: string;
  result: string;
  notes?: string;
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
  /** What the patient did not tolerate. */
  adverseReactionNotes?: string;
  adverseReactionAt?: string;
  /** Why the ward did not give it. */
  returnReason?: string;
  transfusionRequest?: {
    patientId?: string;
    patientNameSnapshot?: string;
    /** Where they are now. */
    ward?: string;
    bedNumber?: string;
  };
  bloodUnit?: { unitNumber?: string; bloodGroup?: string; component?: string };
}

const DONORS = 'bloodDonors';
const UNITS = 'bloodUnits';
const REQUESTS = 'transfusionRequests';

/** For writes that answer with something else than the records they change, and are filed apart from those. */
async function changing<Answer>(collections: readonly string[], writing: Promise<Answer>): Promise<Answer> {
  const answer = await writing;
  for (const collection of collections) emitDataChanged(collection, 'update');
  return answer;
}

/** What becomes of an issued unit, and how it looks here until the server has heard of it. */
const issued = (itemId: string, localOnlyFields?: Fields) => ({
  collection: 'bloodIssueRecords',
  itemId,
  localOnlyFields,
});
const issuePath = (id: string) => path`/blood-bank/issue-records/${id}`;

/** The blood bank: its donors and its stock, what is asked of it, and what becomes of the blood that it gives out. */
export const bloodBankService = {
  getDonors: async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<BloodDonor>> =>
    expectPage<BloodDonor>(
      await readOfFacility('/blood-bank/donors', query, { collection: DONORS, signal }),
      'donors',
    ),
  /** For a field in which a donor is chosen: the device's copies can't answer a search. */
  searchDonors: async (search: string, signal?: AbortSignal): Promise<BloodDonor[]> =>
    expectList<BloodDonor>(
      await readOfFacility('/blood-bank/donors', { search, limit: 10 }, { noOffline: true, signal }),
      'donors',
    ),
  createDonor: (donor: Fields): Promise<unknown> =>
    apiClient.post('/blood-bank/donors', donor, { collection: DONORS }),
  recordDonation: (donorId: string, donation: BloodDonation): Promise<unknown> =>
    changing(
      [DONORS, UNITS],
      apiClient.post(path`/blood-bank/donors/${donorId}/donations`, donation, {
        collection: 'bloodDonations',
      }),
    ),

  getUnits: async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<BloodUnit>> =>
    expectPage<BloodUnit>(
      await readOfFacility('/blood-bank/units', query, { collection: UNITS, signal }),
      'units',
    ),
  receiveUnit: async (unit: Fields): Promise<Partial<BloodUnit>> =>
    writtenRecord<BloodUnit>(await apiClient.post('/blood-bank/units', unit, { collection: UNITS }), 'unit'),
  /** Two people must not use one bag, so its server decides at once. */
  splitUnit: (unitId: string, outputs: readonly SplitOutput[]): Promise<unknown> =>
    changing(
      [UNITS],
      apiClient.post(
        path`/blood-bank/units/${unitId}/split`,
        { outputs },
        { collection: 'bloodSplits', noOffline: true },
      ),
    ),
  /** `known` is the unit as the screen showed it: it may be kept for a patient by now. */
  updateUnitStatus: (unitId: string, status: string, known?: BloodUnit): Promise<unknown> =>
    apiClient.patch(
      path`/blood-bank/units/${unitId}/status`,
      { status },
      {
        collection: UNITS,
        itemId: unitId,
        decidedOn: known && {
          read: path`/blood-bank/units/${unitId}`,
          facts: { 'the unit is': [known.status, 'status'] },
        },
      },
    ),
  getInventorySummary: async (query?: ReadQuery, signal?: AbortSignal): Promise<BloodInventorySummary> =>
    expectRecord<BloodInventorySummary>(
      await readOfFacility('/blood-bank/inventory/summary', query, { signal }),
      'summary',
    ),

  getRequests: async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<TransfusionRequest>> =>
    expectPage<TransfusionRequest>(
      await readOfFacility('/blood-bank/transfusion-requests', query, { collection: REQUESTS, signal }),
      'requests',
    ),
  createRequest: (request: Fields): Promise<unknown> =>
    apiClient.post('/blood-bank/transfusion-requests', request, {
      collection: REQUESTS,
      localOnlyFields: { createdAt: timeNow().toISOString() },
    }),
  getAssignableNurses: async (search?: string, signal?: AbortSignal): Promise<AssignableNurse[]> =>
    expectList<AssignableNurse>(
      await apiClient.get(
        '/blood-bank/transfusion-requests/assignable-nurses',
        search ? { search } : undefined,
        { _noMerge: true, signal },
      ),
      'nurses',
    ),
  /** The units that the server offers for a request, now: a copy could name blood that somebody else got. */
  getMatchingUnits: async (requestId: string, signal?: AbortSignal): Promise<BloodUnit[]> =>
    expectList<BloodUnit>(
      await apiClient.get(path`/blood-bank/transfusion-requests/${requestId}/matching-units`, undefined, {
        noOffline: true,
        signal,
      }),
      'units',
    ),
  /** Reserves a unit that matches, which only the server can do; hence never on this device alone. */
  performCrossmatch: (requestId: string, result: CrossmatchResult): Promise<unknown> =>
    changing(
      [REQUESTS, UNITS],
      apiClient.post(path`/blood-bank/transfusion-requests/${requestId}/crossmatch`, result, {
        collection: 'bloodCrossmatches',
        noOffline: true,
      }),
    ),
  issueUnit: (requestId: string, bloodUnitId: string): Promise<unknown> =>
    changing(
      [REQUESTS, UNITS],
      apiClient.patch(
        path`/blood-bank/transfusion-requests/${requestId}/issue`,
        { bloodUnitId },
        { collection: 'bloodIssueRecords', noOffline: true },
      ),
    ),
  cancelRequest: (id: string, reason?: string): Promise<unknown> =>
    apiClient.patch(
      path`/blood-bank/transfusion-requests/${id}/cancel`,
      { reason },
      { collection: REQUESTS, itemId: id },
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
      issued(id, { transfusionStartedAt: timeNow().toISOString() }),
    ),
  completeTransfusion: (id: string): Promise<unknown> =>
    apiClient.patch(`${issuePath(id)}/complete`, {}, issued(id, { status: 'transfused' })),
  returnUnit: (id: string, returnReason?: string): Promise<unknown> =>
    apiClient.patch(`${issuePath(id)}/return`, { returnReason }, issued(id, { status: 'returned' })),
  recordAdverseReaction: (id: string, adverseReactionNotes?: string): Promise<unknown> =>
    apiClient.post(
      `${issuePath(id)}/adverse-reaction`,
      { adverseReactionNotes },
      { ...issued(id, { adverseReactionAt: timeNow().toISOString() }), operation: 'update' },
    ),
};
