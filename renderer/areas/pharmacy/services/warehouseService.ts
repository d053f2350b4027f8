/*
 * Reads and changes the store behind the pharmacy: its stock, and the requests, transfers and
 * returns that move goods between the two. Reads turn raw answers into two fixed shapes, so that
 * screens needn't know the alternative field names. Changes all go through `pharmacy.online`.
 * Decisions on existing records share one factory, which also announces other collections that the
 * step touches.
 */
import { emitDataChanged } from '#core/events/dataChanged';
import { asNumber, asText, type Fields, firstOf, idOf, type Page } from '#core/kit/answers';
import type { ReadQuery } from '#core/session/facilityReads';
import { pharmacy, pharmacyPage } from './pharmacyCalls';
import type { PharmacyRoute } from './pharmacyRoutes';
import { urgentFirst } from './urgentRequests';

/** One batch of a medicine in the store. */
export interface WarehouseStockItem {
  id: string;
  medicationName: string;
  category: string;
  /**
   * Zero where the answer gives no number, unlike the prices and the reorder level, which stay
   * undefined.
   */
  quantity: number;
  costPrice?: number;
  sellingPrice?: number;
  manufacturer: string;
  batchNumber: string;
  expiryDate: string;
  reorderLevel?: number;
  strengthValue?: number;
  strengthUnit: string;
  remarks: string;
}

/** A request, a transfer or a return between the store and the pharmacy. */
export interface WarehouseRecord {
  id: string;
  /** Its number, else the beginning of its identifier. */
  reference: string;
  /** Undefined where the server doesn't say. */
  itemCount?: number;
  /**
   * Raw entries as the server sent them; an empty list where it sent none, so `itemCount` is the
   * field to trust for the number.
   */
  items: Fields[];
  createdAt: string;
  /** When it was over; until then when it began. */
  completedAt: string;
  status: string;
  /** Only of requests: "stat", "urgent" or "routine". */
  urgency: string;
  /** Of an approved request, once something is on its way. */
  transferId: string;
  notes: string;
  /**
   * Taken from the record's own `type`, not from the route it was read by.
   */
  isReturn: boolean;
}

const STOCK = 'warehouse-stock';
const REQUESTS = 'warehouse-requests';
const TRANSFERS = 'warehouse-transfers';
const RETURNS = 'warehouse-returns';
/** What is received or sent back also changes the pharmacy's shelves. */
const SHELVES = ['stock-inventory', 'stock', STOCK];

/**
 * Where two names are given, the second is the fallback: an item with `stock: 12` and no
 * `quantity` gets a quantity of 12.
 */
const warehouseItemOf = (item: Fields): WarehouseStockItem => ({
  id: asText(firstOf(item.id, item._id)),
  medicationName: asText(item.medicationName),
  category: asText(item.category),
  quantity: asNumber(firstOf(item.quantity, item.stock)) ?? 0,
  costPrice: asNumber(firstOf(item.costPrice, item.purchasePrice)),
  sellingPrice: asNumber(item.sellingPrice),
  manufacturer: asText(item.manufacturer),
  batchNumber: asText(item.batchNumber),
  expiryDate: asText(item.expiryDate),
  reorderLevel: asNumber(item.reorderLevel),
  strengthValue: asNumber(item.strengthValue),
  strengthUnit: asText(item.strengthUnit),
  remarks: asText(item.remarks),
});

/**
 * One mapper for all the kinds, which differ mainly in the name of their number. A record without
 * any number and with the id `66f0c1a2b3` gets the reference `66f0c1a2`. An urgency of `STAT`
 * becomes `stat`, and a missing one `routine`.
 */
function warehouseRecordOf(record: Fields): WarehouseRecord {
  const { requestNumber, transferNumber, returnNumber, completedAt, createdAt, requestedAt } = record;
  // Kept undefined when there is no list, so that the count can fall back to the server's
  // `itemCount`. An empty list is a real answer and counts as 0.
  const items = Array.isArray(record.items) ? (record.items as Fields[]) : undefined;
  return {
    id: idOf(record),
    reference: asText(firstOf(requestNumber, transferNumber, returnNumber)) || idOf(record).slice(0, 8),
    itemCount: items?.length ?? asNumber(record.itemCount),
    items: items ?? [],
    createdAt: asText(firstOf(createdAt, requestedAt)),
    completedAt: asText(firstOf(completedAt, createdAt, requestedAt)),
    status: asText(record.status),
    urgency: asText(record.urgency).toLowerCase() || 'routine',
    transferId: asText(record.transferId),
    notes: asText(firstOf(record.notes, record.reason)),
    isReturn: record.type === 'return',
  };
}

