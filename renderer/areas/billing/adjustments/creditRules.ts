import { formatMoney } from '#core/display/money';
import { minusMoney, percentOfMoney, sumMoney, timesMoney, toCents } from '#core/kit/cents';
import { createUuid } from '#core/offline/uuid';
import type { CreditNoteLine } from '../services/creditNotesService';
import { type InvoiceRecord, lineMark } from '../services/invoiceRecord';

/** What is taken back of one line; one without `originalLineItemId` was added by hand. */
export interface CreditLineDraft {
  key: string;
  originalLineItemId?: string;
  description: string;
  /** Which line it is, where others read the same. */
  mark?: string;
  /** What was charged. */
  quantity?: number;
  unitPrice: number;
  originalAmount: number;
  creditQty: number | '';
  creditAmount: number | '';
}

export const blankCredit = (): CreditLineDraft => ({
  key: createUuid(),
  description: '',
  unitPrice: 0,
  originalAmount: 0,
  creditQty: '',
  creditAmount: '',
});

/** What the invoice charges; what an earlier credit took off can't be credited again. */
export const creditLinesOf = ({ lineItems }: InvoiceRecord): CreditLineDraft[] =>
  lineItems
    .map((line, at) => ({ line, mark: lineMark(lineItems, at) }))
    .filter(({ line }) => line.netAmount >= 0)
    .map(({ line, mark }) => ({
      key: line.id ?? createUuid(),
      originalLineItemId: line.id,
      description: line.description || 'Item',
      mark,
      quantity: line.quantity,
      unitPrice: line.unitPrice,
      originalAmount: line.netAmount,
      creditQty: '',
      creditAmount: '',
    }));

/** So many of the pieces that were charged, and what they cost; never more than the line. */
export function withCreditQuantity(line: CreditLineDraft, typed: number | ''): CreditLineDraft {
  const { quantity = 0, unitPrice, originalAmount } = line;
  const creditQty = typed !== '' && quantity > 0 && typed > quantity ? quantity : typed;
  if (creditQty === '' || unitPrice === 0) return { ...line, creditQty };
  const cost = timesMoney(unitPrice, creditQty);
  return { ...line, creditQty, creditAmount: Math.min(originalAmount || cost, cost) };
}

export const exceedsLine = ({ originalAmount, creditAmount }: CreditLineDraft): boolean =>
  originalAmount > 0 && toCents(creditAmount) > toCents(originalAmount);

const invoiceAmount = ({ subtotal, totalAmount }: InvoiceRecord) => subtotal ?? totalAmount ?? 0;
const credited = (lines: readonly CreditLineDraft[]) => lines.filter(line => Number(line.creditAmount) > 0);
export const totalCredit = (lines: readonly CreditLineDraft[]): number =>
  sumMoney(lines.map(line => line.creditAmount));

/** How much more is credited than the invoice charges. */
export const excessOf = (invoice: InvoiceRecord, lines: readonly CreditLineDraft[]): number => {
  const amount = invoiceAmount(invoice);
  return amount > 0 ? Math.max(0, minusMoney(totalCredit(lines), amount)) : 0;
};

/** About what the corrected invoice will ask for: discount and tax follow the new subtotal. */
export function correctedTotal(invoice: InvoiceRecord, lines: readonly CreditLineDraft[]): number {
  const { subtotal = 0, discountAmount = 0, taxAmount = 0 } = invoice;
  const left = Math.max(0, minusMoney(subtotal, totalCredit(lines)));
  const share = (amount: number) => (subtotal > 0 ? (amount / subtotal) * 100 : 0);
  return sumMoney([
    left,
    -percentOfMoney(left, share(discountAmount)),
    percentOfMoney(left, share(taxAmount)),
  ]);
}

/** What is wrong with the lines, or nothing. */
export function creditProblem(invoice: InvoiceRecord, lines: readonly CreditLineDraft[]): string | undefined {
  const sent = credited(lines);
  if (sent.length === 0) return 'Enter a credit qty or amount for at least one line.';
  const nameless = lines.findIndex(line => Number(line.creditAmount) > 0 && !line.description.trim());
  if (nameless >= 0) return `Line ${nameless + 1} has a credit amount but no description.`;
  const over = sent.find(exceedsLine);
  if (over)
    return `Credit for "${over.description}" cannot exceed the charged amount (${formatMoney(over.originalAmount)}).`;
  const excess = excessOf(invoice, lines);
  return excess > 0
    ? `Total credit (${formatMoney(totalCredit(lines))}) cannot exceed the invoice amount (${formatMoney(invoiceAmount(invoice))}). Reduce the credits by ${formatMoney(excess)}.`
    : undefined;
}

export const creditBody = (lines: readonly CreditLineDraft[]): CreditNoteLine[] =>
  credited(lines).map(({ originalLineItemId, description, creditAmount }) => ({
    ...(originalLineItemId && { originalLineItemId }),
    description: description.trim(),
    creditAmount: Number(creditAmount),
  }));
