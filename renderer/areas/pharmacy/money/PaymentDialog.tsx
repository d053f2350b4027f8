import { TextInput } from '@mantine/core';
import { PaymentMethods } from '#areas/billing/shared/PaymentMethods';
import { useUnclearPayment } from '#areas/billing/shared/useUnclearPayment';
import { PAYMENT_METHODS } from '#areas/billing/vocabulary';
import { formatMoney } from '#core/display/money';
import { inOtherWords } from '#core/http/ApiError';
import { asNumber, asText } from '#core/kit/answers';
import { minusMoney } from '#core/kit/cents';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { identityFacts } from '#ui/people/patientIdentity';
import { pharmacyService } from '../services/pharmacyService';
import type { PharmacyBillingRow } from './billingRows';
import { amountProblem, partPayment, paymentProblem, recordedBy } from './paymentRules';
import './money.css';

interface PaymentDialogProps {
  row: PharmacyBillingRow;
  reload: readonly { reload: () => Promise<void> }[];
  onPaid?: () => void;
  onClose: () => void;
}

/** Takes money for an invoice: all of it, unless somebody types less. */
export function PaymentDialog({ row, reload, onPaid, onClose }: PaymentDialogProps) {
  const balance = row.balanceAmount;
  const method = asText(row.raw.paymentMethod);
  const unclear = useUnclearPayment();
  const draft = useDraft({
    first: {
      amount: '' as number | '',
      paymentMethod: PAYMENT_METHODS.has(method) ? (method as string) : 'cash',
      notes: '',
    },
    check: ({ amount }) => {
      const problem = amountProblem(amount);
      return problem ? { amount: problem } : {};
    },
    save: async ({ amount, paymentMethod, notes }) => {
      const part = partPayment(amount, balance);
      try {
        const answer = await pharmacyService.payInvoice(row.id, {
          paymentMethod,
          ...(notes.trim() && { notes: notes.trim() }),
          ...(part !== undefined && { amount: part }),
        });
        const paying = part ?? balance;
        const recorded = recordedBy(answer, paying);
        if (recorded < paying)
          return `Only ${formatMoney(recorded)} was still due and is recorded. Give back the rest.`;
        if (recorded > paying)
          return `${formatMoney(recorded)} was due and is recorded as paid: ${formatMoney(minusMoney(recorded, paying))} more than shown. Collect that too.`;
        return 'Payment recorded successfully.';
      } catch (error) {
        throw inOtherWords(error, paymentProblem(error));
      }
    },
    reload,
    done: text => text,
    onFailed: unclear.onFailed,
    onDone: () => {
      onPaid?.();
      onClose();
    },
  });
  const { field, values } = draft;
  const given = asNumber(values.amount);
  const paid = partPayment(values.amount, balance) ?? balance;
  return (
    <FormDialog
      title={`Payment for ${row.number}`}
      sub={[row.patientName, ...identityFacts(row.person)].join(' · ')}
      size={480}
      draft={draft}
      submit={`Record payment of ${formatMoney(paid)}`}
      onClose={onClose}
    >
      <p className="ph-change" data-due>
        Due now <strong>{formatMoney(balance)}</strong>
      </p>
      <PaymentMethods label="Payment method" mb="md" {...field('paymentMethod')} />
      <MoneyInput
        label="Amount received"
        description="Leave it empty for the whole sum"
        placeholder={balance.toFixed(2)}
        size="md"
        mb="md"
        data-autofocus
        {...field('amount')}
      />
      {given !== undefined && given > 0 && given !== balance && (
        <p className="ph-change">
          {given > balance ? 'Give back' : 'Left to pay after this'}
          <strong>{formatMoney(Math.abs(minusMoney(balance, given)))}</strong>
        </p>
      )}
      <TextInput label="Notes" mb="md" {...field('notes')} />
      {unclear.hint}
    </FormDialog>
  );
}
