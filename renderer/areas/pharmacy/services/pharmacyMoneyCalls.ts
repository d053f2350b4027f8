/*
 * Gathers the requests for the cart, checkout, invoices, payer schemes, claim batches and
 * remittances. Changes mostly go through `pharmacy.online` with a route name, the ids for its
 * address, a body and the collection they touch, while reads go through the shared page, list and
 * record helpers. Where an answer wraps its record or list, the call names the key, so that
 * callers get the content itself. Checkout and deletion of an invoice also pass through
 * `movingStock`, as both concern stock besides money.
 */
import { apiClient } from '#core/http/apiClient';
import { expectList, expectRecord, type Fields } from '#core/kit/answers';
import { queryOf } from '#core/kit/paths';
import type { ReadQuery } from '#core/session/facilityReads';
import { movingStock, pharmacy, pharmacyList, pharmacyPage, pharmacyRecord } from './pharmacyCalls';

/**
 * All parts are optional, so a screen has to cope with a cart that has no items or totals.
 */
export interface Cart {
  items?: Fields[];
  subtotal?: number;
  totalDiscount?: number;
  total?: number;
}

/**
 * Sent to the server as it stands; the two percentages are not checked or applied here.
 */
export interface Checkout {
  patientId: string;
  paymentMethod: string;
  notes?: string;
  taxPercentage?: number;
  discountPercentage?: number;
  saveAsDraft?: boolean;
}

/**
 * These names go along as the `collection` of a change. Calls that touch the same records must
 * share one name, which is why they are constants.
 */
const CART = 'pharmacy-cart';
const INVOICES = 'pharmacy-invoices';
const CLAIMS = 'claim-batches';
const REMITTANCES = 'remittances';

/** The pharmacy's own sales, payers and claims. All that concerns money needs the server's word at once. */
export const pharmacyMoneyCalls = {
  addToCart: (medicineId: string, quantity: number, patientId: string) =>
    pharmacy.online('addToCart', [], { medicineId, quantity, patientId }, { collection: CART }),
  /** Zero takes the line out. */
  changeCartItem: (id: string, patientId: string, quantity: number) =>
    pharmacy.online('changeCartItem', [id], { patientId, quantity }, { collection: CART }),
  // Reads through `apiClient` itself in order to set `noOffline`. A cart belongs to a patient, so
  // the patient's id is needed here as in the calls that change it.
  getCart: async (patientId: string, signal?: AbortSignal): Promise<Cart> =>
    expectRecord<Cart>(
      await apiClient.get(pharmacy.addressOf('cart'), { patientId }, { noOffline: true, signal }),
    ),
  // A caller that repeats a checkout after an unclear failure should pass the same
  // `idempotencyKey` again, so that the server can tell the repeat from a second sale.
  billingCheckout: async (
    checkout: Checkout,
    options: { idempotencyKey?: string } = {},
  ): Promise<Fields & { invoiceGenerated?: boolean }> =>
    expectRecord(
      await movingStock(pharmacy.online('checkout', [], checkout, { collection: INVOICES, ...options })),
    ),
  getBillingList: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('billing', query, signal, 'orders', 'billing', 'invoices'),
  getInvoice: (id: string, signal?: AbortSignal) =>
    pharmacyRecord('invoice', id, undefined, signal, 'invoice'),
  // Unlike `getInvoice`, this gives a list, taken from under "payers".
  getInvoicePayers: async (id: string, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await pharmacy.read('invoicePayers', [id], undefined, signal), 'payers'),
  updateInvoice: (id: string, changes: Fields) =>
    pharmacy.online('changeInvoice', [id], changes, { collection: INVOICES }),
  finalizeInvoice: (id: string) => pharmacy.online('finalizeInvoice', [id], {}, { collection: INVOICES }),
  payInvoice: (id: string, payment: { paymentMethod: string; notes?: string; amount?: number }) =>
    pharmacy.online('payInvoice', [id], payment, { collection: INVOICES }),
  // An empty or missing reason is left out altogether, so the body is then `{}` and not a blank
  // reason.
  refundInvoice: (id: string, reason?: string) =>
    pharmacy.online('refundInvoice', [id], { ...(reason && { reason }) }, { collection: INVOICES }),
  // The reason travels in the query string, because this call passes an address and options but no
  // body. `itemId` names the invoice within its collection.
  deleteInvoice: (id: string, reason: string): Promise<unknown> =>
    movingStock(
      apiClient.delete(`${pharmacy.addressOf('deleteInvoice', [id])}${queryOf({ reason })}`, {
        collection: INVOICES,
        itemId: id,
        noOffline: true,
      }),
    ),

  // Asks for up to 100 schemes in one request and does not go on to a further page.
  getPayerSchemes: (signal?: AbortSignal) => pharmacyList('schemes', { limit: 100 }, signal, 'schemes'),
  createPayerScheme: (scheme: { name: string; code: string; defaultCoveragePercentage?: number }) =>
    pharmacy.online('addScheme', [], scheme, { collection: 'payer-schemes' }),
  // Names no collection, unlike the calls that create or change something. The unit prices come
  // from the caller.
  getCoverageQuote: async (quote: {
    patientId: string;
    schemeIds: string[];
    items: { medicineId: string; quantity: number; unitPrice: number }[];
  }): Promise<Fields> => expectRecord(await pharmacy.online('quoteCoverage', [], quote)),
  // The scheme's id goes into the address and the patient into the query; swapping the two
  // arguments would still compile, since both are strings.
  getEligibility: (patientId: string, schemeId: string, signal?: AbortSignal) =>
    pharmacyRecord('eligibility', schemeId, { patientId }, signal),

  getClaimBatches: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('claimBatches', query, signal, 'batches'),
  getRemittances: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('remittances', query, signal, 'remittances'),
  // The answer is handed on as it came, whereas submitting and acknowledging unwrap "batch".
  createClaimBatch: (
    batch: { schemeId: string; notes?: string },
    options: { idempotencyKey?: string } = {},
  ) => pharmacy.online('addClaimBatch', [], batch, { collection: CLAIMS, ...options }),
  getClaimBatch: (id: string, signal?: AbortSignal) =>
    pharmacyRecord('claimBatch', id, undefined, signal, 'batch'),
  // Gives the batch in the same form as `getClaimBatch`, so a screen can put the result in place
  // of the one it shows.
  submitClaimBatch: async (id: string): Promise<Fields> =>
    expectRecord(await pharmacy.online('submitClaimBatch', [id], {}, { collection: CLAIMS }), 'batch'),
  acknowledgeClaimBatch: async (id: string): Promise<Fields> =>
    expectRecord(await pharmacy.online('acknowledgeClaimBatch', [id], {}, { collection: CLAIMS }), 'batch'),
  createRemittance: (
    remittance: { claimBatchId: string; referenceNumber?: string; amount?: number; notes?: string },
    options: { idempotencyKey?: string } = {},
  ) => pharmacy.online('addRemittance', [], remittance, { collection: REMITTANCES, ...options }),
  getRemittance: (id: string, signal?: AbortSignal) =>
    pharmacyRecord('remittance', id, undefined, signal, 'remittance'),
  // Works on a remittance that exists already, so it needs the id that followed from
  // `createRemittance`.
  postRemittance: async (id: string): Promise<Fields> =>
    expectRecord(
      await pharmacy.online('postRemittance', [id], {}, { collection: REMITTANCES }),
      'remittance',
    ),
};
