/*
 * Turns invoices, whose fields go by several names, into one row shape for the list, the detail
 * and the payment dialog, and holds the rules about what may be paid or deleted. Small readers
 * settle total, balance, name, method and number by trying the fields in a fixed order, and
 * toLabInvoiceRow puts their results together. The rules then work on the row, mainly on its
 * lower-case status key and numeric balance. Further helpers name a test, foresee the effect of a
 * payment and format cells of the printed document.
 */
import { formatDateTime12h } from '#core/display/dates';
import { formatMoney, getCurrencySymbol } from '#core/display/money';
import { isUuid } from '#core/http/readPaths';
import { asNumber, asText, type Fields, firstOf, idOf, inside, isRecord } from '#core/kit/answers';
import { minusMoney, toCents } from '#core/kit/cents';
import { type DateValue, formatDay, parseMoment, SHORT_MONTHS } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import { usualColor } from '#ui/badges/usualColors';
import type { LabInvoice } from '../services/labInvoicesService';

const first = (...values: unknown[]): string => asText(firstOf(...values));

/** "MOBILE_MONEY" as "Mobile Money". */
export const wordsOf = (code: unknown): string =>
  asText(code)
    .toLowerCase()
    .split(/[_\s]+/)
    .filter(Boolean)
    .map(word => word[0]!.toUpperCase() + word.slice(1))
    .join(' ');

/** "05/03/2025, 09:07 PM" */
export const formatLabDateTime = (value: unknown): string => formatDateTime12h(value as DateValue, '--');

/** "Mar 05, 2025" */
function shortDate(value: unknown): string {
  // getMonth counts from 0, so March is 2 and can be used directly as an index into SHORT_MONTHS.
  // A value that can't be read as a moment gives a dash.
  const at = parseMoment(value as DateValue);
  return at ? `${SHORT_MONTHS[at.getMonth()]} ${twoDigits(at.getDate())}, ${at.getFullYear()}` : '—';
}

/**
 * In lower case, so a status must be lowered before it is compared. Both spellings of cancelled
 * occur here, and the list decides about colour, payment and deletion alike.
 */
const CLOSED = ['cancelled', 'canceled', 'deleted'];

/** The colour of a state: whatever is still to be paid waits for somebody. */
export const labInvoiceStatusColors = (status: string): string =>
  usualColor(status) ?? (CLOSED.includes(status.toLowerCase()) ? 'neutral' : 'warning');

export interface LabInvoiceRow {
  id: string;
  /**
   * The invoice as it came. isDeletable reads the paid amount from it and the payment dialog the
   * method, neither of which the row carries in raw form.
   */
  raw: LabInvoice;
  patient: string;
  avatar: string;
  invoice: string;
  patientId: string;
  dateRaw: string;
  dateTime: string;
  dateShort: string;
  tests: string;
  paymentMethod: string;
  amount: string;
  /**
   * The number behind `amount`, which is already formatted and can't be reckoned with.
   */
  amountValue: number;
  balance: number;
  /** In which it was written; the facility's own where it names none. */
  currency: string;
  status: string;
  /**
   * The status in lower case, for comparisons; `status` is the same in words for display.
   */
  statusKey: string;
  statusColor: string;
  _isLocal: boolean;
}

const isClosed = ({ statusKey }: LabInvoiceRow): boolean => CLOSED.includes(statusKey);
/** What was free, or given up by a discount, asks nobody for money. */
export const isPayable = (row: LabInvoiceRow): boolean =>
  !isClosed(row) && row.statusKey !== 'paid' && row.balance > 0;
/** What was paid can't be given back by the laboratory. */
export const isDeletable = (row: LabInvoiceRow): boolean =>
  !isClosed(row) && !((asNumber(row.raw.paidAmount) ?? 0) > 0);

/**
 * A test may be a record, read by the first of the given field names that has a value, or a plain
 * value that is its own name.
 */
const nameOfTest = (test: unknown, ...names: string[]): string =>
  isRecord(test) ? first(...names.map(name => test[name])) : asText(test);

/**
 * Sources are tried in order and the first with a name wins; they aren't merged. With an empty
 * `tests` and a line item described as Glucose the answer is "Glucose". A `testNames` or `tests`
 * that is plain text comes last.
 */
function testsOf({ tests, items, lineItems, testNames }: LabInvoice): string {
  // Entries without a name are dropped, so a list made up of nothing else counts as empty and the
  // next source gets its turn.
  const listed = (value: unknown, ...names: string[]) =>
    Array.isArray(value) ? value.map(each => nameOfTest(each, ...names)).filter(Boolean) : [];
  const named = [
    listed(tests, 'testName', 'name', 'testCode'),
    listed(firstOf(items, lineItems), 'testName', 'name', 'description'),
    listed(testNames),
    [asText(testNames), asText(tests)].filter(Boolean).slice(0, 1),
  ].find(names => names.length > 0);
  return named?.join(', ') ?? '—';
}

/**
 * An invoice that names no total counts as 0, and with no balance stated it is then not payable.
 */
export const totalOf = (invoice: LabInvoice): number =>
  asNumber(firstOf(invoice.totalAmount, invoice.total, invoice.amount)) ?? 0;
/**
 * A balance stated by the invoice wins, even a 0, because `??` passes over just null and
 * undefined. Otherwise it is total less paid, held at 0 or above: 100 with 40 paid gives 60, 50
 * with 80 paid gives 0.
 */
export const balanceOf = (invoice: LabInvoice): number =>
  asNumber(invoice.balanceAmount) ?? Math.max(0, minusMoney(totalOf(invoice), invoice.paidAmount));

