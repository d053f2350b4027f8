import { adjustmentsAt } from './adjustments';
import { billingPost } from './billingCalls';
import { billingAt } from './billingRoutes';

export interface NewWriteOff {
  invoiceId: string;
  reason: string;
  reasonDetail?: string;
  amount: number;
}

const WRITE_OFFS = ['write-offs', 'invoices'] as const;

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
