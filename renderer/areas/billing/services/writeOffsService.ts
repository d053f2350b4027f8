/*
 * Offers the calls for write-offs: those that `adjustmentsAt` builds from the names given here,
 * and raising a new one. Both use `WRITE_OFFS`, which also names the invoices as changed.
 */
import { adjustmentsAt } from './adjustments';
import { billing } from './billingCalls';

export interface NewWriteOff {
  invoiceId: string;
  reason: string;
  reasonDetail?: string;
  amount: number;
}

const WRITE_OFFS = { collection: 'write-offs', changes: ['invoices'] };

/** Giving up to collect what is owed. */
export const writeOffsService = {
  ...adjustmentsAt(
    {
      list: 'writeOffs',
      summary: 'writeOffSummary',
      approve: 'approveWriteOff',
      reject: 'rejectWriteOff',
      apply: 'applyWriteOff',
    },
    WRITE_OFFS,
    'writeOffs',
  ),
  raiseWriteOff: (writeOff: NewWriteOff): Promise<unknown> =>
    billing.online('raiseWriteOff', [], writeOff, WRITE_OFFS),
};
