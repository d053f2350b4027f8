/*
 * Builds the printable form of an invoice from the loaded record and the list row, and words the
 * lines about payers. Figures stated in the record come first; what is missing is worked out in
 * order, from lines to subtotal, total and balance, and each step uses the one before. The status
 * is settled last, because it depends on total and balance.
 */
import { asNumber, asText, type Fields, firstOf, idOf, isRecord, recordsIn } from '#core/kit/answers';
import { minusMoney, sumMoney, timesMoney } from '#core/kit/cents';
import { billingStatusOf, type PharmacyBillingRow, type PharmacyBillingStatus } from './billingRows';

interface SheetLine {
  id: string;
  description: string;
  quantity: number;
  unitPrice: number;
  amount: number;
}

interface SheetPayment {
  id: string;
  at: string;
  method: string;
  amount: number;
  notes: string;
}

/** An invoice as it is printed. */
export interface InvoiceSheet {
  number: string;
  status: PharmacyBillingStatus;
  date: string;
  paidAt: string;
  patientName: string;
  person: Fields;
  vatNumber: string;
  lines: SheetLine[];
  subtotal: number;
  discount: number;
  tax: number;
  taxPercentage?: number;
  total: number;
  paid: number;
  balance: number;
  paymentMethod: string;
  payments: SheetPayment[];
  notes: string;
  contactNumber: string;
  /** Why it was deleted or refunded, where somebody said so. */
  closedBecause: string;
}

const lineOf = (line: Fields, at: number): SheetLine => {
  // A line without a quantity counts as one piece.
  const quantity = asNumber(firstOf(line.quantity, line.qty)) ?? 1;
  const unitPrice = asNumber(firstOf(line.unitPrice, line.price)) ?? 0;
  // A missing amount becomes 0 here and is then worked out from price and quantity: 4 at 2.50
  // gives 10.
  const amount = asNumber(firstOf(line.netAmount, line.totalPrice, line.amount)) ?? 0;
  return {
    id: idOf(line) || String(at),
    description: asText(firstOf(line.description, line.medicineName, line.name)) || 'Item',
    quantity,
    unitPrice,
    amount: amount || timesMoney(unitPrice, quantity),
  };
};

/**
 * The invoice's own figures, else those of the row: an invoice that can't be read owes what its row says, and never
 * passes for paid.
 */
export function invoiceSheetOf(invoice: Fields | undefined, row: PharmacyBillingRow): InvoiceSheet {
  // Without a loaded invoice the list's raw record is read through the same field names.
  const record = invoice ?? row.raw;
  const own = recordsIn(record.lineItems);
  // An invoice without lines of its own shows the items of the order.
  const lines = (own.length > 0 ? own : recordsIn(row.raw.items)).map(lineOf);
  const subtotal = asNumber(record.subtotal) ?? sumMoney(lines.map(({ amount }) => amount));
  const [discount, tax] = [asNumber(record.discountAmount) ?? 0, asNumber(record.taxAmount) ?? 0];
  // Without a stated total it is put together from the lines: subtotal 50, discount 5 and tax 9
  // give 54. With no lines that sum would mean nothing, so the row's amount is taken.
  const total =
    asNumber(record.totalAmount) ??
    (lines.length > 0 ? sumMoney([subtotal, -discount, tax]) : row.amountValue);
  const paid = asNumber(record.paidAmount) ?? row.paidAmount;
  // An overpayment leaves no negative debt: a total of 54 with 60 paid gives 0.
  const balance = asNumber(record.balanceAmount) ?? Math.max(0, minusMoney(total, paid));
  // The row's status is already one of the codes, and billingStatusOf maps each code to itself, so
  // it can serve as the last candidate.
  const given = billingStatusOf(record.billingStatus, record.status, row.status);
  // Only these two may be raised to paid, and only with a balance of 0 or less and a total above
  // 0. A pending invoice over 0 thus stays pending, and drafts, refunds and deletions are left as
  // they are.
  const isOwed = given === 'pending' || given === 'partial';
  const patient = isRecord(record.patient) ? record.patient : {};
  // In person, the invoice's patient overrides the row's details and the name is set last, so it
  // matches patientName. A tax rate of 0 becomes undefined, which leaves the VAT label without a
  // percentage.
  return {
    number: asText(firstOf(record.invoiceNumber, row.number)),
    status: isOwed && balance <= 0 && total > 0 ? 'paid' : given,
    date: asText(firstOf(record.invoiceDate, record.createdAt, row.dateValue)),
    paidAt: asText(record.paidAt),
    patientName: asText(firstOf(record.patientName, patient.name, row.patientName)),
    person: {
      ...row.person,
      ...patient,
      name: asText(firstOf(record.patientName, patient.name, row.patientName)),
    },
    vatNumber: asText(record.vatNumber),
    lines,
    subtotal,
    discount,
    tax,
    total,
    paid,
    balance,
    taxPercentage: asNumber(record.taxPercentage) || undefined,
    paymentMethod: asText(record.paymentMethod),
    payments: recordsIn(record.payments).map((payment, at) => ({
      id: idOf(payment) || String(at),
      at: asText(firstOf(payment.paidAt, payment.date, payment.createdAt)),
      method: asText(payment.paymentMethod),
      amount: asNumber(payment.amount) ?? 0,
      notes: asText(payment.notes),
    })),
    notes: asText(record.notes),
    contactNumber: asText(record.contactNumber),
    closedBecause: asText(firstOf(record.deleteReason, record.refundReason)),
  };
}

/**
 * Joins the parts that are there: payer "A", scheme "B", no tariff and a copay of 20 give "A (B) ·
 * 20% copay". A copay of 0 is still shown, while missing shares stay undefined so the page can
 * leave them out.
 */
export const payerLineOf = (payer: Fields) => {
  const [name, scheme] = [asText(payer.payerName), asText(payer.schemeName)];
  const tariff = asText(payer.tariffName);
  const copay = asNumber(payer.copayPercent);
  return {
    id: idOf(payer),
    label: [
      `${name || scheme || 'Payer'}${name && scheme ? ` (${scheme})` : ''}`,
      tariff,
      copay !== undefined && `${copay}% copay`,
    ]
      .filter(Boolean)
      .join(' · '),
    covered: asNumber(payer.coveredAmount),
    patientShare: asNumber(payer.patientShare),
  };
};
