import { apiClient } from '#core/http/apiClient';
import { asNumber, expectList, expectPage, type Fields, type Page, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';

/** An order on its way to a provider. No field is certain. */
export interface OutboundMessage extends Fields {
  id: string;
  providerName?: string;
  domain?: string;
  placerOrderNumber?: string;
  itemCount?: number;
  status?: string;
  attempts?: number;
  maxAttempts?: number;
  sentAt?: string;
  lastError?: string;
}

export interface UnmatchedResult {
  name?: string;
  localCode?: string;
  standardCode?: string;
  value?: string | number;
  unit?: string;
  flag?: string;
}

/** Results that came in and fit no order or another patient; they are held back until somebody decides. */
export interface ReconciliationEntry extends Fields {
  id: string;
  status?: string;
  reason?: string;
  createdAt?: string;
  /** As the result claimed it. */
  placerOrderNumber?: string;
  fillerOrderNumber?: string;
  claimedPatientId?: string;
  payload?: { results?: UnmatchedResult[] };
  resolutionNotes?: string;
}

/** A moment at which patient data went to a provider or came from one. */
export interface ExchangeAuditEvent extends Fields {
  id: string;
  at?: string;
  placerOrderNumber?: string;
  patientName?: string;
  providerName?: string;
  domain?: string;
  status?: string;
  note?: string;
  consentConfirmed?: boolean;
}

export interface ProviderAnalyticsRow extends Fields {
  providerId: string;
  providerName?: string;
  orders?: number;
  labItems?: number;
  imagingItems?: number;
  resultedOrders?: number;
  /** From ordered to resulted. */
  avgTatMinutes?: number;
  /** Per cent of the orders that came back in time. */
  onTimeRate?: number;
  /** Critical results that nobody has taken note of. */
  criticals?: number;
  invoicedAmount?: number;
}

const BASE = '/external-diagnostics';
const asSent = (signal?: AbortSignal) => ({ _noMerge: true, signal });
const reconciled = (itemId: string) => ({ collection: 'edp-reconciliation', itemId, noOffline: true });

/** The traffic with outside providers: what goes out, what fits nothing, and how they perform. */
export const diagnosticsExchangeService = {
  listIntegrationMessages: async (query: Fields = {}, signal?: AbortSignal): Promise<Page<OutboundMessage>> =>
    expectPage<OutboundMessage>(await apiClient.get(`${BASE}/integration/messages`, query, asSent(signal))),
  retryIntegrationMessage: (id: string): Promise<unknown> =>
    apiClient.post(
      BASE + path`/integration/messages/${id}/retry`,
      {},
      { collection: 'edp-integration', itemId: id, operation: 'update', noOffline: true },
    ),
  listReconciliation: async (query: Fields = {}, signal?: AbortSignal): Promise<Page<ReconciliationEntry>> =>
    expectPage<ReconciliationEntry>(await apiClient.get(`${BASE}/reconciliation`, query, asSent(signal))),
  /** Answers how many results found their order. */
  resolveReconciliation: async (id: string, placerOrderNumber: string): Promise<number> => {
    const answer = await apiClient.patch(
      BASE + path`/reconciliation/${id}/resolve`,
      { placerOrderNumber },
      reconciled(id),
    );
    return asNumber(recordOf(answer)?.applied) ?? 0;
  },
  rejectReconciliation: (id: string, notes: string): Promise<unknown> =>
    apiClient.patch(BASE + path`/reconciliation/${id}/reject`, { notes }, reconciled(id)),
  listAuditEvents: async (days?: number, signal?: AbortSignal): Promise<Page<ExchangeAuditEvent>> =>
    expectPage<ExchangeAuditEvent>(
      await apiClient.get(`${BASE}/audit/events`, days ? { days } : undefined, asSent(signal)),
    ),
  getProviderAnalytics: async (signal?: AbortSignal): Promise<ProviderAnalyticsRow[]> =>
    expectList<ProviderAnalyticsRow>(
      await apiClient.get(`${BASE}/analytics/providers`, undefined, { signal }),
    ),
};
