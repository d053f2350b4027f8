/*
 * Prepares new laboratory invoices, from the requests that can be billed to the data that is sent.
 * toBillable brings raw requests into one shape, patientsOf groups them, and createProblem says
 * why a form can't be sent yet. sumsOf and newInvoiceOf read the same form, one to show the
 * expected amounts and one to build the request. Typed prices link the two through
 * LAB_INVOICE_PRICE_KEY, so its format has to stay the same for writing and reading.
 */
import { isUuid } from '#core/http/readPaths';
import { asNumber, asText, type Fields, firstOf, idOf, inside, isRecord } from '#core/kit/answers';
import { minusMoney, percentOfMoney, sumMoney } from '#core/kit/cents';
import { timeNow } from '#core/kit/dates';
import { getTaxRate } from '#core/session/sessionStore';
import type { NewLabInvoice, PriceOverride } from '../services/labInvoicesService';
import { labRequestTestName, wordsOf } from './labInvoiceRules';

const first = (...values: unknown[]): string => asText(firstOf(...values));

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
  // A request without a list of tests is itself the single test, so its own name, code and price
  // are read below.
  const tests = Array.isArray(request.tests) && request.tests.length > 0 ? request.tests : [request];
  return {
    id: idOf(request),
    status: asText(request.status).toLowerCase(),
    priority: wordsOf(request.priority),
    date: first(request.date, request.requestDate, request.createdAt),
    number: asText(request.requestNumber),
    tests: tests.map(test => {
      // `code` may also be a record, as labRequestTestName reads it, so it is turned into text
      // before it competes with `testCode`. A price found nowhere stays undefined and doesn't
      // become 0, which lets sumsOf count it as unknown.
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
  /**
   * Taken, like the name, from the first request met for this patient; later ones add just their
   * requests.
   */
  number: string;
  requests: BillableLabRequest[];
}

/** Everybody with work that may be billed, in the order in which they first appear. */
export function patientsOf(requests: readonly BillableLabRequest[]): BillablePatient[] {
  // A Map keeps the order of first insertion, and setting a key again doesn't move it, which gives
  // the order of first appearance.
  const known = new Map<string, BillablePatient>();
  for (const request of requests) {
    const { patientFhirId: id, patientName, patientNumber: number } = request;
    // Without a patient id a request can't be assigned to anybody, so it doesn't appear in any
    // group.
    if (!id) continue;
    const patient = known.get(id) ?? { id, name: patientName || id, number, requests: [] };
    patient.requests.push(request);
    known.set(id, patient);
  }
  return [...known.values()];
}

/**
 * Patients stay in the list given here even with unfinished work, but become a choice once at
 * least one request is completed. The number beside the name tells namesakes apart.
 */
export const patientChoices = (patients: readonly BillablePatient[]) =>
  patients
    .filter(({ requests }) => requests.some(isCompleted))
    // Two people may have one name.
    .map(({ id, name, number }) => ({ value: id, label: [name, number].filter(Boolean).join(' · ') }));

/**
 * Used to store a typed price, to find it for the sums, and to split it again in overridesOf,
 * which relies on the double colon.
 */
export const LAB_INVOICE_PRICE_KEY = (requestId: string, testCode: string): string =>
  `${requestId}::${testCode}`;

export interface CreateForm {
  patient: string;
  requestIds: string[];
  contactNumber: string;
  paymentMethod: string;
  admissionNo: string;
  notes: string;
  /**
   * An empty string means that none was given, which differs from 0: newInvoiceOf leaves the first
   * out and sends the second.
   */
  taxPercentage: number | string;
  discountPercentage: number | string;
  invoiceNumber: string;
  /** Own prices as typed, by `LAB_INVOICE_PRICE_KEY`; an empty one leaves the usual price. */
  prices: Record<string, number | string>;
}

export const EMPTY_INVOICE: CreateForm = {
  patient: '',
  requestIds: [],
  contactNumber: '',
  paymentMethod: 'cash',
  admissionNo: '',
  notes: '',
  taxPercentage: '',
  discountPercentage: '',
  invoiceNumber: '',
  prices: {},
};

/** What keeps an invoice from being written, in the order in which people mend it. */
export function createProblem({ patient, requestIds }: CreateForm): string | undefined {
  // The patient is checked before the requests, since requests are chosen for a patient.
  if (!patient) return 'Please select a patient.';
  if (!isUuid(patient)) {
    return `Patient FHIR ID "${patient}" is not a valid UUID. Please contact support — the patient record may not have a proper FHIR ID.`;
  }
  if (requestIds.length === 0) return 'Please select at least one lab request to include in this invoice.';
  const unreadable = requestIds.filter(id => !isUuid(id));
  // The selection isn't empty at this point, so equal lengths mean that no id can be used and
  // there is nothing to take out. In a mixed selection the bad ids are named instead, and the form
  // stays blocked until they are gone.
  if (unreadable.length === requestIds.length)
    return 'Selected request IDs are not valid UUIDs. Please contact support.';
  // Left out in silence, work would never be paid for.
  return unreadable.length > 0
    ? `These requests cannot be invoiced, take them out: ${unreadable.join(', ')}`
    : undefined;
}

/**
 * Prices of requests that were taken out again remain in the form, so they are filtered here
 * against the current selection. An emptied field has no number and is left out too, whereas a
 * typed 0 is sent as a price of 0.
 */
function overridesOf({ prices, requestIds }: CreateForm): PriceOverride[] {
  return Object.entries(prices).flatMap(([key, typed]) => {
    const [requestId = '', testCode = ''] = key.split('::');
    const unitPrice = asNumber(typed);
    const isSent =
      key.includes('::') && requestIds.includes(requestId) && testCode && unitPrice !== undefined;
    return isSent ? [{ requestId, testCode, unitPrice }] : [];
  });
}

/**
 * Keeps "not given" apart from 0. Text that can't be read as a number becomes 0.
 */
const percent = (value: number | string) => (value === '' ? undefined : (asNumber(value) ?? 0));

export function newInvoiceOf(form: CreateForm): NewLabInvoice {
  const priceOverrides = overridesOf(form);
  // Fields that may be left out. Empty texts and the `false` of an empty list of prices are falsy
  // and are removed below.
  const given = {
    patientContact: form.contactNumber.trim(),
    paymentMethod: form.paymentMethod,
    visitAdmissionNo: form.admissionNo.trim(),
    invoiceNumber: form.invoiceNumber.trim(),
    priceOverrides: priceOverrides.length > 0 && priceOverrides,
  };
  // Handled apart from `given`, because its filter would also drop a percentage of 0, which is a
  // real choice.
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

/** What the chosen work will cost; the server has the last word. Without a tax of its own it gets the usual one. */
export function sumsOf(requests: readonly BillableLabRequest[], form: CreateForm) {
  const chosen = requests.filter(({ id }) => form.requestIds.includes(id));
  // A typed price goes before the usual one, and an emptied field falls back to it. Where both are
  // missing, undefined stays in the list so that it can be counted below.
  const prices = chosen.flatMap(({ id, tests }) =>
    tests.map(({ code, price }) => asNumber(form.prices[LAB_INVOICE_PRICE_KEY(id, code)]) ?? price),
  );
  const subtotal = sumMoney(prices);
  const discount = percentOfMoney(subtotal, form.discountPercentage);
  // The tax is taken on what the discount leaves: 36.30 less 3.63 is 32.67, and 5 percent of that
  // is 1.63.
  const tax = percentOfMoney(minusMoney(subtotal, discount), firstOf(form.taxPercentage, getTaxRate()));
  // The total is built from the amounts that are shown, with the discount turned negative: 36.30 -
  // 3.63 + 1.63 is 34.30, so the displayed lines add up.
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
  issuedDate: timeNow().toISOString(),
  tests: requests.flatMap(({ tests }) => tests.map(({ name }) => ({ testName: name }))),
});
