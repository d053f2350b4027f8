import { apiClient } from '#core/http/apiClient';
import { asText, expectList, expectRecord, type Fields, firstOf, isRecord, listOf } from '#core/kit/answers';
import { type ReadQuery, readAsSent } from '#core/session/facilityReads';
import type { OrderStock } from './medicationOrdersService';
import {
  AT_ONCE,
  pharmacyAdd,
  pharmacyList,
  pharmacyPage,
  pharmacyRecord,
  pharmacyStep,
} from './pharmacyCalls';
import { pharmacyAt } from './pharmacyRoutes';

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
}

export interface BatchAllocation extends Fields {
  batchNumber?: string;
  expiryDate?: string;
  quantity?: number;
}

export interface Dispensed {
  /** Names what was handed out, for its collection. Empty while it waits on this device. */
  dispensingId: string;
  batchAllocations: BatchAllocation[];
  waits: boolean;
}

/** One answer of a batch approval. */
export interface ApprovalResult {
  orderId?: string;
  success?: boolean;
  message?: string;
}

/** A quantity that the pharmacy still owes a patient. */
export interface Owing extends Fields {
  id?: string;
  _id?: string;
  patientId?: string;
  patientName?: string;
  medicationName?: string;
  drugName?: string;
  quantityOwed?: number;
  quantityOrdered?: number;
  quantityDispensed?: number;
  unit?: string;
  status?: string;
  createdAt?: string;
}

/** A prescription sent on to another pharmacy. */
export interface ReferredOrder extends Fields {
  medicationName?: string;
  stockAvailability?: OrderStock;
  _isLocal?: true;
}

export interface CandidatePharmacy extends Fields {
  id?: string;
  name?: string;
  city?: string;
  district?: string;
  phone?: string;
  stockStatus?: 'stocked' | 'out_of_stock' | 'unconfirmed';
  quantityOnHand?: number;
  sameNetwork?: boolean;
}

const ORDERS = 'orders';
const DISPENSING = 'dispensing';
const waits = (answer: unknown) => isRecord(answer) && Boolean(answer._isLocal || answer._offlineQueued);

function dispensedOf(answer: unknown): Dispensed {
  const body = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
  const fields = isRecord(body) ? body : {};
  const isWaiting = waits(answer);
  return {
    dispensingId: isWaiting ? '' : asText(firstOf(fields._id, fields.id)),
    batchAllocations: listOf<BatchAllocation>(fields.batchAllocations),
    waits: isWaiting,
  };
}

/** Prescriptions on their way from the prescriber to the patient's hand. */
export const dispensingCalls = {
  getPendingPrescriptions: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('pendingPrescriptions', query, signal, 'prescriptions', 'orders', 'prescriptionList'),
  getPrescriptions: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('prescriptions', query, signal, 'prescriptions', 'orders'),
  approvePrescription: (orderId: string) => pharmacyStep('approvePrescription', orderId, {}, ORDERS),
  /** Which were approved: an answer without a list means all. */
  batchApprovePrescriptions: async (orderIds: readonly string[]): Promise<ApprovalResult[]> => {
    const answer = await pharmacyAdd('batchApprove', { orderIds }, ORDERS, AT_ONCE);
    const results = listOf<ApprovalResult>(answer);
    return results.length > 0 ? results : orderIds.map(orderId => ({ orderId, success: true }));
  },
  returnPrescription: (orderId: string, reason: string) =>
    pharmacyStep('returnPrescription', orderId, { reason }, ORDERS),
  updateOrderStatus: (orderId: string, status: string, reason?: string): Promise<unknown> =>
    apiClient.patch(
      pharmacyAt('orderStatus', orderId),
      { status, ...(reason && { reason }) },
      { collection: ORDERS, itemId: orderId },
    ),
  holdOrder: (orderId: string) => pharmacyStep('holdOrder', orderId, {}, ORDERS),
  cancelOrder: (orderId: string, patientId: string) =>
    pharmacyStep('cancelOrder', orderId, { patientId }, ORDERS),
  recheckStock: async (orderId: string): Promise<{ unlocked?: boolean; stock?: OrderStock }> =>
    expectRecord(await pharmacyStep('recheckStock', orderId, {}, ORDERS, AT_ONCE)),

  getPendingDispensing: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('pendingDispensing', query, signal, 'orders', 'queue'),
  /** What was handed out is a fact, also without a connection: it waits and is never asked for again. */
  dispense: async (record: DispenseRecord): Promise<Dispensed> =>
    dispensedOf(
      await pharmacyAdd('dispensing', { ...record, dispensedAt: new Date().toISOString() }, DISPENSING, {
        localOnlyFields: { status: 'dispensed' },
      }),
    ),
  collectMedication: (dispensingId: string, collectedBy: string) =>
    pharmacyStep('collect', dispensingId, { collectedBy, collectedAt: new Date().toISOString() }, DISPENSING),
  getUncollected: (signal?: AbortSignal) => pharmacyList('uncollected', undefined, signal, 'records'),
  notifyReady: (dispensingId: string) => pharmacyStep('notifyReady', dispensingId, {}, DISPENSING, AT_ONCE),
  getAllDispensingHistory: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage('dispensing', query, signal, 'history', 'records'),
  getOverrideHistory: async (orderId: string, signal?: AbortSignal) =>
    expectList(await readAsSent(pharmacyAt('overrides', orderId), undefined, signal), 'history', 'overrides'),
  acknowledgeOverride: (orderId: string, note?: string) =>
    pharmacyStep('acknowledgeOverride', orderId, { ...(note && { note }) }, ORDERS, AT_ONCE),

  getOwings: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyPage<Owing>('owings', query, signal, 'owings'),
  writeOffOwing: (owingId: string, reason: string) =>
    pharmacyStep('writeOffOwing', owingId, { reason }, 'owings', AT_ONCE),

  getOrders: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyList('orders', query, signal, 'orders', 'patients'),
  getOrderById: (orderId: string, signal?: AbortSignal) =>
    pharmacyRecord('order', orderId, undefined, signal, 'order'),
  getReferredOrders: async (
    page: number,
    limit: number,
    filter: { status?: string; direction?: string } = {},
    signal?: AbortSignal,
  ) => {
    const answer = await readAsSent(pharmacyAt('referredOrders'), { page, limit, ...filter }, signal);
    const meta = isRecord(answer) && isRecord(answer.meta) ? answer.meta : {};
    return {
      rows: expectList(answer, 'orders'),
      total: Number(firstOf(meta.total, meta.totalCount) ?? 0),
      counts: isRecord(meta.counts) ? (meta.counts as Record<string, number>) : {},
    };
  },
  referOutOrder: async (
    orderId: string,
    targetPharmacyId: string,
    details: Fields,
  ): Promise<ReferredOrder> => {
    const answer = await apiClient.post<Fields>(
      pharmacyAt('referOut', orderId),
      { targetPharmacyId, ...details },
      {
        collection: 'medications',
        itemId: orderId,
        operation: 'update',
        localOnlyFields: { status: 'referred_out' },
      },
    );
    const data = isRecord(answer.data) ? answer.data : answer;
    return { ...data, ...(answer._isLocal === true && { _isLocal: true as const }) };
  },
  getCandidatePharmacies: (medicine: string, limit = 50, signal?: AbortSignal) =>
    pharmacyList<CandidatePharmacy>('candidatePharmacies', { medicine, limit }, signal, 'pharmacies'),
  getPatientProfile: (patientId: string, signal?: AbortSignal) =>
    pharmacyRecord('patientProfile', patientId, undefined, signal),
  getInterventions: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyList('interventions', query, signal, 'interventions'),
};
