import { Text, Textarea } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { roundMoney } from '../services/cents';
import { type InvoiceRecord, invoiceLabel, laidOver } from '../services/invoiceRecord';
import { isRefundDue } from '../services/invoiceStates';
import { invoicingService } from '../services/invoicingService';
import { PatientLine } from '../shared/PatientLine';
import { useUnclearPayment } from '../shared/useUnclearPayment';

interface RefundDraft {
  /** `null` until somebody types: the field then follows what there is to give back. */
  amount: number | '' | null;
  reason: string;
}

/** What was paid too much, else all that was paid. */
function suggestedRefund(invoice: InvoiceRecord): number | '' {
  const amount = isRefundDue(invoice) ? -(invoice.balanceAmount ?? 0) : (invoice.paidAmount ?? 0);
  return amount > 0 ? roundMoney(amount) : '';
}

const checkRefund = (amount: number | '', { reason }: RefundDraft): Problems<RefundDraft> => ({
  ...(!(Number(amount) > 0) && { amount: 'Please enter a valid refund amount.' }),
  ...(!reason.trim() && { reason: 'A reason is required for a refund.' }),
});

interface RefundDialogProps {
  invoice: InvoiceRecord;
  onDone: () => void;
  onClose: () => void;
}

export function RefundDialog({ invoice: row, onDone, onClose }: RefundDialogProps) {
  // A colleague may have given it back since the list was read: nobody could tell the second time from a first one.
  const fresh = useLoaded({
    choice: [row.id],
    load: async signal => laidOver(row, await invoicingService.getById(row.id, signal)),
    changes: ['invoices'],
  });
  const invoice = fresh.data ?? row;
  const amountOf = ({ amount }: RefundDraft) => amount ?? suggestedRefund(invoice);
  const unclear = useUnclearPayment();
  const draft = useDraft<RefundDraft, unknown>({
    first: { amount: null, reason: '' },
    check: form => checkRefund(amountOf(form), form),
    save: form =>
      invoicingService.refund(row.id, { amount: Number(amountOf(form)), reason: form.reason.trim() }),
    done: `Refund for ${invoiceLabel(invoice)} recorded`,
    failed: 'Failed to record refund. Please try again.',
    onFailed: error => {
      // What is pressed again has to be the same, also when the invoice is read anew meanwhile.
      if (unclear.onFailed(error)) draft.change({ amount: amountOf(draft.values) });
      else void fresh.reload();
    },
    onDone: () => {
      onDone();
      onClose();
    },
  });
  return (
    <FormDialog
      title="Refund"
      sub={<PatientLine patient={invoice.patient} name={invoice.patientName} about={invoiceLabel(invoice)} />}
      size={480}
      draft={draft}
      submit={`Give back ${formatMoney(amountOf(draft.values))}`}
      onClose={onClose}
    >
      <Text size="sm" mb="md">
        {formatMoney(invoice.paidAmount)} was paid on this invoice
        {isRefundDue(invoice) && `, ${formatMoney(-(invoice.balanceAmount ?? 0))} more than it asks for`}.
      </Text>
      <MoneyInput
        label="Amount"
        withAsterisk
        mb="md"
        data-autofocus
        {...draft.field('amount')}
        value={amountOf(draft.values)}
      />
      <Textarea label="Reason" withAsterisk autosize minRows={2} mb="md" {...draft.field('reason')} />
      {unclear.hint}
    </FormDialog>
  );
}
