/*
 * Reads payment plans, their summary and the interest policy, and sends changes to them. Reads
 * pass through `billing.read`, and the mappers here then give every field a value of its type, so
 * that screens needn't check the answers. Changes pass through `billing.online` and return the raw
 * answer; those that touch plans share `PLANS`. The preview stands between the two: it is sent
 * like a change, but its answer is mapped like a read.
 */
import type { GetOptions } from '#core/http/apiClient';
import {
  asNumber,
  asText,
  expectList,
  expectRecord,
  type Fields,
  firstOf,
  idOf,
  isRecord,
  type Page,
  recordsIn,
  totalOf,
} from '#core/kit/answers';
import type { ReadQuery } from '#core/session/facilityReads';
import { getFacilityScope } from '#core/session/requestScope';
import { billing } from './billingCalls';
import { type InvoiceRecord, invoiceOf } from './invoiceRecord';

export interface PlanInstallment {
  id: string;
  installmentNumber: number;
  dueDate: string;
  amount: number;
  paidAmount: number;
  paidAt: string;
  status: string;
}

/** An invoice that is paid in parts. */
export interface PaymentPlan {
  id: string;
  planNumber: string;
  invoiceId: string;
  invoiceNumber: string;
  /**
   * Present only where the server sends the invoice as a record within the plan; `invoiceId` may
   * be there without it.
   */
  invoice?: InvoiceRecord;
  patientName: string;
  frequency: string;
  status: string;
  principalAmount: number;
  interestRate: number;
  interestAmount: number;
  totalAmount: number;
  paidAmount: number;
  notes: string;
  installments: PlanInstallment[];
}

export interface PlanPreview {
  schedule: Pick<PlanInstallment, 'installmentNumber' | 'dueDate' | 'amount'>[];
  installmentCount: number;
  perInstallment: number;
  principalAmount: number;
  interestRate: number;
  interestAmount: number;
  totalAmount: number;
}

export interface PaymentPlanSummary {
  activeCount: number;
  activeOutstanding: number;
  collectedTotal: number;
  overdueCount: number;
  overdueOutstanding: number;
}

/** In per cent a year; `rate` is missing where plans cost nothing. */
export interface InterestPolicy {
  enabled: boolean;
  rate?: number;
}

export interface PlanTerms {
  invoiceId: string;
  installmentCount: number;
  frequency: string;
  /** "YYYY-MM-DD". */
  startDate: string;
}

/**
 * For sums that are shown or added up: what is no number counts as 0. Where a missing figure must
 * stay recognisable, `asNumber` is used directly.
 */
const amount = (value: unknown) => asNumber(value) ?? 0;

const installmentOf = (record: Fields): PlanInstallment => ({
  id: idOf(record),
  installmentNumber: amount(record.installmentNumber),
  dueDate: asText(record.dueDate),
  amount: amount(record.amount),
  paidAmount: amount(record.paidAmount),
  paidAt: asText(record.paidAt),
  status: asText(record.status).toLowerCase(),
});

/**
 * Where the invoice comes along, its own number and patient name are asked before those that the
 * plan carries. The status is put in lower case, so comparisons must use lower case too.
 */
function planOf(record: Fields): PaymentPlan {
  const invoice = isRecord(record.invoice) ? invoiceOf(record.invoice) : undefined;
  return {
    id: idOf(record),
    planNumber: asText(record.planNumber),
    invoiceId: asText(firstOf(record.invoiceId, record.originalInvoiceId)),
    invoiceNumber: asText(firstOf(invoice?.invoiceNumber, record.invoiceNumber)),
    invoice,
    patientName: asText(firstOf(invoice?.patientName, record.patientName)),
    frequency: asText(record.frequency),
    status: asText(record.status).toLowerCase(),
    principalAmount: amount(record.principalAmount),
    interestRate: amount(record.interestRate),
    interestAmount: amount(record.interestAmount),
    totalAmount: amount(record.totalAmount),
    paidAmount: amount(record.paidAmount),
    notes: asText(record.notes),
    installments: recordsIn(record.installments).map(installmentOf),
  };
}

function previewOf(record: Fields): PlanPreview {
  // The rows are full instalments at run time, with an empty `paidAt` and the like; the type of
  // `schedule` shows only the three fields that mean something before a plan exists.
  const schedule = recordsIn(record.schedule).map(installmentOf);
  // Count and rate per instalment fall back on the schedule: three rows of 50 without either
  // figure give 3 and 50. With no rows either, both are 0. A 0 that the server sends is kept.
  return {
    schedule,
    installmentCount: asNumber(record.installmentCount) ?? schedule.length,
    perInstallment: asNumber(record.perInstallment) ?? schedule[0]?.amount ?? 0,
    principalAmount: amount(record.principalAmount),
    interestRate: amount(record.interestRate),
    interestAmount: amount(record.interestAmount),
    totalAmount: amount(record.totalAmount),
  };
}

