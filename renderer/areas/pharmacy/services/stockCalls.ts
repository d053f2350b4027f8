import { apiClient } from '#core/http/apiClient';
import type { DecidedOn } from '#core/http/decisions';
import { asNumber, asText, expectRecord, type Fields, firstOf } from '#core/kit/answers';
import { queryOf } from '#core/kit/paths';
import type { ReadQuery } from '#core/session/facilityReads';
import {
  AT_ONCE,
  movingStock,
  pharmacyAdd,
  pharmacyChange,
  pharmacyList,
  pharmacyPage,
  pharmacyPageWithWaiting,
  pharmacyRecord,
  pharmacyStep,
} from './pharmacyCalls';
import { pharmacyAt } from './pharmacyRoutes';

/** One batch of a medicine on the shelf. No field is certain. */
export interface StockItem extends Fields {
  id?: string;
  _id?: string;
  medicineId?: string;
  medicineName?: string;
  drugName?: string;
  name?: string;
  drugCode?: string;
  barcode?: string;
  batchNumber?: string;
  expiryDate?: string;
  quantity?: number;
  quantityOnHand?: number;
  unit?: string;
  category?: string;
  location?: string;
}

export interface WriteOff {
  medicineId: string;
  batchNumber?: string;
  quantity: number;
  reason: string;
  unitPrice?: number;
  notes?: string;
  /** Of the second person, for this one write. */
  witnessToken?: string;
}

/** The second person who has signed in for one write. */
export interface Witness {
  witnessToken: string;
  witnessUserId?: string;
  witnessName?: string;
}

/** A batch as it stood in the books when somebody began to count it. */
export interface CountedStock {
  quantity: number;
  /** By which the list finds it: its code or name. */
  search: string;
}

const namesOf = (id: string) => [`${id}.quantity`, `${id}.quantityOnHand`];
const seenAt = (id: string, { quantity, search }: CountedStock): DecidedOn => ({
  read: pharmacyAt('stock') + queryOf({ search, limit: 100 }),
  facts: { 'in stock': [quantity, ...namesOf(id)] },
});
const countedAt = (id: string, next: unknown, counted: CountedStock): DecidedOn => ({
  ...seenAt(id, counted),
  done: { 'in stock': [asNumber(next), ...namesOf(id)] },
});

const STOCK = 'stock-inventory';
const stockNames = ['results', 'stocks', 'stock'];

