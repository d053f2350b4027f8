import { apiClient } from '#core/http/apiClient';
import { expectPage, expectRecord, type Fields, listOf, type Page } from '#core/kit/answers';
import { queryOf } from '#core/kit/paths';
import type { ReadQuery } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';

/** What a screen says of something that somebody did. The server knows who, from where and when. */
export interface AuditEntry {
  /** "VIEW", "CREATE", "UPDATE", "EXPORT", "PRINT" or a word of its own, in capitals. */
  action?: string;
  /** The part of the system: "doctor", "billing", "code_sets". */
  module?: string;
  page?: string;
  /** "Patient", "Invoice" … */
  resourceType?: string;
  resourceId?: string;
  reason?: string;
  /** Somebody looked at what is closed to them, because of an emergency. */
  isBreakglass?: boolean;
}

/** One event of the audit trail. No field is certain. */
export interface AuditEvent extends Fields {
  _id?: string;
  id?: string;
  createdAt?: string;
  action?: string;
  module?: string;
  resource?: string;
  resourceType?: string;
  resourceId?: string;
  summary?: string;
  reason?: string;
  isBreakglass?: boolean;
  flagged?: boolean;
  flagReason?: string;
  user?: Fields;
  metadata?: Fields | string;
}

const onlineOnly = { noOffline: true };

const read = (address: string, query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
  apiClient.get(address, query, { ...onlineOnly, signal });
const ofFacility = (query?: ReadQuery) => ({ ...getFacilityScope(), ...query });
const search =
  (address: string, name: string) =>
  async (text: string, limit = 10, signal?: AbortSignal): Promise<Fields[]> =>
    listOf(await read(address, { search: text, limit }, signal), name);

/** The facility's audit trail. Nothing of it waits on this device or is kept there. */
export const activityLogService = {
  getAll: async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<AuditEvent>> =>
    expectPage<AuditEvent>(await read('/activity-log', ofFacility(query), signal), 'logs'),
  getStats: async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await read('/activity-log/stats', ofFacility(query), signal)),
  getFlaggedCount: (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
    read('/activity-log/stats/flagged', ofFacility(query), signal),
  searchPatients: search('/activity-log/patients', 'patients'),
  searchStaff: search('/activity-log/staff', 'staff'),
  triggerAnomalyScan: (): Promise<unknown> => apiClient.post('/activity-log/anomaly-scan', {}, onlineOnly),
  create: (event: Fields): Promise<unknown> => apiClient.post('/activity-log', event, onlineOnly),
  /** The address of the export, below the server's own; whoever fetches it adds that and the right to. */
  getExportUrl: (query?: ReadQuery): string => `/activity-log/export${queryOf(ofFacility(query))}`,

  /**
   * Notes what somebody did, beside their work: it never fails, and what the server does not hear at once is
   * lost. So it must never be the only record of anything.
   */
  async log({ isBreakglass = false, reason, ...entry }: AuditEntry): Promise<void> {
    const { action, module, page, resourceType, resourceId } = entry;
    const event = { action, module, page, resourceType, resourceId, isBreakglass, ...(reason && { reason }) };
    await activityLogService.create(event).catch(() => {});
  },
};
