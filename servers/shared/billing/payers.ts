import type { Call } from '../../kit/routes';
import { type HeldInvoice, isInsurer, paymentsFor } from './invoices';
import { cents, money, sum } from './money';

interface Payer {
  invoiceId: string;
  patientId?: string;
  payerType?: string;
  coverageAmount: number;
  coveragePercentage?: number;
  claimStatus?: string;
  approvedAmount?: number;
}

const shareOf = (total: number, share: number): number => money(Math.round((cents(total) * share) / 100));

/** Insurers go on paying their part: what is not claimed yet follows the new total; a fixed sum stays. */
export function followTotal(call: Call, before: HeldInvoice, after: HeldInvoice): void {
  const payers = call.table<Payer>('invoice-payers');
  for (const payer of payers.by('invoiceId', before._id)) {
    const { coveragePercentage: share = 0, coverageAmount, claimStatus } = payer;
    const isPart = share > 0 && cents(coverageAmount) === cents(shareOf(before.totalAmount, share));
    const follows = isPart && (claimStatus ?? 'none') === 'none';
    payers.update(payer._id, {
      invoiceId: after._id,
      patientId: after.patientId,
      ...(follows && { coverageAmount: shareOf(after.totalAmount, share) }),
    });
  }
}

/** What insurers still have to pay of an invoice: their patient owes only the rest. */
export function openCover(call: Call, invoice: HeldInvoice): number {
  const covers = call
    .table<Payer>('invoice-payers')
    .by('invoiceId', invoice._id)
    .filter(isInsurer)
    .map(({ approvedAmount, coverageAmount }) => approvedAmount ?? coverageAmount);
  const paid = paymentsFor(call, invoice)
    .filter(({ method }) => method === 'insurance')
    .map(({ amount }) => -amount);
  return Math.max(0, sum([...covers, ...paid]));
}

const UNDER_WAY = ['submitted', 'delayed', 'appealed', 'approved', 'partially_approved', 'appeal_won'];

/** Whether an insurer still decides about an invoice, or has agreed to pay for it. */
export const isClaimed = (call: Call, invoiceId: string): boolean =>
  call
    .table<Payer>('invoice-payers')
    .by('invoiceId', invoiceId)
    .some(({ claimStatus = '' }) => UNDER_WAY.includes(claimStatus));