/**
 * Maps rows one to one and drops none, so the server's `total` still holds.
 */
const recordsAt =
  (route: PharmacyRoute, ...names: string[]) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<WarehouseRecord>> => {
    const { rows, total } = await pharmacyPage(route, query, signal, ...names);
    return { rows: rows.map(warehouseRecordOf), total };
  };

/** A step that the server judges at once: two people may decide the same request. */
const stepAt =
  (route: PharmacyRoute, collection: string, ...alsoChanged: string[]) =>
  async (id: string): Promise<unknown> => {
    // A refusal throws here, so the event below is sent only for a step that went through.
    const answer = await pharmacy.online(route, [id], {}, { collection });
    // `collection` covers the record itself; this is for the others. Receiving a transfer, for
    // example, names the shelves as well.
    if (alsoChanged.length > 0) emitDataChanged(alsoChanged, 'update');
    return answer;
  };

/**
 * Kept apart from the service because `getWarehouseRequests` still has to sort what it returns.
 */
const requests = recordsAt('warehouseRequests', 'requests');

/** The store behind the pharmacy, and what goes to and fro between them. */
export const warehouseService = {
  getWarehouseStock: async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<WarehouseStockItem>> => {
    const { rows, total } = await pharmacyPage('warehouseStock', query, signal, 'stock');
    return { rows: rows.map(warehouseItemOf), total };
  },
  addWarehouseStock: (item: Fields) => pharmacy.online('addWarehouseStock', [], item, { collection: STOCK }),
  updateWarehouseStock: (id: string, changes: Fields) =>
    pharmacy.online('changeWarehouseStock', [id], changes, { collection: STOCK }),
  // Sends no body at all, whereas the steps above send an empty object.
  deleteWarehouseStock: (id: string): Promise<unknown> =>
    pharmacy.online('removeWarehouseStock', [id], undefined, { collection: STOCK }),

  getWarehouseRequests: async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<WarehouseRecord>> => {
    const page = await requests(query, signal);
    // Sorts within the page that was read, not across pages. Pending `stat` ranks 0, pending
    // `urgent` 1, the rest 2: routine, approved stat, pending urgent, pending stat becomes pending
    // stat, pending urgent, routine, approved stat.
    return { ...page, rows: urgentFirst(page.rows) };
  },
  createWarehouseRequest: (request: Fields) =>
    pharmacy.online('addWarehouseRequest', [], request, { collection: REQUESTS }),
  approveWarehouseRequest: stepAt('approveWarehouseRequest', REQUESTS, TRANSFERS),
  rejectWarehouseRequest: stepAt('rejectWarehouseRequest', REQUESTS),
  cancelWarehouseRequest: stepAt('cancelWarehouseRequest', REQUESTS),

  getWarehouseTransfers: recordsAt('warehouseTransfers', 'transfers'),
  createWarehouseTransfer: (transfer: Fields) =>
    pharmacy.online('addWarehouseTransfer', [], transfer, { collection: TRANSFERS }),
  approveWarehouseTransfer: stepAt('approveWarehouseTransfer', TRANSFERS),
  rejectWarehouseTransfer: stepAt('rejectWarehouseTransfer', TRANSFERS),
  receiveWarehouseTransfer: stepAt('receiveWarehouseTransfer', TRANSFERS, ...SHELVES),
  cancelWarehouseTransfer: stepAt('cancelWarehouseTransfer', TRANSFERS),

  getWarehouseReturns: recordsAt('warehouseReturns', 'returns'),
  // Announces only the return itself; the shelves are named once it is approved.
  createWarehouseReturn: (back: Fields) =>
    pharmacy.online('addWarehouseReturn', [], back, { collection: RETURNS }),
  approveWarehouseReturn: stepAt('approveWarehouseReturn', RETURNS, ...SHELVES),
  rejectWarehouseReturn: stepAt('rejectWarehouseReturn', RETURNS),

  getWarehouseHistory: recordsAt('warehouseHistory', 'history', 'transfers'),
};
