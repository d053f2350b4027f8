import { formatMoney } from '#core/display/money';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { type AdvanceDeposit, depositsService, leftOfDeposit } from '../services/depositsService';
import type { InvoiceRecord } from '../services/invoiceRecord';
import { SETTLED_STATES } from '../services/invoiceStates';
import { InvoicePicker } from '../shared/InvoicePicker';
import { PatientLine } from '../shared/PatientLine';

interface ApplyDepositModalProps {
  deposit: AdvanceDeposit;
  onClose: () => void;
  onSuccess: () => void;
}

/** Uses a deposit for an invoice of the same patient; how much of it, the server decides. */
export function ApplyDepositModal({ deposit, onClose, onSuccess }: ApplyDepositModalProps) {
  const { patientName, patientId, depositNumber } = deposit;
  const whom = patientName || 'this patient';
  const draft = useDraft({
    first: { invoice: null as InvoiceRecord | null },
    check: ({ invoice }) => (invoice ? {} : { invoice: 'Select an invoice to apply the deposit to.' }),
    save: ({ invoice }) => depositsService.applyDepositToInvoice(deposit.id, invoice?.id ?? ''),
    done: ({ appliedAmount }) =>
      appliedAmount === undefined
        ? 'Deposit applied'
        : `${formatMoney(appliedAmount)} of the deposit applied`,
    failed: 'Failed to apply deposit.',
    onDone: onSuccess,
  });
  return (
    <FormDialog
      title="Apply Deposit to Invoice"
      sub={
        <PatientLine
          patient={deposit.patient}
          name={patientName}
          about={`Deposit #${depositNumber || '—'} · ${formatMoney(leftOfDeposit(deposit))}`}
        />
      }
      draft={draft}
      submit="Apply to Invoice"
      onClose={onClose}
    >
      <InvoicePicker
        label="Invoice"
        required
        mb="md"
        patientId={patientId}
        patientName={patientName}
        excludeStatuses={SETTLED_STATES}
        placeholder={`Pick an invoice for ${whom}…`}
        emptyMessage={`No outstanding invoices for ${whom}. Create an invoice first, then apply the deposit.`}
        {...draft.field('invoice')}
      />
    </FormDialog>
  );
}
