import { apiClient } from '#core/http/apiClient';
import { expectPage, expectRecord, type Fields, type Page, recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import type { CatalogItem } from './externalDiagnosticsService';

/** A row for a provider's catalogue: at least its own code and a name. */
export type CatalogRow = Omit<CatalogItem, 'id' | 'price'> & { price?: number };

/** How many rows the server took in; nothing while they wait on this device. */
export interface CatalogSync {
  total?: number;
  mapped?: number;
  unmapped?: number;
}

/** A standard code that the server thinks fits, or what it knows of a code. */
export interface TerminologyFinding extends Fields {
  standardSystem?: string;
  standardCode?: string;
  display?: string;
  confidence?: number;
  reason?: string;
}

const collection = 'provider-catalog';
const CATALOG = '/external-diagnostics/catalog';
const ofProvider = (id: string) => path`/external-diagnostics/providers/${id}/catalog`;
const ofItem = (itemId: string) => ({ collection, itemId });

/** What providers offer, and under which standard codes it can be ordered. */
export const providerCatalogService = {
  listProviderCatalog: async (
    providerId: string,
    query: Fields = {},
    signal?: AbortSignal,
  ): Promise<Page<CatalogItem>> =>
    expectPage<CatalogItem>(await apiClient.get(ofProvider(providerId), query, { _noMerge: true, signal })),
  syncProviderCatalog: async (
    providerId: string,
    items: readonly CatalogRow[],
    replace = false,
  ): Promise<CatalogSync> =>
    recordOf<CatalogSync>(
      await apiClient.post(`${ofProvider(providerId)}/sync`, { items, replace }, { collection }),
    ) ?? {},
  syncCatalogFromVelto: async (providerId: string): Promise<CatalogSync> =>
    recordOf<CatalogSync>(
      await apiClient.post(`${ofProvider(providerId)}/sync-from-velto`, {}, { collection }),
    ) ?? {},
  saveCatalogMapping: (itemId: string, mapping: Fields): Promise<unknown> =>
    apiClient.patch(CATALOG + path`/${itemId}/mapping`, mapping, ofItem(itemId)),
  approveCatalogItem: (itemId: string): Promise<unknown> =>
    apiClient.post(CATALOG + path`/${itemId}/approve`, {}, { ...ofItem(itemId), operation: 'update' }),
  deleteCatalogItem: (itemId: string): Promise<unknown> =>
    apiClient.delete(CATALOG + path`/${itemId}`, ofItem(itemId)),
  getMappingSuggestion: async (itemId: string): Promise<TerminologyFinding> =>
    expectRecord<TerminologyFinding>(
      await apiClient.get(CATALOG + path`/${itemId}/ai-mapping-suggestion`, undefined, { noOffline: true }),
    ),
  classifyTerminologyCode: async (code: string, system?: string): Promise<TerminologyFinding> =>
    expectRecord<TerminologyFinding>(
      await apiClient.get('/terminology/classify', { code, ...(system && { system }) }),
    ),
};
