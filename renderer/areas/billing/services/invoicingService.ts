import type { DecidedOn } from '#core/http/decisions';
import { serverNow } from '#core/http/serverTime';
import { readAllPages } from '#core/kit/allPages';
import {
  asText,
  expectList,
  expectRecord,
  type Fields,
  firstOf,
  isRecord,
  type Page,
  writtenRecord,
} from '#core/kit/answers';
import type { ReadQuery } from '#core/session/facilityReads';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { billing } from './billingCalls';
import type { BillingRoute } from './billingRoutes';
import { sendChargesFirst } from './chargesService';
import { type InvoiceRecord, invoiceOf, laidOver } from './invoiceRecord';
import type { ExternalInvoicePolicy } from './invoiceStates';
import { localInvoiceNumber } from './localInvoiceNumber';
import { agingOf, dashboardStatsOf, payerMixOf, revenueMonthsOf } from './revenueAnswers';

export type { InvoiceLineItem, InvoiceRecord } from './invoiceRecord';
export type { ExternalInvoicePolicy } from './invoiceStates';

/** An invoice as it is sent. What is left out stays as it is; `null` clears it. */
export type InvoiceBody = Fields;

/** The sums of an invoice as the screen showed them. */
type KnownInvoice = Pick<InvoiceRecord, 'balanceAmount' | 'paidAmount'>;

export interface InvoicePayment {
  /** Above zero, with two decimals. */
  amount: number;
  /** A code of `PAYMENT_METHODS`. */
  method: string;
}

const INVOICES = { collection: 'invoices' };

const invoiceIn = (answer: unknown): InvoiceRecord => invoiceOf(writtenRecord(answer, 'invoice'));

/** `fits` tells which of those that wait on this device belong into the list; without it, it is the server's alone. */
const invoicesAt =
  (route: BillingRoute) =>
  async (
    query?: ReadQuery,
    signal?: AbortSignal,
    fits?: (invoice: InvoiceRecord) => boolean,
  ): Promise<Page<InvoiceRecord>> => {
    const waiting = fits && { ...INVOICES, fits: (record: Fields) => fits(invoiceOf(record)) };
    const answer = await billing.read(route, [], query, signal, waiting);
    const here = filterByFacility<Fields>(expectList(answer, 'invoices'), getFacilityId());
    return { rows: here.map(invoiceOf), total: pageTotal(answer) };
  };

/** How many there are in all; some servers tell only the number of pages. */
function pageTotal(answer: unknown): number | undefined {
  const data = isRecord(answer) && isRecord(answer.data) ? answer.data : {};
  const places = isRecord(answer)
    ? [answer.meta, answer.pagination, answer, data.meta, data.pagination, data]
    : [];
  const found = places.filter(isRecord).find(place => Number(place.total) >= 0 && place.total !== null);
  return found && Number(found.total);
}

/** What stood on the invoice as money was taken or given back: a colleague may have done the same meanwhile. */
const decidedAt = (id: string, invoice?: KnownInvoice, state?: string): DecidedOn | undefined =>
  invoice && {
    read: billing.addressOf('invoice', [id]),
    facts: {
      'still owed': [invoice.balanceAmount, 'balanceAmount', 'balance'],
      paid: [invoice.paidAmount, 'paidAmount'],
      ...(state && { state: [state, 'status'] }),
    },
  };

/** A payment is no invoice: it is filed under its own name, and the lists of invoices look again. */
const PAYMENTS = { collection: 'payments', changes: ['invoices'] };
const CLAIMS = { collection: 'invoice-claims', changes: ['invoices'] };

