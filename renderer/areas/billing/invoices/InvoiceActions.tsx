import { useState } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { type AskingAction, statusActionOf } from '#ui/dialogs/statusActions';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import type { RowAction } from '#ui/table/RowMenu';
import { PayersClaimsModal } from '../claims/PayersClaimsModal';
import { type InvoiceRecord, invoiceLabel } from '../services/invoiceRecord';
import {
  isInactive,
  isOwed,
  mayEdit,
  mayPay,
  mayRefund,
  NO_EXTERNAL_POLICY,
  takesPaymentsFor,
} from '../services/invoiceStates';
import { invoicingService } from '../services/invoicingService';
import { PatientLine } from '../shared/PatientLine';
import { useBillingRights } from '../shared/useBillingRights';
import { PayInvoiceDialog } from './PayInvoiceDialog';
import { RefundDialog } from './RefundDialog';

const deleteInvoice = statusActionOf<InvoiceRecord>()({
  label: 'Delete',
  tone: 'critical',
  title: 'Delete invoice',
  keep: 'Keep invoice',
  warn: invoice =>
    `Invoice ${invoiceLabel(invoice)} of ${invoice.patientName || 'this patient'} leaves the register and can't be paid any more.`,
  needsConnection: true,
  send: invoice => invoicingService.delete(invoice.id),
  done: invoice => `Invoice ${invoiceLabel(invoice)} deleted`,
  failed: 'Could not delete invoice. Please try again.',
}) as AskingAction<InvoiceRecord>;

type Opened = { name: 'pay' | 'refund' | 'payers'; invoice: InvoiceRecord };

interface InvoiceActionsOptions {
  onEdit: (invoice: InvoiceRecord) => void;
  /** Money moved, or the invoice is gone. */
  onChanged: () => void;
  reload: () => Promise<void>;
}

/** What can be done with an invoice, the same in the register and on its page. */
export function useInvoiceActions({ onEdit, onChanged, reload }: InvoiceActionsOptions) {
  const rights = useBillingRights();
  const [opened, setOpened] = useState<Opened>();
  const policy = useLoaded({
    load: signal => invoicingService.getExternalInvoicePolicy(undefined, signal),
    remember: 'external invoice policy',
  });
  const status = useStatusActions<InvoiceRecord>({
    about: invoice => (
      <PatientLine patient={invoice.patient} name={invoice.patientName} about={invoiceLabel(invoice)} />
    ),
    reload: { reload },
    onDone: onChanged,
  });
  const known = policy.data ?? NO_EXTERNAL_POLICY;

  const actionsOf = (invoice: InvoiceRecord): RowAction[] => {
    if (isInactive(invoice)) return [];
    const open = (name: Opened['name']) => () => setOpened({ name, invoice });
    const offered: (RowAction | false)[] = [
      rights.mayChange && mayEdit(invoice) && { label: 'Edit', onClick: () => onEdit(invoice) },
      rights.mayTakeMoney && mayPay(invoice, known) && { label: 'Pay Invoice', onClick: open('pay') },
      rights.mayTakeMoney && mayRefund(invoice) && { label: 'Refund', onClick: open('refund') },
      { label: 'Payers / Claim', onClick: open('payers') },
      rights.mayChange && {
        label: 'Delete',
        danger: true,
        onClick: () => status.start(deleteInvoice, invoice),
      },
    ];
    return offered.filter(action => action !== false);
  };

  const close = () => setOpened(undefined);
  const changed = () => {
    void reload();
    onChanged();
  };
  const { name, invoice } = opened ?? {};
  const dialogs = (
    <>
      {status.dialog}
      {invoice && name === 'pay' && <PayInvoiceDialog invoice={invoice} onPaid={changed} onClose={close} />}
      {invoice && name === 'refund' && <RefundDialog invoice={invoice} onDone={changed} onClose={close} />}
      {invoice && name === 'payers' && (
        <PayersClaimsModal
          invoice={{ ...invoice, totalAmount: invoice.totalAmount ?? 0 }}
          onChanged={() => void reload()}
          onClose={close}
        />
      )}
    </>
  );
  /** Somebody stands at the counter with an invoice that another one takes the money for. */
  const isPaidElsewhere = (invoice: InvoiceRecord) =>
    policy.data !== undefined && !takesPaymentsFor(invoice.sourceSystem, known) && isOwed(invoice);
  return { actionsOf, isPaidElsewhere, dialogs };
}
