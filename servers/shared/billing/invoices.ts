import { randomUUID } from 'node:crypto';
import { accountName, isAdmin } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import { holdsTyped } from '#servers/kit/searchText';
import type { Fields, Row } from '#servers/kit/table';
import { todayOf } from '#servers/kit/wallClock';
import type { Encounter } from '#servers/sample/encounters';
import type { Patient } from '#servers/sample/patients';
import { withUnread } from '../asRead';
import { visitAsRead } from '../recordRows';
import { shownPatient } from '../shownPatient';
import { cents, type Line, money, reckon } from './money';

export interface Invoice {
  invoiceNumber: string;
  status: string;
  invoiceDate: string;
  dueDate: string;
  patientId: string;
  patientName: string;
  mrn: string;
  veltoId: string;
  encounterId?: string;
  encounterType?: string;
  departmentId?: string;
  departmentName?: string;
  prescribingDoctorId?: string;
  doctorName?: string;
  lineItems: readonly Line[];
  subtotal: number;
  discountPercentage: number;
  discountAmount: number;
  taxPercentage: number;
  taxAmount: number;
  totalAmount: number;
  paidAmount: number;
  writtenOffAmount: number;
  /** Paid once, given back, and not owed again. */
  forgivenAmount?: number;
  balanceAmount: number;
  paymentMethod?: string;
  insuranceProvider?: string;
  claimStatus?: string;
  sourceSystem?: string;
  sourceInvoiceNumber?: string;
  paidAt?: string | null;
  deletedAt?: string;
  facilityId: string;
  createdAt?: string;
  [more: string]: unknown;
}
export type HeldInvoice = Invoice & Row;

/** Money that came in or, below zero, went out. */
export interface Payment {
  invoiceId?: string;
  depositId?: string;
  patientId: string;
  amount: number;
  method: string;
  /** "deposit" is no new money: it came in when the deposit was collected. */
  kind: 'payment' | 'refund' | 'deposit' | 'collected';
  payer?: string;
  cashierId: string;
  shiftId?: string;
  facilityId: string;
  createdAt?: string;
  [more: string]: unknown;
}

/** Whoever takes money; administrators always may. */
export const AT_THE_COUNTER = { roles: ['receptionist', 'billing officer'] };
/** Whoever answers for the office's money. */
export const BILLING_OFFICE = { roles: ['billing officer'] };

export const invoicesOf = (call: Call) => call.table<Invoice>('invoices');
export const paymentsOf = (call: Call) => call.table<Payment>('payments');

/** What came and went on an invoice, and on those that it has replaced: that counts as paid on it. */
export function paymentsFor(call: Call, invoice: HeldInvoice): (Payment & Row)[] {
  const former = invoicesOf(call).get(invoice.correctionOf);
  return [...paymentsOf(call).by('invoiceId', invoice._id), ...(former ? paymentsFor(call, former) : [])];
}

/** What came and went, the newest first; a deposit in the way in which it was collected. */
export function moneyOf(call: Call, invoice: HeldInvoice) {
  const deposits = call.table<{ paymentMethod: string }>('advance-deposits');
  return paymentsFor(call, invoice)
    .sort((a, b) => String(b.createdAt).localeCompare(String(a.createdAt)))
    .map(({ method, amount, kind, depositId, createdAt, paymentDate, cashierName, reason, notes }) => ({
      amount,
      kind,
      createdAt,
      paymentDate,
      cashierName,
      notes: reason ?? notes,
      method: method === 'deposit' ? (deposits.get(depositId)?.paymentMethod ?? 'cash') : method,
    }));
}

/** Money that came in; a deposit counts when it is used. */
export const revenueOf = (call: Call) =>
  paymentsOf(call)
    .by('facilityId', call.facilityId)
    .filter(payment => payment.kind !== 'collected');

/** The ages of what is owed, with the most days since it was due. */
export const AGES: readonly [name: string, most: number][] = [
  ['Current', 0],
  ['1 – 30', 30],
  ['31 – 60', 60],
  ['61 – 90', 90],
  ['90+', Number.POSITIVE_INFINITY],
];

/** A record of this facility, or a 404. */
export function here<T extends object>(call: Call, table: string, id: unknown): T & Row {
  const row = call.table<T>(table).need(id);
  const { facilityId } = row as Row;
  return !call.facilityId || !facilityId || facilityId === call.facilityId
    ? row
    : refuse(404, `Not found: ${table}`);
}
export const invoiceHere = (call: Call, id: unknown): HeldInvoice => here<Invoice>(call, 'invoices', id);

export function amountIn(body: Fields, field = 'amount', least = 1): number {
  const amount = Number(body[field]);
  const isMoney = Number.isFinite(amount) && Math.abs(cents(amount) / 100 - amount) < 1e-6;
  if (!isMoney || cents(amount) < least) refuse(400, [`${field} must be an amount of money above zero`]);
  return money(cents(amount));
}

