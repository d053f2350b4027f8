import { type DateValue, dateOnly, today } from '#core/kit/dates';
import { balanceOf, type InvoiceRecord, type InvoiceSource } from './invoiceRecord';

/** The facility's rule for invoices that come from its laboratory and its pharmacy. */
export interface ExternalInvoicePolicy {
  lab: { enabled: boolean; mode?: string };
  pharmacy: { enabled: boolean; mode?: string };
}

export const NO_EXTERNAL_POLICY: ExternalInvoicePolicy = {
  lab: { enabled: false },
  pharmacy: { enabled: false },
};

const PAID = ['paid', 'settled', 'completed', 'fully_paid', 'full_paid'];
const NEVER_OVERDUE = [
  'cancelled',
  'deleted',
  'inactive',
  'superseded',
  'on_plan',
  'refunded',
  'written_off',
];
/** Nothing can be changed about these any more. */
const CLOSED = ['superseded', 'refunded', 'written_off'];
const PAYABLE = ['pending', 'overdue', 'unpaid', 'draft', 'partial', 'partially_paid', 'on_plan'];
const NO_REFUND = [...PAYABLE, 'refunded', 'cancelled', 'superseded', 'written_off'];

/** What these charged was given up, or is charged by another invoice. */
export const VOID_STATES = ['cancelled', 'refunded', 'superseded', 'written_off'];

/** Nobody owes anything on these. */
export const SETTLED_STATES = [...PAID, ...VOID_STATES];

export const isPaid = ({ status, paymentStatus, paidAt }: InvoiceRecord): boolean =>
  PAID.includes(status) || PAID.includes(paymentStatus) || paidAt !== '';

export const isInactive = ({ isRemoved, status }: InvoiceRecord): boolean =>
  isRemoved || status === 'inactive' || status === 'deleted';

/** Due days are written days: compared as such, nobody is late while the day lasts, wherever they are. */
export function isInvoiceOverdue(invoice: InvoiceRecord, on = today()): boolean {
  if (invoice.status === 'overdue') return true;
  const due = dateOnly(invoice.dueDate as DateValue);
  return due !== '' && due < on && !isPaid(invoice) && !NEVER_OVERDUE.includes(invoice.status);
}

export const isRefundDue = ({ balanceAmount = 0 }: InvoiceRecord): boolean => balanceAmount < -0.001;

const TABS: Readonly<Record<string, (invoice: InvoiceRecord) => boolean>> = {
  all: () => true,
  paid: isPaid,
  overdue: invoice => isInvoiceOverdue(invoice),
  refund_due: isRefundDue,
  partially_paid: ({ status }) => status === 'partially_paid' || status === 'partial',
};

/** Whether an invoice belongs under a tab of the register: not every server knows all of them. */
export function fitsTab(invoice: InvoiceRecord, tab: string): boolean {
  if (tab === 'inactive' || isInactive(invoice)) return tab === 'inactive' && isInactive(invoice);
  return TABS[tab]?.(invoice) ?? invoice.status === tab;
}

const POLICY_OF: Record<InvoiceSource, keyof ExternalInvoicePolicy | undefined> = {
  hospital: undefined,
  lis: 'lab',
  pharmacy: 'pharmacy',
};

/** Whether payments for an invoice of this source are taken here, or only where it was written. */
export function takesPaymentsFor(source: InvoiceSource, policy: ExternalInvoicePolicy): boolean {
  const side = POLICY_OF[source];
  return side === undefined || policy[side].mode === 'operation';
}

/** What remains after a part was written off is still owed, and somebody may come to pay it. */
export const isOwed = (invoice: InvoiceRecord): boolean =>
  !isInactive(invoice) &&
  (PAYABLE.includes(invoice.status) ||
    (invoice.status === 'partially_written_off' && balanceOf(invoice) > 0));

export const mayPay = (invoice: InvoiceRecord, policy: ExternalInvoicePolicy): boolean =>
  isOwed(invoice) && takesPaymentsFor(invoice.sourceSystem, policy);

export const mayRefund = (invoice: InvoiceRecord): boolean =>
  !isInactive(invoice) && (invoice.paidAmount ?? 0) > 0 && !NO_REFUND.includes(invoice.status);

/** Its instalments rest on its sum: the plan has to be cancelled first. */
const isOnPlan = ({ status }: InvoiceRecord) => status === 'on_plan';

export const mayEdit = (invoice: InvoiceRecord): boolean =>
  !isInactive(invoice) && !isPaid(invoice) && !isOnPlan(invoice) && !CLOSED.includes(invoice.status);

const WRITTEN_OFF = ['written_off', 'partially_written_off'];

/** What was paid on it has to be given back first; what was written off would be charged again. */
export const mayDelete = (invoice: InvoiceRecord): boolean =>
  !isInactive(invoice) &&
  !isOnPlan(invoice) &&
  !WRITTEN_OFF.includes(invoice.status) &&
  !((invoice.paidAmount ?? 0) > 0);
