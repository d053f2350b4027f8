/*
 * Defines the columns of the invoice table and the small pieces that their cells are made of. Each
 * column gives a plain value and, where more has to be shown, a cell that draws it. The caller
 * passes in the set of invoices on a payment plan, since that is looked up by id and not read from
 * the invoice alone. What an invoice's state is called comes from the shared vocabulary, but
 * whether it is late or deleted is worked out here for each row.
 */
import { formatMoney } from '#core/display/money';
import { asText } from '#core/kit/answers';
import { type DateValue, dateOnly, formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { patientColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import { type InvoiceRecord, invoiceLabel } from '../services/invoiceRecord';
import { isInactive, isInvoiceOverdue } from '../services/invoiceStates';
import { INVOICE_PAYMENT_METHODS, INVOICE_SOURCES, INVOICE_STATUSES } from '../vocabulary';

/**
 * The insurer goes before the payment method, and "Self-pay" is left for an invoice where neither
 * gives a word.
 */
export const payerOf = ({ insuranceProvider, paymentMethod }: InvoiceRecord): string =>
  insuranceProvider || INVOICE_PAYMENT_METHODS.label(paymentMethod) || 'Self-pay';

/**
 * Invoices of the hospital itself get no tag. For others the hint joins the source and its own
 * number; a missing number is filtered out, so no dash is left hanging.
 */
function SourceTag({ invoice }: { invoice: InvoiceRecord }) {
  const { sourceSystem, sourceInvoiceNumber } = invoice;
  if (sourceSystem === 'hospital') return null;
  const word = INVOICE_SOURCES.label(sourceSystem);
  return (
    <Tag
      color={INVOICE_SOURCES.color(sourceSystem)}
      title={[`${word} invoice`, sourceInvoiceNumber].filter(Boolean).join(' — ')}
    >
      {word}
    </Tag>
  );
}

/** What is late says so, whether or not its server has noticed yet. */
function InvoiceState({ invoice }: { invoice: InvoiceRecord }) {
  // A cancelled invoice keeps its own badge, even where `isInactive` holds for it.
  const isDeleted = isInactive(invoice) && invoice.status !== 'cancelled';
  const status = isDeleted ? 'deleted' : invoice.status || 'pending';
  // Deleted goes before late: a deleted invoice isn't shown as overdue.
  if (isDeleted || !isInvoiceOverdue(invoice)) return <INVOICE_STATUSES.Badge of={status} />;
  // These three say no more than that money is open, so "overdue" takes their place. Another
  // status, such as `on_plan`, tells something of its own and is shown together with "overdue".
  if (['pending', 'unpaid', 'overdue'].includes(status)) return <INVOICE_STATUSES.Badge of="overdue" />;
  return (
    <div className="bl-states">
      <div>
        <INVOICE_STATUSES.Badge of={status} />
      </div>
      <div>
        <INVOICE_STATUSES.Badge of="overdue" />
      </div>
    </div>
  );
}

/** `onPlan` holds the invoices that are paid in instalments now. */
export const invoiceColumns = (onPlan: ReadonlySet<string>): Column<InvoiceRecord>[] => [
  {
    id: 'invoice',
    title: 'Invoice',
    value: invoiceLabel,
    // The plan tag is left out where the status is `on_plan`, as the status column says it then.
    cell: invoice => (
      <span className="bl-number">
        {invoiceLabel(invoice)}
        <SourceTag invoice={invoice} />
        <SyncPendingBadge item={invoice} />
        {onPlan.has(invoice.id) && invoice.status !== 'on_plan' && (
          <Tag color="blue" title="Active payment plan">
            On Plan
          </Tag>
        )}
      </span>
    ),
  },
  patientColumn(({ patient, patientName }) => ({ ...patient, patientName: patientName || 'Unknown' })),
  {
    id: 'date',
    title: 'Date and department',
    value: invoice => dateOnly(invoice.invoiceDate as DateValue),
    cell: invoice => (
      <>
        {formatDay(dateOnly(invoice.invoiceDate as DateValue))}
        <small className="bl-second bl-place">{asText(invoice.departmentName) || '—'}</small>
      </>
    ),
  },
  {
    id: 'amount',
    title: 'Amount',
    value: invoice => invoice.totalAmount,
    // With a total of 100, a balance of 40 adds "40 owed" and a balance of -20 adds "20 to
    // refund". A balance of 100 adds nothing, since it would only repeat the total.
    cell: ({ totalAmount, balanceAmount = 0 }) => (
      <>
        {formatMoney(totalAmount)}
        {balanceAmount > 0 && balanceAmount !== totalAmount && (
          <small className="bl-second">{formatMoney(balanceAmount)} owed</small>
        )}
        {/* What a credit note took off after it was paid. */}
        {balanceAmount < 0 && <small className="bl-second">{formatMoney(-balanceAmount)} to refund</small>}
      </>
    ),
    align: 'right',
  },
  { id: 'payer', title: 'Payer', value: payerOf, whole: true },
  {
    id: 'status',
    title: 'Status',
    // A missing status reads as pending, the same as in `InvoiceState`.
    value: invoice => INVOICE_STATUSES.label(invoice.status || 'pending'),
    cell: invoice => <InvoiceState invoice={invoice} />,
  },
];
