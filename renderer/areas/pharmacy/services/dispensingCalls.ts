import { emitDataChanged } from '#core/events/dataChanged';
import type { DecidedOn } from '#core/http/decisions';
import {
  asNumber,
  asText,
  expectList,
  expectRecord,
  type Fields,
  firstOf,
  isRecord,
  listOf,
  type Page,
  recordOf,
} from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import type { ReadQuery } from '#core/session/facilityReads';
import { filterByFacilityIds } from '#core/session/requestScope';
import { getFacilityId, getParentFacilityId } from '#core/session/sessionStore';
import { handedOutOf } from './handedOut';
import type { OrderStock } from './medicationOrdersService';
import { owingRecordOf } from './owings';
import { pharmacy, pharmacyList, pharmacyPage, pharmacyRecord } from './pharmacyCalls';
import type { PharmacyRoute } from './pharmacyRoutes';
import { orderIdsOf, type PharmacyPrescriptionRow, prescriptionRowOf } from './prescriptionRows';
import { needUndecided, ofOrder } from './undecidedOrders';
import { withWaitingCollections, withWaitingSteps } from './waitingSteps';

/** What is handed out for one medication order. */
export interface DispenseRecord {
  orderId: string;
  drugCode: string;
  drugName: string;
  quantityOrdered: number;
  quantityDispensed: number;
  unit: string;
  dispensedBy: string;
  batchNumber?: string;
  expiryDate?: string;
  facilityId?: string;
  /** Less than was prescribed, and the rest is not owed. */
  skipOwing?: true;
  /** Why it is right in spite of an allergy. */
  allergyOverrideReason?: string;
  /** Why a repeat is handed out before it is due. */
  overrideReason?: string;
}

export interface BatchAllocation {
  batchNumber: string;
  expiryDate: string;
  quantity?: number;
}

export interface Dispensed {
  /** Names what was handed out, for its collection. */
  dispensingId: string;
  /** The batches that it was taken from. */
  batchAllocations: BatchAllocation[];
}

/** One answer of a batch approval. */
export interface ApprovalResult {
  orderId: string;
  ok: boolean;
  message: string;
}

/** Prescriptions with the counts that the server gives for the whole list. */
export interface PrescriptionPage extends Page<PharmacyPrescriptionRow> {
  counts: Readonly<Record<string, number | undefined>>;
}

export interface StockCheck {
  unlocked: boolean;
  stock: OrderStock & { stockFound?: boolean; reorderLevel?: number };
}

/** A record shows the same order among the patient's medicines. */
const MEDICINES = 'medications';
const ORDERS = { collection: 'orders', changes: [MEDICINES] };
const DISPENSING = 'dispensing';
/** What changes with the shelf's content: lists of orders and of stock. */
const AFTER_DISPENSING = [
  'stock-inventory',
  'dispense',
  ORDERS.collection,
  MEDICINES,
  'owings',
  'dispensing-queue',
];

function dispensedOf(answer: unknown): Dispensed {
  const body = recordOf(answer) ?? {};
  return {
    dispensingId: asText(firstOf(body._id, body.id)),
    batchAllocations: listOf(body.batchAllocations).map(({ batchNumber, expiryDate, quantity }) => ({
      batchNumber: asText(batchNumber),
      expiryDate: asText(expiryDate),
      quantity: asNumber(quantity),
    })),
  };
}

/** Somebody else may have the same prescription open: the server refuses only what exceeds the whole. */
const decidedAt = (orderId: string, dispensed: number): DecidedOn => ({
  // The pharmacy's own address: it may not read the orders of the hospitals that it serves.
  read: pharmacy.addressOf('order', [orderId]),
  facts: {
    'handed out': [
      dispensed,
      ...['totalDispensed', 'quantityAlreadyDispensed', 'dispensedSoFar'].flatMap(name => [
        name,
        `medications.${orderId}.${name}`,
      ]),
    ],
  },
  by: ['dispensedByName', `medications.${orderId}.dispensedByName`],
});

