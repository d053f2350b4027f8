import { asNumber, asText, type Fields, firstOf, idOf, inside, isRecord, type Page } from '#core/kit/answers';
import { minusMoney, roundMoney, timesMoney } from '#core/kit/cents';
import { dateOnly } from '#core/kit/dates';
import { pageWhere } from '#core/kit/pageWhere';
import { newestFirst } from '#core/kit/words';
import type { ReadQuery } from '#core/session/facilityReads';
import { type BilledPatient, billedPatientOf } from './billedPatient';
import type { PaidPart } from './waysBack';

/** Money that came in or, below zero, went out. */
export interface InvoiceMoney extends PaidPart {
  at: string;
  isDeposit: boolean;
  cashierName: string;
  /** Why it was given back, or what was noted as it was taken. */
  notes: string;
}

export type InvoiceSource = 'hospital' | 'lis' | 'pharmacy';

/** One line of an invoice. Servers keep more with it, which goes back to them unchanged. */
export interface InvoiceLineItem extends Fields {
  id?: string;
  category: string;
  description: string;
  quantity: number;
  unitPrice: number;
  netAmount: number;
  /** "YYYY-MM-DD". */
  serviceDate?: string;
}

/** An invoice as screens read it; amounts that the server did not send are missing, not zero. */
export interface InvoiceRecord {
  id: string;
  invoiceNumber: string;
  /** In lower case. */
  status: string;
  paymentStatus: string;
  /** Days; the server sends them as midnight. */
  invoiceDate: string;
  dueDate: string;
  createdAt: string;
  paidAt: string;
  subtotal?: number;
  discountPercentage?: number;
  discountAmount?: number;
  taxPercentage?: number;
  taxAmount?: number;
  totalAmount?: number;
  paidAmount?: number;
  writtenOffAmount?: number;
  /** Below zero when more was paid than is owed. */
  balanceAmount?: number;
  patientId: string;
  patientName: string;
  patient: BilledPatient;
  contactNumber: string;
  encounterId: string;
  encounterType: string;
  /** An identifier, or a name in older invoices. */
  departmentId: string;
  departmentName: string;
  prescribingDoctorId: string;
  doctorName: string;
  paymentMethod: string;
  insuranceProvider: string;
  insurancePolicyNumber: string;
  insuranceCoverage?: number;
  claimStatus: string;
  sourceSystem: InvoiceSource;
  sourceInvoiceNumber: string;
  notes: string;
  isRemoved: boolean;
  /** The number of the invoice that has taken its place. */
  replacedBy: string;
  /** What came and went, the newest first; only where a single invoice is read, and the server tells. */
  payments?: InvoiceMoney[];
  lineItems: InvoiceLineItem[];
  /** It waits on this device: nothing can be done with it before its server has numbered it. */
  _isLocal: boolean;
}

const textOf = (...values: unknown[]): string => asText(firstOf(...values));
const listAt = (...values: unknown[]): Fields[] =>
  (values.find(Array.isArray) ?? []).filter(isRecord) as Fields[];
/** Also of a moment: in the morning of the Pacific it is still yesterday by the servers' clock. */
const dayOf = (value: unknown) => dateOnly(asText(value)) || undefined;

function invoiceLineOf(line: Fields): InvoiceLineItem {
  const quantity = asNumber(firstOf(line.quantity, line.qty)) ?? 1;
  const unitPrice = asNumber(firstOf(line.unitPrice, line.price)) ?? 0;
  const amount = asNumber(firstOf(line.netAmount, line.amount, line.totalPrice, line.total));
  return {
    ...line,
    id: idOf(line) || undefined,
    category: textOf(line.category) || 'other',
    description: textOf(line.name, line.itemName, line.description),
    quantity,
    unitPrice,
    netAmount: amount ?? timesMoney(unitPrice, quantity),
    serviceDate: dayOf(line.serviceDate),
  };
}

/**
 * "Line 2" where another line reads the same, as those do whose service is confidential: else nobody knows which one is
 * asked about or credited.
 */
export function lineMark(lines: readonly Pick<InvoiceLineItem, 'id' | 'description'>[], at: number): string {
  const isAlike = lines.some((line, other) => other !== at && line.description === lines[at]?.description);
  return isAlike ? `Line ${at + 1}` : '';
}

const paymentsOf = (rows: readonly Fields[]): InvoiceMoney[] =>
  newestFirst(rows, row => textOf(row.paidAt, row.createdAt)).map(row => ({
    method: textOf(row.method, row.paymentMethod),
    amount: asNumber(row.amount) ?? 0,
    at: textOf(row.paymentDate, row.paidAt, row.createdAt),
    isDeposit: row.kind === 'deposit',
    cashierName: textOf(row.cashierName),
    notes: textOf(row.notes, row.reason),
  }));

const SOURCES: Record<string, InvoiceSource> = { lis: 'lis', lab: 'lis', pharmacy: 'pharmacy' };

