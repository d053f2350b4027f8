/*
 * Turns the server's billing records into uniform rows for the invoice list and loads them page by
 * page. Each record may name the same thing in several ways, so every field is taken from a list
 * of candidates with a fallback, and the status is reduced to a fixed set of codes. The loader
 * collects raw records first, narrows them to the current facility and only then converts them.
 * The raw record stays on the row, because the invoice sheet falls back to it.
 */
import { asNumber, asText, type Fields, firstOf, idOf, isRecord, type Page } from '#core/kit/answers';
import { parseMoment, timeNow } from '#core/kit/dates';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { vocabulary } from '#ui/badges/vocabulary';
import { personIn } from '../services/personIn';
import { pharmacyService } from '../services/pharmacyService';

export const PHARMACY_BILLING_STATUSES = vocabulary({
  draft: ['Draft'],
  pending: ['Pending'],
  partial: ['Partially paid'],
  paid: ['Paid'],
  refunded: ['Refunded'],
  deleted: ['Deleted'],
});
export type PharmacyBillingStatus = (typeof PHARMACY_BILLING_STATUSES.codes)[number];

/**
 * The first match wins, so order counts: "partially refunded" becomes refunded, not partial. The
 * pattern for paid is tied to the start of the text, which keeps "unpaid" from counting as paid.
 */
const WORDS: readonly [PharmacyBillingStatus, RegExp][] = [
  ['draft', /draft/],
  ['refunded', /refund/],
  ['deleted', /delet|cancel|void/],
  ['partial', /partial/],
  ['paid', /^(paid|settled|completed|fully paid)/],
];

/** Where an invoice stands, in whatever words the server has for it. */
export function billingStatusOf(...values: unknown[]): PharmacyBillingStatus {
  // Underscores and hyphens become spaces before matching, so "FULLY_PAID" is tested as "fully
  // paid".
  const word = asText(firstOf(...values))
    .toLowerCase()
    .replace(/[_-]+/g, ' ');
  // Empty or unknown wording counts as pending, that is, as still owed.
  return WORDS.find(([, means]) => means.test(word))?.[0] ?? 'pending';
}

/** A sale or a dispensed order with its invoice, as the list shows it. */
export interface PharmacyBillingRow {
  id: string;
  /** Empty where no invoice was made for the order. */
  invoiceId: string;
  number: string;
  patientName: string;
  person: Fields;
  summary: string;
  amountValue: number;
  paidAmount: number;
  balanceAmount: number;
  dateValue: string;
  status: PharmacyBillingStatus;
  raw: Fields;
}

/**
 * Only the first entry of each list is looked at, and only when the record has no text of its own.
 */
const summaryOf = (row: Fields): string => {
  const first = (value: unknown) => (Array.isArray(value) && isRecord(value[0]) ? value[0] : {});
  const [item, line] = [first(row.items), first(row.lineItems)];
  const own = [row.itemsSummary, row.notes, row.description, row.reason];
  return asText(firstOf(...own, item.medicineName, item.description, line.description));
};

/**
 * The position fills in for a missing id or number: the third record, at 2, becomes "row-2" and
 * "RX-3". A missing balance is the amount less what was paid, so 80 with 30 paid leaves 50.
 */
export function pharmacyBillingRowOf(row: Fields, at = 0): PharmacyBillingRow {
  const invoice = isRecord(row.invoice) ? row.invoice : {};
  const patient = isRecord(row.patient) ? row.patient : {};
  const joined = [patient.firstName, patient.lastName].map(asText).filter(Boolean).join(' ');
  const patientName = asText(firstOf(row.patientName, patient.name, joined)) || 'Unknown';
  const amount = asNumber(
    firstOf(row.amount, row.total, row.totalAmount, row.invoiceTotalAmount, invoice.totalAmount),
  );
  const paidAmount = asNumber(row.paidAmount) ?? 0;
  return {
    id: idOf(row) || `row-${at}`,
    invoiceId: asText(firstOf(row.invoiceId, invoice.id)),
    number: asText(firstOf(row.invoiceNumber, row.prescriptionId, row.orderNumber)) || `RX-${at + 1}`,
    patientName,
    person: personIn(patient, row, patientName),
    summary: summaryOf(row),
    amountValue: amount ?? 0,
    paidAmount,
    balanceAmount: asNumber(row.balanceAmount) ?? (amount ?? 0) - paidAmount,
    dateValue: asText(firstOf(row.date, row.createdAt)),
    status: billingStatusOf(row.billingStatus, row.status, row.paymentStatus),
    raw: row,
  };
}

/**
 * Thirty days in milliseconds.
 */
const OVERDUE = 30 * 86_400_000;

/**
 * A date that can't be read counts as now and so is never overdue; exactly 30 days is not overdue
 * yet. Don't pass this straight to filter, which would hand in the index as the second argument.
 */
export const isOverdueRow = ({ status, dateValue }: PharmacyBillingRow, now = timeNow().getTime()): boolean =>
  (status === 'pending' || status === 'partial') &&
  now - (parseMoment(dateValue)?.getTime() ?? now) > OVERDUE;

export const MOST_ROWS = 2_000;
const SIZE = 100;

/** The newest invoices; a page that fails later leaves what came before it, and the total tells that more exist. */
export async function loadPharmacyBillingRows(signal?: AbortSignal): Promise<Page<PharmacyBillingRow>> {
  const rows: Fields[] = [];
  let total: number | undefined;
  // At most 2,000 / 100 = 20 requests, one after the other.
  for (let page = 1; page <= MOST_ROWS / SIZE; page++) {
    try {
      const found = await pharmacyService.getBillingList({ page, limit: SIZE }, signal);
      total = found.total;
      rows.push(...found.rows);
      // A page that isn't full is the last one; comparing with the total saves an empty request
      // when the last page is exactly full.
      if (found.rows.length < SIZE || rows.length === total) break;
    } catch (error) {
      if (page === 1) throw error;
      // Keeps the total above what was read, so the list can't pass for whole: 300 rows without a
      // known total give 301.
      total = Math.max(total ?? 0, rows.length + 1);
      break;
    }
  }
  const own = filterByFacility<Fields>(rows, getFacilityId());
  // When everything was read, the facility's own rows are the exact count: 250 read of 250, 240 of
  // them own, gives 240. Otherwise the total stays as the server or the failed page left it, not
  // narrowed to the facility.
  const isWhole = total !== undefined && rows.length >= total;
  return { rows: own.map(pharmacyBillingRowOf), total: isWhole ? own.length : total };
}