const countsOf = (answer: unknown): PrescriptionPage['counts'] => {
  const body = recordOf(answer) ?? {};
  const meta = isRecord(answer) && isRecord(answer.meta) ? answer.meta : {};
  const given = [meta.counts, isRecord(answer) ? answer.counts : undefined, body.counts, body.tabCounts].find(
    isRecord,
  );
  return Object.fromEntries(Object.entries(given ?? {}).map(([name, count]) => [name, asNumber(count)]));
};

/** Prescriptions of this pharmacy, as they stand with what waits on this device. */
const prescriptionsAt =
  (route: PharmacyRoute) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<PrescriptionPage> => {
    const answer = await pharmacy.read(route, [], query, signal);
    const orders = expectList(
      answer,
      'prescriptions',
      'orders',
      'prescriptionList',
      'dispensing',
      'dispensations',
      'pending',
      'queue',
    );
    const own = filterByFacilityIds<Fields>(orders, [getFacilityId(), getParentFacilityId()]);
    const meta = isRecord(answer) && isRecord(answer.meta) ? answer.meta : {};
    const total = asNumber(firstOf(meta.total, meta.totalCount));
    return {
      rows: await withWaitingSteps(own.map(prescriptionRowOf)),
      total: total && total - (orders.length - own.length),
      counts: countsOf(answer),
    };
  };

const pageOf =
  <Row>(route: PharmacyRoute, rowOf: (row: Fields) => Row, ...names: string[]) =>
  async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<Row>> => {
    const page = await pharmacyPage(route, query, signal, ...names);
    return { ...page, rows: page.rows.map(rowOf) };
  };

const dispensingPage = pageOf('dispensing', handedOutOf, 'history');

/** A step of an order that may wait on this device; lists show the state that it will lead to. */
const orderStep = (
  route: PharmacyRoute,
  orderId: string,
  body: Fields,
  status: string,
  decidedOn?: DecidedOn,
): Promise<unknown> =>
  pharmacy.write(route, [orderId], body, {
    ...ORDERS,
    localOnlyFields: { status },
    decidedOn: decidedOn && ofOrder(decidedOn, orderId),
  });

const getPendingPrescriptions = prescriptionsAt('pendingPrescriptions');

