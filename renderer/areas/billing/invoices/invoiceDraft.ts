/*
 * Turns an invoice into a form and back into what is sent. A draft starts from `emptyInvoice` or
 * from a held record through `invoiceDraftOf`; `checkInvoice` names its problems, and
 * `invoiceBody` builds the request from it. The body relies on the check having passed, as it
 * fills gaps with defaults instead of refusing them. In number fields `''` means that nothing is
 * entered, which is kept apart from 0 where the difference matters. Texts for comparing two
 * versions of an invoice are made here too.
 */
import { formatMoney } from '#core/display/money';
import { isUuid } from '#core/http/readPaths';
import type { Fields } from '#core/kit/answers';
import { minusMoney, percentOfMoney } from '#core/kit/cents';
import { type DateValue, dateOnly, timeNow, today } from '#core/kit/dates';
import type { RecordPart } from '#ui/dialogs/meanwhileRules';
import type { Problems } from '#ui/dialogs/useDraft';
import type { BillingDoctorEntry } from '../services/billingDoctors';
import type { BillingPatient } from '../services/facilityPatients';
import type { InvoiceRecord } from '../services/invoiceRecord';
import {
  billTotals,
  emptyLine,
  filledLines,
  type LineDraft,
  lineDraftOf,
  lineProblem,
  lineTotal,
} from '../shared/billLines';
import { INVOICE_PAYMENT_METHODS } from '../vocabulary';

/** An invoice as somebody fills it in. */
export interface InvoiceDraft {
  patient: BillingPatient | null;
  /**
   * Empty for no visit. It can also hold an identifier that only this device knows, which
   * `invoiceBody` doesn't send.
   */
  encounterId: string;
  /** An identifier, or a name in older invoices. */
  department: string;
  doctor: BillingDoctorEntry | null;
  /**
   * A bare day like `2026-03-05`, or empty; `invoiceBody` adds the time.
   */
  invoiceDate: string;
  dueDate: string;
  contactNumber: string;
  lineItems: LineDraft[];
  discountPercentage: number | '';
  taxPercentage: number | '';
  paymentMethod: string;
  insuranceProvider: string;
  insurancePolicyNumber: string;
  insuranceCoverage: number | '';
  notes: string;
}

/**
 * A rate of 0 leaves the tax field empty instead of showing a 0. The days stay empty as well, and
 * `invoiceBody` fills them in.
 */
export const emptyInvoice = (taxRate: number): InvoiceDraft => ({
  patient: null,
  encounterId: '',
  department: '',
  doctor: null,
  invoiceDate: '',
  dueDate: '',
  contactNumber: '',
  lineItems: [emptyLine('consultation')],
  discountPercentage: '',
  taxPercentage: taxRate > 0 ? taxRate : '',
  paymentMethod: '',
  insuranceProvider: '',
  insurancePolicyNumber: '',
  insuranceCoverage: '',
  notes: '',
});

export const billsConsultation = ({ lineItems }: InvoiceRecord): boolean =>
  lineItems.some(({ category }) => category === 'consultation');

/** "Consultation K60.00, Dressing K12.00 and 3 more": what an invoice is for, in one line. */
export function billedText({ lineItems, totalAmount }: InvoiceRecord): string {
  const lines = lineItems.slice(0, 3).map(line => `${line.description} ${formatMoney(line.netAmount)}`);
  // With five lines, three are written out and "and 2 more" follows; with three or fewer this is 0
  // and nothing is added.
  const more = lineItems.length - lines.length;
  return lines.length === 0
    ? formatMoney(totalAmount)
    : `${lines.join(', ')}${more > 0 ? ` and ${more} more` : ''}`;
}

/**
 * `??` keeps a 0 that was really given; only a missing value becomes an empty field.
 */
const given = (value: number | undefined): number | '' => value ?? '';

/** Where the server names no tax, the sums tell whether there is one: nobody's bill grows by being opened. */
function isTaxed({ subtotal, totalAmount, discountPercentage, taxAmount }: InvoiceRecord): boolean {
  // A tax amount that is named settles it, also when it is 0.
  if (taxAmount !== undefined) return taxAmount > 0;
  // A subtotal of 100 with 10 % off gives 90. A total of 90 then holds no tax, while 99 does.
  const discounted = minusMoney(subtotal, percentOfMoney(subtotal, discountPercentage));
  // If either sum is missing nothing speaks against a tax, so the invoice counts as taxed and the
  // usual rate is offered.
  return subtotal === undefined || totalAmount === undefined || totalAmount > discounted;
}

