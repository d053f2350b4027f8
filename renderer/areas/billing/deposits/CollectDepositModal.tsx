import { Select, Textarea } from '@mantine/core';
import { getFacilityScope } from '#core/session/requestScope';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { type AdvanceDeposit, depositsService } from '../services/depositsService';
import type { BillingPatient } from '../services/facilityPatients';
import { PatientEncounterPicker } from '../shared/PatientEncounterPicker';
import { ShiftHint } from '../shared/ShiftHint';
import { useUnclearPayment } from '../shared/useUnclearPayment';
import { DEPOSIT_PAYMENT_METHODS } from '../vocabulary';

const EMPTY = {
  patient: null as BillingPatient | null,
  amount: '' as number | '',
  paymentMethod: 'cash',
  notes: '',
};

const check = ({ patient, amount }: typeof EMPTY): Problems<typeof EMPTY> => ({
  ...(!patient && { patient: 'Select a patient.' }),
  ...(!(Number(amount) > 0) && { amount: 'Enter a valid amount.' }),
});

interface CollectDepositModalProps {
  onClose: () => void;
  onSuccess: (deposit: AdvanceDeposit) => void;
}

export function CollectDepositModal({ onClose, onSuccess }: CollectDepositModalProps) {
  const unclear = useUnclearPayment();
  const draft = useDraft({
    first: EMPTY,
    check,
    save: ({ patient, amount, paymentMethod, notes }) =>
      depositsService.collectDeposit({
        ...getFacilityScope(),
        patientId: patient?._id ?? '',
        amount: Number(amount),
        paymentMethod,
        notes: notes.trim() || undefined,
        encounterId: patient?.encounterId || undefined,
      }),
    done: ({ depositNumber }) => ['Deposit', depositNumber, 'collected'].filter(Boolean).join(' '),
    failed: 'Failed to collect deposit.',
    onFailed: unclear.onFailed,
    onDone: onSuccess,
  });
  return (
    <FormDialog title="Collect Advance Deposit" draft={draft} submit="Collect Deposit" onClose={onClose}>
      <PatientEncounterPicker
        label="Patient"
        placeholder="Search patient by name or Velto ID…"
        required
        mb="md"
        {...draft.field('patient')}
      />
      <MoneyInput label="Amount" withAsterisk mb="md" {...draft.field('amount')} />
      <Select
        label="Payment Method"
        data={DEPOSIT_PAYMENT_METHODS.options}
        allowDeselect={false}
        mb="md"
        {...draft.field('paymentMethod')}
      />
      {unclear.hint}
      <ShiftHint method={draft.values.paymentMethod} />
      <Textarea label="Notes" placeholder="Optional notes" rows={2} mb="md" {...draft.field('notes')} />
    </FormDialog>
  );
}