/** Prescriptions on their way from the prescriber to the patient's hand. */
export const dispensingCalls = {
  /** Those that a pharmacist has not looked at yet. */
  getPendingPrescriptions,
  /** One of them with what speaks against it by now; nothing where it waits no longer. */
  getPendingPrescription: async (
    known: PharmacyPrescriptionRow,
    signal?: AbortSignal,
  ): Promise<PharmacyPrescriptionRow | undefined> => {
    // Where a server gives orders no number, the one that is shown was made here, and only the patient's name finds it.
    for (const search of [known.rxId, known.patient]) {
      const { rows } = await getPendingPrescriptions({ search, limit: 25 }, signal);
      const found = rows.find(row => orderIdsOf(row).some(id => orderIdsOf(known).includes(id)));
      if (found) return found;
    }
    return undefined;
  },
  getPrescriptions: prescriptionsAt('prescriptions'),
  needUndecided,
  approvePrescription: (orderId: string, decidedOn?: DecidedOn) =>
    orderStep('approvePrescription', orderId, {}, 'confirmed', decidedOn),
  /** An answer without a list means that all were approved. */
  batchApprovePrescriptions: async (orderIds: readonly string[]): Promise<ApprovalResult[]> => {
    const answer = await pharmacy.online('batchApprove', [], { orderIds }, ORDERS);
    const results = new Map(listOf(answer).map(each => [asText(each.orderId), each]));
    return orderIds.map(orderId => {
      const result = results.get(orderId);
      return { orderId, ok: result?.success !== false, message: asText(result?.message) };
    });
  },
  returnPrescription: (orderId: string, { reason }: { reason: string }, decidedOn?: DecidedOn) =>
    orderStep('returnPrescription', orderId, { reason }, 'returned', decidedOn),
  updateOrderStatus: (orderId: string, change: { status: string; reason?: string }): Promise<unknown> =>
    pharmacy.write('changeOrderStatus', [orderId], change, ORDERS),
  holdOrder: (orderId: string) => orderStep('holdOrder', orderId, {}, 'on-hold'),
  cancelOrder: (orderId: string, patientId: string) =>
    orderStep('cancelOrder', orderId, { patientId }, 'cancelled'),
  recheckStock: async (orderId: string): Promise<StockCheck> => {
    const answer = expectRecord(await pharmacy.online('recheckStock', [orderId], {}, ORDERS));
    const stock = isRecord(answer.stock) ? (answer.stock as StockCheck['stock']) : {};
    return { unlocked: answer.unlocked === true || stock.available === true, stock };
  },
  /** The same medicine once more, as an order of its own. */
  /** Gets why it is given on, where something speaks against it by now. */
  refillPrescription: (orderId: string, why: Fields = {}) =>
    pharmacy.online('refill', [orderId], why, ORDERS),

  getPendingDispensing: prescriptionsAt('pendingDispensing'),
  /**
   * The server takes it off the shelf and may refuse: it never waits, or it would be handed out twice. `dispensed` is
   * how much of the order had been handed out as somebody decided on the rest.
   */
  dispense: async (
    record: DispenseRecord,
    { dispensed, ...options }: { idempotencyKey?: string; dispensed?: number } = {},
  ): Promise<Dispensed> => {
    const answer = await pharmacy.online('dispense', [], record, {
      collection: DISPENSING,
      ...options,
      decidedOn: dispensed === undefined ? undefined : decidedAt(record.orderId, dispensed),
    });
    emitDataChanged(AFTER_DISPENSING, 'update');
    return dispensedOf(answer);
  },
  collectMedication: async ({ dispensingId, collectedBy }: { dispensingId: string; collectedBy: string }) => {
    const body = { collectedBy, collectedAt: timeNow().toISOString() };
    const answer = await pharmacy.write('collect', [dispensingId], body, {
      collection: DISPENSING,
      localOnlyFields: { status: 'collected' },
    });
    emitDataChanged(AFTER_DISPENSING, 'update');
    return answer;
  },
  getUncollected: async (signal?: AbortSignal) => {
    const rows = (await pharmacyList('uncollected', undefined, signal)).map(handedOutOf);
    return (await withWaitingCollections(rows)).filter(row => !row.isCollected);
  },
  notifyReady: (dispensingId: string) =>
    pharmacy.online('notifyReady', [dispensingId], {}, { collection: DISPENSING }),
  getAllDispensingHistory: async (query?: ReadQuery, signal?: AbortSignal) => {
    const page = await dispensingPage(query, signal);
    return { ...page, rows: await withWaitingCollections(page.rows) };
  },
  getOverrideHistory: async (orderId: string, signal?: AbortSignal) =>
    expectList(await pharmacy.read('overrides', [orderId], undefined, signal), 'history', 'overrides'),
  acknowledgeOverride: (orderId: string, note?: string) =>
    pharmacy.online('acknowledgeOverride', [orderId], { ...(note && { note }) }, ORDERS),

  getOwings: pageOf('owings', owingRecordOf, 'owings'),
  writeOffOwing: (owingId: string, reason: string) =>
    pharmacy.online('writeOffOwing', [owingId], { reason }, { collection: 'owings' }),

  getOrders: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyList('orders', query, signal, 'orders', 'patients'),
  getOrderById: (orderId: string, signal?: AbortSignal) =>
    pharmacyRecord('order', orderId, undefined, signal, 'order'),
  getPatientProfile: (patientId: string, signal?: AbortSignal) =>
    pharmacyRecord('patientProfile', patientId, undefined, signal),
  getInterventions: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyList('interventions', query, signal, 'interventions'),
};
