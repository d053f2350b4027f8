/*
 * Takes a payment for one instalment of a plan and hands the recorded details back to the caller.
 * The draft starts from what is still owed, is checked for an amount and a day, and is then saved
 * through the plans service. Failures go to the unclear-payment hook, whose hint appears in the
 * form and also changes the next attempt.
 */
import { Select, TextInput } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { formatDay, today } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { type PaymentPlan, type PlanInstallment, paymentPlansService } from '../services/paymentPlansService';
import { makeSureOfExcess } from '../shared/makeSure';
import { PatientLine } from '../shared/PatientLine';
import { ShiftHint } from '../shared/ShiftHint';
import { useUnclearPayment } from '../shared/useUnclearPayment';
import { PAYMENT_METHODS } from '../vocabulary';
import { owedOn } from './planRules';

/**
 * The part of a saved payment that the caller gets back, enough to name the instalment, the sum
 * and the day on a receipt.
 */
export interface InstallmentPayment {
  installmentNumber: number;
  amount: number;
  paymentDate: string;
}

interface RecordInstallmentPaymentModalProps {
  plan: PaymentPlan;
  installment: PlanInstallment;
  onClose: () => void;
  onSuccess: (payment: InstallmentPayment) => void;
}

export function RecordInstallmentPaymentModal(props: RecordInstallmentPaymentModalProps) {
  const { plan, installment, onClose, onSuccess } = props;
  const { installmentNumber, dueDate } = installment;
  const unclear = useUnclearPayment();
  // An instalment of 100 with 30 already paid starts at 70. One with nothing left owing starts
  // with an empty field rather than 0.
  const draft = useDraft({
    first: {
      paymentMethod: 'cash',
      amount: (owedOn(installment) || '') as number | '',
      paymentDate: today(),
      notes: '',
    },
    // Written as "not greater than 0" so that an empty field, which converts to 0, and text that
    // converts to NaN are both refused along with negative sums.
    check: ({ amount, paymentDate }) => ({
      ...(!(Number(amount) > 0) && { amount: 'Enter a valid amount.' }),
      ...(!paymentDate && { paymentDate: 'Select the day of the payment.' }),
    }),
    save: async ({ paymentMethod, amount, paymentDate, notes }): Promise<InstallmentPayment> => {
      const payment = {
        paymentMethod,
        amount: Number(amount),
        paymentDate,
        notes: notes.trim() || undefined,
      };
      // Runs before the service call, so a rejection here leaves nothing recorded. It is skipped
      // while a hint from an earlier failure is showing.
      if (!unclear.hint) await makeSureOfExcess(payment.amount, owedOn(installment));
      await paymentPlansService.recordInstallmentPayment(plan.id, installment.id, payment, installment);
      // Built from the submitted values, not from the server's reply.
      return { installmentNumber, amount: Number(amount), paymentDate };
    },
    done: 'Payment recorded.',
    failed: 'Failed to record payment.',
    onFailed: unclear.onFailed,
    onDone: onSuccess,
  });
  return (
    <FormDialog
      title="Record Payment"
      sub={
        <PatientLine
          patient={plan.invoice?.patient ?? { _id: '' }}
          name={plan.patientName}
          about={`Installment #${installmentNumber} · Due ${formatDay(dueDate)} · ${formatMoney(installment.amount)}`}
        />
      }
      size={480}
      draft={draft}
      submit={`Record payment of ${formatMoney(draft.values.amount)}`}
      onClose={onClose}
    >
      <Select
        label="Payment Method"
        allowDeselect={false}
        data={PAYMENT_METHODS.options}
        mb="md"
        {...draft.field('paymentMethod')}
      />
      <MoneyInput label="Amount" withAsterisk mb="md" data-autofocus {...draft.field('amount')} />
      <DateInput label="Payment Date" mb="md" {...draft.field('paymentDate')} />
      {unclear.hint}
      <ShiftHint method={draft.values.paymentMethod} />
      <TextInput label="Notes" placeholder="Optional notes" mb="md" {...draft.field('notes')} />
    </FormDialog>
  );
}
