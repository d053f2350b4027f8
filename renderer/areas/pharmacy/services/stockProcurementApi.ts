import { emitDataChanged } from '#core/events/dataChanged';
import type { DecidedOn } from '#core/http/decisions';
import { readAllPages } from '#core/kit/allPages';
import {
  asNumber,
  asText,
  expectList,
  expectRecord,
  type Fields,
  isRecord,
  type Page,
} from '#core/kit/answers';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';
import {
  AT_ONCE,
  pharmacyAdd,
  pharmacyChange,
  pharmacyList,
  pharmacyPage,
  pharmacyPageWithWaiting,
  pharmacyRecord,
  pharmacyStep,
} from './pharmacyCalls';
import { pharmacyAt } from './pharmacyRoutes';

/** Somebody the pharmacy orders from. */
export interface Supplier extends Fields {
  id?: string;
  name?: string;
  contactName?: string;
  phone?: string;
  email?: string;
  address?: string;
  /** Seven days where it is missing. */
  leadTimeDays?: number;
  paymentTerms?: string;
  notes?: string;
}

export interface SupplierPerformance extends Fields {
  totalOrders?: number;
  totalReceipts?: number;
  /** Percent; missing without an order that had an expected day. */
  onTimeRate?: number;
  averageDeliveryDays?: number;
}

/** A medicine that runs out before the next delivery. */
export interface ReorderSuggestion extends Fields {
  drugCode?: string;
  medicineName?: string;
  onHand?: number;
  averageDailyUsage?: number;
  daysCover?: number;
  reorderPoint?: number;
  suggestedQuantity?: number;
  supplierId?: string;
  supplierName?: string;
  leadTimeDays?: number;
  abcClass?: string;
  venClass?: string;
}

export interface PurchaseOrderLine extends Fields {
  id?: string;
  drugCode?: string;
  medicineName?: string;
  quantityOrdered?: number;
  quantityReceived?: number;
  unitCost?: number;
}

export interface PurchaseOrder extends Fields {
  id?: string;
  orderNumber?: string;
  status?: string;
  supplierId?: string;
  supplier?: string;
  medicineName?: string;
  lines?: PurchaseOrderLine[];
  expectedDeliveryDate?: string;
  notes?: string;
}

/** Batches of a medicine that must not be given to anybody. */
export interface StockRecall extends Fields {
  id?: string;
  status?: string;
  drugCode?: string;
  medicineName?: string;
  reason?: string;
  batchNumbers?: string[];
  affectedBatches?: (string | { batchNumber?: string })[];
}

/** Somebody who got something of a recalled batch. */
export interface ExposedPatient extends Fields {
  patientName?: string;
  patientId?: string;
  batchNumber?: string;
  quantityDispensed?: number;
  dispensedAt?: string;
  orderId?: string;
  /** "immunization" for a dose from the vaccination stock. */
  source?: string;
}

const SUPPLIERS = 'suppliers';
const PURCHASES = 'purchase-orders';

/** One line of an order, and how much of it had come. */
export interface ReceivedLine {
  poLineId: string;
  medicineName: string;
  received: number;
}

const orderedAt = (id: string, lines: readonly PurchaseOrderLine[]): DecidedOn => ({
  read: pharmacyAt('purchaseOrder', id),
  facts: {
    lines: [lines.length, 'lines.length'],
    ...Object.fromEntries(
      // A medicine may stand in two lines.
      lines.map((line, at) => [
        `${at + 1}. ${line.medicineName} ordered`,
        [line.quantityOrdered, `lines.${line.id}.quantityOrdered`] as const,
      ]),
    ),
  },
});

const receivedAt = (poId: string, lines: readonly ReceivedLine[]): DecidedOn => ({
  read: pharmacyAt('purchaseOrder', poId),
  facts: Object.fromEntries(
    lines.map(({ poLineId, medicineName, received }) => [
      `${medicineName} received before`,
      [received, `lines.${poLineId}.quantityReceived`] as const,
    ]),
  ),
});

