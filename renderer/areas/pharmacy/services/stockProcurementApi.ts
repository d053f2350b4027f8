/*
 * Turns calls from the pharmacy's purchasing screens into requests through the shared `pharmacy`
 * helper, and shapes some answers on the way back. It covers suppliers, reorder suggestions,
 * purchase orders, deliveries and recalls. Supplier changes go through `pharmacy.write`, while
 * changes to orders, deliveries and recalls go through `pharmacy.online`. Approving an order and
 * booking a delivery can also carry a `decidedOn`, built here from what the screen showed. Nothing
 * is stored between calls; screens elsewhere learn of a change from the collection named with the
 * call, and after a delivery from an extra event too.
 */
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
import { day, figure, flag, many, person, type RecordBy, recordReader, text } from '#core/kit/records';
import type { ReadQuery } from '#core/session/facilityReads';
import {
  pharmacy,
  pharmacyList,
  pharmacyPage,
  pharmacyPageWithWaiting,
  pharmacyRecord,
} from './pharmacyCalls';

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
  /**
   * `receivedAt` points at this field by name, so renaming it here means changing that path too.
   */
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
  /**
   * May be missing: `approvePurchaseOrder` then sends no `decidedOn`. An empty list still sends
   * one, stating that there are 0 lines.
   */
  lines?: PurchaseOrderLine[];
  expectedDeliveryDate?: string;
  notes?: string;
}

/**
 * The keys are what screens read, and the strings are field names in the answer: `quantity` comes
 * from `quantityReceived`, `isDamaged` from `damaged`. It has to stand above `goodsReceipt`, which
 * uses it while the module loads.
 */
const receivedBatch = recordReader('line', {
  medicineName: text('medicineName', 'drugCode'),
  batchNumber: text('batchNumber'),
  expiryDate: day('expiryDate'),
  quantity: figure('quantityReceived'),
  isDamaged: flag('damaged'),
  damageNotes: text('damageNotes'),
});

/**
 * `GoodsReceipt` is derived from this reader, so a field added or renamed here changes the type
 * for all its users.
 */
const goodsReceipt = recordReader(
  'receipt',
  {
    orderNumber: text('orderNumber'),
    supplier: text('supplier', 'supplierName'),
    lines: many(receivedBatch, 'lines'),
    notes: text('notes'),
    receivedBy: person('receivedByName', 'receivedBy'),
    receivedAt: text('receivedAt', 'createdAt'),
  },
  'goodsReceipts',
);
/** One delivery, with or without an order. */
export type GoodsReceipt = RecordBy<typeof goodsReceipt>;

/** Batches of a medicine that must not be given to anybody. */
export interface StockRecall extends Fields {
  id?: string;
  status?: string;
  drugCode?: string;
  medicineName?: string;
  reason?: string;
  batchNumbers?: string[];
  /**
   * An entry is either the bare batch number or an object that may hold one, so readers have to
   * tell the two apart.
   */
  affectedBatches?: (string | { batchNumber?: string })[];
}

/** Somebody who got something of a recalled batch. */
export interface ExposedPatient extends Fields {
  patientName?: string;
  patientId?: string;
  phoneNumber?: string;
  phoneCountryCode?: string;
  batchNumber?: string;
  quantityDispensed?: number;
  dispensedAt?: string;
  orderId?: string;
  /** "immunization" for a dose from the vaccination stock. */
  source?: string;
  /** Prepared for them, and not collected yet. */
  isWaiting?: boolean;
}

/**
 * Supplier writes and `listSuppliers` both pass this name. They must agree, or the list would look
 * for waiting suppliers under another collection.
 */
const SUPPLIERS = 'suppliers';
const PURCHASES = 'purchase-orders';

/** One line of an order, and how much of it had come. */
export interface ReceivedLine {
  /**
   * Becomes part of the path in `receivedAt`, so it has to be the identifier of the order's line,
   * not the medicine's code.
   */
  poLineId: string;
  medicineName: string;
  received: number;
}

/**
 * Each fact pairs the value the screen showed with the path where the order holds it now. Lines of
 * 100 and 50 Amoxicillin with ids `a` and `b` give `lines: [2, 'lines.length']`, `1. Amoxicillin
 * ordered: [100, 'lines.a.quantityOrdered']` and `2. Amoxicillin ordered: [50,
 * 'lines.b.quantityOrdered']`. Without the number in front, the second label would overwrite the
 * first in `Object.fromEntries`. The count covers lines added since, which have no fact of their
 * own.
 */
