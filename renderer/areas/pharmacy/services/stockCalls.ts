/*
 * Carries the reads and writes for shelves, write-offs, cold chain, controlled medicines,
 * compounding, issues and tasks. Reads go through the page, list and record helpers, which are
 * told under which names the rows may lie. Writes that may wait on the device use
 * `pharmacy.write`, the others `pharmacy.online`; the collection named with a write ties it to the
 * lists that show it. Changes of a counted quantity and write-offs can also carry the figure they
 * were decided on, built by `seenAt` and `countedAt`. A witnessed write needs `witnessVerify`
 * first, for its token.
 */
import type { DecidedOn } from '#core/http/decisions';
import { asNumber, asText, expectRecord, type Fields, firstOf } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { queryOf } from '#core/kit/paths';
import type { ReadQuery } from '#core/session/facilityReads';
import {
  movingStock,
  pharmacy,
  pharmacyList,
  pharmacyPage,
  pharmacyPageWithWaiting,
  pharmacyRecord,
} from './pharmacyCalls';

/** One batch of a medicine on the shelf. No field is certain. */
export interface StockItem extends Fields {
  /**
   * A row may carry its id as `id` or `_id` and its amount as `quantity` or `quantityOnHand`, so
   * whoever reads one must be ready for either.
   */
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

/**
 * Both spellings of the amount are named, because a row may use either of them.
 */
const namesOf = (id: string) => [`${id}.quantity`, `${id}.quantityOnHand`];
/**
 * Names the read that shows the batch and the amount seen there. For batch `b1` with 40 counted,
 * the fact is 40 under `b1.quantity` or `b1.quantityOnHand`. The read asks for 100 rows at most,
 * so `search` has to be narrow enough to bring the batch among them.
 */
const seenAt = (id: string, { quantity, search }: CountedStock): DecidedOn => ({
  read: pharmacy.addressOf('stock') + queryOf({ search, limit: 100 }),
  facts: { 'in stock': [quantity, ...namesOf(id)] },
});
/**
 * Adds to the old amount the one that the write leads to: a correction from 40 to 37 has 40 in
 * `facts` and 37 in `done`. `counted` therefore belongs to changes that hold a `quantity`.
 */
const countedAt = (id: string, next: unknown, counted: CountedStock): DecidedOn => ({
  ...seenAt(id, counted),
  done: { 'in stock': [asNumber(next), ...namesOf(id)] },
});

/**
 * `getStockList` looks for waiting changes under this same name, so a stock write filed under
 * another would be missing from it while it waits.
 */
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
  addStock: (item: StockItem) => pharmacy.write('addStock', [], item, { collection: STOCK }),
  /**
   * A quantity that waited would undo what was handed out meanwhile, and so does one that was counted before: `counted`
   * is how many there were then.
   */
  updateStock: (id: string, changes: Fields, counted?: CountedStock) =>
    pharmacy.write('changeStock', [id], changes, {
      collection: STOCK,
      noOffline: 'quantity' in changes,
      ...(counted && { decidedOn: countedAt(id, changes.quantity, counted) }),
    }),
  deleteStockInventory: (id: string): Promise<unknown> =>
    pharmacy.write('removeStock', [id], undefined, { collection: STOCK }),
  // Takes the id of a medicine and not of a batch, and is filed under `medicines` accordingly.
  updateMedicineUom: (medicineId: string, units: Fields) =>
    pharmacy.write('changeMedicineUnits', [medicineId], units, { collection: 'medicines' }),
  getMovements: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('movements', query, signal, 'movements'),
  getExpiryAlerts: (days: number, signal?: AbortSignal) =>
    pharmacyList<StockItem>('expiryAlerts', { days }, signal, 'alerts', 'batches'),
  getExpiringBatches: (days: number, signal?: AbortSignal) =>
    pharmacyList<StockItem>('expiringBatches', { days }, signal, 'batches'),
  // Categories come as plain texts or as records with the name in one of four fields. `'Syrups'`,
  // `{ value: 'Gels' }` and `{}` give `Syrups` and `Gels`; the nameless one is dropped, as it
  // would make an empty choice.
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
  createCategory: (name: string) =>
    pharmacy.write('addCategory', [], { name }, { collection: 'medicine-categories' }),
  getMedicines: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyList('medicines', query, signal, 'medicines'),
  getDrugCatalogue: (query?: ReadQuery, signal?: AbortSignal) => pharmacyPage('catalogue', query, signal),
  /** `batch` is what it was decided on: a colleague may have written off the same tablets meanwhile. */
  createWriteOff: (writeOff: WriteOff, batch?: CountedStock & { id: string }) =>
    pharmacy.online('writeOff', [], writeOff, {
      collection: STOCK,
      ...(batch && { decidedOn: seenAt(batch.id, batch) }),
    }),
  getWriteOffs: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('writeOffs', query, signal, 'writeOffs'),
  /** The password goes to the server and nowhere else; the token serves one write. */
  witnessVerify: async (email: string, password: string): Promise<Witness> => {
    const answer = await pharmacy.online('witness', [], { email, password });
    // The token may come under three names, tried in this order. An empty id or name of the
    // witness becomes undefined, so that callers need to test for one kind of absence only.
    const { witnessToken, token, accessToken, witnessUserId, witnessName } = expectRecord(answer);
    return {
      witnessToken: asText(firstOf(witnessToken, token, accessToken)),
      witnessUserId: asText(witnessUserId) || undefined,
      witnessName: asText(witnessName) || undefined,
    };
  },
  getColdChainLogs: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPageWithWaiting('coldChain', 'cold-chain-logs', query, signal, 'logs', 'readings'),
  // The time is taken when the reading is entered, so one that waits on the device keeps its own
  // hour and not that of its sending. Standing after the spread, it replaces any `recordedAt` in
  // `log`.
  createColdChainLog: (log: Fields) =>
    pharmacy.write(
      'addColdChainLog',
      [],
      { ...log, recordedAt: timeNow().toISOString() },
      { collection: 'cold-chain-logs' },
    ),

