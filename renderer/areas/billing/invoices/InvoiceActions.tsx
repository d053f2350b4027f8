/*
 * Decides which actions an invoice offers and runs the dialogs behind them. `actionsOf` builds the
 * menu entries from the user's rights, the state of the invoice and the external policy. Choosing
 * one calls back to the caller, starts the question before deleting, or puts a name and the
 * invoice into `opened`, which picks the dialog. The caller has to render `dialogs` as well, or
 * most entries would show nothing. Once money has moved, the data is loaded anew and `onChanged`
 * is told; after a payment a receipt is offered, too.
 */
import { useState } from 'react';
import { formatMoney } from '#core/display/money';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { type AskingAction, statusActionOf } from '#ui/dialogs/statusActions';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import type { RowAction } from '#ui/table/RowMenu';
import { PayersClaimsModal } from '../claims/PayersClaimsModal';
import { type InvoiceRecord, invoiceLabel } from '../services/invoiceRecord';
import {
  isInactive,
  isOwed,
  mayDelete,
  mayEdit,
  mayPay,
  mayRefund,
  NO_EXTERNAL_POLICY,
  takesPaymentsFor,
} from '../services/invoiceStates';
import { type InvoicePayment, invoicingService } from '../services/invoicingService';
import { PatientLine } from '../shared/PatientLine';
import { useBillingRights } from '../shared/useBillingRights';
import { printInvoiceReceipt } from './invoiceReceipt';
import { PayInvoiceDialog } from './PayInvoiceDialog';
import { RefundDialog } from './RefundDialog';

/** Given back because the service was given up, or because it had been paid on the wrong invoice: the cashier has to know. */
const chargesAfter = ({ status }: InvoiceRecord): string => {
  // Has to come first: here no charges go back to the account, so the sentence below would be
  // untrue.
  if (status === 'superseded') return 'The one that has replaced it stays.';
  const again = status === 'refunded' ? ': what was refunded is owed again' : '';
  return `Its charges go back to the patient's account${again}.`;
};

const deleteInvoice = statusActionOf<InvoiceRecord>()({
  label: 'Delete',
  tone: 'critical',
  title: 'Delete invoice',
  keep: 'Keep invoice',
  // The patient's name may be empty, and the sentence has to read on without it.
  warn: invoice =>
    `Invoice ${invoiceLabel(invoice)} of ${invoice.patientName || 'this patient'} leaves the register and can't be paid any more. ${chargesAfter(invoice)}`,
  needsConnection: true,
  send: invoice => invoicingService.delete(invoice.id),
  done: invoice => `Invoice ${invoiceLabel(invoice)} deleted`,
  failed: 'Could not delete invoice. Please try again.',
}) as AskingAction<InvoiceRecord>;

/**
 * Name and invoice are kept as one value, so a dialog can't be open without its invoice.
 */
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
  const prompt = usePrompt();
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
  // Until the policy has come, or when it can't be loaded, the actions are worked out as if there
  // were none.
  const known = policy.data ?? NO_EXTERNAL_POLICY;

  const actionsOf = (invoice: InvoiceRecord): RowAction[] => {
    // An invoice that is inactive or still marked `_isLocal` gets an empty menu, without even the
    // payers entry, which asks for no right further down.
    if (isInactive(invoice) || invoice._isLocal) return [];
    const open = (name: Opened['name']) => () => setOpened({ name, invoice });
    // A condition that isn't met leaves `false` in its place; the filter at the end takes those
    // out, so the order written here is the order of the menu.
    const offered: (RowAction | false)[] = [
      rights.mayChange && mayEdit(invoice) && { label: 'Edit', onClick: () => onEdit(invoice) },
      rights.mayTakeMoney && mayPay(invoice, known) && { label: 'Pay Invoice', onClick: open('pay') },
      rights.mayTakeMoney && mayRefund(invoice) && { label: 'Refund', onClick: open('refund') },
      { label: 'Payers / Claim', onClick: open('payers') },
      rights.mayChange &&
        mayDelete(invoice) && {
          label: 'Delete',
          danger: true,
          onClick: () => status.start(deleteInvoice, invoice),
        },
    ];
    return offered.filter(action => action !== false);
  };

  const close = () => setOpened(undefined);
  // The reload isn't awaited, so `onChanged` is called before the new data is there.
  const changed = () => {
    void reload();
    onChanged();
  };
  // The payment stands, whatever becomes of its receipt.
  const receipt = useAction(
    async (paid: InvoiceRecord, payment: InvoicePayment) =>
      printInvoiceReceipt(await invoicingService.readAgain(paid), payment),
    { done: false, failed: 'The payment is recorded. Its receipt could not be made.' },
  );
  // The register is brought up to date before the question is asked, since the payment counts
  // whether or not a receipt is wanted. Invoice and payment come in as arguments, so closing the
  // dialog, which empties `opened`, takes nothing away from the receipt.
  const paid = async (invoice: InvoiceRecord, payment: InvoicePayment) => {
    changed();
    const wanted = await prompt.confirm({
      title: 'Print receipt?',
      message: `${formatMoney(payment.amount)} was paid on ${invoiceLabel(invoice)} of ${invoice.patientName || 'this patient'}.`,
      confirmLabel: 'Print Receipt',
      cancelLabel: 'Not now',
    });
    if (wanted) await receipt.run(invoice, payment);
  };
  // With nothing opened both are undefined, and none of the three dialogs below is rendered.
  const { name, invoice } = opened ?? {};
  const dialogs = (
    <>
      {status.dialog}
      <ActionError of={receipt} />
      {invoice && name === 'pay' && (
        <PayInvoiceDialog invoice={invoice} onPaid={payment => void paid(invoice, payment)} onClose={close} />
      )}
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
  // `isPaidElsewhere` asks for a loaded policy, unlike `actionsOf`: from the stand-by policy
  // nobody should be told that the money is taken elsewhere.
  return { actionsOf, isPaidElsewhere, dialogs };
}
