import { Group, Select, Text, Textarea } from '@mantine/core';
import { formatMoney } from '#core/display/money';
import { minusMoney, toCents } from '#core/kit/cents';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { balanceOf, type InvoiceRecord } from '../services/invoiceRecord';
import { SETTLED_STATES } from '../services/invoiceStates';
import { writeOffsService } from '../services/writeOffsService';
import { InvoicePicker } from '../shared/InvoicePicker';
import { INVOICE_WRITE_OFF_REASONS } from '../vocabulary';

const EMPTY = {
  invoice: null as InvoiceRecord | null,
  reason: 'bad_debt',
  reasonDetail: '',
  amount: '' as number | '',
};

function checkWriteOff({ invoice, amount }: typeof EMPTY): Problems<typeof EMPTY> {
  if (!invoice) return { invoice: 'Select an invoice.' };
  if (!(Number(amount) > 0)) return { amount: 'Enter an amount greater than 0.' };
  const balance = balanceOf(invoice);
  return toCents(amount) > toCents(balance)
    ? { amount: `Write-off amount cannot exceed the outstanding balance (${formatMoney(balance)}).` }
    : {};
}

interface RaiseWriteOffModalProps {
  onClose: () => void;
  onSuccess: () => void;
}

/** Asks to give up what is owed; somebody else decides. */
export function RaiseWriteOffModal({ onClose, onSuccess }: RaiseWriteOffModalProps) {
  const draft = useDraft({
    first: EMPTY,
    check: checkWriteOff,
    save: ({ invoice, reason, reasonDetail, amount }) =>
      writeOffsService.raiseWriteOff({
        invoiceId: invoice?.id ?? '',
        reason,
        reasonDetail: reasonDetail.trim() || undefined,
        amount: Number(amount),
      }),
    done: 'Write-off requested',
    failed: 'Failed to create write-off.',
    onDone: onSuccess,
  });
  const { values, change, field } = draft;
  const { invoice, amount } = values;
  const balance = invoice ? balanceOf(invoice) : 0;
  const choose = (chosen: InvoiceRecord | null) => {
    const owed = chosen ? balanceOf(chosen) : 0;
    change({ invoice: chosen, amount: owed > 0 ? owed : '' });
  };
  const left = minusMoney(balance, amount);
  return (
    <FormDialog title="Raise Write-Off Request" draft={draft} submit="Raise Write-Off" onClose={onClose}>
      <InvoicePicker
        label="Invoice"
        required
        mb="xs"
        excludeStatuses={SETTLED_STATES}
        {...field('invoice')}
        onChange={choose}
      />
      {invoice && (
        <Group gap="lg" mb="md">
          <Text size="sm">Invoice Total: {formatMoney(invoice.totalAmount)}</Text>
          <Text size="sm" fw={600}>
            Outstanding Balance: {formatMoney(balance)}
          </Text>
        </Group>
      )}
      <Select
        label="Reason"
        withAsterisk
        allowDeselect={false}
        data={INVOICE_WRITE_OFF_REASONS.options}
        mb="md"
        {...field('reason')}
      />
      <Textarea
        label="Reason Detail"
        placeholder="Additional context…"
        rows={2}
        mb="md"
        {...field('reasonDetail')}
      />
      <MoneyInput
        label="Write-Off Amount"
        withAsterisk
        mb="xs"
        {...field('amount')}
        min={Number.NEGATIVE_INFINITY}
        error={Number(amount) < 0 ? 'Write-off amount must be zero or more.' : field('amount').error}
      />
      {invoice && amount !== '' && (
        <Text size="sm" mb="md" c={left < 0 ? 'red.7' : 'dimmed'}>
          Remaining balance after write-off: {formatMoney(left)}
        </Text>
      )}
    </FormDialog>
  );
}
