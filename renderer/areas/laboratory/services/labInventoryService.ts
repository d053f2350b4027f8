/*
 * Reads and changes the laboratory's stock through the named routes of `laboratory`, and brings
 * the answers into pages, records and totals. Callers name a route and its ids, and the addresses
 * stay out of sight here. Writes hand back the raw answer, so whoever needs the saved item must
 * look into it or read again.
 */
import { expectList, expectPage, expectRecord, type Fields, numberOf, type Page } from '#core/kit/answers';
import { getLaboratoryScope } from '#core/session/requestScope';
import { laboratory } from './labCalls';
import type { LabQuery } from './labScope';

/** Something that the laboratory has in stock. No field is certain. */
export interface LabStockItem extends Fields {
  _id?: string;
  id?: string;
  inventoryName?: string;
  name?: string;
  stock?: number;
  batchNumber?: string;
  price?: number;
  category?: string;
  /**
   * May be null as well as absent, matching `StockChanges`, where null takes a department back.
   */
  departmentId?: string | null;
  status?: string;
  expiryDate?: string;
}

export interface NewStockItem {
  inventoryName: string;
  category: string;
  departmentId?: string;
  expiryDate?: string;
  stock: number;
  price: number;
}

/** Only what differs; `null` takes something back. */
export type StockChanges = { [Name in keyof NewStockItem]?: NewStockItem[Name] | null };

export interface LabInventorySummary {
  total: number;
  low: number;
  expired: number;
  totalValue: number;
}

/** One change of an item's stock. */
export interface LabStockMovement extends Fields {
  id?: string;
  /** "stock_in", "stock_out"; anything else is an adjustment. */
  type?: string;
  quantity?: number;
  reason?: string;
  createdAt?: string;
  /**
   * The stock after this movement, where the server tells it; nothing here computes it from
   * `quantity`.
   */
  balanceAfter?: number;
}

/** The laboratory's stock. */
export const labInventoryService = {
  listLabInventory: async (query?: LabQuery, signal?: AbortSignal): Promise<Page<LabStockItem>> =>
    expectPage<LabStockItem>(
      await laboratory.read('listLabInventory', [], query, signal),
      'lab-inventory',
      'inventory',
    ),
  getLabInventoryItem: async (id: string): Promise<LabStockItem> =>
    expectRecord<LabStockItem>(await laboratory.read('getLabInventoryItem', [id]), 'item'),
  // Each total is looked up under several names, in order: an answer with `lowStock: 4` and no
  // `lowStockCount` gives `low` as 4.
  getLabInventorySummary: async (query?: LabQuery, signal?: AbortSignal): Promise<LabInventorySummary> => {
    const found = expectRecord(await laboratory.read('getLabInventorySummary', [], query, signal));
    return {
      total: numberOf(found.totalItems, found.total),
      low: numberOf(found.lowStockCount, found.lowStock, found.low),
      expired: numberOf(found.expiredCount, found.expired),
      totalValue: numberOf(found.totalValue, found.totalCost),
    };
  },
  // The scope goes into the local fields and not into the body that is sent. Spreading it makes a
  // fresh object, and an empty one if there is no scope.
  createLabInventoryItem: (item: NewStockItem): Promise<unknown> =>
    laboratory.write('createLabInventoryItem', [], item, { localOnlyFields: { ...getLaboratoryScope() } }),
  updateLabInventoryItem: (id: string, changes: StockChanges): Promise<unknown> =>
    laboratory.write('updateLabInventoryItem', [id], changes),
  // `_noMerge` keeps what still waits on this device out of the list, so it shows movements that
  // the server has answered with.
  getStockMovements: async (id: string, signal?: AbortSignal): Promise<LabStockMovement[]> =>
    expectList<LabStockMovement>(
      await laboratory.read('getStockMovements', [id], { _noMerge: true }, signal),
      'movements',
    ),
};
