/*
 * Records a payment for one laboratory invoice, starting from the full balance and the method that
 * the invoice already names. The draft holds amount and method; what is left to pay and the text
 * of the button are worked out from it on each render. Saving first deals with an amount above the
 * balance, then sends the payment along with the expected state of the invoice. The saved record
 * supplies the closing message, and a failure goes to the unclear-payment hook, whose hint also
 * appears in the form.
 */
import { Radio } from '@mantine/core';
import { makeSureOfExcess } from '#areas/billing/shared/makeSure';
import { useUnclearPayment } from '#areas/billing/shared/useUnclearPayment';
import { PAYMENT_METHODS } from '#areas/billing/vocabulary';
import { formatMoney } from '#core/display/money';
import { asNumber, asText } from '#core/kit/answers';
import { minusMoney } from '#core/kit/cents';
import { today } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { labInvoicesService, type SavedHere } from '../services/labInvoicesService';
import { afterPayment, type LabInvoiceRow, methodOf } from './labInvoiceRules';
import './lab-billing.css';

interface RecordLabPaymentDialogProps {
  invoice: LabInvoiceRow;
  invoices: { reload: () => Promise<void> };
  onClose: () => void;
}

interface Payment {
  /**
   * An empty string stands for an emptied field, which isn't the same as a typed 0.
   */
  amount: number | '';
  method: string;
}

/**
 * Parts that don't apply are filtered out before joining: with receipt R1 and 40 left the message
 * has three sentences, while without a receipt and with nothing left it is just the first. A
 * record that names no balance counts as having none left.
 */
function outcomeOf({ record }: SavedHere, currency: string): string {
  const receipt = asText(record.receiptNumber);
  const balance = asNumber(record.balanceAmount) ?? 0;
  return [
    'Payment recorded successfully.',
    receipt && `Receipt: ${receipt}.`,
    balance > 0 && `Balance: ${formatMoney(balance, { currency })}.`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** Takes money for an invoice of the laboratory; the button names the amount that it records. */
export function RecordLabPaymentDialog({ invoice, invoices, onClose }: RecordLabPaymentDialogProps) {
  const { balance, currency } = invoice;
  const money = (amount: number) => formatMoney(amount, { currency });
  // The method is lowered to match the vocabulary's keys, so "CASH" on an invoice preselects cash.
  // A method that the vocabulary doesn't have falls back to cash too.
  const known = asText(methodOf(invoice.raw)).toLowerCase();
  const unclear = useUnclearPayment();
  const draft = useDraft<Payment, SavedHere>({
    first: { amount: balance, method: PAYMENT_METHODS.has(known) ? known : 'cash' },
    // Number('') is 0, so an emptied field, a zero and a negative amount all get the same message.
    check: ({ amount }) => ({ amount: Number(amount) > 0 ? undefined : 'Enter the amount.' }),
    save: async ({ amount, method }) => {
      // Awaited before the service is called, so a rejection here keeps the payment from being
      // sent. The step is skipped while the hint about an unclear payment is present.
      if (!unclear.hint) await makeSureOfExcess(Number(amount), balance, money);
      return labInvoicesService.recordLabInvoicePayment(
        invoice.id,
        { amount: Number(amount), paymentMethod: method, paymentDate: today() },
        afterPayment(invoice, Number(amount)),
      );
    },
    reload: invoices,
    done: saved => outcomeOf(saved, currency),
    failed: 'Failed to record payment. Please try again.',
    onFailed: unclear.onFailed,
    onDone: onClose,
  });
  // An emptied amount counts as 0 for display: the button then names 0 and the whole balance is
  // left to pay.
  const paying = Number(draft.values.amount) || 0;
  // Goes below zero when too much is typed. With 60 due and 80 typed it is -20, which appears as
  // 20 under "More than is due".
  const left = minusMoney(balance, paying);
  return (
    <FormDialog
      title={`Record payment for ${invoice.invoice}`}
      sub={[invoice.patient, invoice.patientId].filter(Boolean).join(' · ')}
      size={480}
      draft={draft}
      submit={`Record payment of ${money(paying)}`}
      onClose={onClose}
    >
      <div className="lbl-due">
        Due now <strong>{money(balance)}</strong>
      </div>
      <Radio.Group aria-label="Payment method" mb="md" {...draft.field('method')}>
        <div className="lbl-methods">
          {PAYMENT_METHODS.options.map(({ value, label }) => (
            <Radio.Card key={value} value={value}>
              {label}
            </Radio.Card>
          ))}
        </div>
      </Radio.Group>
      <MoneyInput
        label="Amount to pay"
        size="md"
        data-autofocus
        currency={currency}
        {...draft.field('amount')}
      />
      <div className="lbl-left" data-over={left < 0 || undefined}>
        {left < 0 ? 'More than is due' : 'Left to pay after this'}
        <span>{money(Math.abs(left))}</span>
      </div>
      {unclear.hint}
    </FormDialog>
  );
}