  getControlledLogs: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('controlledLogs', query, signal, 'logs', 'records'),
  getControlledLogsDashboard: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyRecord('controlledDashboard', undefined, query, signal),
  // An entry with an `orderId` returns the plain write; one without, or with an empty one, passes
  // through `movingStock`, since no dispensing accounts for it.
  createControlledLog: (entry: Fields) => {
    const writing = pharmacy.online('addControlledLog', [], entry, { collection: 'controlled-logs' });
    // What is handed out for an order leaves the shelf with its dispensing.
    return entry.orderId ? writing : movingStock(writing);
  },
  updateControlledLog: (id: string, changes: Fields) =>
    pharmacy.online('changeControlledLog', [id], changes, { collection: 'controlled-logs' }),
  createControlledCount: async (count: Fields): Promise<Fields> =>
    expectRecord(await pharmacy.online('countControlled', [], count, { collection: 'controlled-logs' })),
  getCdDestructions: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('destructions', query, signal, 'destructions'),
  // The type demands a token, so `witnessVerify` comes first, and again for each further
  // destruction, as a token serves one write. It is filed under the controlled logs although it
  // takes from the shelf, hence `movingStock`.
  createCdDestruction: (destruction: Fields & { witnessToken: string }) =>
    movingStock(pharmacy.online('addDestruction', [], destruction, { collection: 'controlled-logs' })),
  generateRegulatoryReturn: (periodStart: string, periodEnd: string) =>
    pharmacy.online('makeReturn', [], { periodStart, periodEnd }, { collection: 'regulatory-returns' }),
  getRegulatoryReturns: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('returns', query, signal, 'returns'),
  getRegulatoryReturn: (id: string, signal?: AbortSignal) =>
    pharmacyRecord('return', id, undefined, signal, 'return'),

  getCompoundingFormulas: (signal?: AbortSignal) => pharmacyList('formulas', undefined, signal, 'formulas'),
  createCompoundingFormula: (formula: Fields) =>
    pharmacy.write('addFormula', [], formula, { collection: 'compounding-formulas' }),
  updateCompoundingFormula: (id: string, changes: Fields) =>
    pharmacy.write('changeFormula', [id], changes, { collection: 'compounding-formulas' }),
  getCompoundingBatches: (status?: string, signal?: AbortSignal) =>
    pharmacyList('batches', { status }, signal, 'batches'),
  // Making a batch alters the shelves, unlike writing a formula, so it goes through
  // `pharmacy.online` and `movingStock`. Checking the batch afterwards does without the latter.
  createCompoundingBatch: (batch: Fields) =>
    movingStock(pharmacy.online('addBatch', [], batch, { collection: 'compounding-batches' })),
  checkCompoundingBatch: (id: string, decision: string, notes: string) =>
    pharmacy.online('checkBatch', [id], { decision, notes }, { collection: 'compounding-batches' }),

  getMedicationIssues: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('issues', query, signal, 'issues', 'medicationIssues'),
  createMedicationIssue: (issue: Fields) =>
    pharmacy.write('addIssue', [], issue, { collection: 'medication-issues' }),
  // Empty notes are left out of the body altogether, not sent as an empty text.
  updateMedicationIssue: (id: string, status: string, resolutionNotes?: string) =>
    pharmacy.write(
      'changeIssue',
      [id],
      { status, ...(resolutionNotes && { resolutionNotes }) },
      { collection: 'medication-issues' },
    ),
  getTasks: (query?: ReadQuery, signal?: AbortSignal) => pharmacyPage('tasks', query, signal, 'tasks'),
  createTask: (task: Fields) => pharmacy.write('addTask', [], task, { collection: 'pharmacy-tasks' }),
  // The body holds no status, as the call itself says what happens. `completed` is only what this
  // device shows while the write waits.
  completeTask: (id: string, notes?: string) =>
    pharmacy.write(
      'completeTask',
      [id],
      { ...(notes && { notes }) },
      { collection: 'pharmacy-tasks', localOnlyFields: { status: 'completed' } },
    ),
  // Works like `completeTask`, except that the reason is required and is sent even when empty.
  skipTask: (id: string, reason: string) =>
    pharmacy.write(
      'skipTask',
      [id],
      { reason },
      { collection: 'pharmacy-tasks', localOnlyFields: { status: 'skipped' } },
    ),
};
