import { formatMoney } from '#core/display/money';
import { toCents } from '#core/kit/cents';
import { LateNote } from '#ui/data/LateNote';
import { actionsIn, statusActionOf } from '#ui/dialogs/statusActions';
import { type AdvanceDeposit, depositsService, leftOfDeposit } from '../services/depositsService';
import { OwedElsewhere, useOwed } from '../shared/OwedElsewhere';
import { ShiftHint } from '../shared/ShiftHint';
import { DEPOSIT_PAYMENT_METHODS } from '../vocabulary';
import { ApplyDepositModal } from './ApplyDepositModal';
import { printDepositReceipt } from './depositReceipt';

const action = statusActionOf<AdvanceDeposit>();

const heldText = (deposit: AdvanceDeposit): string => {
  const left = leftOfDeposit(deposit);
  const collected = `${formatMoney(deposit.amount)} was collected`;
  return left < deposit.amount ? `${collected}, ${formatMoney(left)} of it is left.` : `${collected}.`;
};

function BeforeRefund({ deposit: { patientId, paymentMethod } }: { deposit: AdvanceDeposit }) {
  return (
    <>
      <LateNote of={[useOwed(patientId)]}>
        <OwedElsewhere patientId={patientId} />
      </LateNote>
      <ShiftHint method={paymentMethod} />
    </>
  );
}

const refund = action({
  label: 'Refund',
  title: 'Refund Deposit',
  tone: 'warning',
  keep: 'Keep deposit',
  warn: deposit =>
    `${heldText(deposit)} Return money to the ${deposit.patient.isDeceased ? "patient's family" : 'patient'} (full or partial), as it came: ${DEPOSIT_PAYMENT_METHODS.label(deposit.paymentMethod).toLowerCase()}.`,
  show: deposit => <BeforeRefund deposit={deposit} />,
  needsConnection: true,
  ask: deposit => ({
    amount: {
      kind: 'number',
      isMoney: true,
      label: 'Refund amount',
      first: leftOfDeposit(deposit),
    },
    reason: { kind: 'text', label: 'Reason', required: false, placeholder: 'e.g. left without treatment' },
  }),
  check: ({ amount }, deposit) => {
    const left = leftOfDeposit(deposit);
    const isWithin = Number(amount) > 0 && toCents(amount) <= toCents(left);
    return isWithin ? {} : { amount: `Enter an amount between 0 and ${formatMoney(left)}.` };
  },
  submit: 'Refund Deposit',
  send: async (deposit, { amount, reason }) => {
    const refund = { amount: Number(amount), reason: String(reason ?? '').trim() || undefined };
    await depositsService.refundDeposit(deposit.id, refund, deposit);
    return amount;
  },
  done: (deposit, amount) => `${formatMoney(amount)} of deposit ${deposit.depositNumber} refunded`,
  failed: 'Failed to refund deposit.',
});

const cancel = action({
  label: 'Void',
  title: 'Void Deposit',
  tone: 'critical',
  keep: 'Keep deposit',
  warn: deposit => `The deposit of ${formatMoney(deposit.amount)} will count as never collected.`,
  needsConnection: true,
  ask: {
    reason: { kind: 'reason', placeholder: 'Reason for voiding…', missing: 'Please provide a reason.' },
  },
  submit: 'Void Deposit',
  send: (deposit, { reason }) => depositsService.voidDeposit(deposit.id, reason),
  done: 'Deposit voided',
  failed: 'Failed to void deposit.',
});

const receipt = action({
  label: 'Print receipt',
  warn: false,
  send: printDepositReceipt,
  done: '',
});

/** `onChanged` is for the dialog that is no step of the kit. */
export const depositActions = (onChanged: () => void) => {
  const apply = {
    label: 'Apply to Invoice',
    dialog: (deposit: AdvanceDeposit, onClose: () => void) => (
      <ApplyDepositModal
        deposit={deposit}
        onClose={onClose}
        onSuccess={() => {
          onClose();
          onChanged();
        }}
      />
    ),
  };
  const table = {
    collected: [apply, receipt, refund, cancel],
    partially_applied: [apply, receipt, refund],
    applied: [receipt],
  };
  return (deposit: AdvanceDeposit) => actionsIn(table, deposit.status);
};
