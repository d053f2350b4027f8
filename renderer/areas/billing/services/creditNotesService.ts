import { adjustmentsAt } from './adjustments';
import { billing } from './billingCalls';

/** What is taken back of one line; without an identifier it is of none of them. */
export interface CreditNoteLine {
  originalLineItemId?: string;
  description: string;
  creditAmount: number;
}

export interface NewCreditNote {
  originalInvoiceId: string;
  reason: string;
  reasonDetail?: string;
  lineItems: CreditNoteLine[];
}

const CREDIT_NOTES = { collection: 'credit-notes', changes: ['invoices'] };

/** Taking back what an invoice charged. Applied, it makes the server write a corrected invoice. */
export const creditNotesService = {
  ...adjustmentsAt(
    {
      list: 'creditNotes',
      summary: 'creditNoteSummary',
      approve: 'approveCreditNote',
      reject: 'rejectCreditNote',
      apply: 'applyCreditNote',
    },
    CREDIT_NOTES,
    'creditNotes',
  ),
  raiseCreditNote: (note: NewCreditNote): Promise<unknown> =>
    billing.online('raiseCreditNote', [], note, CREDIT_NOTES),
};
