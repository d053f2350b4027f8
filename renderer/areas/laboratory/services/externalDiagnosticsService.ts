import { apiClient } from '#core/http/apiClient';
import { expectList, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';

/** An outside laboratory or imaging centre that takes orders. */
export interface DiagnosticsProvider {
  id: string;
  name?: string;
  providerType?: string;
  /** Works on this platform; the others are reached through an interface of their own. */
  veltoConnected?: boolean;
}

/** A test or a picture that a provider offers. */
export interface CatalogItem {
  id: string;
  name?: string;
  /** "lab" or "imaging". */
  domain?: string;
  localCode?: string;
  standardSystem?: string;
  standardCode?: string;
  price?: number | string;
  /** The provider asks questions with the order. */
  aoeRequired?: boolean;
  aoeQuestions?: string[];
}

const collection = 'diagnostic-orders';
const asSent = (signal?: AbortSignal) => ({ _noMerge: true, signal });
const PROVIDERS = '/external-diagnostics/orderable-providers';

/** Tests and pictures by outside providers. */
export const externalDiagnosticsService = {
  getProviders: async (signal?: AbortSignal): Promise<DiagnosticsProvider[]> =>
    expectList<DiagnosticsProvider>(await apiClient.get(PROVIDERS, undefined, asSent(signal))),
  getCatalog: async (providerId: string, signal?: AbortSignal): Promise<CatalogItem[]> =>
    expectList<CatalogItem>(
      await apiClient.get(`${PROVIDERS}${path`/${providerId}/catalog`}`, undefined, asSent(signal)),
    ),
  createOrder: (order: Fields): Promise<unknown> =>
    apiClient.post('/external-diagnostics/orders', order, { collection }),
  getByPatient: async (patientId: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await apiClient.get('/external-diagnostics/orders', { patientId }, asSent(signal)), 'orders'),
  getEvents: async (orderId: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(
      await apiClient.get(path`/external-diagnostics/orders/${orderId}/events`, undefined, { signal }),
      'events',
    ),
  /** The laboratory waits for the specimen, so this never waits on the device. */
  markShipped: (orderId: string, trackingNumber?: string): Promise<unknown> =>
    apiClient.patch(
      path`/external-diagnostics/orders/${orderId}/ship`,
      trackingNumber ? { trackingNumber } : {},
      { collection, itemId: orderId, noOffline: true },
    ),
};
