import { apiClient } from '#core/http/apiClient';
import { expectList, type Fields, isRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';

/** A critical result of an outside provider that nobody has taken note of. */
export interface PendingCriticalRow extends Fields {
  itemId?: string;
  placerOrderNumber?: string;
  name?: string;
  value?: unknown;
  unit?: string;
  domain?: string;
  patientId?: string;
  patientName?: string;
  resultedAt?: string;
}

/** What comes back from outside providers. */
export const externalOrderTrackingService = {
  getPendingCriticals: async (
    signal?: AbortSignal,
  ): Promise<{ rows: PendingCriticalRow[]; aiTriageSummary?: string }> => {
    const answer = await apiClient.get('/external-diagnostics/critical/pending', undefined, { signal });
    const meta = isRecord(answer) && isRecord(answer.meta) ? answer.meta : {};
    const { aiTriageSummary } = meta;
    return {
      rows: expectList<PendingCriticalRow>(answer),
      ...(typeof aiTriageSummary === 'string' && { aiTriageSummary }),
    };
  },
  /** Only the server may say that somebody has seen it: this never waits on the device. */
  ackCritical: (itemId: string, note?: string): Promise<unknown> =>
    apiClient.patch(path`/external-diagnostics/items/${itemId}/critical-ack`, note ? { note } : {}, {
      collection: 'diagnostic-orders',
      itemId,
      noOffline: true,
    }),
};