/**
 * A name on the invoice itself goes before the patient's first and last name, and those before a
 * single `name` field. Joining after the filter avoids a stray space when one half is missing.
 */
export const patientNameOf = (invoice: LabInvoice): string => {
  const { firstName, lastName, name } = inside(invoice.patient);
  const joined = [firstName, lastName].map(asText).filter(Boolean).join(' ');
  return first(invoice.patientName, joined, name);
};
/**
 * Gives the code as it stands in the invoice: the row turns it into words, and the payment dialog
 * lowers it to find its option.
 */
export const methodOf = (invoice: LabInvoice): unknown =>
  firstOf(invoice.paymentMethod, inside(invoice.paymentDetails).method, invoice.method);
export const invoiceNumberOf = (invoice: LabInvoice): string =>
  first(invoice.invoiceNumber, invoice.invoiceNo, invoice.number);

/**
 * Fills gaps with text for display, such as "--" for a missing name or number, so callers can't
 * tell a missing patient by an empty string. Amounts stay available as numbers beside their
 * formatted form.
 */
export function toLabInvoiceRow(invoice: LabInvoice): LabInvoiceRow {
  const patient = inside(invoice.patient);
  const { issuedDate, invoiceDate, date, dateTime, createdAt } = invoice;
  // One date is picked for the three date fields of the row, so that they can't disagree.
  const issued = first(issuedDate, invoiceDate, date, dateTime, createdAt);
  // The invoice's own status goes before its payment status; an invoice with neither counts as
  // invoiced and so may still be paid.
  const statusKey = first(invoice.status, invoice.paymentStatus, 'invoiced').toLowerCase();
  const total = totalOf(invoice);
  return {
    id: first(invoice.invoiceId, invoice.id, invoice._id),
    raw: invoice,
    patient: patientNameOf(invoice) || '--',
    avatar: first(patient.profilePhoto, invoice.avatar),
    invoice: invoiceNumberOf(invoice) || '--',
    patientId: first(patient.mrn, invoice.patientId, invoice.patientFhirId),
    dateRaw: issued,
    dateTime: formatLabDateTime(issued),
    dateShort: shortDate(issued),
    tests: testsOf(invoice),
    paymentMethod: wordsOf(methodOf(invoice)) || '—',
    amount: formatMoney(total, { currency: asText(invoice.currency) }),
    amountValue: total,
    balance: balanceOf(invoice),
    currency: asText(invoice.currency),
    status: wordsOf(statusKey),
    statusKey,
    statusColor: labInvoiceStatusColors(statusKey),
    _isLocal: invoice._isLocal === true,
  };
}

/** The first of a record's many names for its test that people can read; never an identifier. */
export function labRequestTestName(request: Fields): string {
  // The nested records are opened up front through `inside`, so that fields can be read from them
  // even when a request has none of them.
  const [test, code] = [inside(request.test), inside(request.code)];
  const coding = inside(Array.isArray(code.coding) ? code.coding[0] : undefined);
  const [item, catalog] = [inside(request.catalogItem), inside(request.catalog)];
  const [labTest, service, panel] = [inside(request.labTest), inside(request.service), inside(request.panel)];
  // The order is the rank: names on the request itself come first, then those of nested records,
  // with the request number and the LOINC text last.
  const names = [
    ...[request.testName, request.test_name, request.name, request.serviceName],
    ...[test.name, test.display, test.testName],
    ...[code.text, code.display, coding.display, coding.code],
    ...[request.testCode, request.testDescription, request.description, request.observationName],
    ...[item.name, item.testName, catalog.name, catalog.testName, labTest.testName, labTest.name],
    ...[service.name, panel.panelName, panel.name, request.requestNumber, request.loincDisplay],
  ].map(asText);
  const id = idOf(request);
  // Fields meant for names may hold identifiers, so empty texts and UUIDs are passed over until
  // something readable turns up. If nothing does, the first eight characters of the id are shown.
  return names.find(name => name && !isUuid(name)) ?? (id ? `Request #${id.slice(0, 8)}…` : 'Unknown Test');
}

/** What a payment changes, until the server says it: never less than nothing is owed. */
export function afterPayment({ amountValue, balance }: LabInvoiceRow, amount: number): Fields {
  // With 100 in all and 60 owed, paying 500 leaves 0 and not -440. The paid amount is then total
  // less what is left, so it becomes 100 and the excess isn't counted in. The status compares
  // whole cents.
  const balanceAmount = Math.max(0, minusMoney(balance, amount));
  return {
    balanceAmount,
    paidAmount: minusMoney(amountValue, balanceAmount),
    status: toCents(balanceAmount) === 0 ? 'PAID' : 'PARTIALLY_PAID',
  };
}

/** A cell of the document: a text such as "free" stays as it is. */
export function moneyCell(value: unknown, currency?: string): string {
  // Missing values and empty text become a zero with the currency's symbol; without this an empty
  // string would pass the next test as text and leave the cell blank.
  if (value === undefined || value === null || value === '') return `${getCurrencySymbol(currency)}0`;
  // Text that begins with a digit, such as "12.5", is formatted as money; other text is returned
  // unchanged.
  return typeof value === 'string' && !/^\d/.test(value) ? value : formatMoney(value, { currency });
}

/** "05/03/2025"; an unreadable date as it came. */
export function documentDate(value: unknown): string {
  const at = parseMoment(value as DateValue);
  if (at) return formatDay(at, 'numeric');
  return asText(value) || '--';
}
