/*
 * Shows the laboratory's invoices as a register with search and a status filter, and gives way to
 * a single invoice while one is opened. Rows come from the invoice service through
 * toLabInvoiceRow, and a second load holds the billable requests that the quick form and the
 * create dialog share. Opening, paying and creating are separate pieces of state, so the payment
 * dialog can stand over the list as well as over the detail. Both loads listen for 'lab-invoices',
 * and deleting an invoice reloads the two together.
 */
import { Button, Select } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { formatMoney } from '#core/display/money';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useLoaded } from '#ui/data/useLoaded';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageHeader } from '#ui/page/PageHeader';
import { PersonCell } from '#ui/people/PersonCell';
import { momentColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { labInvoicesService } from '../services/labInvoicesService';
import { CreateLabInvoiceModal } from './CreateLabInvoiceModal';
import { LabInvoiceDetail } from './LabInvoiceDetail';
import { isDeletable, isPayable, type LabInvoiceRow, toLabInvoiceRow } from './labInvoiceRules';
import { toBillable } from './newInvoiceRules';
import { QuickInvoice } from './QuickInvoice';
import { RecordLabPaymentDialog } from './RecordLabPaymentDialog';
import './lab-billing.css';

const columns: Column<LabInvoiceRow>[] = [
  {
    id: 'invoice',
    title: 'Invoice',
    value: row => row.invoice,
    cell: row => (
      <span className="lbl-two">
        {row.invoice}
        <small>{row.dateShort}</small>
      </span>
    ),
  },
  {
    id: 'patient',
    title: 'Patient',
    value: row => row.patient,
    cell: row => <PersonCell name={row.patient} detail={row.patientId} />,
  },
  { id: 'tests', title: 'Tests', value: row => row.tests, whole: true },
  {
    id: 'amount',
    title: 'Amount',
    value: row => row.amountValue,
    // The open balance stands under the amount once part of it has been settled: an invoice of 100
    // with 40 left shows 40 as due, while an untouched, paid or closed one shows its amount alone.
    cell: row => (
      <span className="lbl-two">
        {row.amount}
        {isPayable(row) && row.balance < row.amountValue && (
          <small>{formatMoney(row.balance, row)} due</small>
        )}
      </span>
    ),
    align: 'right',
  },
  { id: 'method', title: 'Payment', value: row => row.paymentMethod },
  {
    id: 'status',
    title: 'Status',
    value: row => row.status,
    cell: row => (
      <>
        <Tag color={row.statusColor}>{row.status}</Tag> <SyncPendingBadge item={row} showText={false} />
      </>
    ),
  },
];
/** In the list the date stands under the number. */
const exported: Column<LabInvoiceRow>[] = [
  ...columns,
  momentColumn('date', 'Date', row => row.dateRaw),
  { id: 'balance', title: 'Balance', value: row => row.balance },
];
/**
 * The values are written in lower case like `statusKey` of a row, not in the upper case that a
 * locally made invoice carries. An empty `status` filter is the starting state of the register.
 */
const STATES = [
  { value: 'invoiced', label: 'Invoiced' },
  { value: 'partially_paid', label: 'Partially paid' },
  { value: 'paid', label: 'Paid' },
  { value: 'cancelled', label: 'Cancelled' },
  { value: 'deleted', label: 'Deleted' },
];

const deleteInvoice = statusActionOf<LabInvoiceRow>()({
  label: 'Delete invoice',
  tone: 'critical',
  warn: ({ invoice, patient }) =>
    `Invoice ${invoice} of ${patient} leaves the list and can't be paid any more. Its requests can be invoiced again.`,
  submit: 'Delete invoice',
  keep: 'Keep invoice',
  send: ({ id }) => labInvoicesService.deleteLabInvoice(id),
  done: ({ invoice }) => `Invoice ${invoice} deleted`,
  failed: 'Failed to delete invoice.',
});

/** What patients owe the laboratory: writing invoices, taking money, and each invoice as a document. */
export function LabInvoiceList() {
  // Keeps the row as it was when it was opened; `shown` looks for its newer copy.
  const [opened, open] = useState<LabInvoiceRow>();
  // The row to be paid is also the flag for the dialog: setting it opens the dialog and clearing
  // it closes it.
  const [paid, pay] = useState<LabInvoiceRow>();
  const [isCreating, setCreating] = useState(false);
  const register = useRegister({
    name: 'laboratory invoices',
    load: async (query, signal) => {
      const { rows, total } = await labInvoicesService.listLabInvoices(query, signal);
      // The total is the service's own count and not the length of `rows`, because a query asks
      // for one page of 25.
      return { rows: rows.map(toLabInvoiceRow), total };
    },
    filters: { status: '' },
    size: 25,
    ordered: true,
    changes: ['lab-invoices'],
  });
  // Loaded here and not in the forms, so that both offer the same requests. It also listens to
  // requests and results, since whether a request can be billed depends on its status.
  const billable = useLoaded({
    load: async signal => (await labInvoicesService.listBillableLabRequests({}, signal)).map(toBillable),
    changes: ['lab-invoices', 'lab-requests', 'lab-results'],
  });
  // A deleted invoice sets its requests free to be invoiced again, so the billable requests must
  // be reloaded along with the register.
  const steps = useStatusActions<LabInvoiceRow>({
    about: ({ patient, invoice }) => `${patient} · ${invoice}`,
    reload: [register, billable],
  });
  // After a reload the detail gets the fresh row of the same id. If that row is no longer on the
  // loaded page, for example because the filter now leaves it out, the row from the moment of
  // opening is kept, so the detail doesn't close by itself.
  const shown = opened && (register.rows.find(({ id }) => id === opened.id) ?? opened);
  // Built once for both returns below. The detail passes a balance of its own with the row, which
  // then takes the place of the list's balance in the dialog.
  const payment = paid && (
    <RecordLabPaymentDialog invoice={paid} invoices={register} onClose={() => pay(undefined)} />
  );

  // This return must stay below the hooks, because React needs the same hooks in the same order on
  // each render. As the register's state lives in this component, it outlasts a visit to the
  // detail.
  if (shown) {
    return (
      <>
        <LabInvoiceDetail
          invoice={shown}
          onBack={() => open(undefined)}
          onRecordPayment={(row, balance) => pay({ ...row, balance })}
        />
        {payment}
      </>
    );
  }
  return (
    <>
      <PageHeader title="Billing">
        <Button leftSection={<IconPlus size={16} />} onClick={() => setCreating(true)}>
          New invoice
        </Button>
      </PageHeader>
      <QuickInvoice billable={billable} invoices={register} />
      <ActionError of={steps} />
      <Register
        of={register}
        label="Invoices"
        failed="The invoices could not be loaded."
        columns={columns}
        people
        search="Invoice or patient"
        exportAs="laboratory-invoices"
        exportColumns={exported}
        onOpen={open}
        openLabel=""
        next={row => (isPayable(row) ? { label: 'Record payment', onClick: () => pay(row) } : undefined)}
        actions={row => [
          { label: 'View invoice', onClick: () => open(row) },
          ...(isDeletable(row) ? steps.rowActions(row, [deleteInvoice]) : []),
        ]}
        empty="No invoices yet"
      >
        <Select
          aria-label="Status"
          placeholder="Status"
          w={160}
          clearable
          data={STATES}
          {...register.field('status')}
        />
      </Register>
      {steps.dialog}
      {payment}
      {isCreating && (
        <CreateLabInvoiceModal
          billable={billable}
          invoices={register}
          onPay={invoice => pay(toLabInvoiceRow(invoice))}
          onClose={() => setCreating(false)}
        />
      )}
    </>
  );
}
