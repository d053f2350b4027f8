import { minusMoney, percentOfMoney, sumMoney, toCents } from '#areas/billing/services/cents';
import { formatMoney, getCurrencySymbol } from '#core/display/money';
import { asNumber, asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { type DateValue, MONTHS, parseMoment } from '#core/kit/dates';
import type { LabInvoice, NewLabInvoice, PriceOverride } from '../services/labInvoicesService';

const inside = (value: unknown): Fields => (isRecord(value) ? value : {});
const first = (...values: unknown[]): string => asText(firstOf(...values));
const two = (number: number) => String(number).padStart(2, '0');

/** "MOBILE_MONEY" as "Mobile Money". */
export const wordsOf = (code: unknown): string =>
  asText(code)
    .toLowerCase()
    .split(/[_\s]+/)
    .filter(Boolean)
    .map(word => word[0]!.toUpperCase() + word.slice(1))
    .join(' ');

/** "05/03/2025, 09:07 PM" */
export function formatLabDateTime(value: unknown): string {
  const at = parseMoment(value as DateValue);
  if (!at) return '--';
  const hour = at.getHours();
  return `${two(at.getDate())}/${two(at.getMonth() + 1)}/${at.getFullYear()}, ${two(hour % 12 || 12)}:${two(at.getMinutes())} ${hour < 12 ? 'AM' : 'PM'}`;
}

/** "Mar 05, 2025" */
function shortDate(value: unknown): string {
  const at = parseMoment(value as DateValue);
  return at ? `${MONTHS[at.getMonth()]!.slice(0, 3)} ${two(at.getDate())}, ${at.getFullYear()}` : '—';
}

const COLORS: Readonly<Record<string, string>> = {
  paid: 'good',
  deleted: 'critical',
  cancelled: 'critical',
  canceled: 'critical',
  failed: 'critical',
  partially_paid: 'yellow',
  partial: 'yellow',
};
/** The colour of a state; whatever is still to be paid is orange. */
export const labInvoiceStatusColors = (status: string): string => COLORS[status.toLowerCase()] ?? 'urgent';

const CLOSED = ['cancelled', 'canceled', 'deleted'];

export interface LabInvoiceRow {
  id: string;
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
  amountValue: number;
  balance: number;
  status: string;
  statusKey: string;
  statusColor: string;
  _isLocal: boolean;
}

export const isClosed = ({ statusKey }: LabInvoiceRow): boolean => CLOSED.includes(statusKey);
export const isPayable = (row: LabInvoiceRow): boolean => !isClosed(row) && row.statusKey !== 'paid';

const nameOfTest = (test: unknown, ...names: string[]): string =>
  isRecord(test) ? first(...names.map(name => test[name])) : asText(test);

function testsOf({ tests, items, lineItems, testNames }: LabInvoice): string {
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

export const totalOf = (invoice: LabInvoice): number =>
  asNumber(firstOf(invoice.totalAmount, invoice.total, invoice.amount)) ?? 0;
export const balanceOf = (invoice: LabInvoice): number =>
  asNumber(invoice.balanceAmount) ?? Math.max(0, minusMoney(totalOf(invoice), invoice.paidAmount));

export const patientNameOf = (invoice: LabInvoice): string => {
  const { firstName, lastName, name } = inside(invoice.patient);
  const joined = [firstName, lastName].map(asText).filter(Boolean).join(' ');
  return first(invoice.patientName, joined, name);
};
export const methodOf = (invoice: LabInvoice): unknown =>
  firstOf(invoice.paymentMethod, inside(invoice.paymentDetails).method, invoice.method);
export const invoiceNumberOf = (invoice: LabInvoice): string =>
  first(invoice.invoiceNumber, invoice.invoiceNo, invoice.number);

export function toLabInvoiceRow(invoice: LabInvoice): LabInvoiceRow {
  const patient = inside(invoice.patient);
  const { issuedDate, invoiceDate, date, dateTime, createdAt } = invoice;
  const issued = first(issuedDate, invoiceDate, date, dateTime, createdAt);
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
    amount: formatMoney(total),
    amountValue: total,
    balance: balanceOf(invoice),
    status: wordsOf(statusKey),
    statusKey,
    statusColor: labInvoiceStatusColors(statusKey),
    _isLocal: invoice._isLocal === true,
  };
}

const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;
export const isUuid = (value: unknown): boolean => UUID.test(asText(value));

/** The first of a record's many names for its test that people can read; never an identifier. */
export function labRequestTestName(request: Fields): string {
  const [test, code] = [inside(request.test), inside(request.code)];
  const coding = inside(Array.isArray(code.coding) ? code.coding[0] : undefined);
  const [item, catalog] = [inside(request.catalogItem), inside(request.catalog)];
  const [labTest, service, panel] = [inside(request.labTest), inside(request.service), inside(request.panel)];
  const names = [
    ...[request.testName, request.test_name, request.name, request.serviceName],
    ...[test.name, test.display, test.testName],
    ...[code.text, code.display, coding.display, coding.code],
    ...[request.testCode, request.testDescription, request.description, request.observationName],
    ...[item.name, item.testName, catalog.name, catalog.testName, labTest.testName, labTest.name],
    ...[service.name, panel.panelName, panel.name, request.requestNumber, request.loincDisplay],
  ].map(asText);
  const id = idOf(request);
  return names.find(name => name && !isUuid(name)) ?? (id ? `Request #${id.slice(0, 8)}…` : 'Unknown Test');
}

export interface BillableTest {
  code: string;
  name: string;
  /** What the laboratory takes for it; not known where the server does not say. */
  price?: number;
}

export interface BillableLabRequest {
  id: string;
  status: string;
  priority: string;
  date: string;
  number: string;
  tests: BillableTest[];
  patientFhirId: string;
  patientName: string;
  patientNumber: string;
}

export function toBillable(request: Fields): BillableLabRequest {
  const tests = Array.isArray(request.tests) && request.tests.length > 0 ? request.tests : [request];
  return {
    id: idOf(request),
    status: asText(request.status).toLowerCase(),
    priority: wordsOf(request.priority),
    date: first(request.date, request.requestDate, request.createdAt),
    number: asText(request.requestNumber),
    tests: tests.map(test => {
      const { testCode, code, price, unitPrice } = inside(test);
      const name = isRecord(test) ? labRequestTestName(test) : asText(test);
      return { code: first(testCode, asText(code)), name, price: asNumber(firstOf(price, unitPrice)) };
    }),
    patientFhirId: first(request.patientFhirId, request.patientId),
    patientName: asText(request.patientName),
    patientNumber: first(request.patientMrn, inside(request.patient).mrn),
  };
}

export const isCompleted = ({ status }: BillableLabRequest): boolean => status === 'completed';

export interface BillablePatient {
  id: string;
  name: string;
  number: string;
  requests: BillableLabRequest[];
}

/** Everybody with work that may be billed, in the order in which they first appear. */
export function patientsOf(requests: readonly BillableLabRequest[]): BillablePatient[] {
  const known = new Map<string, BillablePatient>();
  for (const request of requests) {
    const { patientFhirId: id, patientName, patientNumber: number } = request;
    if (!id) continue;
    const patient = known.get(id) ?? { id, name: patientName || id, number, requests: [] };
    patient.requests.push(request);
    known.set(id, patient);
  }
  return [...known.values()];
}

export const patientChoices = (patients: readonly BillablePatient[]) =>
  patients
    .filter(({ requests }) => requests.some(isCompleted))
    // Two people may have one name.
    .map(({ id, name, number }) => ({ value: id, label: [name, number].filter(Boolean).join(' · ') }));

export const LAB_INVOICE_PRICE_KEY = (requestId: string, testCode: string): string =>
  `${requestId}::${testCode}`;

export interface CreateForm {
  patient: string;
  requestIds: string[];
  contactNumber: string;
  paymentMethod: string;
  admissionNo: string;
  notes: string;
  taxPercentage: number | string;
  discountPercentage: number | string;
  invoiceNumber: string;
  /** Own prices as typed, by `LAB_INVOICE_PRICE_KEY`; an empty one leaves the usual price. */
  prices: Record<string, number | string>;
}

/** What keeps an invoice from being written, in the order in which people mend it. */
export function createProblem({ patient, requestIds }: CreateForm): string | undefined {
  if (!patient) return 'Please select a patient.';
  if (!isUuid(patient)) {
    return `Patient FHIR ID "${patient}" is not a valid UUID. Please contact support — the patient record may not have a proper FHIR ID.`;
  }
  if (requestIds.length === 0) return 'Please select at least one lab request to include in this invoice.';
  const unreadable = requestIds.filter(id => !isUuid(id));
  if (unreadable.length === requestIds.length)
    return 'Selected request IDs are not valid UUIDs. Please contact support.';
  // Left out in silence, work would never be paid for.
  return unreadable.length > 0
    ? `These requests cannot be invoiced, take them out: ${unreadable.join(', ')}`
    : undefined;
}

function overridesOf({ prices, requestIds }: CreateForm): PriceOverride[] {
  return Object.entries(prices).flatMap(([key, typed]) => {
    const [requestId = '', testCode = ''] = key.split('::');
    const unitPrice = asNumber(typed);
    const isSent =
      key.includes('::') && requestIds.includes(requestId) && testCode && unitPrice !== undefined;
    return isSent ? [{ requestId, testCode, unitPrice }] : [];
  });
}

const percent = (value: number | string) => (value === '' ? undefined : (asNumber(value) ?? 0));

export function newInvoiceOf(form: CreateForm): NewLabInvoice {
  const priceOverrides = overridesOf(form);
  const given = {
    patientContact: form.contactNumber.trim(),
    paymentMethod: form.paymentMethod,
    visitAdmissionNo: form.admissionNo.trim(),
    invoiceNumber: form.invoiceNumber.trim(),
    priceOverrides: priceOverrides.length > 0 && priceOverrides,
  };
  const [taxPercentage, discountPercentage] = [form.taxPercentage, form.discountPercentage].map(percent);
  return {
    patientFhirId: form.patient,
    requestIds: form.requestIds,
    notes: form.notes.trim(),
    ...Object.fromEntries(Object.entries(given).filter(([, value]) => value)),
    ...(taxPercentage !== undefined && { taxPercentage }),
    ...(discountPercentage !== undefined && { discountPercentage }),
  };
}

/** What the chosen work will cost; the server has the last word. */
export function sumsOf(requests: readonly BillableLabRequest[], form: CreateForm) {
  const chosen = requests.filter(({ id }) => form.requestIds.includes(id));
  const prices = chosen.flatMap(({ id, tests }) =>
    tests.map(({ code, price }) => asNumber(form.prices[LAB_INVOICE_PRICE_KEY(id, code)]) ?? price),
  );
  const subtotal = sumMoney(prices);
  const discount = percentOfMoney(subtotal, form.discountPercentage);
  const tax = percentOfMoney(minusMoney(subtotal, discount), form.taxPercentage);
  return {
    subtotal,
    discount,
    tax,
    total: sumMoney([subtotal, -discount, tax]),
    /** Tests whose price nobody knows here: the total is then too low. */
    unknown: prices.filter(price => price === undefined).length,
  };
}

/** How an invoice looks in the list until the server has written it. */
export const localInvoice = (
  requests: readonly BillableLabRequest[],
  patient: BillablePatient | undefined,
  totalAmount: number,
  invoiceNumber = '',
): Fields => ({
  invoiceNumber: invoiceNumber || 'Pending Sync',
  patientName: patient?.name || '--',
  patient: { mrn: patient?.number },
  status: 'INVOICED',
  totalAmount,
  issuedDate: new Date().toISOString(),
  tests: requests.flatMap(({ tests }) => tests.map(({ name }) => ({ testName: name }))),
});

/** What a payment changes, until the server says it: never less than nothing is owed. */
export function afterPayment({ amountValue, balance }: LabInvoiceRow, amount: number): Fields {
  const balanceAmount = Math.max(0, minusMoney(balance, amount));
  return {
    balanceAmount,
    paidAmount: minusMoney(amountValue, balanceAmount),
    status: toCents(balanceAmount) === 0 ? 'PAID' : 'PARTIALLY_PAID',
  };
}

/** A cell of the document: a text such as "free" stays as it is. */
export function moneyCell(value: unknown): string {
  if (value === undefined || value === null || value === '') return `${getCurrencySymbol()}0`;
  return typeof value === 'string' && !/^\d/.test(value) ? value : formatMoney(value);
}

/** "05/03/2025"; an unreadable date as it came. */
export function documentDate(value: unknown): string {
  const at = parseMoment(value as DateValue);
  if (at) return `${two(at.getDate())}/${two(at.getMonth() + 1)}/${at.getFullYear()}`;
  return asText(value) || '--';
}