/** Reads an invoice under any of the names that servers give its fields. */
export function invoiceOf(record: Fields): InvoiceRecord {
  const patient = billedPatientOf(record);
  const encounter = inside(record.encounter);
  const payment = inside(firstOf(record.payment, record.lastPayment));
  const { deletedAt, isDeleted, isInactive, active } = record;
  return {
    id: idOf(record),
    invoiceNumber: textOf(record.invoiceNumber, record.number),
    status: textOf(record.status).toLowerCase(),
    paymentStatus: textOf(record.paymentStatus, payment.status).toLowerCase(),
    invoiceDate: textOf(record.invoiceDate, record.date, record.createdAt),
    dueDate: textOf(record.dueDate, record.dueAt, record.paymentDueDate),
    createdAt: textOf(record.createdAt),
    paidAt: textOf(record.paidAt, record.paidDate),
    subtotal: asNumber(record.subtotal),
    discountPercentage: asNumber(record.discountPercentage),
    discountAmount: asNumber(record.discountAmount),
    taxPercentage: asNumber(record.taxPercentage),
    taxAmount: asNumber(record.taxAmount),
    totalAmount: asNumber(firstOf(record.totalAmount, record.amount)),
    paidAmount: asNumber(record.paidAmount),
    writtenOffAmount: asNumber(record.writtenOffAmount),
    balanceAmount: asNumber(firstOf(record.balanceAmount, record.balance)),
    patientId: patient._id,
    patientName: patient.patientName,
    patient,
    contactNumber: textOf(record.contactNumber, patient.phoneNumber),
    encounterId: textOf(record.encounterId, idOf(encounter)),
    encounterType: textOf(record.encounterType, encounter.type),
    departmentId: textOf(record.departmentId, idOf(record.department)),
    departmentName: textOf(record.departmentName, inside(record.department).name),
    prescribingDoctorId: textOf(record.prescribingDoctorId, idOf(record.prescribingDoctor)),
    doctorName: textOf(record.doctorName, inside(record.prescribingDoctor).name),
    paymentMethod: textOf(record.paymentMethod),
    insuranceProvider: textOf(record.insuranceProvider, patient.insuranceProvider),
    insurancePolicyNumber: textOf(record.insurancePolicyNumber, patient.insurancePolicyNumber),
    insuranceCoverage: asNumber(record.insuranceCoverage),
    claimStatus: textOf(record.claimStatus).toLowerCase(),
    sourceSystem: SOURCES[textOf(record.sourceSystem).toLowerCase()] ?? 'hospital',
    sourceInvoiceNumber: textOf(record.sourceInvoiceNumber),
    notes: textOf(record.notes),
    isRemoved: Boolean(deletedAt || isDeleted || isInactive) || active === false,
    replacedBy: textOf(record.supersededByNumber, inside(record.supersededBy).invoiceNumber),
    payments: Array.isArray(record.payments) ? paymentsOf(listAt(record.payments)) : undefined,
    lineItems: listAt(record.lineItems, record.items).map(invoiceLineOf),
    _isLocal: Boolean(record._isLocal || record._offlineQueued),
  };
}

/** An invoice read anew. Not every answer repeats whose it is, which the list had to find out. */
export const laidOver = (row: InvoiceRecord, now: InvoiceRecord): InvoiceRecord => {
  const isNameless = !now.patientName && (!now.patientId || now.patientId === row.patientId);
  const { patientId, patientName, patient } = row;
  return isNameless ? { ...now, patientId, patientName, patient } : now;
};

/** "INV-2026-000123", or the beginning of the record's identifier where there is no number. */
export const invoiceLabel = ({ invoiceNumber, id }: Pick<InvoiceRecord, 'invoiceNumber' | 'id'>): string =>
  invoiceNumber || (id ? `${id.slice(0, 8)}…` : '—');

interface AboutInvoice {
  invoiceId: string;
  invoiceNumber: string;
  patientName: string;
  invoice?: InvoiceRecord;
}

/**
 * One page of a list, or of what belongs in it to an invoice that somebody looked up: a server that knows no such filter
 * sends others too, and some name neither invoice nor patient.
 */
export async function pageOfInvoice<Row extends AboutInvoice>(
  list: (query: ReadQuery, signal?: AbortSignal) => Promise<Page<Row>>,
  invoice: InvoiceRecord | null,
  { page, limit, ...query }: ReadQuery & { page: number; limit: number },
  signal?: AbortSignal,
): Promise<Page<Row>> {
  if (!invoice) return list({ ...query, page, limit }, signal);
  const found = await pageWhere(
    (at, many) => list({ ...query, invoiceId: invoice.id, page: at, limit: many }, signal),
    { page, limit },
    ({ invoiceId }) => !invoiceId || invoiceId === invoice.id,
  );
  const rows = found.rows.map(row => ({
    ...row,
    invoice: row.invoice ?? invoice,
    invoiceNumber: row.invoiceNumber || invoice.invoiceNumber,
    patientName: row.patientName || invoice.patientName,
  }));
  return { ...found, rows };
}

/**
 * What is still owed, in whole cents; below zero, what is to be given back. Nobody is asked twice where a server sends
 * no balance.
 */
export const balanceOf = ({
  balanceAmount,
  totalAmount,
  paidAmount,
  writtenOffAmount,
}: InvoiceRecord): number =>
  balanceAmount === undefined
    ? minusMoney(totalAmount, paidAmount, writtenOffAmount)
    : roundMoney(balanceAmount);