/** What the pharmacy orders from outside, and what has to leave its shelves. */
export const stockProcurementApi = {
  listSuppliers: (query?: ReadQuery, signal?: AbortSignal): Promise<Page<Supplier>> =>
    pharmacyPageWithWaiting<Supplier>('suppliers', SUPPLIERS, query, signal, 'suppliers'),
  /** For a choice: half of them would hide the one that is looked for. */
  allSuppliers: async (signal?: AbortSignal): Promise<Supplier[]> => {
    const read = (page: number, limit: number) => stockProcurementApi.listSuppliers({ page, limit }, signal);
    return (await readAllPages<Supplier>(read)).rows;
  },
  createSupplier: (supplier: Fields) => pharmacyAdd('suppliers', supplier, SUPPLIERS),
  updateSupplier: (id: string, changes: Fields) => pharmacyChange('supplier', id, changes, SUPPLIERS),
  deactivateSupplier: (id: string) => pharmacyStep('deactivateSupplier', id, {}, SUPPLIERS),
  getSupplierPerformance: (id: string, signal?: AbortSignal) =>
    pharmacyRecord<SupplierPerformance>('supplierPerformance', id, undefined, signal),

  getReorderSuggestions: async (safetyStockDays: number, signal?: AbortSignal) => {
    const answer = await readAsSent(pharmacyAt('reorderSuggestions'), { safetyStockDays }, signal);
    const meta = isRecord(answer) && isRecord(answer.meta) ? answer.meta : {};
    return {
      rows: expectList<ReorderSuggestion>(answer, 'suggestions'),
      forecast: asText(meta.aiInventoryNarrative),
    };
  },
  recalculateAbcClassification: async (days = 90) => {
    const answer = expectRecord(await pharmacyAdd('classification', { days }, 'stock-inventory', AT_ONCE));
    const classes = isRecord(answer.classes) ? answer.classes : {};
    return { updated: asNumber(answer.updated) ?? 0, classes: classes as Record<string, number> };
  },

  listPurchaseOrders: (query?: ReadQuery, signal?: AbortSignal): Promise<Page<PurchaseOrder>> =>
    pharmacyPage<PurchaseOrder>('purchaseOrders', query, signal, 'purchaseOrders', 'orders'),
  getPurchaseOrder: (id: string, signal?: AbortSignal) =>
    pharmacyRecord<PurchaseOrder>('purchaseOrder', id, undefined, signal, 'purchaseOrder'),
  createPurchaseOrder: (order: Fields) => pharmacyAdd('purchaseOrders', order, PURCHASES, AT_ONCE),
  updatePurchaseOrder: (id: string, order: Fields) =>
    pharmacyChange('purchaseOrder', id, order, PURCHASES, AT_ONCE),
  /** `known` is the order as the screen showed it: nobody agrees to more than they have read. */
  approvePurchaseOrder: (id: string, known?: PurchaseOrder) =>
    pharmacyStep('approvePurchaseOrder', id, {}, PURCHASES, {
      ...AT_ONCE,
      decidedOn: known?.lines && orderedAt(id, known.lines),
    }),
  cancelPurchaseOrder: (id: string, reason: string) =>
    pharmacyStep('cancelPurchaseOrder', id, { reason }, PURCHASES, AT_ONCE),
  rejectPurchaseOrder: (id: string, reason: string) =>
    pharmacyStep('rejectPurchaseOrder', id, { reason }, PURCHASES, AT_ONCE),
  resubmitPurchaseOrder: async (id: string, note?: string): Promise<PurchaseOrder> =>
    expectRecord(
      await pharmacyStep('resubmitPurchaseOrder', id, { ...(note && { note }) }, PURCHASES, AT_ONCE),
    ),
  /** `before` is how much had come of the order as somebody entered what came now. */
  receiveGoods: async (receipt: Fields, before: readonly ReceivedLine[] = []): Promise<unknown> => {
    const poId = asText(receipt.poId);
    const answer = await pharmacyAdd('goodsReceipts', receipt, 'stock-inventory', {
      ...AT_ONCE,
      ...(poId && before.length > 0 && { decidedOn: receivedAt(poId, before) }),
    });
    emitDataChanged(['stock', 'prescriptions', PURCHASES], 'update');
    return answer;
  },

  listRecalls: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyList<StockRecall>('recalls', query, signal, 'recalls'),
  raiseRecall: (recall: Fields) => pharmacyAdd('recalls', recall, 'stock-inventory', AT_ONCE),
  getRecallExposure: async (id: string, signal?: AbortSignal) => {
    const answer = await readAsSent(pharmacyAt('recallExposure', id), undefined, signal);
    return { exposedPatients: expectList<ExposedPatient>(answer, 'exposedPatients') };
  },
};
