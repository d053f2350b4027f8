/*
 * Registers emergency visits, lists them, and moves them through triage, assignment and discharge.
 * Answers are handed on as `unknown`, so each caller must check their shape. Writes carry the
 * `emergency` collection, and those to a visit that exists also its identifier, through `one`.
 */
import { apiClient } from '#core/http/apiClient';
import type { Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';

/** One attendance at the emergency department. No field is certain. */
export interface EmergencyVisit extends Fields {
  _id?: string;
  id?: string;
  visitNumber?: string;
  patientId?: string;
  /** See `OPEN_ED_VISIT_STATUSES`. */
  status?: string;
  arrivalDate?: string;
  chiefComplaint?: string;
  priority?: string;
}

/**
 * Only the outcome is required; a discharge may go without instructions.
 */
export interface EmergencyDischarge {
  outcome: string;
  dischargeInstructions?: string;
}

const collection = 'emergency';
/**
 * For writes to a known visit. A new visit has no identifier yet and sends the collection alone.
 */
const one = (id: string) => ({ collection, itemId: id });
/**
 * Makes a reader for one address, so the three lists take the same arguments and differ only in
 * where they ask.
 */
const list = (address: string) => (query?: ReadQuery, signal?: AbortSignal) =>
  readOfFacility(address, query, { signal });

/** Visits to the emergency department. */
export const emergencyService = {
  getLastMrnNumber: (signal?: AbortSignal): Promise<unknown> =>
    apiClient.get('/emergency/last-mrn-number', undefined, { signal }),
  create: (visit: Fields): Promise<unknown> => apiClient.post('/emergency', visit, { collection }),
  // The facility scope is spread first, so a field that the visit brings itself takes precedence.
  // `create` adds no scope: there the visit must be complete.
  quickRegister: (visit: Fields): Promise<unknown> =>
    apiClient.post('/emergency/quick', { ...getFacilityScope(), ...visit }, { collection }),
  getAll: list('/emergency'),
  getAllV2: list('/emergency/v2'),
  getByDoctor: list('/emergency/by-doctor/v2'),
  getById: (id: string, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get(path`/emergency/${id}`, undefined, { signal }),
  updateStatus: (id: string, body: { status: string }): Promise<unknown> =>
    apiClient.patch(path`/emergency/${id}/status`, body, one(id)),
  assignDoctor: (id: string, body: { doctorId: string }): Promise<unknown> =>
    apiClient.patch(path`/emergency/${id}/doctor`, body, one(id)),
  // Names the outpatient visit in the body and gives no item identifier, as the emergency visit is
  // not known by one yet.
  transferFromOutpatient: (body: { outpatientVisitId: string; notes?: string }): Promise<unknown> =>
    apiClient.post('/emergency/transfer-from-outpatient', body, { collection }),
  // Both change a visit that exists: offline they must not look like new ones.
  discharge: (id: string, body: EmergencyDischarge): Promise<unknown> =>
    apiClient.post(path`/emergency/${id}/discharge`, body, { ...one(id), operation: 'update' }),
  recordTriage: (id: string, body: Fields): Promise<unknown> =>
    apiClient.post(path`/emergency/${id}/triage`, body, { ...one(id), operation: 'update' }),
  // Takes the patient's identifier, not a visit's as `recordTriage` does.
  getTriageHistory: (patientId: string, signal?: AbortSignal): Promise<unknown> =>
    apiClient.get(path`/emergency/patients/${patientId}/triage-history`, undefined, {
      _noMerge: true,
      signal,
    }),
};
