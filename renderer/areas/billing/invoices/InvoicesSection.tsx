/*
 * Switches between four screens by one `view` value: the register, the revenue figures, the form
 * and a single invoice. The loading hooks stand above the early returns, so they stay mounted
 * while a form or an invoice covers the register, and going back finds them as they were. What can
 * be done with an invoice comes from one `useInvoiceActions`, which feeds the rows of the register
 * as well as the buttons of the open invoice. Saving in the form leads back to the list and
 * reloads rows and figures together.
 */
import { Button, Select, Text } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useCallback, useMemo, useState } from 'react';
import { formatMoney } from '#core/display/money';
import { useLoaded } from '#ui/data/useLoaded';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { TitlePlace } from '#ui/page/titlePlace';
import { ViewTabs } from '#ui/page/ViewTabs';
import { Register } from '#ui/table/Register';
import type { RowAction } from '#ui/table/RowMenu';
import { useRegister } from '#ui/table/useRegister';
import { ExportLedgerButton } from '../revenue/ExportLedgerButton';
import type { InvoiceRecord } from '../services/invoiceRecord';
import { invoicingService } from '../services/invoicingService';
import { paymentPlansService } from '../services/paymentPlansService';
import { useBillingRights } from '../shared/useBillingRights';
import { INVOICE_SOURCES, INVOICE_STATUSES } from '../vocabulary';
import { useInvoiceActions } from './InvoiceActions';
import { InvoiceDocument } from './InvoiceDocument';
import { InvoiceForm } from './InvoiceForm';
import { invoiceColumns } from './invoiceColumns';
import { EVERY_INVOICE, listInvoices } from './listInvoices';
import './invoices.css';

/**
 * The dynamic import lets the bundler keep the revenue figures in a chunk of their own; `then`
 * picks the named export out of the module.
 */
const RevenueOverview = lazyDialog(() => import('../revenue/RevenueOverview').then(m => m.RevenueOverview));

/** Everything whose change may show in an invoice or in the figures. */
const CHANGES = [
  ...['invoices', 'invoicing', 'billing', 'payments', 'advance-deposits', 'charge-items', 'credit-notes'],
  ...['write-offs', 'payment-plans', 'invoice-payers'],
];

/**
 * `createInvoice` without an invoice starts a new one, and with an invoice changes that one.
 * Details can't be opened without a record, which the union makes the compiler check.
 */
type View =
  | { name: 'list' | 'revenue' }
  | { name: 'createInvoice'; invoice?: InvoiceRecord }
  | { name: 'invoiceDetails'; invoice: InvoiceRecord };

/**
 * These become tabs and `OTHER_STATES` a select, but both write the same `filters.status`. A state
 * belongs in one list only: in both, the tab and the select would show it as chosen at once.
 */
const MAIN_STATES = ['pending', 'overdue', 'partially_paid', 'paid'] as const;
const OTHER_STATES = [
  { value: 'draft', label: 'Draft' },
  { value: 'refund_due', label: 'Refund due' },
  ...[
    'on_plan',
    'refunded',
    'partially_written_off',
    'written_off',
    'cancelled',
    'superseded',
    'inactive',
  ].map(value => ({
    value,
    label: INVOICE_STATUSES.label(value),
  })),
];

/**
 * Actions are told apart by their label, so this text has to match the one `useInvoiceActions`
 * gives. If they differ, the row loses its “Pay” button and the action lands among the others. The
 * open invoice compares with the same text.
 */
const isPay = ({ label }: RowAction) => label === 'Pay Invoice';

