import { Select, Text } from '@mantine/core';
import { getFacilityScope } from '#core/session/requestScope';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { type AdvanceDeposit, depositsService } from '../services/depositsService';
import type { BillingPatient } from '../services/facilityPatients';
import { PatientLine } from '../shared/PatientLine';
import { ShiftHint } from '../shared/ShiftHint';
import { useUnclearPayment } from '../shared/useUnclearPayment';
import { PAYMENT_METHODS } from '../vocabulary';

interface TopUpDepositModalProps {
  encounterId: string;
  patient: BillingPatient;
  onClose: () => void;
  onSuccess: (deposit: AdvanceDeposit) => void;
}

export function TopUpDepositModal(props: TopUpDepositModalProps) {
  const { encounterId, patient, onClose, onSuccess } = props;
  const { _id: patientId, patientName } = patient;
  const unclear = useUnclearPayment();
  const draft = useDraft({
    first: { amount: '' as number | '', paymentMethod: 'cash' },
    check: ({ amount }) => {
      if (!(Number(amount) > 0)) return { amount: 'Enter a valid amount.' };
      return patientId ? {} : { amount: 'This encounter has no patient to collect a deposit for.' };
    },
    save: ({ amount, paymentMethod }) =>
      depositsService.collectDeposit({
        ...getFacilityScope(),
        patientId,
        encounterId,
        paymentMethod,
        amount: Number(amount),
      }),
    done: ({ depositNumber }) => ['Deposit', depositNumber, 'collected'].filter(Boolean).join(' '),
    failed: 'Failed to collect deposit.',
    onFailed: unclear.onFailed,
    onDone: onSuccess,
  });
  return (
    <FormDialog
      title="Top-up Deposit"
      sub={<PatientLine patient={patient} name={patientName} />}
      size={440}
      draft={draft}
      submit="Collect Deposit"
      onClose={onClose}
    >
      <Text size="sm" mb="md">
        Collect an additional advance deposit for this admission. It draws down as new charges post.
      </Text>
      <MoneyInput label="Amount" withAsterisk mb="md" data-autofocus {...draft.field('amount')} />
      <Select
        label="Payment Method"
        allowDeselect={false}
        data={PAYMENT_METHODS.options}
        mb="md"
        {...draft.field('paymentMethod')}
      />
      {unclear.hint}
      <ShiftHint method={draft.values.paymentMethod} />
    </FormDialog>
  );
}
