import type { ChargeAccount } from '../services/chargesService';

/** What became of one account in a run over many. */
export interface Outcome {
  account: ChargeAccount;
  text: string;
  isMade?: boolean;
  /** Nobody answered: the invoice may exist. */
  isUnclear?: boolean;
}

/** `left` are the accounts that still wait for an invoice, where they could be read: who is gone was billed. */
export function settledOutcome(outcome: Outcome, left: readonly ChargeAccount[] | undefined): Outcome {
  if (!outcome.isUnclear) return outcome;
  if (!left)
    return { ...outcome, text: 'May have been made: look under “Invoices” before writing it by hand' };
  const waits = left.some(({ encounterId }) => encounterId === outcome.account.encounterId);
  return waits ? outcome : { ...outcome, text: 'Invoice made, its answer was lost', isMade: true };
}
