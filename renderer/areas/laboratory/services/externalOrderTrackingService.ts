import { apiClient } from '#core/http/apiClient';
import { expectList, expectPage, expectRecord, type Fields, isRecord, type Page } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import type { ExternalDiagnosticOrder } from './externalDiagnosticsService';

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

/** An order in the list that follows all of them. */
export interface OrderTrackingRow extends Fields {
  id: string;
  placerOrderNumber?: string;
  patientName?: string;
  patientId?: string;
  patient?: Fields;
  providerName?: string;
  /** "lab" and "imaging". */
  domains?: string[];
  status?: string;
  /** "failed": it was given up, and the provider knows nothing of it. */
  deliveryStatus?: string;
  priority?: string;
  orderedAt?: string;
  updatedAt?: string;
  itemCount?: number;
  resultedCount?: number;
}

/** What somebody typed from a paper or from a provider's own page. */
export interface ManualResult {
  itemId: string;
  localCode?: string;
  standardCode?: string;
  testName?: string;
  value?: string;
  unit?: string;
  referenceRange?: string;
  flag?: string;
  notes?: string;
  reportText?: string;
  studyInstanceUid?: string;
}

export interface ManualResultSubmission {
  verifiedBy?: string;
  reportText?: string;
  reportKey?: string;
  reportUrl?: string;
  results: ManualResult[];
}

const collection = 'diagnostic-orders';

/** Orders at outside providers, and what comes back from them. */
export const externalOrderTrackingService = {
  getOrderTracking: async (query: Fields = {}, signal?: AbortSignal): Promise<Page<OrderTrackingRow>> =>
    expectPage<OrderTrackingRow>(
      await apiClient.get('/external-diagnostics/orders/tracking', query, { _noMerge: true, signal }),
    ),
  /** As it is now: results are typed over what it holds, so no copy will do. */
  getOrder: async (orderId: string, signal?: AbortSignal): Promise<ExternalDiagnosticOrder> =>
    expectRecord<ExternalDiagnosticOrder>(
      await apiClient.get(path`/external-diagnostics/orders/${orderId}`, undefined, {
        noOffline: true,
        signal,
      }),
      'order',
    ),
  /** The doctor waits for it, so it never waits on the device. */
  submitManualResult: (orderId: string, submission: ManualResultSubmission): Promise<unknown> =>
    apiClient.post(path`/external-diagnostics/orders/${orderId}/manual-result`, submission, {
      collection,
      itemId: orderId,
      operation: 'update',
      noOffline: true,
    }),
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
      collection,
      itemId,
      noOffline: true,
    }),
};
