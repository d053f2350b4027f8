import { counted } from '#core/display/counts';
import { formatMoney } from '#core/display/money';
import { minusMoney, sumMoney } from '#core/kit/cents';
import { dateOnly } from '#core/kit/dates';
import type { PaymentPlan, PlanInstallment, PlanPreview } from '../services/paymentPlansService';
import { receiptDate } from '../shared/printReceipt';

/** How a frequency is called in front of "installments", and the time that one of them is for. */
const FREQUENCY_WORDS: Record<string, [adjective: string, unit: string]> = {
  weekly: ['weekly', 'week'],
  biweekly: ['fortnightly', '2 weeks'],
  monthly: ['monthly', 'month'],
  quarterly: ['quarterly', 'quarter'],
};
export const frequencyWords = (code: string) => FREQUENCY_WORDS[code] ?? ['monthly', 'month'];

/** "05 Mar 2026", in the schedules and on the receipts alike. */
export const planDay = (value: string): string => receiptDate(dateOnly(value));

export const isPayable = ({ status }: PlanInstallment): boolean =>
  status === 'pending' || status === 'overdue';

export const nextInstallment = ({ installments }: PaymentPlan): PlanInstallment | undefined =>
  installments.find(isPayable);

export const paidInstallments = ({ installments }: PaymentPlan): number =>
  installments.filter(({ status }) => status === 'paid').length;

/** Of a plan that still runs. */
export const overdueInstallments = ({ status, installments }: PaymentPlan): number =>
  status === 'active' ? installments.filter(each => each.status === 'overdue').length : 0;

/** What should have been paid by now, in words; nothing where all is in time. */
export function overdueText(plan: PaymentPlan): string | undefined {
  const late = overdueInstallments(plan);
  const owed = sumMoney(plan.installments.filter(({ status }) => status === 'overdue').map(owedOn));
  return late > 0 ? `${counted(late, 'is', 'are')} overdue: ${formatMoney(owed)}` : undefined;
}

export const remainingOf = ({ totalAmount, paidAmount }: PaymentPlan): number =>
  Math.max(0, minusMoney(totalAmount, paidAmount));

export const progressOf = ({ totalAmount, paidAmount }: PaymentPlan): number =>
  totalAmount > 0 ? Math.min(100, Math.round((paidAmount / totalAmount) * 100)) : 0;

/** What is still asked for an instalment that was paid in part. */
export const owedOn = ({ amount, paidAmount }: PlanInstallment): number =>
  Math.max(0, minusMoney(amount, paidAmount));

type ScheduleRow = PlanPreview['schedule'][number];

/** A long schedule shows how it begins and how it ends. */
export function shortSchedule(schedule: readonly ScheduleRow[]): (ScheduleRow | 'gap')[] {
  return schedule.length <= 6 ? [...schedule] : [...schedule.slice(0, 3), 'gap', schedule.at(-1)!];
}
