/*
 * Works out which steps an invoice row offers and holds the dialogs they open. Finalise, refund
 * and delete are declared at module level as status actions, each with its condition, warning and
 * call to the service; useStatusActions runs them and supplies their dialog. Pay and edit open
 * dialogs of their own from local state. A caller has to render the returned dialogs as well as
 * the actions, or a click would show nothing.
 */
import { useState } from 'react';
import { formatMoney } from '#core/display/money';
import { minusMoney, sumMoney } from '#core/kit/cents';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { inWords } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import type { PharmacyBillingRow } from './billingRows';
import { EditInvoiceDialog } from './EditInvoiceDialog';
import { PaymentDialog } from './PaymentDialog';
import { refundProblem } from './paymentRules';

type Row = PharmacyBillingRow;
const step = statusActionOf<Row>();

const finalise = step({
  label: 'Finalise',
  tone: 'main',
  when: row => row.status === 'draft',
  warn: row => `Invoice ${row.number} becomes chargeable and counts toward revenue.`,
  needsConnection: true,
  // Finalising and deleting go by the row's id, refunding by its invoiceId, which a row may lack.
  send: row => pharmacyService.finalizeInvoice(row.id),
  failed: 'Could not finalise the invoice.',
  done: row => `Invoice ${row.number} finalised — it now counts toward revenue.`,
});

const refund = step({
  label: 'Refund',
  tone: 'warning',
  when: row => row.status === 'paid' || row.status === 'partial',
  warn: row => {
    // What the patient has neither paid nor still owes counts as an insurer's share: of 100 with
    // 20 paid and 30 due, 50 is left. At 0 or below the warning says nothing of insurers.
    const covered = minusMoney(row.amountValue, sumMoney([row.paidAmount, row.balanceAmount]));
    const back =
      row.paidAmount > 0
        ? `${row.patientName} gets back the ${formatMoney(row.paidAmount)} paid for ${row.number}, and a credit note is made.`
        : `${row.number} is taken back. ${row.patientName} has paid nothing of it.`;
    return covered > 0
      ? `${back} ${formatMoney(covered)} was for an insurer to pay: if it was claimed already, tell them.`
      : back;
  },
  keep: 'Keep payment',
  ask: { reason: { kind: 'note', label: 'Reason' } },
  needsConnection: true,
  send: (row, { reason }) => {
    // Thrown before any call is made, so a row without an invoice changes nothing on the server.
    if (!row.invoiceId)
      throw new Error('No invoice was found for this order, so it cannot be refunded here.');
    return pharmacyService.refundInvoice(row.invoiceId, reason).catch(inWords(refundProblem));
  },
  done: 'Refund processed — credit note created.',
});

const remove = step({
  label: 'Delete',
  tone: 'critical',
  title: 'Delete invoice',
  // Told by what is excluded: draft, pending and partial rows can be deleted, and so can a status
  // that is not named here.
  when: row => !['paid', 'refunded', 'deleted'].includes(row.status),
  warn: row => `Invoice ${row.number} of ${row.patientName} is taken out of the books.`,
  keep: 'Keep invoice',
  ask: { reason: { kind: 'reason' } },
  needsConnection: true,
  send: (row, { reason }) => pharmacyService.deleteInvoice(row.id, reason),
  done: row => `Invoice ${row.number} deleted`,
  failed: 'The invoice could not be deleted.',
});

/**
 * A draft is not open: it can be edited, but not paid before it is finalised.
 */
const isOpen = ({ status }: Row) => status === 'pending' || status === 'partial';

interface InvoiceStepsOptions {
  reload: readonly { reload: () => Promise<void> }[];
  onDone?: () => void;
}

/** What can be done with an invoice, the same in the list and on its page. */
export function useInvoiceSteps({ reload, onDone }: InvoiceStepsOptions) {
  // One state for both dialogs, so at most one of them is open. It keeps the row as it was at the
  // click; a reload of the list does not replace it.
  const [opened, setOpened] = useState<{ kind: 'pay' | 'edit'; row: Row }>();
  const status = useStatusActions<Row>({
    about: row => `${row.number} · ${row.patientName}`,
    reload,
    onDone,
  });
  const close = () => setOpened(undefined);
  return {
    status,
    /** The next step first. */
    actionsOf: (row: Row) => [
      ...(isOpen(row) && row.balanceAmount > 0
        ? [{ label: 'Pay', onClick: () => setOpened({ kind: 'pay', row }) }]
        : []),
      ...status.rowActions(row, [finalise]),
      ...(isOpen(row) || row.status === 'draft'
        ? [{ label: 'Edit', onClick: () => setOpened({ kind: 'edit', row }) }]
        : []),
      ...status.rowActions(row, [refund, remove]),
    ],
    dialogs: (
      <>
        {status.dialog}
        {opened?.kind === 'pay' && (
          <PaymentDialog row={opened.row} reload={reload} onPaid={onDone} onClose={close} />
        )}
        {opened?.kind === 'edit' && <EditInvoiceDialog row={opened.row} reload={reload} onClose={close} />}
      </>
    ),
  };
}