const orderedAt = (id: string, lines: readonly PurchaseOrderLine[]): DecidedOn => ({
  read: pharmacy.addressOf('purchaseOrder', [id]),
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

/**
 * The counterpart for a delivery: it states how much had come before, not what comes now. With 40
 * Paracetamol already received on line `p1`, the fact is `Paracetamol received before: [40,
 * 'lines.p1.quantityReceived']`.
 */
const receivedAt = (poId: string, lines: readonly ReceivedLine[]): DecidedOn => ({
  read: pharmacy.addressOf('purchaseOrder', [poId]),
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
    // Every page is read with the caller's `signal`, so one abort reaches whichever page is under
    // way.
    const read = (page: number, limit: number) => stockProcurementApi.listSuppliers({ page, limit }, signal);
    return (await readAllPages<Supplier>(read)).rows;
  },
  createSupplier: (supplier: Fields) =>
    pharmacy.write('addSupplier', [], supplier, { collection: SUPPLIERS }),
  updateSupplier: (id: string, changes: Fields) =>
    pharmacy.write('changeSupplier', [id], changes, { collection: SUPPLIERS }),
  deactivateSupplier: (id: string) =>
    pharmacy.write('deactivateSupplier', [id], {}, { collection: SUPPLIERS }),
  getSupplierPerformance: (id: string, signal?: AbortSignal) =>
    pharmacyRecord<SupplierPerformance>('supplierPerformance', id, undefined, signal),

  getReorderSuggestions: async (safetyStockDays: number, signal?: AbortSignal) => {
    const answer = await pharmacy.read('reorderSuggestions', [], { safetyStockDays }, signal);
    // `meta` is optional. The empty object keeps the next lines from reading a property of
    // undefined, so suggestions still arrive without a forecast.
    const meta = isRecord(answer) && isRecord(answer.meta) ? answer.meta : {};
    return {
      rows: expectList<ReorderSuggestion>(answer, 'suggestions'),
      forecast: asText(meta.aiInventoryNarrative),
    };
  },
  recalculateAbcClassification: async (days = 90) => {
    const answer = expectRecord(
      await pharmacy.online('classify', [], { days }, { collection: 'stock-inventory' }),
    );
    // A missing breakdown becomes an empty object, so callers can look up a class without a check.
    // The cast below exists for the compiler only; the values are passed on as they came.
    const classes = isRecord(answer.classes) ? answer.classes : {};
    return { updated: asNumber(answer.updated) ?? 0, classes: classes as Record<string, number> };
  },

  listPurchaseOrders: (query?: ReadQuery, signal?: AbortSignal): Promise<Page<PurchaseOrder>> =>
    pharmacyPage<PurchaseOrder>('purchaseOrders', query, signal, 'purchaseOrders', 'orders'),
  // Reads the same route that `orderedAt` and `receivedAt` name in `read`, so a change of that
  // route concerns all three.
  getPurchaseOrder: (id: string, signal?: AbortSignal) =>
    pharmacyRecord<PurchaseOrder>('purchaseOrder', id, undefined, signal, 'purchaseOrder'),
  createPurchaseOrder: (order: Fields) =>
    pharmacy.online('addPurchaseOrder', [], order, { collection: PURCHASES }),
  updatePurchaseOrder: (id: string, order: Fields) =>
    pharmacy.online('changePurchaseOrder', [id], order, { collection: PURCHASES }),
  /** `known` is the order as the screen showed it: nobody agrees to more than they have read. */
  approvePurchaseOrder: (id: string, known?: PurchaseOrder) =>
    pharmacy.online(
      'approvePurchaseOrder',
      [id],
      {},
      { collection: PURCHASES, decidedOn: known?.lines && orderedAt(id, known.lines) },
    ),
  cancelPurchaseOrder: (id: string, reason: string) =>
    pharmacy.online('cancelPurchaseOrder', [id], { reason }, { collection: PURCHASES }),
  rejectPurchaseOrder: (id: string, reason: string) =>
    pharmacy.online('rejectPurchaseOrder', [id], { reason }, { collection: PURCHASES }),
  // An empty or absent `note` is left out of the body altogether, rather than sent as an empty
  // text.
  resubmitPurchaseOrder: async (id: string, note?: string): Promise<PurchaseOrder> =>
    expectRecord(
      await pharmacy.online(
        'resubmitPurchaseOrder',
        [id],
        { ...(note && { note }) },
        { collection: PURCHASES },
      ),
    ),
  // Goes through the `goodsReceipt` reader instead of `pharmacyPage`, because the rows need their
  // fields renamed as described there.
  listGoodsReceipts: async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<GoodsReceipt>> =>
    goodsReceipt.page(await pharmacy.read('goodsReceipts', [], query, signal)),
  /** `before` is how much had come of the order as somebody entered what came now. */
  receiveGoods: async (receipt: Fields, before: readonly ReceivedLine[] = []): Promise<unknown> => {
    // Empty for a delivery without an order. There is then nothing to compare with, and
    // `decidedOn` is left out, as it is when `before` is empty.
    const poId = asText(receipt.poId);
    const answer = await pharmacy.online('receiveGoods', [], receipt, {
      collection: 'stock-inventory',
      ...(poId && before.length > 0 && { decidedOn: receivedAt(poId, before) }),
    });
    // Reached only once the server has accepted the delivery, since a failed call throws above. It
    // names what changes beyond the call's own `stock-inventory`, including the order that the
    // goods belong to.
    emitDataChanged(['stock', 'prescriptions', PURCHASES], 'update');
    return answer;
  },

  listRecalls: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyList<StockRecall>('recalls', query, signal, 'recalls'),
  // Filed under `stock-inventory`, like a delivery, because a recall concerns what is on the
  // shelves.
  raiseRecall: (recall: Fields) =>
    pharmacy.online('raiseRecall', [], recall, { collection: 'stock-inventory' }),
  getRecallExposure: async (id: string, signal?: AbortSignal) => {
    const answer = await pharmacy.read('recallExposure', [id], undefined, signal);
    return { exposedPatients: expectList<ExposedPatient>(answer, 'exposedPatients') };
  },
};
