/*
 * Gives credit notes and write-offs one shape and one service, though the server names their
 * fields differently. Whoever calls adjustmentsAt supplies the routes, the write rules and the
 * name of the list; the reads then run their answers through adjustmentOf or summaryOf, and the
 * three decisions are sent as online writes. Those writes hand back the server's answer unread, so
 * a caller who needs the new state has to read the list again.
 */
import type { GetOptions } from '#core/http/apiClient';
import {
  asNumber,
  asText,
  expectRecord,
  type Fields,
  firstOf,
  idOf,
  isRecord,
  listOf,
  type Page,
} from '#core/kit/answers';
import type { WriteRules } from '#core/kit/routeCalls';
import type { ReadQuery } from '#core/session/facilityReads';
import { billing, billingPage } from './billingCalls';
import type { BillingRoute } from './billingRoutes';
import { type InvoiceRecord, invoiceOf, lineMark } from './invoiceRecord';

/** Counts and sums of credit notes or write-offs by their state. */
export type AdjustmentSummary = Record<
  'pending_approval' | 'approved' | 'applied' | 'rejected',
  { count: number; amount: number }
>;

/** Money that is taken off an invoice: raised, decided by somebody else, then applied. */
export interface Adjustment {
  id: string;
  /** As the server numbered it. */
  number: string;
  invoiceId: string;
  invoiceNumber: string;
  /**
   * Present only when the server embedded the invoice in the record; otherwise the id and number
   * beside it are all there is.
   */
  invoice?: InvoiceRecord;
  patientName: string;
  reason: string;
  reasonDetail: string;
  /** What a credit note takes back. */
  lines: { mark: string; description: string; amount: number }[];
  /**
   * The whole sum, 0 when the server sent none that can be read as a number.
   */
  amount: number;
  /**
   * In lower case, whatever case the server used.
   */
  status: string;
  /** What whoever decided has written, such as why it was rejected. */
  decisionNotes: string;
  /** This very person raised it, and the server lets nobody decide on their own. */
  needsOther: boolean;
  appliedAt: string;
}

export interface AdjustmentsService {
  list: (query?: ReadQuery, signal?: AbortSignal, options?: GetOptions) => Promise<Page<Adjustment>>;
  summary: (signal?: AbortSignal) => Promise<AdjustmentSummary>;
  approve: (id: string, notes: string) => Promise<unknown>;
  reject: (id: string, notes: string) => Promise<unknown>;
  apply: (id: string) => Promise<unknown>;
}

/**
 * Finds how the invoice marks the line that a credit refers to. Without an invoice, or when the
 * line is not on it, the mark is empty; the -1 stands for both cases.
 */
function markIn(invoice: InvoiceRecord | undefined, lineId: unknown): string {
  const at = invoice?.lineItems.findIndex(({ id }) => id === lineId) ?? -1;
  return invoice && at >= 0 ? lineMark(invoice.lineItems, at) : '';
}

/**
 * Each value lists the field names of both kinds, so one reader does for either. For the invoice
 * number and the patient's name the embedded invoice is asked before the record itself.
 */
function adjustmentOf(record: Fields): Adjustment {
  const embedded = [record.originalInvoice, record.invoice].find(isRecord);
  const invoice = embedded && invoiceOf(embedded);
  return {
    id: idOf(record),
    number: asText(firstOf(record.creditNoteNumber, record.writeOffNumber)),
    invoiceId: asText(firstOf(record.originalInvoiceId, record.invoiceId, invoice?.id)),
    invoiceNumber: asText(
      firstOf(invoice?.invoiceNumber, record.originalInvoiceNumber, record.invoiceNumber),
    ),
    invoice,
    patientName: asText(firstOf(invoice?.patientName, record.patientName)),
    reason: asText(record.reason),
    reasonDetail: asText(record.reasonDetail),
    lines: listOf(record.lineItems).map(line => ({
      mark: markIn(invoice, line.originalLineItemId),
      description: asText(line.description),
      amount: asNumber(line.creditAmount) ?? 0,
    })),
    amount: asNumber(firstOf(record.totalCreditAmount, record.totalAmount, record.amount)) ?? 0,
    status: asText(record.status).toLowerCase(),
    decisionNotes: asText(record.decisionNotes),
    needsOther: record.needsOther === true,
    appliedAt: asText(record.appliedAt),
  };
}

/**
 * A state that the server leaves out counts as 0 items and 0 money, so callers find all four
 * states without checking.
 */
function summaryOf(answer: unknown): AdjustmentSummary {
  const { byStatus } = expectRecord(answer);
  const states = isRecord(byStatus) ? byStatus : {};
  const of = (status: string) => {
    const entry = isRecord(states[status]) ? states[status] : {};
    return { count: asNumber(entry.count) ?? 0, amount: asNumber(entry.amount) ?? 0 };
  };
  return {
    pending_approval: of('pending_approval'),
    approved: of('approved'),
    applied: of('applied'),
    rejected: of('rejected'),
  };
}

/**
 * Both kinds must offer all five routes, since the service is built from them without a fallback.
 */
interface AdjustmentRoutes {
  list: BillingRoute;
  summary: BillingRoute;
  approve: BillingRoute;
  reject: BillingRoute;
  apply: BillingRoute;
}

/** Credit notes and write-offs go the same way, each at addresses of its own. */
export const adjustmentsAt = (
  routes: AdjustmentRoutes,
  changed: WriteRules,
  name: string,
): AdjustmentsService => ({
  list: billingPage(routes.list, adjustmentOf, name),
  // The empty list and object mean no ids in the address and no query: the sums are not narrowed
  // down here.
  summary: async signal => summaryOf(await billing.read(routes.summary, [], {}, signal)),
  approve: (id, notes) => billing.online(routes.approve, [id], { notes }, changed),
  reject: (id, notes) => billing.online(routes.reject, [id], { notes }, changed),
  // Unlike the two decisions, this sends no notes.
  apply: id => billing.online(routes.apply, [id], {}, changed),
});