/** What lies on the shelves of the pharmacy, and what is done with it. */
export const stockCalls = {
  getStockInventory: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage<StockItem>('stock', query, signal, ...stockNames),
  /** The same for whoever keeps the shelves: with what was added or changed here and waits to be sent. */
  getStockList: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPageWithWaiting<StockItem>('stock', STOCK, query, signal, ...stockNames),
  getInactiveStockInventory: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage<StockItem>('inactiveStock', query, signal, 'stockInventory'),
  getAllStock: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage<StockItem>('allStock', query, signal, ...stockNames),
  addStock: (item: StockItem) => pharmacyAdd('stock', item, STOCK),
  /**
   * A quantity that waited would undo what was handed out meanwhile, and so does one that was counted before: `counted`
   * is how many there were then.
   */
  updateStock: (id: string, changes: Fields, counted?: CountedStock) =>
    pharmacyChange('stockItem', id, changes, STOCK, {
      ...('quantity' in changes && AT_ONCE),
      ...(counted && { decidedOn: countedAt(id, changes.quantity, counted) }),
    }),
  deleteStockInventory: (id: string): Promise<unknown> =>
    apiClient.delete(pharmacyAt('stockItem', id), { collection: STOCK, itemId: id }),
  updateMedicineUom: (medicineId: string, units: Fields) =>
    pharmacyChange('medicineUnits', medicineId, units, 'medicines'),
  getMovements: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('movements', query, signal, 'movements'),
  getExpiryAlerts: (days: number, signal?: AbortSignal) =>
    pharmacyList<StockItem>('expiryAlerts', { days }, signal, 'alerts', 'batches'),
  getExpiringBatches: (days: number, signal?: AbortSignal) =>
    pharmacyList<StockItem>('expiringBatches', { days }, signal, 'batches'),
  getMedicineCategories: async (signal?: AbortSignal): Promise<string[]> =>
    (await pharmacyList<Fields | string[]>('categories', undefined, signal, 'categories'))
      .map(category =>
        typeof category === 'string'
          ? category
          : asText(
              firstOf(
                (category as Fields).name,
                (category as Fields).value,
                (category as Fields).label,
                (category as Fields).categoryName,
              ),
            ),
      )
      .filter(Boolean),
  createCategory: (name: string) => pharmacyAdd('categories', { name }, 'medicine-categories'),
  getMedicines: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyList('medicines', query, signal, 'medicines'),
  getDrugCatalogue: (query?: ReadQuery, signal?: AbortSignal) => pharmacyPage('catalogue', query, signal),
  /** `batch` is what it was decided on: a colleague may have written off the same tablets meanwhile. */
  createWriteOff: (writeOff: WriteOff, batch?: CountedStock & { id: string }) =>
    pharmacyAdd('writeOffs', writeOff, STOCK, {
      ...AT_ONCE,
      ...(batch && { decidedOn: seenAt(batch.id, batch) }),
    }),
  getWriteOffs: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('writeOffs', query, signal, 'writeOffs'),
  /** The password goes to the server and nowhere else; the token serves one write. */
  witnessVerify: async (email: string, password: string): Promise<Witness> => {
    const answer = await apiClient.post(pharmacyAt('witness'), { email, password }, AT_ONCE);
    const { witnessToken, token, accessToken, witnessUserId, witnessName } = expectRecord(answer);
    return {
      witnessToken: asText(firstOf(witnessToken, token, accessToken)),
      witnessUserId: asText(witnessUserId) || undefined,
      witnessName: asText(witnessName) || undefined,
    };
  },
  getColdChainLogs: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPageWithWaiting('coldChain', 'cold-chain-logs', query, signal, 'logs', 'readings'),
  createColdChainLog: (log: Fields) =>
    pharmacyAdd('coldChain', { ...log, recordedAt: new Date().toISOString() }, 'cold-chain-logs'),

  getControlledLogs: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('controlledLogs', query, signal, 'logs', 'records'),
  getControlledLogsDashboard: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyRecord('controlledDashboard', undefined, query, signal),
  createControlledLog: (entry: Fields) => {
    const writing = pharmacyAdd('controlledLogs', entry, 'controlled-logs', AT_ONCE);
    // What is handed out for an order leaves the shelf with its dispensing.
    return entry.orderId ? writing : movingStock(writing);
  },
  updateControlledLog: (id: string, changes: Fields) =>
    pharmacyChange('controlledLog', id, changes, 'controlled-logs', AT_ONCE),
  createControlledCount: async (count: Fields): Promise<Fields> =>
    expectRecord(await pharmacyAdd('controlledCounts', count, 'controlled-logs', AT_ONCE)),
  getCdDestructions: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('destructions', query, signal, 'destructions'),
  createCdDestruction: (destruction: Fields & { witnessToken: string }) =>
    movingStock(pharmacyAdd('destructions', destruction, 'controlled-logs', AT_ONCE)),
  generateRegulatoryReturn: (periodStart: string, periodEnd: string) =>
    pharmacyAdd('returns', { periodStart, periodEnd }, 'regulatory-returns', AT_ONCE),
  getRegulatoryReturns: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('returns', query, signal, 'returns'),
  getRegulatoryReturn: (id: string, signal?: AbortSignal) =>
    pharmacyRecord('return', id, undefined, signal, 'return'),

  getCompoundingFormulas: (signal?: AbortSignal) => pharmacyList('formulas', undefined, signal, 'formulas'),
  createCompoundingFormula: (formula: Fields) => pharmacyAdd('formulas', formula, 'compounding-formulas'),
  updateCompoundingFormula: (id: string, changes: Fields) =>
    pharmacyChange('formula', id, changes, 'compounding-formulas'),
  getCompoundingBatches: (status?: string, signal?: AbortSignal) =>
    pharmacyList('batches', { status }, signal, 'batches'),
  createCompoundingBatch: (batch: Fields) =>
    movingStock(pharmacyAdd('batches', batch, 'compounding-batches', AT_ONCE)),
  checkCompoundingBatch: (id: string, decision: string, notes: string) =>
    pharmacyStep('checkBatch', id, { decision, notes }, 'compounding-batches', AT_ONCE),

  getMedicationIssues: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('issues', query, signal, 'issues', 'medicationIssues'),
  createMedicationIssue: (issue: Fields) => pharmacyAdd('issues', issue, 'medication-issues'),
  updateMedicationIssue: (id: string, status: string, resolutionNotes?: string) =>
    pharmacyChange('issue', id, { status, ...(resolutionNotes && { resolutionNotes }) }, 'medication-issues'),
  getTasks: (query?: ReadQuery, signal?: AbortSignal) => pharmacyPage('tasks', query, signal, 'tasks'),
  createTask: (task: Fields) => pharmacyAdd('tasks', task, 'pharmacy-tasks'),
  completeTask: (id: string, notes?: string) =>
    pharmacyStep('completeTask', id, { ...(notes && { notes }) }, 'pharmacy-tasks', {
      localOnlyFields: { status: 'completed' },
    }),
  skipTask: (id: string, reason: string) =>
    pharmacyStep('skipTask', id, { reason }, 'pharmacy-tasks', { localOnlyFields: { status: 'skipped' } }),
};
