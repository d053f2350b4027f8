import { moving } from '#areas/inpatient/services/placeChanges';
import { idsOf } from '#areas/patients/services/patientReads';
import { apiClient } from '#core/http/apiClient';
import { asText, expectList, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';
import { type EmergencyDischarge, isOpenEdVisit } from './emergencyRules';
import {
  type EmergencyVisit,
  emergencyVisitOf,
  type TriageAssessment,
  type TriageVitals,
} from './emergencyVisit';

export type { EmergencyVisit, TriageAssessment, TriageVitals } from './emergencyVisit';

/** One triage, as it is sent. */
export interface TriageRecord {
  vitals: TriageVitals;
  notes?: string;
  /** A code of `TRIAGE_LEVELS`. */
  priority?: string;
  triageAssessment?: TriageAssessment;
  /** When the person saved it. */
  recordedAt: string;
}

export interface TriageHistoryEntry extends Partial<TriageRecord> {
  id?: string;
  emergencyVisitId?: string;
  visit?: { visitNumber?: string; arrivalDate?: string; status?: string };
  mewsScore?: number;
  recordedBy?: { name?: string };
}

const collection = 'emergency';
const one = (id: string) => ({ collection, itemId: id });

/** Which visits of this device belong into an answer: `status` may name several. */
const fitting =
  ({ status, patientId }: ReadQuery = {}) =>
  (visit: Fields): boolean => {
    const wanted = asText(status);
    const isAsked = !wanted || wanted === 'all' || wanted.split(',').includes(asText(visit.status));
    return isAsked && (!patientId || visit.patientId === patientId);
  };

const list =
  (address: string) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<EmergencyVisit[]> =>
    emergencyVisitOf.list(await readOfFacility(address, query, { signal, collection, fits: fitting(query) }));

/** How a discharge leaves the visit on this device until the server has it. */
const endedAs = (outcome: string) => {
  const word = outcome.toLowerCase();
  // Screens of the department send the status itself, all others a sentence.
  if (['admitted', 'discharged', 'left_against_medical_advice'].includes(word)) return word;
  if (/^died|^deceased/.test(word)) return 'deceased';
  // They are still here until a ward has given them a bed.
  if (word.startsWith('transferred to a ward')) return 'admitted';
  // Only how the sentence begins: a summary may advise against something.
  return /^(absconded|left )/.test(word) ? 'left_against_medical_advice' : 'discharged';
};

/** Visits to the emergency department. */
export const emergencyService = {
  getLastMrnNumber: (signal?: AbortSignal): Promise<unknown> =>
    apiClient.get('/emergency/last-mrn-number', undefined, { signal }),
  create: async (visit: Fields): Promise<EmergencyVisit> =>
    emergencyVisitOf.written(
      await apiClient.post('/emergency', visit, { collection, localOnlyFields: { status: 'arrived' } }),
    ),
  /** Patient and visit in one request, for somebody whose name nobody knows yet. */
  quickRegister: (visit: Fields): Promise<unknown> =>
    apiClient.post(
      '/emergency/quick',
      { ...getFacilityScope(), ...visit },
      { collection, operation: 'create', localOnlyFields: { status: 'arrived' } },
    ),
  getAll: list('/emergency'),
  getAllV2: list('/emergency/v2'),
  getByDoctor: list('/emergency/by-doctor/v2'),
  /**
   * The visit that somebody is in now. Nothing only where there is none: a failed look-up fails. A copy on this device
   * may hold visits of everybody.
   */
  getOpenVisit: async (patientId: string, signal?: AbortSignal): Promise<EmergencyVisit | undefined> => {
    // Otherwise the visit of any person without a record would fit.
    if (!patientId) return undefined;
    const visits = await emergencyService.getAllV2({ patientId, limit: 100, _noMerge: true }, signal);
    // The server names whoever was registered on this device otherwise than a record that is open since then.
    const ids = await idsOf(patientId);
    return visits.find(visit => ids.includes(visit.patientId) && isOpenEdVisit(visit));
  },
  getById: async (id: string, signal?: AbortSignal): Promise<EmergencyVisit> =>
    emergencyVisitOf.one(await apiClient.get(path`/emergency/${id}`, undefined, { signal })),
  updateStatus: (id: string, body: { status: string }): Promise<unknown> =>
    apiClient.patch(path`/emergency/${id}/status`, body, one(id)),
  /**
   * Somebody has looked at a patient who had just arrived. Sent later it would set those back who are treated or admitted
   * by then, so it doesn't wait, and goes only while nobody has got further.
   */
  markSeen: (id: string): Promise<unknown> =>
    apiClient.patch(
      path`/emergency/${id}/status`,
      { status: 'triaged' },
      {
        ...one(id),
        noOffline: true,
        decidedOn: { read: path`/emergency/${id}`, facts: { status: ['arrived', 'status', 'edStatus'] } },
      },
    ),
  assignDoctor: (id: string, body: { doctorId: string }): Promise<unknown> =>
    apiClient.patch(path`/emergency/${id}/doctor`, body, one(id)),
  transferFromOutpatient: (body: { outpatientVisitId: string; notes?: string }): Promise<unknown> =>
    apiClient.post('/emergency/transfer-from-outpatient', body, { collection, operation: 'create' }),
  // Both change a visit that exists: offline they must not look like new ones, nor leave it open.
  discharge: (id: string, body: EmergencyDischarge, options: { noOffline?: true } = {}): Promise<unknown> =>
    moving(
      apiClient.post(path`/emergency/${id}/discharge`, body, {
        ...one(id),
        ...options,
        operation: 'update',
        localOnlyFields: { status: endedAs(body.outcome) },
      }),
    ),
  recordTriage: (id: string, triage: TriageRecord): Promise<unknown> =>
    apiClient.post(path`/emergency/${id}/triage`, triage, {
      ...one(id),
      operation: 'update',
      localOnlyFields: {
        triageTime: triage.recordedAt,
        triageVitals: triage.vitals,
        latestVitals: triage.vitals,
        triageSigns: null,
        ...(triage.triageAssessment && {
          triageAssessment: triage.triageAssessment,
          assessedAt: triage.recordedAt,
        }),
      },
    }),
  /** All triages of a patient, newest first. */
  getTriageHistory: async (patientId: string, signal?: AbortSignal): Promise<TriageHistoryEntry[]> =>
    expectList<TriageHistoryEntry>(
      await apiClient.get(path`/emergency/patients/${patientId}/triage-history`, undefined, {
        _noMerge: true,
        signal,
      }),
    ),
};
