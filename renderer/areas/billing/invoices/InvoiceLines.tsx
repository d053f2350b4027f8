/*
 * Turns one invoice record into a table: the charged lines fill the body, and the foot comes from
 * a list of sums in which an entry without an amount draws no row. It keeps no state and loads
 * nothing, so a newer invoice shows as soon as the caller passes one.
 */
import { formatMoney } from '#core/display/money';
import { formatDay } from '#core/kit/dates';
import { balanceOf, type InvoiceRecord, lineMark } from '../services/invoiceRecord';
import { isPaid } from '../services/invoiceStates';
import { INVOICE_LINE_CATEGORIES } from '../vocabulary';
import './invoice-lines.css';

/**
 * The label is also the React key of its row, so no two sums may share one. `less` puts a minus
 * before the amount without changing the number itself.
 */
type Sum = [label: string, amount: number | undefined, kind?: 'less' | 'strong'];

/** What an invoice charges for and what follows, every amount in one column; all sums are the server's. */
export function InvoiceLines({ invoice, paid = 'Paid' }: { invoice: InvoiceRecord; paid?: string }) {
  const { discountPercentage = 0, taxPercentage = 0 } = invoice;
  // A paid invoice that came without a balance counts as settled at 0; otherwise `balanceOf`
  // decides.
  const balance = invoice.balanceAmount === undefined && isPaid(invoice) ? 0 : balanceOf(invoice);
  // `|| undefined` drops a discount, tax or payment of 0, while a subtotal or total of 0 still
  // shows. The last row always stays: a balance of -20 reads “To give back” 20, and 0 reads “Due
  // now” 0.
  const sums: Sum[] = [
    ['Subtotal', invoice.subtotal],
    [`Discount ${discountPercentage}%`, invoice.discountAmount || undefined, 'less'],
    [`Tax ${taxPercentage}%`, invoice.taxAmount || undefined],
    ['Total', invoice.totalAmount, 'strong'],
    [paid, invoice.paidAmount || undefined, 'less'],
    ['Written off', invoice.writtenOffAmount || undefined, 'less'],
    [balance < 0 ? 'To give back' : 'Due now', Math.abs(balance), 'strong'],
  ];
  return (
    <table className="bl-invoice">
      <thead>
        <tr>
          <th>Service</th>
          <th>Quantity</th>
          <th>Unit price</th>
          <th>Total</th>
        </tr>
      </thead>
      <tbody>
        {invoice.lineItems.map((line, at) => (
          <tr key={line.id ?? at}>
            <td>
              {line.description || 'Item'}
              <small>
                {[
                  lineMark(invoice.lineItems, at),
                  INVOICE_LINE_CATEGORIES.label(line.category),
                  line.serviceDate && formatDay(line.serviceDate),
                ]
                  .filter(Boolean)
                  .join(' · ')}
              </small>
            </td>
            <td>{line.quantity}</td>
            <td>{formatMoney(line.unitPrice)}</td>
            <td>{formatMoney(line.netAmount)}</td>
          </tr>
        ))}
        {invoice.lineItems.length === 0 && (
          <tr>
            <td colSpan={4}>No lines were sent with this invoice.</td>
          </tr>
        )}
      </tbody>
      <tfoot>
        {sums.map(
          ([label, amount, kind]) =>
            amount !== undefined && (
              <tr key={label} data-strong={kind === 'strong' || undefined}>
                <th colSpan={3}>{label}</th>
                <td>
                  {kind === 'less' && '− '}
                  {formatMoney(amount)}
                </td>
              </tr>
            ),
        )}
      </tfoot>
    </table>
  );
}
