import { asNumber } from '#core/kit/answers';
import { minusMoney, percentOfMoney, roundMoney, sumMoney } from '#core/kit/cents';
import type { InvoicePayer } from '../services/invoicePayersService';
import { PAYER_CLAIM_STATUSES } from '../vocabulary';

export type ClaimAction = 'submit' | 'approve' | 'partial' | 'reject' | 'appeal' | 'resolve' | 'delayed';

/** Who pays against a claim; everybody else gets a bill. */
const CLAIM_BEARING = ['primary_insurance', 'secondary_insurance', 'government_scheme'];
export const bearsClaim = ({ payerType }: InvoicePayer): boolean => CLAIM_BEARING.includes(payerType);

const DECIDING: readonly ClaimAction[] = ['approve', 'partial', 'reject'];

/**
 * The next steps of a claim by its state; without any it is closed. A part approval can't be appealed: losing the
 * appeal would take back what the insurer has settled.
 */
const ACTIONS_IN: Readonly<Record<string, readonly ClaimAction[]>> = {
  none: ['submit'],
  submitted: [...DECIDING, 'delayed'],
  delayed: DECIDING,
  rejected: ['appeal'],
  appealed: ['resolve'],
};

export const claimState = ({ claimStatus }: InvoicePayer): string => claimStatus || 'none';

export function claimActions(payer: InvoicePayer): readonly ClaimAction[] {
  const state = claimState(payer);
  if (!bearsClaim(payer) || !PAYER_CLAIM_STATUSES.has(state)) return [];
  return ACTIONS_IN[state] ?? [];
}

const SETTLED = ['approved', 'partially_approved', 'appeal_won'];
const REFUSED = ['rejected', 'appeal_lost'];

/** Whether money may still come from an insurer. What was refused is the patient's to pay. */
export const mayBringMoney = (payer: InvoicePayer): boolean =>
  bearsClaim(payer) && !REFUSED.includes(payer.claimStatus);

/** What a payer pays, or is expected to. */
function coverOf(payer: InvoicePayer): number {
  const { claimStatus, approvedAmount, coverageAmount } = payer;
  if (REFUSED.includes(claimStatus)) return 0;
  return SETTLED.includes(claimStatus) && approvedAmount !== undefined ? approvedAmount : coverageAmount;
}

/** How an invoice is split: what others pay, what they agreed to and then refused, what is left to the patient. */
export function splitOf(total: number, payers: readonly InvoicePayer[]) {
  const others = payers.filter(({ payerType }) => payerType !== 'patient');
  const covered = sumMoney(others.map(coverOf));
  const agreed = sumMoney(others.map(({ coverageAmount }) => coverageAmount));
  return {
    total: roundMoney(total),
    covered,
    agreed,
    shortfall: Math.max(0, minusMoney(agreed, covered)),
    copay: Math.max(0, minusMoney(total, covered)),
  };
}

export type CoverageMode = 'percent' | 'amount';

/** The agreed cover as an amount and as a share of the bill, whichever of them was typed. */
export function coverageOf(total: number, typed: number | '', mode: CoverageMode) {
  const value = asNumber(typed) ?? 0;
  if (mode === 'percent') return { coverageAmount: percentOfMoney(total, value), coveragePercentage: value };
  const coverageAmount = roundMoney(value);
  return {
    coverageAmount,
    coveragePercentage: total > 0 ? roundMoney((coverageAmount / total) * 100) : 0,
  };
}
