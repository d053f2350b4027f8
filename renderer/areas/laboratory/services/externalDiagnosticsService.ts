import { apiClient } from '#core/http/apiClient';
import { expectList, type Fields } from '#core/kit/answers';
import { path } from '#core/kit/paths';

/** An outside laboratory or imaging centre that takes orders. */
export interface DiagnosticsProvider {
  id: string;
  name?: string;
  /** "lab", "imaging" or "both". */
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
  specimenType?: string;
  modality?: string;
  /** The provider asks questions with the order. */
  aoeRequired?: boolean;
  aoeQuestions?: string[];
  /** "mapped", "unmapped" or "review": only what is mapped can be ordered. */
  mappingStatus?: string;
}

/** What came back for one investigation. */
export interface ExternalOrderResult {
  value?: string | number;
  unit?: string;
  referenceRange?: string;
  flag?: string;
  verifiedBy?: string;
  reportText?: string;
  notes?: string;
  /** The pictures, as they name themselves. */
  studyInstanceUid?: string;
  imageCount?: number;
  /** A scanned report: its stored key, or its address. */
  reportKey?: string;
  reportUrl?: string;
}

/** One investigation of an order. */
export interface ExternalOrderItem {
  id: string;
  domain?: string;
  name?: string;
  localCode?: string;
  standardSystem?: string;
  standardCode?: string;
  price?: number | string;
  status?: string;
  aoeAnswers?: Fields;
  result?: ExternalOrderResult;
  /** When its first result came back. */
  resultedAt?: string;
  /** Critical, and nobody has read it back yet. */
  criticalPending?: boolean;
  criticalAckAt?: string;
  criticalAckByName?: string;
  criticalAckNote?: string;
  /** The provider's own number. */
  fillerOrderNumber?: string;
}

/** An order to an outside provider. No field is certain. */
export interface ExternalDiagnosticOrder extends Fields {
  _id?: string;
  id?: string;
  patientId?: string;
  patientName?: string;
  status?: string;
  /** "failed": it was given up, and the provider knows nothing of it. */
  deliveryStatus?: string;
  priority?: string;
  createdAt?: string;
  providerId?: string;
  providerName?: string;
  /** What staff quote, and by which results find their order. */
  placerOrderNumber?: string;
  orderingClinicianName?: string;
  consentConfirmed?: boolean;
  consentConfirmedAt?: string;
  invoiceNumber?: string;
  notes?: string;
  items?: ExternalOrderItem[];
}

/** One step in an order's life. */
export interface ExternalOrderEvent extends Fields {
  id?: string;
  createdAt?: string;
  status?: string;
  domain?: string;
  note?: string;
}

const collection = 'diagnostic-orders';
const asSent = (signal?: AbortSignal) => ({ _noMerge: true, signal });
const PROVIDERS = '/external-diagnostics/orderable-providers';

/** Tests and pictures by outside providers, as clinicians order and follow them. */
export const externalDiagnosticsService = {
  getProviders: async (signal?: AbortSignal): Promise<DiagnosticsProvider[]> =>
    expectList<DiagnosticsProvider>(await apiClient.get(PROVIDERS, undefined, asSent(signal))),
  getCatalog: async (providerId: string, signal?: AbortSignal): Promise<CatalogItem[]> =>
    expectList<CatalogItem>(
      await apiClient.get(`${PROVIDERS}${path`/${providerId}/catalog`}`, undefined, asSent(signal)),
    ),
  /** `shown` is what people read of it while it waits on this device: its provider's name and its tests. */
  createOrder: (order: Fields, shown?: Fields): Promise<unknown> =>
    apiClient.post('/external-diagnostics/orders', order, { collection, localOnlyFields: shown }),
  /** With what still waits on this device: somebody who does not see it would order it again. */
  getByPatient: async (patientId: string, signal?: AbortSignal): Promise<ExternalDiagnosticOrder[]> =>
    expectList<ExternalDiagnosticOrder>(
      await apiClient.get('/external-diagnostics/orders', { patientId }, { collection, signal }),
      'orders',
    ),
  getEvents: async (orderId: string, signal?: AbortSignal): Promise<ExternalOrderEvent[]> =>
    expectList<ExternalOrderEvent>(
      await apiClient.get(path`/external-diagnostics/orders/${orderId}/events`, undefined, {
        _noMerge: true,
        signal,
      }),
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