export function invoiceDraftOf(invoice: InvoiceRecord, taxRate: number): InvoiceDraft {
  const { patient, patientId, patientName, encounterId, encounterType } = invoice;
  const { prescribingDoctorId: id, doctorName: name } = invoice;
  // A named tax percentage is kept, even 0; `taxRate` is only offered if none is named and
  // `isTaxed` holds. A discount of 0 shows as empty instead. The doctor is put together from the
  // identifier, which also serves as the name if there is none. An invoice without lines gets one
  // empty line with a fixed key, so the key is the same each time the draft is made.
  return {
    patient: patientId ? { ...patient, _id: patientId, patientName, encounterId, encounterType } : null,
    encounterId,
    department: invoice.departmentId || invoice.departmentName,
    doctor: id ? { id, userId: id, name: name || id, specialization: '', role: '' } : null,
    invoiceDate: dateOnly(invoice.invoiceDate as DateValue),
    dueDate: dateOnly(invoice.dueDate as DateValue),
    contactNumber: invoice.contactNumber,
    lineItems:
      invoice.lineItems.length > 0 ? invoice.lineItems.map(lineDraftOf) : [{ ...emptyLine(), key: 'first' }],
    discountPercentage: invoice.discountPercentage || '',
    taxPercentage: given(invoice.taxPercentage ?? ((isTaxed(invoice) && taxRate) || undefined)),
    paymentMethod: invoice.paymentMethod,
    insuranceProvider: invoice.insuranceProvider,
    insurancePolicyNumber: invoice.insurancePolicyNumber,
    insuranceCoverage: given(invoice.insuranceCoverage),
    notes: invoice.notes,
  };
}

/** What is compared when a colleague has changed the invoice meanwhile. */
export const invoiceParts = (named: {
  /**
   * Both turn an identifier from the draft into words, since the draft itself doesn't hold the
   * names.
   */
  visit: (id: string) => string;
  department: (code: string) => string;
}): RecordPart<InvoiceDraft>[] => [
  {
    label: 'Patient and visit',
    fields: ['patient', 'encounterId'],
    text: ({ patient, encounterId }) =>
      [patient?.patientName, encounterId && named.visit(encounterId)].filter(Boolean).join(' · '),
  },
  { label: 'Department', fields: ['department'], text: ({ department }) => named.department(department) },
  { label: 'Prescribing doctor', fields: ['doctor'], text: ({ doctor }) => doctor?.name ?? '' },
  {
    label: 'Services',
    fields: ['lineItems'],
    // Lines nobody filled in are left out, and an empty quantity reads as 1, the same as in
    // `lineBody`.
    text: ({ lineItems }) =>
      filledLines(lineItems)
        .map(line => `${line.quantity || 1} × ${line.description} ${formatMoney(lineTotal(line))}`)
        .join('; '),
  },
  { label: 'Discount (%)', fields: ['discountPercentage'] },
  { label: 'Tax (%)', fields: ['taxPercentage'] },
  {
    label: 'Payment terms',
    fields: ['paymentMethod', 'insuranceProvider', 'insurancePolicyNumber', 'insuranceCoverage'],
    // Coverage is compared with `''` so that a coverage of 0 is still written out; the other empty
    // parts are filtered away.
    text: form =>
      [
        INVOICE_PAYMENT_METHODS.label(form.paymentMethod),
        ...[form.insuranceProvider, form.insurancePolicyNumber],
        form.insuranceCoverage === '' ? '' : formatMoney(form.insuranceCoverage),
      ]
        .filter(Boolean)
        .join(' · '),
  },
];

/**
 * An empty field is fine, and so are 0 and 100 themselves.
 */
const outside = (percentage: number | '') => percentage !== '' && (percentage < 0 || percentage > 100);

/**
 * An empty object means that the form can be sent, because a condition that fails spreads nothing.
 * `on` is the day that counts as today. An invoice that exists must keep both its days, while a
 * new one may leave them empty.
 */