/** The invoices of the facility. The server numbers them, reckons their sums and decides every state. */
export const invoicingService = {
  getAll: invoicesAt('invoices'),
  /** `tab` is a state, or "refund_due". */
  getFiltered: invoicesAt('filteredInvoices'),
  getInactive: invoicesAt('inactiveInvoices'),
  async getById(id: string, signal?: AbortSignal): Promise<InvoiceRecord> {
    const answer = await billing.read('invoice', [id], { facilityId: undefined }, signal);
    return invoiceOf(expectRecord(answer, 'invoice'));
  },
  /** An invoice of a list as it is now. */
  readAgain: async (row: InvoiceRecord, signal?: AbortSignal): Promise<InvoiceRecord> =>
    row._isLocal ? row : laidOver(row, await invoicingService.getById(row.id, signal)),
  /** Every invoice of the facility; fails rather than leave any out. */
  async listAllInvoicePages(signal?: AbortSignal): Promise<InvoiceRecord[]> {
    const { rows, complete } = await readAllPages<Fields>(
      (page, limit) => billing.readNow('invoices', [], { page, limit }, signal),
      { keys: ['invoices'], limit: 1000, maxPages: 1000 },
    );
    if (!complete) throw new Error('The server did not send all invoices.');
    return filterByFacility<Fields>(rows, getFacilityId()).map(invoiceOf);
  },

  /** What the next invoice will probably be called: the server numbers it when it is saved. */
  async getNextNumber(query?: ReadQuery, signal?: AbortSignal): Promise<string> {
    const answer = await billing.readNow('getNextNumber', [], query, signal);
    const inner = isRecord(answer) ? (answer.data ?? answer) : answer;
    return isRecord(inner)
      ? asText(firstOf(inner.nextNumber, inner.invoiceNumber, inner.number))
      : asText(inner);
  },
  previewInvoice: async (body: InvoiceBody): Promise<Fields> =>
    expectRecord(await billing.online('previewInvoice', [], body)),
  /** Without a connection it waits, and lists show it with `shows` and a number of this device: the server gives its own. */
  create: async (body: InvoiceBody, shows?: Fields): Promise<InvoiceRecord> =>
    invoiceIn(
      await billing.write('createInvoice', [], body, {
        ...INVOICES,
        localOnlyFields: {
          status: 'pending',
          createdAt: new Date(serverNow()).toISOString(),
          invoiceNumber: localInvoiceNumber(),
          ...shows,
        },
      }),
    ),
  update: (id: string, body: InvoiceBody): Promise<unknown> =>
    billing.online('updateInvoice', [id], body, { ...INVOICES, itemId: id }),
  /** Its charges go back to the accounts of the visits. */
  delete: (id: string): Promise<unknown> =>
    billing.online('deleteInvoice', [id], undefined, { ...INVOICES, itemId: id, changes: ['charge-items'] }),

  /** Bills all that was charged to a visit or stay. */
  async consolidateEncounter(encounterId: string): Promise<InvoiceRecord> {
    await sendChargesFirst(encounterId);
    const rules = { ...INVOICES, changes: ['charge-items'] };
    return invoiceIn(await billing.online('consolidateEncounter', [encounterId], {}, rules));
  },
  /** Answers the invoice as it is after the payment. */
  recordPayment: (id: string, payment: InvoicePayment, known?: KnownInvoice): Promise<unknown> =>
    billing.online('recordPayment', [id], payment, { ...PAYMENTS, decidedOn: decidedAt(id, known) }),
  refund: (
    id: string,
    refund: { amount: number; reason: string },
    known?: KnownInvoice & { status: string },
  ): Promise<unknown> =>
    billing.online('refundInvoice', [id], refund, {
      ...PAYMENTS,
      decidedOn: decidedAt(id, known, known?.status),
    }),
  createPayment: (payment: Fields): Promise<unknown> =>
    billing.online('createPayment', [], payment, PAYMENTS),

  getDashboardStats: async (query?: ReadQuery, signal?: AbortSignal) =>
    dashboardStatsOf(await billing.read('getDashboardStats', [], query, signal)),
  getRevenueTrend: async (months = 6, signal?: AbortSignal) =>
    revenueMonthsOf(await billing.read('getRevenueTrend', [], { months }, signal)),
  /** Who paid what this month. */
  getPayerMix: async (signal?: AbortSignal) => payerMixOf(await billing.read('getPayerMix', [], {}, signal)),
  /** What is owed, by the time since it was due. */
  getArAging: async (
    { facilityId, asOf }: { facilityId?: string; asOf?: string } = {},
    signal?: AbortSignal,
  ) =>
    agingOf(
      await billing.read(
        'getArAging',
        [],
        { ...(facilityId && { facilityId }), ...(asOf && { asOf }) },
        signal,
      ),
    ),
  getItems: async (query?: ReadQuery, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(await billing.read('getItems', [], query, signal)),

  async getExternalInvoicePolicy(facilityId?: string, signal?: AbortSignal): Promise<ExternalInvoicePolicy> {
    const query = facilityId ? { facilityId } : undefined;
    const { lab, pharmacy } = expectRecord(await billing.read('getExternalInvoicePolicy', [], query, signal));
    const side = (value: unknown) => ({
      enabled: isRecord(value) && value.enabled === true,
      mode: isRecord(value) ? asText(value.mode) : '',
    });
    return { lab: side(lab), pharmacy: side(pharmacy) };
  },
  setExternalInvoicePolicy: (policy: ExternalInvoicePolicy): Promise<unknown> =>
    billing.online('setExternalInvoicePolicy', [], policy),

  updateClaimStatus: (id: string, body: { status: string } & Fields): Promise<unknown> =>
    billing.online('updateClaimStatus', [id], body, { ...CLAIMS, itemId: id }),
  approveClaim: (id: string): Promise<unknown> => billing.online('approveClaim', [id], {}, CLAIMS),
  rejectClaim: (id: string): Promise<unknown> => billing.online('rejectClaim', [id], {}, CLAIMS),
};
