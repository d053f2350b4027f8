import { expectPage, type Fields, type Page } from '#core/kit/answers';
import { lisClient } from '#core/lab/lisClient';
import { labAt } from './labRoutes';
import type { LabQuery } from './labScope';

/** Something that the laboratory has in stock. No field is certain. */
export interface LabStockItem extends Fields {
  _id?: string;
  id?: string;
  inventoryName?: string;
  name?: string;
  stock?: number;
}

/** The laboratory's stock. */
export const labInventoryService = {
  listLabInventory: async (query?: LabQuery, signal?: AbortSignal): Promise<Page<LabStockItem>> =>
    expectPage<LabStockItem>(await lisClient.get(labAt('inventory'), query, { signal }), 'inventory'),
};
