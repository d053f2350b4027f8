/*
 * Shows one payment plan with its progress, figures, schedule and payments, and lets those with
 * the right to take money pay an instalment or cancel the plan. It starts from the row it was
 * given and goes over to the fully loaded plan when that arrives. The rules on what is due, owed
 * or payable come from `planRules`, and the results feed the tiles, the tag in the schedule and
 * the Pay buttons. A payment runs from the schedule through a dialog to `paid`, which refreshes
 * the plan and offers a receipt.
 */
import { Button, Progress, Text } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { formatMoney } from '#core/display/money';
import { dateOnly, parseDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Oldness } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { wholeNumbers } from '#ui/page/wholeNumbers';
import { badgeColumn, dayColumn, moneyColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { type PaymentPlan, type PlanInstallment, paymentPlansService } from '../services/paymentPlansService';
import { PatientLine } from '../shared/PatientLine';
import { PaymentsCard } from '../shared/PaymentsCard';
import { useBillingRights } from '../shared/useBillingRights';
import { usePatientFacts } from '../shared/usePatientFacts';
import { INSTALLMENT_STATUSES, PLAN_FREQUENCIES, PLAN_STATUSES } from '../vocabulary';
import { printInstallmentReceipt } from './planReceipt';
import {
  isPayable,
  nextInstallment,
  overdueText,
  owedOn,
  paidInstallments,
  planDay,
  progressOf,
  remainingOf,
} from './planRules';
import { type InstallmentPayment, RecordInstallmentPaymentModal } from './RecordInstallmentPaymentModal';

/**
 * Kept outside the component, so its identity stays the same across renders. The empty first call
 * fixes the record type, while the type of the options is inferred by the second.
 */
const cancelPlan = statusActionOf<PaymentPlan>()({
  label: 'Cancel Plan',
  title: 'Cancel payment plan?',
  tone: 'critical',
  keep: 'Keep plan',
  warn: () => 'The remaining balance returns to the invoice for collection.',
  needsConnection: true,
  send: plan => paymentPlansService.cancelPaymentPlan(plan.id),
  done: 'Payment plan cancelled.',
  failed: 'Failed to cancel plan.',
});

/**
 * Takes the next instalment from outside, since a row can't tell by itself whether it comes next.
 * With undefined no row matches, and no tag is drawn.
 */
const columnsOf = (next: PlanInstallment | undefined): Column<PlanInstallment>[] => [
  { id: 'number', title: '#', value: row => row.installmentNumber, align: 'left', width: 60 },
  {
    id: 'due',
    title: 'Due date',
    // `value` is the parsed day and `cell` is what is drawn, so the column's value stays a date
    // and not its text with the tag.
    value: row => parseDay(dateOnly(row.dueDate)),
    cell: row => (
      <>
        {planDay(row.dueDate)} {row.id === next?.id && <Tag color="blue">Next</Tag>}
      </>
    ),
  },
  moneyColumn('amount', 'Amount', row => row.amount),
  moneyColumn('paid', 'Paid', row => row.paidAmount),
  dayColumn('on', 'Paid on', row => row.paidAt),
  badgeColumn('status', 'Status', row => row.status, INSTALLMENT_STATUSES),
];

/** One plan: what is paid, what comes next, and the payment of an instalment. */
export function PaymentPlanDetail({ plan: row, onBack }: { plan: PaymentPlan; onBack: () => void }) {
  // Holds the instalment whose payment dialog is open; undefined means that none is.
  const [paying, setPaying] = useState<PlanInstallment>();
  const rights = useBillingRights();
  const prompt = usePrompt();
  // Bound to the id of the row, so another plan is loaded anew. The two names under `changes` are
  // the kinds of record this view depends on: the plan itself and the payments made on it.
  const loaded = useLoaded({
    choice: [row.id],
    load: signal => paymentPlansService.getPaymentPlan(row.id, signal),
    changes: ['payment-plans', 'payments'],
  });
  // The row from the list bridges the time until the plan has loaded, so the page has something to
  // show from the start.
  const plan = loaded.data ?? row;
  const next = nextInstallment(plan);
  // Decides whether the plan still moves. Without it there is no "Next" tag, no next due day, no
  // Pay button and no cancelling, even if unpaid instalments are left.
  const isActive = plan.status === 'active';
  // Rebuilt when the next instalment or the state of the plan changes, so the tag moves on after a
  // payment while other renders keep the same columns.
  const columns = useMemo(() => columnsOf(isActive ? next : undefined), [next, isActive]);

  // The payment stands, whatever becomes of its receipt.
  const receipt = useAction(
    async (payment: InstallmentPayment) =>
      printInstallmentReceipt(await paymentPlansService.getPaymentPlan(plan.id), payment),
    { done: false, failed: 'The payment is recorded. Its receipt could not be made.' },
  );
  // The order matters. The dialog closes first and the reload starts without being waited for, so
  // the page is up to date behind the question. The receipt does not rely on that reload: its
  // action fetches the plan again, because `plan` in this closure is from before the payment.
  const paid = async (payment: InstallmentPayment) => {
    setPaying(undefined);
    void loaded.reload();
    const wanted = await prompt.confirm({
      title: 'Print receipt?',
      message: 'Print an installment payment receipt for the patient.',
      confirmLabel: 'Print Receipt',
      cancelLabel: 'Not now',
    });
    // A failure here is shown by the action's own error on the page, which says that the payment
    // itself is recorded.
    if (wanted) await receipt.run(payment);
  };

  // A hook has to run at each render, so a plan without a patient on its invoice still passes an
  // object and does not skip the call.
  const facts = usePatientFacts(plan.invoice?.patient ?? { _id: '' });
  // Computed once for the tile, where exactly 0 adds the word "Settled".
  const remaining = remainingOf(plan);
  // Goes by the interest amount and not by the rate. With an amount above 0 and a rate of 12 the
  // tile reads "Interest · 12% p.a." with the principal as its detail; with a rate of 0 the
  // percentage is left out of the label.
  const isFree = plan.interestAmount === 0;
  return (
    <>
      <PageHeader
        title={
          <>
            {plan.patientName || 'Patient'} <PLAN_STATUSES.Badge of={plan.status} />
          </>
        }
        detail={wholeNumbers(
          [
            facts,
            plan.planNumber || '—',
            `${PLAN_FREQUENCIES.label(plan.frequency || 'monthly')} instalments`,
            plan.invoiceNumber && `Invoice ${plan.invoiceNumber}`,
          ]
            .filter(Boolean)
            .join(' · '),
        )}
      >
        <Button variant="default" leftSection={<IconArrowLeft size={16} />} onClick={onBack}>
          Back to Plans
        </Button>
        {isActive && rights.mayTakeMoney && (
          <StatusActions
            of={plan}
            actions={[cancelPlan]}
            about={
              <PatientLine
                patient={plan.invoice?.patient ?? { _id: '' }}
                name={plan.patientName}
                about={plan.planNumber}
              />
            }
            size="sm"
            reload={loaded}
          />
        )}
      </PageHeader>
      <ActionError of={receipt} />
      <Oldness from={loaded} />
      {plan.notes && (
        <Text size="sm" mb="md">
          {plan.notes}
        </Text>
      )}
      <div className="pp-progress">
        <p>
          <b>
            {formatMoney(plan.paidAmount)} paid of {formatMoney(plan.totalAmount)}
          </b>
          <span>
            {paidInstallments(plan)} of {plan.installments.length} instalments · {progressOf(plan)}%
          </span>
        </p>
        <Progress value={progressOf(plan)} color="good" aria-label="Paid" />
      </div>
      <StatTiles
        tiles={[
          { label: 'Total payable', value: formatMoney(plan.totalAmount) },
          { label: 'Paid', value: formatMoney(plan.paidAmount) },
          { label: 'Remaining', value: formatMoney(remaining), detail: remaining === 0 && 'Settled' },
          isFree
            ? { label: 'Financing', value: 'Interest-free' }
            : {
                label: `Interest${plan.interestRate > 0 ? ` · ${plan.interestRate}% p.a.` : ''}`,
                value: formatMoney(plan.interestAmount),
                detail: `on ${formatMoney(plan.principalAmount)}`,
              },
          {
            label: 'Next due',
            value: next && isActive ? planDay(next.dueDate) : '—',
            detail: next && isActive && (overdueText(plan) ?? formatMoney(owedOn(next))),
          },
        ]}
      />
      <PageCard title="Instalment schedule" flush>
        <DataTable
          label="Instalments"
          rows={plan.installments}
          columns={columns}
          next={installment =>
            isActive && rights.mayTakeMoney && isPayable(installment)
              ? { label: 'Pay', onClick: () => setPaying(installment) }
              : undefined
          }
        />
      </PageCard>
      <PaymentsCard of={plan.invoice?.payments} />
      {paying && (
        <RecordInstallmentPaymentModal
          plan={plan}
          installment={paying}
          onClose={() => setPaying(undefined)}
          onSuccess={paid}
        />
      )}
    </>
  );
}
