import { apiClient } from '#core/http/apiClient';
import { expectList, expectRecord, type Fields } from '#core/kit/answers';
import { queryOf } from '#core/kit/paths';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';
import {
  AT_ONCE,
  movingStock,
  pharmacyAdd,
  pharmacyChange,
  pharmacyList,
  pharmacyPage,
  pharmacyRecord,
  pharmacyStep,
} from './pharmacyCalls';
import { pharmacyAt } from './pharmacyRoutes';

export interface Cart {
  items?: Fields[];
  subtotal?: number;
  totalDiscount?: number;
  total?: number;
}

export interface Checkout {
  patientId: string;
  paymentMethod: string;
  notes?: string;
  taxPercentage?: number;
  discountPercentage?: number;
  saveAsDraft?: boolean;
}

const CART = 'pharmacy-cart';
const INVOICES = 'pharmacy-invoices';
const CLAIMS = 'claim-batches';
const REMITTANCES = 'remittances';

/** The pharmacy's own sales, payers and claims. All that concerns money needs the server's word at once. */
export const pharmacyMoneyCalls = {
  addToCart: (medicineId: string, quantity: number, patientId: string) =>
    pharmacyAdd('cart', { medicineId, quantity, patientId }, CART, AT_ONCE),
  /** Zero takes the line out. */
  changeCartItem: (id: string, patientId: string, quantity: number) =>
    pharmacyChange('cartItem', id, { patientId, quantity }, CART, AT_ONCE),
  getCart: async (patientId: string, signal?: AbortSignal): Promise<Cart> =>
    expectRecord<Cart>(await apiClient.get(pharmacyAt('cart'), { patientId }, { ...AT_ONCE, signal })),
  billingCheckout: async (
    checkout: Checkout,
    options: { idempotencyKey?: string } = {},
  ): Promise<Fields & { invoiceGenerated?: boolean }> =>
    expectRecord(await movingStock(pharmacyAdd('checkout', checkout, INVOICES, { ...AT_ONCE, ...options }))),
  getBillingList: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('billing', query, signal, 'orders', 'billing', 'invoices'),
  getInvoice: (id: string, signal?: AbortSignal) =>
    pharmacyRecord('invoice', id, undefined, signal, 'invoice'),
  getInvoicePayers: async (id: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await readAsSent(pharmacyAt('invoicePayers', id), undefined, signal), 'payers'),
  updateInvoice: (id: string, changes: Fields) => pharmacyChange('invoice', id, changes, INVOICES, AT_ONCE),
  finalizeInvoice: (id: string) => pharmacyStep('finalizeInvoice', id, {}, INVOICES, AT_ONCE),
  payInvoice: (id: string, payment: { paymentMethod: string; notes?: string; amount?: number }) =>
    pharmacyStep('payInvoice', id, payment, INVOICES, AT_ONCE),
  refundInvoice: (id: string, reason?: string) =>
    pharmacyStep('refundInvoice', id, { ...(reason && { reason }) }, INVOICES, AT_ONCE),
  deleteInvoice: (id: string, reason: string): Promise<unknown> =>
    movingStock(
      apiClient.delete(`${pharmacyAt('invoice', id)}${queryOf({ reason })}`, {
        collection: INVOICES,
        itemId: id,
        ...AT_ONCE,
      }),
    ),

  getPayerSchemes: (signal?: AbortSignal) => pharmacyList('schemes', { limit: 100 }, signal, 'schemes'),
  createPayerScheme: (scheme: { name: string; code: string; defaultCoveragePercentage?: number }) =>
    pharmacyAdd('schemes', scheme, 'payer-schemes', AT_ONCE),
  getCoverageQuote: async (quote: {
    patientId: string;
    schemeIds: string[];
    items: { medicineId: string; quantity: number; unitPrice: number }[];
  }): Promise<Fields> => expectRecord(await apiClient.post(pharmacyAt('coverageQuote'), quote, AT_ONCE)),
  getEligibility: (patientId: string, schemeId: string, signal?: AbortSignal) =>
    pharmacyRecord('eligibility', schemeId, { patientId }, signal),

  getClaimBatches: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('claimBatches', query, signal, 'batches'),
  getRemittances: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('remittances', query, signal, 'remittances'),
  createClaimBatch: (
    batch: { schemeId: string; notes?: string },
    options: { idempotencyKey?: string } = {},
  ) => pharmacyAdd('claimBatches', batch, CLAIMS, { ...AT_ONCE, ...options }),
  getClaimBatch: (id: string, signal?: AbortSignal) =>
    pharmacyRecord('claimBatch', id, undefined, signal, 'batch'),
  submitClaimBatch: async (id: string): Promise<Fields> =>
    expectRecord(await pharmacyStep('submitClaimBatch', id, {}, CLAIMS, AT_ONCE), 'batch'),
  acknowledgeClaimBatch: async (id: string): Promise<Fields> =>
    expectRecord(await pharmacyStep('acknowledgeClaimBatch', id, {}, CLAIMS, AT_ONCE), 'batch'),
  createRemittance: (
    remittance: { claimBatchId: string; referenceNumber?: string; amount?: number; notes?: string },
    options: { idempotencyKey?: string } = {},
  ) => pharmacyAdd('remittances', remittance, REMITTANCES, { ...AT_ONCE, ...options }),
  getRemittance: (id: string, signal?: AbortSignal) =>
    pharmacyRecord('remittance', id, undefined, signal, 'remittance'),
  postRemittance: async (id: string): Promise<Fields> =>
    expectRecord(await pharmacyStep('postRemittance', id, {}, REMITTANCES, AT_ONCE), 'remittance'),
};