/** The register of invoices, and one of them open: being written, changed or read. */
export function InvoicesSection() {
  const [view, setView] = useState<View>({ name: 'list' });
  const rights = useBillingRights();
  const register = useRegister({
    name: 'invoices',
    filters: EVERY_INVOICE,
    size: 20,
    ordered: true,
    load: listInvoices,
    changes: CHANGES,
  });
  const stats = useLoaded({
    load: signal => invoicingService.getDashboardStats({}, signal),
    changes: CHANGES,
  });
  const plans = useLoaded({
    load: signal => paymentPlansService.listActivePlanInvoiceIds(signal),
    changes: ['payment-plans', 'invoices'],
  });
  // Until the plans have loaded, `new Set(undefined)` is an empty set, so the columns know of no
  // invoice on a plan. The memo keeps the same columns from render to render until the ids change.
  const columns = useMemo(() => invoiceColumns(new Set(plans.data)), [plans.data]);
  const toList = useCallback(() => setView({ name: 'list' }), []);
  const edit = useCallback((invoice: InvoiceRecord) => setView({ name: 'createInvoice', invoice }), []);
  // Rows and figures are read side by side, and the promise settles only when both are through or
  // one fails. It depends on the two functions rather than on the objects around them, so it stays
  // the same for as long as they do.
  const reload = useCallback(async () => {
    await Promise.all([register.reload(), stats.reload()]);
  }, [register.reload, stats.reload]);
  const actions = useInvoiceActions({ onEdit: edit, onChanged: toList, reload });

  if (view.name === 'createInvoice') {
    // The list shows at once and is refilled behind it, because nobody waits for `reload` here.
    const saved = () => {
      toList();
      void reload();
    };
    return (
      <InvoiceForm
        invoice={view.invoice}
        onSaved={saved}
        onClose={toList}
        onOpen={invoice => setView({ name: 'invoiceDetails', invoice })}
      />
    );
  }
  if (view.name === 'invoiceDetails') {
    // The key gives each invoice a fresh `InvoiceDocument`, so nothing held for one is carried
    // over to the next. The buttons are worked out from the invoice the document hands back, not
    // from the one in `view`. The dialogs have to be drawn here too, since this return never
    // reaches the ones at the end.
    return (
      <>
        <InvoiceDocument
          key={view.invoice.id}
          invoice={view.invoice}
          onBack={toList}
          actions={invoice => (
            <>
              {actions.isPaidElsewhere(invoice) && (
                <Text size="sm" c="dimmed" role="status">
                  Paid at the {invoice.sourceSystem === 'lis' ? 'laboratory' : 'pharmacy'}, not here
                </Text>
              )}
              {actions
                .actionsOf(invoice)
                .filter(({ label }) => label === 'Pay Invoice' || label === 'Refund')
                .map(({ label, onClick }) => (
                  <Button key={label} variant={label === 'Refund' ? 'default' : undefined} onClick={onClick}>
                    {label}
                  </Button>
                ))}
            </>
          )}
        />
        {actions.dialogs}
      </>
    );
  }

  const { filters, set } = register;
  // Loaded figures win, so an error during a later reload leaves the old ones standing. Without
  // data, `null` means that loading failed and `undefined` that it still goes on.
  const figure = (amount: number | undefined) =>
    stats.data ? formatMoney(amount, { decimals: 0 }) : stats.error ? null : undefined;
  const create = () => setView({ name: 'createInvoice' });
  // Keeps the select empty while a tab holds the state: `draft` shows in the select and marks no
  // tab, `paid` marks its tab and leaves the select at `null`. Clearing the select sends `null`,
  // which becomes `all`.
  const isOther = OTHER_STATES.some(({ value }) => value === filters.status);
  return (
    <>
      <PageHeader title="Invoices">
        <ViewTabs
          label="View"
          value={view.name}
          onChange={name => setView({ name })}
          options={[
            { value: 'list', label: 'Register' },
            { value: 'revenue', label: 'Revenue' },
          ]}
        />
        <ExportLedgerButton />
        {rights.mayWrite && (
          <Button leftSection={<IconPlus size={16} />} onClick={create}>
            New invoice
          </Button>
        )}
      </PageHeader>
      <StatTiles
        flat
        tiles={[
          { label: "Today's revenue", value: figure(stats.data?.today) },
          { label: 'Revenue this month', value: figure(stats.data?.monthly) },
          { label: 'Still owed', value: figure(stats.data?.pending) },
          { label: 'Written off this month', value: figure(stats.data?.writeOffsMonthly) },
        ]}
      />
      {view.name === 'revenue' ? (
        // Its own title belongs to the figures, and not above the tabs.
        <TitlePlace value={undefined}>
          <RevenueOverview stats={stats} />
        </TitlePlace>
      ) : (
        <Register
          of={register}
          label="Invoices"
          columns={columns}
          people
          search="Invoice, patient or number"
          onOpen={invoice => setView({ name: 'invoiceDetails', invoice })}
          openLabel=""
          next={invoice => {
            // Payment gets its own place in the row under a shorter label, and `actions` below
            // filters it out so that it isn't offered twice. The spread makes a copy, so the
            // action itself keeps the label that `isPay` looks for. Where paying isn't possible,
            // the result is `undefined`.
            const pay = actions.actionsOf(invoice).find(isPay);
            return pay && { ...pay, label: 'Pay' };
          }}
          actions={invoice => actions.actionsOf(invoice).filter(action => !isPay(action))}
          empty={
            <EmptyState
              type="billing"
              title="No invoices yet"
              action={rights.mayWrite ? { label: 'New invoice', onClick: create } : undefined}
            />
          }
        >
          <ViewTabs
            label="Status"
            value={filters.status}
            onChange={status => set({ status })}
            options={[
              { value: 'all', label: 'All' },
              ...MAIN_STATES.map(value => ({
                value,
                label: INVOICE_STATUSES.label(value),
                ...(value === 'pending' && { count: stats.data?.pendingCount }),
                ...(value === 'overdue' && { count: stats.data?.overdueCount, color: 'critical' }),
              })),
            ]}
          />
          <Select
            aria-label="Other states"
            placeholder="Other states"
            data={OTHER_STATES}
            w={125}
            clearable
            clearSectionMode="clear"
            value={isOther ? filters.status : null}
            onChange={status => set({ status: status ?? 'all' })}
          />
          <Select
            aria-label="Source"
            placeholder="Source"
            data={INVOICE_SOURCES.options}
            w={100}
            clearable
            clearSectionMode="clear"
            value={filters.source === 'all' ? null : filters.source}
            onChange={source => set({ source: source ?? 'all' })}
          />
        </Register>
      )}
      {actions.dialogs}
    </>
  );
}
