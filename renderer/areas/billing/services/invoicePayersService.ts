/*
 * Keeps the payers of an invoice and moves the claims against them from one state to the next.
 * Reads turn loose records into `InvoicePayer`, or into `ClaimWorklistRow` for the list across
 * invoices. Each change goes out through `billing.online` under the rules in `PAYERS`, and its
 * answer is handed back unread, so a caller has to read again to see the new state.
 */
import { asNumber, asText, expectList, type Fields, firstOf, idOf } from '#core/kit/answers';
import { dateOnly } from '#core/kit/dates';
import { billing, billingPage } from './billingCalls';
import type { BillingRoute } from './billingRoutes';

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
  deniedAmount?: number;
  /** "YYYY-MM-DD". */
  expectedPaymentDate: string;
  denialReason: string;
  denialReasonCode: string;
  /** Why the denial was not accepted. */
  appealNotes: string;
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

/**
 * Cover that was not sent reads as 0, but approved and denied amounts stay undefined: an approved
 * 0 is a decision, a missing one is not. The claim's state is put in lower case, so compare it
 * with lower-case words.
 */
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
  deniedAmount: asNumber(record.deniedAmount),
  expectedPaymentDate: dateOnly(asText(record.expectedPaymentDate)),
  denialReason: asText(record.denialReason),
  denialReasonCode: asText(record.denialReasonCode),
  appealNotes: asText(record.appealNotes),
});

/**
 * A claim row goes by its `payerId` where it has one, else by its own identifier. `_id` is blanked
 * so that `payerOf` cannot take it instead: `{ _id: 'c1', payerId: 'p1' }` becomes `p1`.
 */
const claimOf = (record: Fields): ClaimWorklistRow => ({
  ...payerOf({ ...record, id: firstOf(record.payerId, idOf(record)), _id: undefined }),
  invoiceId: asText(record.invoiceId),
  invoiceNumber: asText(record.invoiceNumber),
  invoiceTotal: asNumber(record.invoiceTotal) ?? 0,
  patientId: asText(record.patientId),
  patientName: asText(record.patientName),
  mrn: asText(record.mrn),
});

const PAYERS = { collection: 'invoice-payers', changes: ['invoices'] };
/**
 * Makes one method for each claim route. `Body` has to be given at each use, since it cannot be
 * inferred from the route; without it, any object would be accepted as the body.
 */
const step =
  <Body extends object>(route: BillingRoute) =>
  (id: string, body: Body): Promise<unknown> =>
    billing.online(route, [id], body, PAYERS);

interface Approval {
  approvedAmount: number;
  deniedAmount?: number;
}

/** Who else pays an invoice, and how the claims against them stand. */
export const invoicePayersService = {
  // Rows without an identifier, a name or a type are dropped, so the result can be shorter than
  // what was sent.
  listInvoicePayers: async (invoiceId: string, signal?: AbortSignal): Promise<InvoicePayer[]> =>
    expectList(await billing.read('listInvoicePayers', [invoiceId], {}, signal), 'payers')
      .map(payerOf)
      .filter(payer => payer.id && payer.payerName && payer.payerType),
  addInvoicePayer: (invoiceId: string, payer: NewPayer): Promise<unknown> =>
    billing.online('addInvoicePayer', [invoiceId], payer, PAYERS),
  listClaims: billingPage('listClaims', claimOf, 'claims'),

  submitPayerClaim: step<{ claimId: string; expectedPaymentDate?: string }>('submitPayerClaim'),
  approvePayerClaim: step<Approval>('approvePayerClaim'),
  partiallyApprovePayerClaim: step<Approval>('partiallyApprovePayerClaim'),
  denyPayerClaim: step<{ denialReason: string; denialReasonCode?: string }>('denyPayerClaim'),
  appealPayerClaim: step<{ appealNotes: string }>('appealPayerClaim'),
  resolvePayerAppeal: step<{ outcome: string }>('resolvePayerAppeal'),
  markPayerClaimDelayed: step<Record<never, never>>('markPayerClaimDelayed'),
};
