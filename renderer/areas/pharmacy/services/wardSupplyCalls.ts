import { emitDataChanged } from '#core/events/dataChanged';
import {
  asNumber,
  asText,
  expectList,
  type Fields,
  firstOf,
  idOf,
  isRecord,
  numberOf,
  type Page,
} from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import type { ReadQuery } from '#core/session/facilityReads';
import { pharmacy, pharmacyList, pharmacyPageWithWaiting } from './pharmacyCalls';
import type { PharmacyRoute } from './pharmacyRoutes';
import type { StockItem } from './stockCalls';

export interface SuppliedWard {
  id: string;
  name: string;
}

/** What is written into a ward's list, request, return or count. */
export type WardStockLine = Fields & { drugCode?: string; medicineName: string };

/** One medicine of whatever goes to and fro between a ward and its pharmacy. */
export interface WardLine {
  id: string;
  drugCode: string;
  medicineName: string;
  batchNumber: string;
  unit: string;
  quantity: number;
  /** Of a requisition: how much of it the ward has got so far. */
  issued: number;
  /** Of a stock list. */
  reorderPoint: number;
  /** Of a count: what the books say, once it is submitted. */
  expected?: number;
  /** Of a return: nobody may be given it any more. */
  isUnfit: boolean;
}

/** A requisition, an issue, a return, a stock list or a count of a ward. */
export interface WardRecord {
  id: string;
  number: string;
  wardId: string;
  wardName: string;
  status: string;
  urgency: string;
  createdAt: string;
  by: string;
  notes: string;
  reason: string;
  items: WardLine[];
  itemCount: number;
  /** The return that seems to hold the same medicines. */
  twin?: string;
  /** Only this device has it so far. */
  _isLocal?: boolean;
}

const REQUISITIONS = 'ward-requisitions';
const RETURNS = 'ward-returns';
const ISSUES = 'ward-issues';
const LISTS = 'ward-stock-lists';
const COUNTS = 'ward-stock-counts';

const lineOf = (line: Fields): WardLine => ({
  id: asText(firstOf(line.id, line._id)),
  drugCode: asText(line.drugCode),
  medicineName: asText(line.medicineName),
  batchNumber: asText(line.batchNumber),
  unit: asText(line.unit),
  quantity: numberOf(line.quantityRequested, line.countedQuantity, line.parLevel, line.quantity),
  issued: numberOf(line.quantityIssued),
  reorderPoint: numberOf(line.reorderPoint),
  expected: asNumber(line.expectedQuantity),
  isUnfit: line.restockable === false,
});

export function wardRecordOf(record: Fields): WardRecord {
  const lines = [record.items, record.lines].find(Array.isArray) ?? [];
  const items = (lines as unknown[]).filter(isRecord).map(lineOf);
  const { requisitionNumber, returnNumber, issueNumber, countNumber, returnedAt, issuedAt } = record;
  return {
    id: idOf(record),
    number: asText(firstOf(requisitionNumber, returnNumber, issueNumber, countNumber)),
    wardId: asText(record.wardId),
    wardName: asText(record.wardName),
    status: asText(record.status),
    urgency: asText(record.urgency).toLowerCase(),
    createdAt: asText(firstOf(returnedAt, issuedAt, record.createdAt)),
    by: asText(firstOf(record.createdByName, record.userName)),
    notes: asText(record.notes),
    reason: asText(firstOf(record.cancellationReason, record.reason)),
    items,
    itemCount: items.length || numberOf(record.itemCount),
    ...(record._isLocal === true && { _isLocal: true }),
  };
}

/** The server can't choose among what waits on this device: another ward's must not stand in a ward's list. */
const isAskedFor = ({ wardId, status }: WardRecord, query: ReadQuery = {}): boolean =>
  (!query.wardId || wardId === query.wardId) &&
  (!query.status || !status || asText(query.status).split(',').includes(status));

const recordsAt =
  (route: PharmacyRoute, collection: string, ...names: string[]) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<WardRecord>> => {
    const { rows, total } = await pharmacyPageWithWaiting(route, collection, query, signal, ...names);
    const records = rows.map(wardRecordOf);
    const found = records.filter(record => !record._isLocal || isAskedFor(record, query));
    return { rows: found, total: total && total - (records.length - found.length) };
  };

type WardWrite = Fields & { wardId: string; items: WardStockLine[] };
/** The name is only for the lists of this device, until the server has it. */
type NamedWrite = WardWrite & { wardName?: string };

/** What only those lists need. */
const made = (more: Fields = {}) => ({
  localOnlyFields: { createdAt: timeNow().toISOString(), ...more },
});

/** What wards are supplied with, on their side and on the pharmacy's. */
export const wardSupplyCalls = {
  /** Those of the hospital that this pharmacy belongs to. */
  getSuppliedWards: async (signal?: AbortSignal): Promise<SuppliedWard[]> =>
    (await pharmacyList('suppliedWards', undefined, signal, 'wards')).map(ward => ({
      id: idOf(ward),
      name: asText(ward.name),
    })),
  getWardStock: async (wardId: string, search = '', signal?: AbortSignal): Promise<StockItem[]> =>
    expectList<StockItem>(await pharmacy.read('wardStock', [wardId], { search }, signal), 'stock'),

  getWardRequisitions: recordsAt('requisitions', REQUISITIONS, 'requisitions'),
  createWardRequisition: ({ wardName, ...requisition }: NamedWrite) =>
    pharmacy.write('addRequisition', [], requisition, {
      collection: REQUISITIONS,
      ...made({ status: 'submitted', wardName }),
    }),
  /** The ward sees the reason. */
  cancelWardRequisition: (id: string, reason: string) =>
    pharmacy.online('cancelRequisition', [id], { reason }, { collection: REQUISITIONS }),

  getWardIssues: recordsAt('wardIssues', ISSUES, 'issues'),
  /** The server takes it off the shelf, once, and may refuse. */
  issueWardStock: async (issue: WardWrite) => {
    const answer = await pharmacy.online('issueToWard', [], issue, { collection: ISSUES });
    emitDataChanged([REQUISITIONS, 'stock-inventory'], 'update');
    return answer;
  },

  getWardReturns: recordsAt('wardReturns', RETURNS, 'returns'),
  createWardReturn: async ({ wardName, ...back }: NamedWrite) => {
    const answer = await pharmacy.write('addWardReturn', [], back, {
      collection: RETURNS,
      ...made({ wardName }),
    });
    emitDataChanged('stock-inventory', 'update');
    return answer;
  },

  getWardStockLists: recordsAt('wardLists', LISTS, 'lists', 'stockLists'),
  createWardStockList: (list: WardWrite) =>
    pharmacy.write('addWardList', [], list, { collection: LISTS, ...made() }),
  updateWardStockList: (id: string, list: Fields) =>
    pharmacy.write('changeWardList', [id], list, { collection: LISTS }),

  getWardStockCounts: recordsAt('wardCounts', COUNTS, 'counts'),
  createWardStockCount: (count: WardWrite) =>
    pharmacy.write('addWardCount', [], count, { collection: COUNTS, ...made() }),
};
