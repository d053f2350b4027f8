/*
 * Turns revenue records that the caller has already loaded into one CSV text of six tables, a
 * summary first and then one table for each kind of record. Rows pass through section, which
 * quotes their cells: text goes through a formula guard on the way, while money arrives wrapped by
 * amount and skips it. Superseded and cancelled invoices keep their row in the invoice table, but
 * their money stays out of the four totals.
 */
import { roundMoney, sumMoney } from '#core/kit/cents';
import { type DateValue, dateOnly, formatDay } from '#core/kit/dates';
import { withoutFormula } from '#ui/files/csv';
import type { Adjustment } from '../services/adjustments';
import type { AdvanceDeposit } from '../services/depositsService';
import { type InvoiceRecord, invoiceLabel } from '../services/invoiceRecord';
import type { PaymentPlan } from '../services/paymentPlansService';

export interface LedgerRows {
  invoices: readonly InvoiceRecord[];
  deposits: readonly AdvanceDeposit[];
  writeOffs: readonly Adjustment[];
  creditNotes: readonly Adjustment[];
  plans: readonly PaymentPlan[];
}

/**
 * Money is not among these: it travels as an object, which is how section tells it from text that
 * needs the guard.
 */
type Cell = string | number | undefined;

/**
 * An undefined cell becomes an empty quoted one, so the columns after it stay in place. Quotes are
 * doubled after the guard has run: May "M" is written as "May ""M""".
 */
function written(cell: Cell): string {
  const text = typeof cell === 'number' ? String(cell) : withoutFormula(cell ?? '');
  return `"${text.replaceAll('"', '""')}"`;
}

/** Two decimals, as a number that needs no guard. */
const amount = (value: number | undefined): { money: string } => ({ money: roundMoney(value).toFixed(2) });
/**
 * An invoice without a date gets an empty cell; the check comes first so that dateOnly never sees
 * an empty string.
 */
const day = (value: string) => (value ? formatDay(dateOnly(value as DateValue), 'numeric') : '');

/**
 * Title and headings are written as they are, without quotes, so a heading must not contain a
 * comma. With no rows the title and headings still stand, and the file keeps its six tables.
 */
function section(
  title: string,
  headings: readonly string[],
  rows: readonly (Cell | { money: string })[][],
): string {
  const lines = rows.map(row =>
    row.map(cell => (typeof cell === 'object' ? `"${cell.money}"` : written(cell))).join(','),
  );
  return [title, headings.join(','), ...lines].join('\n');
}

/** All that the facility has billed, taken, given up and put off, as one file. */
export function ledgerCsv({ invoices, deposits, writeOffs, creditNotes, plans }: LedgerRows): string {
  // A corrected invoice takes the place of the superseded one, payments and all: both together would count twice.
  const counted = invoices.filter(({ status }) => status !== 'superseded' && status !== 'cancelled');
  // Sums one field over the counted invoices only; with 0.1 and 0.2 the cell reads 0.30.
  const total = (of: (invoice: InvoiceRecord) => number | undefined) => amount(sumMoney(counted.map(of)));
  return [
    section(
      'REVENUE SUMMARY',
      ['Metric', 'Amount'],
      [
        ['Total Invoiced', total(invoice => invoice.totalAmount)],
        ['Total Payments Received', total(invoice => invoice.paidAmount)],
        ['Total Written Off', total(invoice => invoice.writtenOffAmount)],
        ['Total Outstanding Balance', total(invoice => invoice.balanceAmount)],
        ['Invoice Count', invoices.length],
      ],
    ),
    section(
      'INVOICES',
      ['Invoice Number', 'Patient', 'Status', 'Invoice Date', 'Total', 'Paid', 'Written Off', 'Balance Due'],
      invoices.map(invoice => [
        invoice.invoiceNumber,
        invoice.patientName,
        invoice.status,
        day(invoice.invoiceDate),
        ...[invoice.totalAmount, invoice.paidAmount, invoice.writtenOffAmount, invoice.balanceAmount].map(
          amount,
        ),
      ]),
    ),
    section(
      'ADVANCE DEPOSITS',
      [
        'Deposit Number',
        'Patient',
        'Amount',
        'Status',
        'Applied To Invoice',
        'Applied Amount',
        'Collected At',
      ],
      deposits.map(deposit => [
        ...[deposit.depositNumber, deposit.patientName, amount(deposit.amount), deposit.status],
        deposit.appliedInvoiceNumber || deposit.appliedToInvoiceId,
        deposit.appliedAmount === undefined ? '' : amount(deposit.appliedAmount),
        formatDay(deposit.collectedAt, 'numeric', ''),
      ]),
    ),
    section(
      'WRITE-OFFS',
      ['Write-Off Number', 'Invoice', 'Reason', 'Amount', 'Status', 'Applied At'],
      writeOffs.map(adjustmentRow),
    ),
    section(
      'CREDIT NOTES',
      ['Credit Note Number', 'Original Invoice', 'Reason', 'Credit Amount', 'Status', 'Applied At'],
      creditNotes.map(adjustmentRow),
    ),
    section(
      'PAYMENT PLANS',
      ['Plan Number', 'Invoice', 'Total Amount', 'Paid Amount', 'Frequency', 'Status', 'Installments Paid'],
      plans.map(plan => [
        ...[plan.planNumber, plan.invoiceNumber, amount(plan.totalAmount), amount(plan.paidAmount)],
        ...[plan.frequency, plan.status],
        `${plan.installments.filter(({ status }) => status === 'paid').length} of ${plan.installments.length}`,
      ]),
    ),
  ].join('\n\n');
}

/**
 * Serves write-offs and credit notes alike, so both heading lists must keep this order of six
 * columns. The invoice's label is used where the record brought its invoice along, else the bare
 * number.
 */
const adjustmentRow = (each: Adjustment) => [
  each.number,
  each.invoice ? invoiceLabel(each.invoice) : each.invoiceNumber,
  each.reason,
  amount(each.amount),
  each.status,
  formatDay(each.appliedAt, 'numeric', ''),
];
