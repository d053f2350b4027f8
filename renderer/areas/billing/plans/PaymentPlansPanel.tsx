/*
 * Lists payment plans beside summary figures, and swaps the whole view for one plan's detail when
 * a row is opened. Two separate loads feed it: a paged register narrowed by the picked invoice,
 * and a summary that takes no account of that invoice. Local state holds the picked invoice, the
 * open plan and the dialog in front. A save in either dialog and the way back from the detail end
 * in the same reload, which refreshes both loads.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { formatMoney } from '#core/display/money';
import { Tag } from '#ui/badges/Tag';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { moneyColumn, patientColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { type InvoiceRecord, pageOfInvoice } from '../services/invoiceRecord';
import { type PaymentPlan, paymentPlansService } from '../services/paymentPlansService';
import { InvoicePicker } from '../shared/InvoicePicker';
import { useBillingRights } from '../shared/useBillingRights';
import { PLAN_FREQUENCIES, PLAN_STATUSES } from '../vocabulary';
import { CreatePaymentPlanModal } from './CreatePaymentPlanModal';
import { InterestPolicyModal } from './InterestPolicyModal';
import { PaymentPlanDetail } from './PaymentPlanDetail';
import { overdueInstallments } from './planRules';

/**
 * Built once outside the component, so the array stays the same one between renders. A plan
 * without an invoice number falls back to the first eight characters of the invoice id, and the
 * patient is taken from the attached invoice before the name kept on the plan.
 */
const columns: Column<PaymentPlan>[] = [
  { id: 'number', title: 'Plan #', value: row => row.planNumber || '—' },
  { id: 'invoice', title: 'Invoice', value: row => row.invoiceNumber || row.invoiceId.slice(0, 8) || '—' },
  patientColumn(row => row.invoice?.patient ?? { patientName: row.patientName }),
  moneyColumn('total', 'Total', row => row.totalAmount),
  moneyColumn('paid', 'Paid', row => row.paidAmount),
  { id: 'frequency', title: 'Frequency', value: row => PLAN_FREQUENCIES.label(row.frequency) || '—' },
  {
    id: 'status',
    title: 'Status',
    value: row => PLAN_STATUSES.label(row.status),
    // The tag depends on more than the instalments: overdueInstallments gives 0 unless the plan is
    // active. An active plan with two overdue instalments shows "2 overdue"; the same instalments
    // on a plan in another status show the badge alone.
    cell: row => {
      const late = overdueInstallments(row);
      return (
        <>
          <PLAN_STATUSES.Badge of={row.status} />
          {late > 0 && <Tag color="critical">{late} overdue</Tag>}
        </>
      );
    },
  },
];

const CHANGES = ['payment-plans', 'payments'];

/** Invoices that are paid in instalments. */
export function PaymentPlansPanel() {
  const [invoice, setInvoice] = useState<InvoiceRecord | null>(null);
  const [open, setOpen] = useState<PaymentPlan>();
  const [dialog, setDialog] = useState<'create' | 'interest'>();
  const rights = useBillingRights();
  const register = useRegister({
    choice: [invoice?.id],
    size: 20,
    ordered: true,
    // The invoice is captured from the current render and goes in beside the query; its id is also
    // listed in `choice`, so the two must be kept in step.
    load: (query, signal) => pageOfInvoice(paymentPlansService.listPaymentPlans, invoice, query, signal),
    changes: CHANGES,
  });
  const summary = useLoaded({
    load: signal => paymentPlansService.getPaymentPlanSummary(signal),
    changes: CHANGES,
  });
  // Closes the dialog first, then starts both loads without awaiting them, so neither holds up the
  // other or the screen.
  const reload = () => {
    setDialog(undefined);
    void register.reload();
    void summary.reload();
  };
  // Stays below every hook call, because React needs the same hooks in the same order on each
  // render.
  if (open) {
    const back = () => {
      setOpen(undefined);
      reload();
    };
    return <PaymentPlanDetail key={open.id} plan={open} onBack={back} />;
  }
  const figures = summary.data;
  // Tells a failed summary (null) from one that is still on its way (undefined). The counts use
  // `??`, so a real 0 is shown as 0 and not taken for missing.
  const missing = summary.error ? null : undefined;
  return (
    <>
      <PageHeader title="Payment Plans">
        {rights.mayDecide && (
          <Button variant="default" onClick={() => setDialog('interest')}>
            Interest Policy
          </Button>
        )}
        {rights.mayWrite && <Button onClick={() => setDialog('create')}>+ Create Plan</Button>}
      </PageHeader>
      <StatTiles
        flat
        tiles={[
          { label: 'Active plans', value: figures?.activeCount ?? missing },
          {
            label: 'Outstanding on active plans',
            value: figures ? formatMoney(figures.activeOutstanding) : missing,
          },
          { label: 'Collected to date', value: figures ? formatMoney(figures.collectedTotal) : missing },
          {
            label: `Overdue${figures ? ` (${formatMoney(figures.overdueOutstanding)})` : ''}`,
            value: figures?.overdueCount ?? missing,
            color: figures?.overdueCount ? 'critical' : undefined,
          },
        ]}
      />
      <Register
        of={register}
        label="Payment plans"
        columns={columns}
        people
        onOpen={setOpen}
        empty={
          <EmptyState
            type="billing"
            title="No Payment Plans Found"
            description={invoice ? 'No payment plan found for this invoice.' : 'No payment plans found.'}
          />
        }
      >
        <InvoicePicker
          w={500}
          placeholder="Search invoice by number or patient name to view its payment plan…"
          value={invoice}
          onChange={setInvoice}
        />
      </Register>
      {dialog === 'create' && (
        <CreatePaymentPlanModal onClose={() => setDialog(undefined)} onSuccess={reload} />
      )}
      {dialog === 'interest' && <InterestPolicyModal onClose={() => setDialog(undefined)} onSaved={reload} />}
    </>
  );
}
