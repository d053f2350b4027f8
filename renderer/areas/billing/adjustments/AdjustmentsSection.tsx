import { Button } from '@mantine/core';
import { type ReactNode, useMemo, useState } from 'react';
import { formatMoney } from '#core/display/money';
import { ActionError } from '#ui/data/ActionError';
import { useLoaded } from '#ui/data/useLoaded';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import { badgeColumn, moneyColumn, patientColumn, twoLines } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import type { Adjustment, AdjustmentSummary, AdjustmentsService } from '../services/adjustments';
import { type InvoiceRecord, pageOfInvoice } from '../services/invoiceRecord';
import { InvoicePicker } from '../shared/InvoicePicker';
import { PatientLine } from '../shared/PatientLine';
import { useBillingRights } from '../shared/useBillingRights';
import { type AdjustmentWords, adjustmentSteps } from './adjustmentSteps';

interface Words {
  codes: readonly string[];
  label: (code: unknown) => string;
  Badge: (props: { of: unknown }) => ReactNode;
}

/** What tells credit notes from write-offs. */
export interface AdjustmentKind extends AdjustmentWords {
  title: string;
  /** "Credit Note #", "Original Invoice", "Credit Amount". */
  columns: [number: string, invoice: string, amount: string];
  raise: string;
  /** The collection, and what else changes with it. */
  changes: readonly string[];
  /** Of what was applied and of what was rejected. */
  tiles: [applied: string, rejected: string];
  reasons: Words;
  statuses: Words;
  service: AdjustmentsService;
  /** "credit notes", as messages say it. */
  many: string;
  Raise: (props: { onClose: () => void; onSuccess: () => void }) => ReactNode;
}

const columnsOf = ({ columns, reasons, statuses }: AdjustmentKind): Column<Adjustment>[] => [
  { id: 'number', title: columns[0], value: row => row.number || '—' },
  {
    id: 'invoice',
    title: columns[1],
    value: row => row.invoiceNumber || (row.invoiceId ? `${row.invoiceId.slice(0, 8)}…` : '—'),
  },
  patientColumn(row => row.invoice?.patient ?? { patientName: row.patientName }),
  {
    id: 'reason',
    title: 'Reason',
    value: row => reasons.label(row.reason) || '—',
    cell: twoLines(
      row => reasons.label(row.reason) || '—',
      row => row.reasonDetail,
    ),
  },
  moneyColumn('amount', columns[2], row => row.amount),
  badgeColumn('status', 'Status', row => row.status, statuses, { below: row => row.decisionNotes }),
];

const isOpen = ({ status }: Adjustment) => ['pending_approval', 'approved'].includes(status);

function tilesOf({ tiles }: AdjustmentKind, summary: AdjustmentSummary | undefined, failed: boolean) {
  const missing = failed ? null : undefined;
  const { pending_approval: waiting, approved, applied, rejected } = summary ?? {};
  return [
    {
      label: `Awaiting approval${waiting ? ` (${formatMoney(waiting.amount)})` : ''}`,
      value: waiting?.count ?? missing,
    },
    {
      label: `Approved, to apply${approved ? ` (${approved.count})` : ''}`,
      value: approved ? formatMoney(approved.amount) : missing,
    },
    {
      label: `${tiles[0]}${applied ? ` (${applied.count})` : ''}`,
      value: applied ? formatMoney(applied.amount) : missing,
    },
    {
      label: `${tiles[1]}${rejected ? ` (${formatMoney(rejected.amount)})` : ''}`,
      value: rejected?.count ?? missing,
    },
  ];
}

/** Money taken off invoices: what was raised, what waits for a decision, what is to be applied. */
export function AdjustmentsSection({ kind }: { kind: AdjustmentKind }) {
  const { service, changes, title, many } = kind;
  const [invoice, setInvoice] = useState<InvoiceRecord | null>(null);
  const [raises, setRaises] = useState(false);
  const rights = useBillingRights();
  const register = useRegister({
    choice: [invoice?.id],
    filters: { status: 'all' },
    size: 20,
    ordered: true,
    load: (query, signal) => pageOfInvoice(service.list, invoice, query, signal),
    changes,
  });
  const summary = useLoaded({ load: service.summary, changes });
  const steps = useStatusActions<Adjustment>({
    about: row => (
      <PatientLine
        patient={row.invoice?.patient ?? { _id: '' }}
        name={row.patientName}
        about={[row.number, formatMoney(row.amount)].filter(Boolean).join(' · ')}
      />
    ),
    reload: [register, summary],
  });
  const columns = useMemo(() => columnsOf(kind), [kind]);
  const stepsOf = useMemo(() => adjustmentSteps(kind, service), [kind, service]);
  const actionsOf = (row: Adjustment) => (rights.mayDecide ? steps.rowActions(row, stepsOf(row)) : []);
  const { status } = register.filters;
  const none = invoice
    ? `No ${many} for this invoice.`
    : status === 'all'
      ? `No ${many} found.`
      : `No ${many} pending approval.`;
  const { Raise } = kind;
  return (
    <>
      <PageHeader title={title}>
        {rights.mayWrite && <Button onClick={() => setRaises(true)}>+ {kind.raise}</Button>}
      </PageHeader>
      <StatTiles flat tiles={tilesOf(kind, summary.data, Boolean(summary.error))} />
      <ActionError of={steps} />
      <Register
        of={register}
        label={title}
        columns={columns}
        first={isOpen}
        people
        next={row => actionsOf(row)[0]}
        actions={row => actionsOf(row).slice(1)}
        empty={<EmptyState type="billing" title={`No ${title}`} description={none} />}
      >
        <ViewTabs
          label="Status"
          options={[
            { value: 'all', label: 'All' },
            { value: 'pending_approval', label: 'Pending Approval' },
          ]}
          {...register.field('status')}
        />
        <InvoicePicker
          w={480}
          placeholder={`Search invoice by number or patient name to look up ${many}…`}
          value={invoice}
          onChange={setInvoice}
        />
      </Register>
      {steps.dialog}
      {raises && (
        <Raise
          onClose={() => setRaises(false)}
          onSuccess={() => {
            setRaises(false);
            void register.reload();
            void summary.reload();
          }}
        />
      )}
    </>
  );
}
