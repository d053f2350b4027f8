/*
 * Spreads a debt over instalments with interest and books the money that comes in on them.
 * schedule only calculates and saves nothing; payPlan writes both the plan and its invoice, which
 * have to move together. Sums are worked out in whole cents and turned back into amounts at the
 * end.
 */
import { randomUUID } from 'node:crypto';
import { addDays, addMonths } from '#core/kit/dates';
import type { Call } from '#servers/kit/routes';
import type { Row } from '#servers/kit/table';
import { changeInvoice, type HeldInvoice } from './invoices';
import { cents, money, split, sum } from './money';

export interface Installment {
  id: string;
  installmentNumber: number;
  dueDate: string;
  amount: number;
  paidAmount: number;
  paidAt?: string;
  status: string;
}

export interface Plan {
  planNumber: string;
  invoiceId: string;
  patientId: string;
  patientName: string;
  frequency: string;
  status: string;
  principalAmount: number;
  interestRate: number;
  interestAmount: number;
  totalAmount: number;
  /**
   * Counts interest as well, but not what paidBefore holds.
   */
  paidAmount: number;
  /** What was paid on the invoice before it went on the plan. */
  paidBefore: number;
  installments: readonly Installment[];
  facilityId: string;
  [more: string]: unknown;
}

const DAYS: Record<string, number> = { weekly: 7, biweekly: 14 };
const MONTHS: Record<string, number> = { monthly: 1, quarterly: 3 };
export const FREQUENCIES = [...Object.keys(DAYS), ...Object.keys(MONTHS)];

/**
 * Counts from the start day each time, not from the instalment before, so an adjustment at the end
 * of a month is not carried on. An unknown frequency counts as monthly.
 */
const later = (day: string, frequency: string, times: number): string =>
  DAYS[frequency] ? addDays(day, DAYS[frequency] * times) : addMonths(day, (MONTHS[frequency] ?? 1) * times);

/** Simple interest for the time that the plan runs, in equal instalments. */
export function schedule(
  principal: number,
  rate: number,
  count: number,
  frequency: string,
  startDate: string,
) {
  // Six monthly instalments run for half a year: 1200 at 10 percent bears 60 of interest, and 1260
  // is split into six. The first is due on the start day itself.
  const years = DAYS[frequency] ? (DAYS[frequency] * count) / 365 : ((MONTHS[frequency] ?? 1) * count) / 12;
  const interest = money(Math.round((cents(principal) * rate * years) / 100));
  const total = sum([principal, interest]);
  const installments = split(total, count).map(
    (amount, at): Installment => ({
      id: randomUUID(),
      installmentNumber: at + 1,
      dueDate: later(startDate, frequency, at),
      amount,
      paidAmount: 0,
      status: 'pending',
    }),
  );
  return {
    principalAmount: principal,
    interestRate: interest > 0 ? rate : 0,
    interestAmount: interest,
    totalAmount: total,
    installments,
  };
}

/** Puts money on one instalment; what is more than it asks goes on to the next ones. */
export function payPlan(
  call: Call,
  plan: Plan & Row,
  invoice: HeldInvoice,
  amount: number,
  { installmentId, paidAt = new Date().toISOString() }: { installmentId?: string; paidAt?: string } = {},
): Plan & Row {
  let left = cents(amount);
  const first = plan.installments.find(each => each.id === installmentId);
  // The chosen instalment comes first, the others follow in plan order. Without an id, or with an
  // unknown one, plan order alone decides.
  const order = [first, ...plan.installments.filter(each => each !== first)].filter(
    each => each !== undefined,
  );
  const paid = new Map<string, Installment>();
  for (const each of order) {
    const part = Math.min(left, cents(each.amount) - cents(each.paidAmount));
    if (part <= 0) continue;
    left -= part;
    const paidAmount = money(cents(each.paidAmount) + part);
    const isWhole = cents(paidAmount) >= cents(each.amount);
    // An instalment paid in part keeps the status it had.
    const status = isWhole ? 'paid' : each.status;
    paid.set(each.id, { ...each, paidAmount, paidAt, status });
  }
  const installments = plan.installments.map(each => paid.get(each.id) ?? each);
  const paidAmount = sum([plan.paidAmount, amount]);
  const isOver = cents(paidAmount) >= cents(plan.totalAmount);
  // Of each payment the invoice gets its share; the rest is interest.
  const share = isOver
    ? sum([plan.principalAmount, cents(paidAmount) / 100 - plan.totalAmount])
    : money(Math.round((cents(paidAmount) * plan.principalAmount) / plan.totalAmount));
  // The share covers all payments on the plan so far, so it is set anew and not added, and
  // rounding does not pile up. With 1200 of principal in a total of 1260, a first 210 brings the
  // invoice 200. Once the plan is paid off, the invoice gets the full principal and whatever was
  // paid beyond the total.
  changeInvoice(call, invoice, { paidAmount: sum([plan.paidBefore, share]) });
  return call
    .table<Plan>('payment-plans')
    .update(plan._id, { installments, paidAmount, status: isOver ? 'completed' : plan.status });
}

export const activePlanOf = (call: Call, invoiceId: string) =>
  call
    .table<Plan>('payment-plans')
    .by('invoiceId', invoiceId)
    .find(plan => plan.status === 'active');