/** In per cent, on every bill of the hospital. */
export const taxRateOf = (call: Call): number =>
  call.table<{ settings?: { billing?: { taxRate?: number } } }>('ehr:facilities').get(call.facilityId)
    ?.settings?.billing?.taxRate ?? 0;

export const currencyOf = (call: Call): string | undefined =>
  call.table<{ currency?: string }>('facilities').get(call.facilityId)?.currency;

export const textIn = (body: Fields, field: string, says: string): string =>
  String(body[field] ?? '').trim() || refuse(400, [says]);

/** "CN-2026-000012", one after the highest that there is. */
export function nextNumber(call: Call, table: string, field: string, prefix: string): string {
  const year = todayOf(call).slice(0, 4);
  const last = String(call.table(table).ordered(field).at(-1)?.row[field] ?? '');
  const [, number = '0'] = new RegExp(`^${prefix}-\\d+-(\\d+)$`).exec(last) ?? [];
  return `${prefix}-${year}-${String(Number(number) + 1).padStart(6, '0')}`;
}

const SETTLED = ['cancelled', 'superseded'];

/** Deleted, cancelled, or replaced by a corrected one: nobody owes anything on it any more. */
export const isVoid = ({ deletedAt, status }: Pick<Invoice, 'deletedAt' | 'status'>): boolean =>
  Boolean(deletedAt) || SETTLED.includes(status);

/** Owed after its day; what is paid in instalments has other days. */
export const isLate = ({ status, dueDate, balanceAmount }: Invoice, today: string): boolean =>
  status === 'overdue' ||
  (balanceAmount > 0 && ![...SETTLED, 'on_plan'].includes(status) && dueDate.slice(0, 10) < today);

/** What follows for an invoice from its sums: what is owed, and its state. */
export function withBalance<T extends Invoice>(invoice: T): T {
  const { totalAmount, paidAmount, writtenOffAmount, forgivenAmount = 0, status } = invoice;
  const balance = cents(totalAmount) - cents(paidAmount) - cents(writtenOffAmount) - cents(forgivenAmount);
  const isPaid = balance <= 0 && (paidAmount > 0 || totalAmount === 0);
  const next = SETTLED.includes(status)
    ? status
    : isPaid
      ? 'paid'
      : balance <= 0 && forgivenAmount > 0
        ? 'refunded'
        : balance <= 0 && writtenOffAmount > 0
          ? 'written_off'
          : status === 'on_plan'
            ? status
            : paidAmount > 0
              ? 'partially_paid'
              : writtenOffAmount > 0
                ? 'partially_written_off'
                : ['draft', 'overdue'].includes(status)
                  ? status
                  : 'pending';
  const paidAt = isPaid ? (invoice.paidAt ?? new Date().toISOString()) : null;
  return { ...invoice, balanceAmount: money(balance), status: next, paidAt };
}

export const changeInvoice = (call: Call, invoice: HeldInvoice, changes: Partial<Invoice>): HeldInvoice =>
  invoicesOf(call).update(invoice._id, withBalance({ ...invoice, ...changes }));

/** `before` are the lines as they stood: of some the billing office does not read what they are. */
export function linesIn(body: Fields, before: readonly Line[] = []): Line[] {
  const lines = Array.isArray(body.lineItems) ? (body.lineItems as Fields[]) : [];
  if (lines.length === 0) refuse(400, ['lineItems should not be empty']);
  return lines.map((sent, at) => {
    const line = withUnread(
      sent,
      before.find(({ id }) => id === sent.id),
    );
    const quantity = Number(line.quantity ?? 1);
    const unitPrice = Number(line.unitPrice ?? 0);
    if (!(quantity > 0) || !Number.isFinite(unitPrice))
      refuse(400, [`Line ${at + 1} needs a quantity and a price`]);
    return {
      ...line,
      id: String(line.id ?? randomUUID()),
      category: String(line.category ?? 'other'),
      description: String(line.description ?? 'Item'),
      quantity,
      unitPrice,
      netAmount: money(cents(quantity * unitPrice)),
      serviceDate: String(line.serviceDate ?? new Date().toISOString()),
    };
  });
}

const inDays = (day: string, days: number) => {
  const date = new Date(`${day}T00:00:00Z`);
  date.setUTCDate(date.getUTCDate() + days);
  return date.toISOString();
};

/** A discount above the hospital's limit is given by its administrators; one that was given may stay. */
export function checkDiscount(call: Call, wanted: unknown, before: unknown = 0): void {
  const limit = call.table('facilities').get(call.facilityId)?.discountApprovalThreshold;
  if (typeof limit !== 'number' || Number(wanted) <= Math.max(limit, Number(before)) || isAdmin(call.user))
    return;
  refuse(403, `Discounts above ${limit}% need an administrator`, { code: 'DISCOUNT_NEEDS_APPROVAL' });
}