/**
 * Shared by creating, paying and cancelling. Each of these names the invoices as changed besides
 * the plans, since a plan settles an invoice.
 */
const PLANS = { collection: 'payment-plans', changes: ['invoices'] };

/** Settling an invoice in instalments. Interest, amounts and due days are the server's. */
export const paymentPlansService = {
  /** Those of one invoice with `invoiceId`; some servers then answer the one plan itself. */
  async listPaymentPlans(
    query?: ReadQuery,
    signal?: AbortSignal,
    options?: GetOptions,
  ): Promise<Page<PaymentPlan>> {
    const answer = await billing.read('listPaymentPlans', [], query, signal, options);
    const inner = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
    // An id on the unwrapped answer itself marks a single plan, which becomes a page of one row.
    // This has to be asked before the answer is taken for a list.
    if (isRecord(inner) && idOf(inner)) return { rows: [planOf(inner)], total: 1 };
    return { rows: expectList(answer, 'plans').map(planOf), total: totalOf(answer) };
  },
  getPaymentPlan: async (id: string, signal?: AbortSignal): Promise<PaymentPlan> =>
    planOf(expectRecord(await billing.read('getPaymentPlan', [id], {}, signal), 'plan')),
  async getPaymentPlanSummary(signal?: AbortSignal): Promise<PaymentPlanSummary> {
    const summary = expectRecord(await billing.read('getPaymentPlanSummary', [], {}, signal));
    // The number of active plans lies deeper than the other figures, at `byStatus.active.count`;
    // where a step on the way is missing, it is 0.
    const states = isRecord(summary.byStatus) ? summary.byStatus : {};
    return {
      activeCount: isRecord(states.active) ? amount(states.active.count) : 0,
      activeOutstanding: amount(summary.activeOutstanding),
      collectedTotal: amount(summary.collectedTotal),
      overdueCount: amount(summary.overdueCount),
      overdueOutstanding: amount(summary.overdueOutstanding),
    };
  },
  listActivePlanInvoiceIds: async (signal?: AbortSignal): Promise<string[]> =>
    expectList<unknown>(await billing.read('listActivePlanInvoiceIds', [], {}, signal)).map(idOf),

  /** What a plan would look like; nothing is stored. */
  previewPaymentPlan: async (terms: PlanTerms, signal?: AbortSignal): Promise<PlanPreview> => {
    // The preview has a collection name of its own, which keeps it apart from the stored plans,
    // and it names no invoices as changed.
    const answer = await billing.online('previewPaymentPlan', [], terms, {
      collection: 'payment-plan-previews',
      operation: 'update',
    });
    // The signal isn't handed to the call, so an abort doesn't stop the request. It is checked
    // here instead: the promise then rejects, and an outdated preview doesn't reach the screen.
    signal?.throwIfAborted();
    return previewOf(expectRecord(answer));
  },
  createPaymentPlan: (terms: PlanTerms & { notes?: string }): Promise<unknown> =>
    billing.online('createPaymentPlan', [], terms, PLANS),
  // With `known`, the payment carries what it was decided on: the address of the plan, and one
  // fact made of the value seen and the path to it. For instalment 2 with the id "a7" and 30 paid,
  // the fact "paid on instalment 2" holds 30 and "installments.a7.paidAmount". Without `known`, no
  // such fact is sent.
  recordInstallmentPayment: async (
    planId: string,
    installmentId: string,
    payment: { paymentMethod: string; amount: number; paymentDate: string; notes?: string },
    /** The instalment as the screen showed it: a colleague may have taken the money for it since. */
    known?: PlanInstallment,
  ): Promise<unknown> =>
    billing.online('recordInstallmentPayment', [planId, installmentId], payment, {
      ...PLANS,
      decidedOn: known && {
        read: billing.addressOf('getPaymentPlan', [planId]),
        facts: {
          [`paid on instalment ${known.installmentNumber}`]: [
            known.paidAmount,
            `installments.${installmentId}.paidAmount`,
          ],
        },
      },
    }),
  cancelPaymentPlan: (id: string): Promise<unknown> => billing.online('cancelPaymentPlan', [id], {}, PLANS),

  async getInterestPolicy(signal?: AbortSignal): Promise<InterestPolicy> {
    const { enabled, rate } = expectRecord(await billing.read('getInterestPolicy', [], {}, signal));
    // Only a literal true switches interest on. The rate stays undefined when it is no number, so
    // that "no rate" differs from a rate of 0.
    return { enabled: enabled === true, rate: asNumber(rate) };
  },
  // The rate is sent only while interest is enabled: a policy of false with a rate of 5 goes out
  // without the 5.
  saveInterestPolicy: (policy: InterestPolicy): Promise<unknown> =>
    billing.online('saveInterestPolicy', [], {
      ...getFacilityScope(),
      enabled: policy.enabled,
      ...(policy.enabled && { rate: policy.rate }),
    }),
};
