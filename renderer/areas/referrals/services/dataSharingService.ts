import { apiClient } from '#core/http/apiClient';
import { expectList, expectRecord, type Fields, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import type { HistoryScopePayload } from './historyScope';

/** One facility asking another for a patient's records. No field is certain. */
export interface DataSharingRequest extends Fields {
  _id?: string;
  id?: string;
  patientId?: string;
  patientName?: string;
  patientMrn?: string;
  isEmergency?: boolean;
  requestingFacilityId?: string;
  requestingFacilityName?: string;
  requestedByName?: string;
  requesterRole?: string;
  /** Who holds the records. */
  sourceFacilityId?: string;
  sourceFacilityName?: string;
  /** Nobody: the whole facility sees them. */
  assignedClinicianName?: string;
  reason?: string;
  /** "direct", "via_referrer", "break_glass" or "referral". */
  route?: string;
  /** "at_via" while it waits at the facility that referred the patient. */
  stage?: string;
  /** "relayed" or "reshared". */
  viaDecision?: string;
  viaNote?: string;
  /** This facility's part in it: "owner" or "via". */
  myRole?: string;
  canReshare?: boolean;
  requestedScope?: HistoryScopePayload;
  /** "approved" and "emergency" give access until `expiresAt`. */
  status?: string;
  requestedAt?: string;
  createdAt?: string;
  expiresAt?: string;
  decidedByName?: string;
  patientApprovedAt?: string;
}

/** A facility through which its records can be asked for. */
export interface ViaFacility {
  facilityId: string;
  name?: string;
  canReshare?: boolean;
}

/** A facility of the network that holds records of a patient: only dates and counts, until they are shared. */
export interface RecordLocation extends Fields {
  facilityId: string;
  name?: string;
  levelLabel?: string;
  tier?: number;
  firstAt?: string;
  lastAt?: string;
  sections?: Readonly<Record<string, number>>;
  access?: { state?: string; route?: string; stage?: string };
  via?: ViaFacility[];
}

export interface RecordLocations {
  facilities: RecordLocation[];
  /** Outside the network: the patient was sent there once. */
  external: { name?: string; lastReferredAt?: string }[];
}

const collection = 'data-sharing';
const online = { noOffline: true };

const readOnline = (address: string, query?: object, signal?: AbortSignal): Promise<unknown> =>
  apiClient.get(address, { ...query }, { ...online, signal });

const decide = (id: string, decision: string, body: object): Promise<unknown> =>
  apiClient.patch(path`/data-sharing/requests/${id}/${decision}`, body, { collection, itemId: id });
/** Needs the server's answer now: another facility waits for it. */
const pass = (id: string, decision: string, note?: string): Promise<unknown> =>
  apiClient.patch(path`/data-sharing/requests/${id}/${decision}`, note ? { note } : {}, {
    ...online,
    collection,
    itemId: id,
  });

export const givesAccess = ({ status }: Pick<DataSharingRequest, 'status'>): boolean =>
  status === 'approved' || status === 'emergency';

/** Whether records of a patient may be seen across facilities, and where there are any. */
export const dataSharingService = {
  /** Waits on this device without a connection, but for an emergency: access that only waits is none. */
  requestShare: async (body: { route?: unknown } & Fields): Promise<DataSharingRequest> => {
    const noOffline = body.route === 'break_glass';
    const answer = await apiClient.post('/data-sharing/requests', body, { collection, noOffline });
    return recordOf<DataSharingRequest>(answer) ?? {};
  },
  /** Addressed to this facility, as owner of the records or as the one that referred the patient. */
  getIncoming: async (query: object = {}, signal?: AbortSignal): Promise<DataSharingRequest[]> =>
    expectList<DataSharingRequest>(await readOnline('/data-sharing/incoming', query, signal), 'requests'),
  getOutgoing: async (signal?: AbortSignal): Promise<DataSharingRequest[]> =>
    expectList<DataSharingRequest>(await readOnline('/data-sharing/outgoing', {}, signal), 'requests'),
  getForPatient: async (patientId: string, signal?: AbortSignal): Promise<DataSharingRequest[]> =>
    expectList<DataSharingRequest>(
      await readOnline(path`/data-sharing/patient/${patientId}`, {}, signal),
      'requests',
    ),
  getPatientFacilities: async (patientId: string, signal?: AbortSignal): Promise<RecordLocation[]> =>
    expectList<RecordLocation>(
      await readOnline(path`/patients/${patientId}/record-facilities`, {}, signal),
      'facilities',
    ),
  getRecordLocations: async (patientId: string, signal?: AbortSignal): Promise<RecordLocations> => {
    const answer = expectRecord(
      await readOnline(path`/data-sharing/patients/${patientId}/record-locations`, {}, signal),
    );
    return {
      facilities: expectList<RecordLocation>({ facilities: answer.facilities }, 'facilities'),
      external: expectList<{ name?: string }>({ external: answer.external ?? [] }, 'external'),
    };
  },
  relay: (id: string, note?: string) => pass(id, 'relay', note),
  reshare: (id: string, note?: string) => pass(id, 'reshare', note),
  approve: (id: string, body: object = {}) => decide(id, 'approve', body),
  deny: (id: string, body: object = {}) => decide(id, 'deny', body),
  revoke: (id: string, body: object = {}) => decide(id, 'revoke', body),
};

/** What one facility has asked about a patient: access it has comes first, then what waits. */
export function accessOf(requests: readonly DataSharingRequest[], facilityId: string) {
  const own = requests.filter(each => each.requestingFacilityId === facilityId);
  const shared = own.find(givesAccess);
  return { shared, pending: shared ? undefined : own.find(each => each.status === 'requested') };
}