/** Writes an invoice; the server numbers it and reckons its sums, whatever the client thinks they are. */
export function writeInvoice(
  call: Call,
  fields: Partial<Invoice> & Fields,
  lines: readonly Line[],
): HeldInvoice {
  const patient = call.table<Patient>('patients').need(fields.patientId);
  const day = todayOf(call);
  const { discountPercentage, taxPercentage } = fields;
  checkDiscount(call, discountPercentage ?? 0);
  // The billing office can't name a confidential clinic, whose income it is all the same.
  const visit = fields.departmentId
    ? undefined
    : call.table<Encounter>('ehr:encounters').get(fields.encounterId);
  const place = visit?.patientId === patient._id ? visit : undefined;
  return invoicesOf(call).add(
    withBalance({
      status: 'pending',
      invoiceDate: `${day}T00:00:00.000Z`,
      dueDate: inDays(day, 14),
      paidAmount: 0,
      writtenOffAmount: 0,
      balanceAmount: 0,
      sourceSystem: 'hospital',
      ...fields,
      departmentId: fields.departmentId ?? place?.departmentId,
      departmentName: fields.departmentName ?? place?.department,
      patientId: patient._id,
      patientName: patient.fullName,
      mrn: patient.mrn,
      veltoId: patient.veltoId,
      ...reckon(lines, Number(discountPercentage ?? 0), Number(taxPercentage ?? 0), currencyOf(call)),
      lineItems: lines,
      invoiceNumber: nextNumber(call, 'invoices', 'invoiceNumber', 'INV'),
      facilityId: call.facilityId,
      createdBy: call.user._id,
    }),
  );
}

/** Of a patient what tells them from others of the same name. */
export function whoIs(call: Call, patientId: unknown): Fields | undefined {
  const shown = shownPatient(call, patientId);
  return shown && { ...shown, phoneNumber: call.table<Patient>('patients').get(patientId)?.phoneNumber };
}

/** Rows of money are looked for by their own texts, and by the name that their patient has now. */
export const lookedFor =
  (call: Call, search: string | undefined, fields: readonly string[]) =>
  (row: { patientId: string; [more: string]: unknown }): boolean =>
    !search ||
    holdsTyped(
      [...fields.map(name => row[name]), call.table<Patient>('patients').get(row.patientId)?.fullName].join(
        ' ',
      ),
      search,
    );

/** The billing office knows what was done, and not that somebody goes to a confidential clinic. */
export const hidesClinic = (call: Call, invoice: HeldInvoice): boolean =>
  visitAsRead(call, invoice) !== invoice;

const WITHOUT_CLINIC = {
  department: '',
  departmentId: '',
  departmentName: '',
  prescribingDoctorId: '',
  doctorName: '',
};

/** Who pays against a claim. */
export const CLAIMING = ['primary_insurance', 'secondary_insurance', 'government_scheme'];

interface PartOfBill {
  invoiceId: string;
  payerName?: string;
  payerType?: string;
  claimStatus?: string;
}

/** An insurer whose claim has not come to nothing; relatives and employers are none. */
export const isInsurer = ({
  payerType = '',
  claimStatus = '',
}: Pick<PartOfBill, 'payerType' | 'claimStatus'>): boolean =>
  CLAIMING.includes(payerType) && !['rejected', 'appeal_lost'].includes(claimStatus);

/** An insurer who has a part of the bill: as "self-pay", the family would be asked for all of it. */
const insurerOf = (call: Call, invoice: HeldInvoice): unknown =>
  invoice.insuranceProvider ||
  call.table<PartOfBill>('invoice-payers').by('invoiceId', invoice._id).find(isInsurer)?.payerName;

export const shownInvoice = (call: Call, invoice: HeldInvoice): Fields => ({
  ...invoice,
  insuranceProvider: insurerOf(call, invoice),
  ...(hidesClinic(call, invoice) && WITHOUT_CLINIC),
  patient: whoIs(call, invoice.patientId),
});

/** Takes or gives back money at the counter; it belongs to the drawer of whoever does it. */
export function bookPayment(
  call: Call,
  payment: Pick<Payment, 'patientId' | 'amount' | 'method' | 'kind'> & Partial<Payment>,
): Payment & Row {
  const shift = call
    .table<{ cashierId: string; status: string; facilityId: string }>('cashier-shifts')
    .by('cashierId', call.user._id)
    .find(each => each.status === 'open' && each.facilityId === call.facilityId);
  return paymentsOf(call).add({
    ...payment,
    cashierId: call.user._id,
    cashierName: accountName(call.user),
    shiftId: shift?._id,
    facilityId: call.facilityId,
  });
}
