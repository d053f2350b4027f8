import { asNumber, asText, expectList, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { readAsSent } from '#core/session/facilityReads';
import { billingPage, billingPost, writtenRecord } from './billingCalls';
import { billingAt } from './billingRoutes';
import { minusMoney } from './cents';
import type { InvoicePatient } from './invoiceRecord';

/** Money that a patient left before there was a bill. */
export interface AdvanceDeposit {
  id: string;
  depositNumber: string;
  patientId: string;
  patientName: string;
  /** Number and birth date, where the server sends them. */
  patient: InvoicePatient;
  encounterId: string;
  amount: number;
  paymentMethod: string;
  notes: string;
  status: string;
  collectedAt: string;
  appliedToInvoiceId: string;
  appliedInvoiceNumber: string;
  appliedAmount?: number;
  /** Given back so far, where the server tells. */
  refundedAmount?: number;
}

export interface NewDeposit {
  patientId: string;
  amount: number;
  paymentMethod: string;
  notes?: string;
  encounterId?: string;
  facilityId?: string;
}

function depositOf(record: Fields): AdvanceDeposit {
  const invoice = isRecord(record.invoice) ? record.invoice : {};
  return {
    id: idOf(record),
    depositNumber: asText(record.depositNumber),
    patientId: asText(firstOf(record.patientId, idOf(record.patient))),
    patientName: asText(record.patientName),
    patient: {
      ...(isRecord(record.patient) && record.patient),
      _id: asText(firstOf(record.patientId, idOf(record.patient))),
      patientName: asText(record.patientName),
    },
    encounterId: asText(record.encounterId),
    amount: asNumber(record.amount) ?? 0,
    paymentMethod: asText(record.paymentMethod),
    notes: asText(record.notes),
    status: asText(record.status).toLowerCase() || 'collected',
    collectedAt: asText(firstOf(record.collectedAt, record.createdAt)),
    appliedToInvoiceId: asText(record.appliedToInvoiceId),
    appliedInvoiceNumber: asText(firstOf(invoice.invoiceNumber, record.appliedInvoiceNumber)),
    appliedAmount: asNumber(record.appliedAmount),
    refundedAmount: asNumber(record.refundedAmount),
  };
}

/** What of an open deposit can still be used or given back. */
export const leftOfDeposit = ({ amount, appliedAmount, refundedAmount }: AdvanceDeposit): number =>
  Math.max(0, minusMoney(amount, appliedAmount, refundedAmount));

const DEPOSITS = ['advance-deposits'] as const;

/** Money taken in advance: collected, used for an invoice, given back or voided. */
export const depositsService = {
  listDeposits: billingPage('deposits', depositOf, 'deposits'),
  listPatientDeposits: async (
    patientId: string,
    status: string,
    signal?: AbortSignal,
  ): Promise<AdvanceDeposit[]> =>
    expectList(await readAsSent(billingAt('patientDeposits', patientId), { status }, signal), 'deposits').map(
      depositOf,
    ),
  collectDeposit: async (deposit: NewDeposit): Promise<AdvanceDeposit> =>
    depositOf({
      ...deposit,
      ...writtenRecord(await billingPost(billingAt('deposits'), deposit, DEPOSITS), 'deposit'),
    }),
  voidDeposit: (id: string, reason: string): Promise<unknown> =>
    billingPost(billingAt('voidDeposit', id), { reason }, DEPOSITS),
  refundDeposit: (id: string, refund: { amount: number; reason?: string }): Promise<unknown> =>
    billingPost(billingAt('refundDeposit', id), refund, DEPOSITS),
  /** The server decides how much of it the invoice needs. */
  applyDepositToInvoice: async (id: string, invoiceId: string): Promise<AdvanceDeposit> =>
    depositOf(
      writtenRecord(
        await billingPost(billingAt('applyDeposit', id), { invoiceId }, ['advance-deposits', 'invoices']),
        'deposit',
      ),
    ),
};
