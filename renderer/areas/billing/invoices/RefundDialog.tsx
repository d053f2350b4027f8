import { Text, Textarea } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { roundMoney } from '../services/cents';
import { type InvoiceRecord, invoiceLabel } from '../services/invoiceRecord';
import { isRefundDue } from '../services/invoiceStates';
import { invoicingService } from '../services/invoicingService';
import { useUnclearPayment } from '../shared/useUnclearPayment';

interface RefundDraft {
  amount: number | '';
  reason: string;
}

/** What was paid too much, else all that was paid. */
function suggestedRefund(invoice: InvoiceRecord): number | '' {
  const amount = isRefundDue(invoice) ? -(invoice.balanceAmount ?? 0) : (invoice.paidAmount ?? 0);
  return amount > 0 ? roundMoney(amount) : '';
}

const checkRefund = ({ amount, reason }: RefundDraft): Problems<RefundDraft> => ({
  ...(!(Number(amount) > 0) && { amount: 'Please enter a valid refund amount.' }),
  ...(!reason.trim() && { reason: 'A reason is required for a refund.' }),
});

interface RefundDialogProps {
  invoice: InvoiceRecord;
  onDone: () => void;
  onClose: () => void;
}

export function RefundDialog({ invoice, onDone, onClose }: RefundDialogProps) {
  const unclear = useUnclearPayment();
  const draft = useDraft({
    first: { amount: suggestedRefund(invoice), reason: '' },
    check: checkRefund,
    save: ({ amount, reason }) =>
      invoicingService.refund(invoice.id, { amount: Number(amount), reason: reason.trim() }),
    done: `Refund for ${invoiceLabel(invoice)} recorded`,
    failed: 'Failed to record refund. Please try again.',
    onFailed: unclear.onFailed,
    onDone: () => {
      onDone();
      onClose();
    },
  });
  return (
    <FormDialog
      title="Refund"
      sub={`${invoice.patientName} · ${invoiceLabel(invoice)}`}
      size={480}
      draft={draft}
      submit={`Give back ${formatMoney(draft.values.amount)}`}
      onClose={onClose}
    >
      <Text size="sm" mb="md">
        {formatMoney(invoice.paidAmount)} was paid on this invoice
        {isRefundDue(invoice) && `, ${formatMoney(-(invoice.balanceAmount ?? 0))} more than it asks for`}.
      </Text>
      <MoneyInput label="Amount" withAsterisk mb="md" data-autofocus {...draft.field('amount')} />
      <Textarea label="Reason" withAsterisk autosize minRows={2} mb="md" {...draft.field('reason')} />
      {unclear.hint}
    </FormDialog>
  );
}
