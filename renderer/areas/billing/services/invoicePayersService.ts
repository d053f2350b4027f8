import { asNumber, asText, expectList, type Fields, firstOf, idOf } from '#core/kit/answers';
import { readAsSent } from '#core/session/facilityReads';
import { billingPage, billingPost } from './billingCalls';
import { type BillingRoute, billingAt } from './billingRoutes';

/** Somebody who pays a part of an invoice, with the claim against them. */
export interface InvoicePayer {
  id: string;
  payerType: string;
  payerName: string;
  policyNumber: string;
  /** The agreed cover. */
  coverageAmount: number;
  coveragePercentage: number;
  /** Empty before any claim. */
  claimStatus: string;
  /** The insurer's number for it. */
  claimId: string;
  /** What the insurer settled; missing until then. */
  approvedAmount?: number;
  denialReason: string;
  denialReasonCode: string;
}

/** A claim in the list of all invoices. */
export interface ClaimWorklistRow extends InvoicePayer {
  invoiceId: string;
  invoiceNumber: string;
  invoiceTotal: number;
  patientId: string;
  patientName: string;
  mrn: string;
}

export interface NewPayer {
  payerType: string;
  payerName: string;
  policyNumber?: string;
  coverageAmount: number;
  coveragePercentage: number;
}

const payerOf = (record: Fields): InvoicePayer => ({
  id: idOf(record),
  payerType: asText(record.payerType),
  payerName: asText(record.payerName),
  policyNumber: asText(record.policyNumber),
  coverageAmount: asNumber(record.coverageAmount) ?? 0,
  coveragePercentage: asNumber(record.coveragePercentage) ?? 0,
  claimStatus: asText(record.claimStatus).toLowerCase(),
  claimId: asText(record.claimId),
  approvedAmount: asNumber(record.approvedAmount),
  denialReason: asText(record.denialReason),
  denialReasonCode: asText(record.denialReasonCode),
});

const claimOf = (record: Fields): ClaimWorklistRow => ({
  ...payerOf({ ...record, id: firstOf(record.payerId, idOf(record)), _id: undefined }),
  invoiceId: asText(record.invoiceId),
  invoiceNumber: asText(record.invoiceNumber),
  invoiceTotal: asNumber(record.invoiceTotal) ?? 0,
  patientId: asText(record.patientId),
  patientName: asText(record.patientName),
  mrn: asText(record.mrn),
});

const PAYERS = ['invoice-payers', 'invoices'] as const;
const step =
  <Body extends object>(route: BillingRoute) =>
  (id: string, body: Body): Promise<unknown> =>
    billingPost(billingAt(route, id), body, PAYERS);

interface Approval {
  approvedAmount: number;
  deniedAmount?: number;
}

/** Who else pays an invoice, and how the claims against them stand. */
export const invoicePayersService = {
  listInvoicePayers: async (invoiceId: string, signal?: AbortSignal): Promise<InvoicePayer[]> =>
    expectList(await billing.read('listInvoicePayers', [invoiceId], {}, signal), 'payers')
      .map(payerOf)
      .filter(payer => payer.id && payer.payerName && payer.payerType),
  addInvoicePayer: (invoiceId: string, payer: NewPayer): Promise<unknown> =>
    billing.online('addInvoicePayer', [invoiceId], payer, PAYERS),
  listClaims: billingPage('listClaims', claimOf, 'claims'),

  submitPayerClaim: step<{ claimId: string; expectedPaymentDate?: string }>('submitClaim'),
  approvePayerClaim: step<Approval>('approvePayerClaim'),
  partiallyApprovePayerClaim: step<Approval>('partiallyApproveClaim'),
  denyPayerClaim: step<{ denialReason: string; denialReasonCode?: string }>('denyClaim'),
  appealPayerClaim: step<{ appealNotes: string }>('appealClaim'),
  resolvePayerAppeal: step<{ outcome: string }>('resolveAppeal'),
  markPayerClaimDelayed: step<Record<never, never>>('claimDelayed'),
};
