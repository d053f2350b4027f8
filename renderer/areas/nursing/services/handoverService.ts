import { apiClient } from '#core/http/apiClient';
import { expectList, expectRecord, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';

/** One patient's handover, as it is written. */
export interface HandoverNote extends Fields {
  patientId: string;
  /** The incoming nurse. */
  handoverTo: string;
  summary: string;
  actionItems: string;
  currentCondition?: string;
  currentLocation?: string;
  type?: 'shift_change';
  /** When the person wrote it. */
  handoverDate: string;
}

/** A handover as the server keeps it. No field is certain. */
export interface Handover extends Fields {
  _id?: string;
  id?: string;
  handoverNumber?: string;
  patientId?: string;
  patient?: { _id?: string; id?: string; firstName?: string; lastName?: string; mrn?: string };
  patientName?: string;
  handoverTime?: string;
  handoverDate?: string;
  createdAt?: string;
  /** "acknowledged" once the incoming nurse has taken note. */
  status?: string;
  handoverToName?: string;
  toClinician?: string;
  handoverToUser?: { name?: string };
  clinicalSummary?: string;
  summary?: string;
  currentCondition?: string;
  actionItems?: string;
  acknowledgedByName?: string;
  acknowledgedAt?: string;
}

/** What the server says of a patient by itself. */
export interface HandoverAutoSummary extends Fields {
  aiNarrative?: string;
  news2?: { score?: number; isLeast?: boolean; measuredAt?: string; riskLevel?: string };
  outstandingTasks?: { title?: string }[];
  medications?: { medicationDisplay?: string; status?: string }[];
  diagnosis?: string;
  condition?: string;
  recommendations?: string;
  summary?: string;
}

const collection = 'handover';
const isOf = (patientId: string) => (handover: Fields) =>
  firstOf(handover.patientId, isRecord(handover.patient) ? idOf(handover.patient) : undefined) === patientId;

/** The care of patients passed from the nurse who leaves to the one who takes over. */
export const handoverService = {
  /** `shown` holds the names that lists show while it waits on this device. */
  create: (note: HandoverNote, shown?: Fields): Promise<unknown> =>
    apiClient.post('/handover', note, { collection, localOnlyFields: shown }),
  /** A whole shift at once. */
  createBatch: (batch: Fields): Promise<unknown> =>
    apiClient.post('/handover/batch', batch, { collection, operation: 'create' }),
  getAll: async (query?: ReadQuery, signal?: AbortSignal): Promise<Handover[]> =>
    expectList<Handover>(await apiClient.get('/handover', query, { collection, signal }), 'handovers'),
  getAllOfFacility: (query?: ReadQuery, signal?: AbortSignal): Promise<Handover[]> =>
    handoverService.getAll({ ...getFacilityScope(), ...query }, signal),
  getMyHandovers: async (staffId: string, query?: ReadQuery, signal?: AbortSignal): Promise<Handover[]> =>
    staffId
      ? expectList<Handover>(await readAsSent('/handover', { staffId, ...query }, signal), 'handovers')
      : [],
  getStats: async (query: { facilityId?: string; days?: number }, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await apiClient.get('/handover/stats', query, { _noMerge: true, signal })),
  /** One patient's handovers, and nobody else's, whatever the server sends. */
  getForPatient: async (patientId: string, query?: ReadQuery, signal?: AbortSignal): Promise<Handover[]> => {
    const answer = await apiClient.get(
      '/handover',
      { ...query, patientId },
      { collection, fits: isOf(patientId), signal },
    );
    return expectList<Handover>(answer, 'handovers').filter(isOf(patientId));
  },
  getAutoSummary: async (
    patientId: string,
    query?: ReadQuery,
    signal?: AbortSignal,
  ): Promise<HandoverAutoSummary | string> => {
    const answer = await apiClient.get(path`/handover/auto-summary/${patientId}`, query, { signal });
    const text = isRecord(answer) ? answer.data : answer;
    return typeof text === 'string' ? text : expectRecord<HandoverAutoSummary>(answer);
  },
  getById: async (id: string, signal?: AbortSignal): Promise<Handover> =>
    expectRecord<Handover>(await apiClient.get(path`/handover/${id}`, undefined, { signal }), 'handover'),
  acknowledge: (id: string, acknowledgeNotes?: string): Promise<unknown> =>
    apiClient.patch(
      path`/handover/${id}/acknowledge`,
      { acknowledgeNotes },
      { collection, itemId: id, localOnlyFields: { status: 'acknowledged' } },
    ),
};
