/*
 * Shows the dialog that gives money back on one invoice. The invoice is read anew when the dialog
 * opens, and the row of the list stands in until that answer is there. One function works out the
 * amount, either what somebody typed or a suggestion from the invoice, and the check, the saving,
 * the button and the list of ways back all ask it, so they agree. If the fresh invoice no longer
 * allows a refund, a plain notice replaces the form.
 */
import { Button, Text, Textarea } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { roundMoney } from '#core/kit/cents';
import { LateNote } from '#ui/data/LateNote';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { type InvoiceRecord, invoiceLabel } from '../services/invoiceRecord';
import { isInactive, isRefundDue, mayRefund } from '../services/invoiceStates';
import { invoicingService } from '../services/invoicingService';
import { waysBack } from '../services/waysBack';
import { PatientLine } from '../shared/PatientLine';
import { ShiftHint } from '../shared/ShiftHint';
import { useUnclearPayment } from '../shared/useUnclearPayment';
import { INVOICE_PAYMENT_METHODS, INVOICE_STATUSES } from '../vocabulary';
import { useFreshInvoice } from './useFreshInvoice';

interface RefundDraft {
  /** `null` until somebody types: the field then follows what there is to give back. */
  amount: number | '' | null;
  /**
   * Is trimmed both for the check and for sending, so blanks alone don't count as a reason.
   */
  reason: string;
}

/** What was paid too much, else all that was paid. */
function suggestedRefund(invoice: InvoiceRecord): number | '' {
  // A balance below zero is what was overpaid: where a refund is due, a balance of -20 suggests
  // 20. Otherwise the whole paid amount is suggested.
  const amount = isRefundDue(invoice) ? -(invoice.balanceAmount ?? 0) : (invoice.paidAmount ?? 0);
  // Zero or less becomes an empty field, which `checkRefund` then refuses.
  return amount > 0 ? roundMoney(amount) : '';
}

/**
 * Gets the amount apart from the form, because the form's own may still be `null`. `!(… > 0)` also
 * catches an empty field, which counts as 0, and anything that is no number.
 */
const checkRefund = (amount: number | '', { reason }: RefundDraft): Problems<RefundDraft> => ({
  ...(!(Number(amount) > 0) && { amount: 'Please enter a valid refund amount.' }),
  ...(!reason.trim() && { reason: 'A reason is required for a refund.' }),
});

/** Why nothing can be given back on an invoice any more. */
const closedText = (invoice: InvoiceRecord): string => {
  // Comes first, so that a replaced invoice names its successor even if it is inactive or has a
  // closed status too.
  if (invoice.replacedBy) return `This invoice was replaced by ${invoice.replacedBy}. Refund that one.`;
  if (isInactive(invoice)) return 'This invoice was deleted.';
  return `This invoice is ${INVOICE_STATUSES.label(invoice.status).toLowerCase()} now: there is nothing left to refund on it.`;
};

interface RefundDialogProps {
  /**
   * The row as the list held it; it may be older than what the server has.
   */
  invoice: InvoiceRecord;
  onDone: () => void;
  onClose: () => void;
}

export function RefundDialog({ invoice: row, onDone, onClose }: RefundDialogProps) {
  // A colleague may have given it back since the list was read: nobody could tell the second time from a first one.
  const fresh = useFreshInvoice(row);
  const invoice = fresh.data ?? row;
  // `??` and not `||`: a field that somebody emptied is `''` and stays empty, instead of jumping
  // back to the suggestion.
  const amountOf = ({ amount }: RefundDraft) => amount ?? suggestedRefund(invoice);
  const unclear = useUnclearPayment();
  const draft = useDraft<RefundDraft, unknown>({
    first: { amount: null, reason: '' },
    check: form => checkRefund(amountOf(form), form),
    save: form =>
      invoicingService.refund(
        row.id,
        { amount: Number(amountOf(form)), reason: form.reason.trim() },
        invoice,
      ),
    done: `Refund for ${invoiceLabel(invoice)} recorded`,
    failed: 'Failed to record refund. Please try again.',
    onFailed: error => {
      // What is pressed again has to be the same, also when the invoice is read anew meanwhile.
      const isUnclear = unclear.onFailed(error);
      // Writes the suggestion into the draft. Left at `null`, 100 suggested at first could turn
      // into another sum once a new reading shows a different paid amount, and the second press
      // would then ask for something else.
      if (isUnclear) draft.change({ amount: amountOf(draft.values) });
      else void fresh.reload();
      return isUnclear;
    },
    onDone: () => {
      onDone();
      onClose();
    },
  });
  const about = (
    <PatientLine patient={invoice.patient} name={invoice.patientName} about={invoiceLabel(invoice)} />
  );
  // Judged by the fresh invoice alone, never by the row. While saving, or while a payment is
  // unclear, the form stays: a new reading may already show this very refund, and the notice would
  // hide how it ended. The hooks stand above this return because they have to run on each render.
  if (fresh.data && !mayRefund(fresh.data) && !draft.busy && !unclear.hint) {
    return (
      <Dialog
        title="Refund"
        sub={about}
        size={480}
        onClose={onClose}
        foot={leave => <Button onClick={leave}>Close</Button>}
      >
        <Text role="status">{closedText(fresh.data)}</Text>
      </Dialog>
    );
  }
  // An emptied field counts as 0 here, so that `waysBack` gets a number.
  const amount = Number(amountOf(draft.values)) || 0;
  // Without payments on the invoice no ways are worked out and the line below stays blank. Cash is
  // assumed where the invoice names no payment method.
  const ways = invoice.payments ? waysBack(invoice.payments, amount, invoice.paymentMethod || 'cash') : [];
  return (
    <FormDialog
      title="Refund"
      sub={about}
      size={480}
      draft={draft}
      submit={`Give back ${formatMoney(amountOf(draft.values))}`}
      onClose={onClose}
    >
      {Boolean(fresh.error) && !fresh.data && (
        <Text size="sm" c="yellow.8" mb="md" role="status">
          This invoice could not be read just now: the amounts are those of the list.{' '}
          <Button variant="subtle" size="compact-xs" onClick={fresh.reload}>
            Try again
          </Button>
        </Text>
      )}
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
      {/* How it was paid is read with the invoice, and changes with the amount: its line is always there. */}
      <Text size="sm" mb="md" mih="1lh" role="status">
        {ways.length > 0 &&
          `It goes back as it came: ${ways
            .map(
              way =>
                `${formatMoney(way.amount)} by ${INVOICE_PAYMENT_METHODS.label(way.method).toLowerCase()}`,
            )
            .join(', ')}.`}
      </Text>
      <Textarea label="Reason" withAsterisk autosize minRows={2} mb="md" {...draft.field('reason')} />
      {unclear.hint}
      <LateNote of={[fresh]}>
        <ShiftHint method={ways.some(({ method }) => method === 'cash') ? 'cash' : ''} />
      </LateNote>
    </FormDialog>
  );
}