export function checkInvoice(form: InvoiceDraft, isNew: boolean, on = today()): Problems<InvoiceDraft> {
  const { patient, lineItems, invoiceDate, dueDate, discountPercentage, taxPercentage } = form;
  // `lineProblem` gets the unfiltered lines, so that the number it names counts the empty ones in
  // between as well.
  const lines =
    filledLines(lineItems).length === 0 ? 'Please add at least one line item.' : lineProblem(lineItems);
  // Days written as `2026-03-04` sort as text in the order of the calendar. Only a new invoice is
  // held to this: an older one could otherwise not be changed any more.
  const isPast = isNew && invoiceDate !== '' && invoiceDate < on;
  const percentage = 'Enter a percentage from 0 to 100.';
  return {
    ...(!patient && { patient: 'Please select a patient.' }),
    ...(lines && { lineItems: lines }),
    ...(!isNew && !invoiceDate && { invoiceDate: 'Please enter the invoice date.' }),
    ...(isPast && { invoiceDate: 'Invoice date cannot be in the past.' }),
    ...(!isNew && !dueDate && { dueDate: 'Please enter the due date.' }),
    ...(dueDate !== '' &&
      dueDate < invoiceDate && { dueDate: "The due date can't be before the invoice date." }),
    ...(outside(discountPercentage) && { discountPercentage: percentage }),
    ...(outside(taxPercentage) && { taxPercentage: percentage }),
  };
}

/**
 * The day is put into the text as it is. Going through a `Date` in local time could move it to the
 * day before or after.
 */
const atMidnight = (day: string) => `${day}T00:00:00.000Z`;

/**
 * What the line held before is spread first: its identifier and fields unknown to the form, such
 * as a batch, survive, and the typed values overwrite the rest. An empty quantity counts as 1 and
 * an empty price as 0.
 */
const lineBody = (line: LineDraft): Fields => ({
  ...line.known,
  category: line.category || 'other',
  description: line.description.trim(),
  // Some servers call it so, and would go on showing the old one.
  ...(line.known?.name !== undefined && { name: line.description.trim() }),
  quantity: line.quantity || 1,
  unitPrice: line.unitPrice || 0,
  totalPrice: lineTotal(line),
  netAmount: lineTotal(line),
  serviceDate: line.serviceDate ? atMidnight(line.serviceDate) : timeNow().toISOString(),
});

/** What is sent. In an invoice that exists, an emptied field has to be cleared by name, or the old value stays. */
export function invoiceBody(
  form: InvoiceDraft,
  { isNew, number }: { isNew: boolean; number: string },
): Fields {
  // `undefined` drops out of JSON and leaves a field unsaid, while `null` is sent and clears it.
  const none = isNew ? undefined : null;
  const invoiceDate = form.invoiceDate || today();
  const lines = filledLines(form.lineItems);
  // Counted from the same filled lines that are sent. A subtotal of 100 with 5 % discount and 10 %
  // tax gives a total of 105.
  const { subtotal, total } = billTotals(lines, form.discountPercentage, form.taxPercentage);
  const isInsured = form.paymentMethod === 'insurance';
  // With another payment method the insurance fields are cleared, even if the form still holds
  // text in them. A coverage of 0 is kept, as only `''` counts as empty.
  const insured = (value: string | number) => (isInsured && value !== '' ? value : none);
  // An emptied percentage becomes 0 in an invoice that exists and is left out of a new one.
  const percentage = (value: number | '') => (value === '' ? (isNew ? undefined : 0) : value);
  // The visit has three cases: a UUID is sent, another identifier is left unsaid so that the saved
  // visit stays, and an empty one is cleared in an invoice that exists. A missing due day falls
  // back to the invoice day.
  return {
    invoiceNumber: number || undefined,
    patientId: form.patient?._id,
    // A visit that only this device knows has no name yet that the server would understand.
    encounterId: isUuid(form.encounterId) ? form.encounterId : form.encounterId ? undefined : none,
    department: form.department || (isNew ? '' : null),
    prescribingDoctorId: form.doctor?.id ?? none,
    invoiceDate: atMidnight(invoiceDate),
    dueDate: atMidnight(form.dueDate || invoiceDate),
    contactNumber: form.contactNumber.trim(),
    lineItems: lines.map(lineBody),
    subtotal,
    totalAmount: total,
    discountPercentage: percentage(form.discountPercentage),
    taxPercentage: percentage(form.taxPercentage),
    paymentMethod: form.paymentMethod,
    insuranceProvider: insured(form.insuranceProvider.trim()),
    insurancePolicyNumber: insured(form.insurancePolicyNumber.trim()),
    insuranceCoverage: insured(form.insuranceCoverage),
    notes: form.notes.trim(),
  };
}
