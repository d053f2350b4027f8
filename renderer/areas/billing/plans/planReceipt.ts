/*
 * Turns a plan and the payment just made on it into receipt content and sends that to the printer
 * helper. Balance, next due date and paid count are all read from the plan, so a plan fetched
 * before the payment would print outdated figures.
 */
import { formatMoney } from '#core/display/money';
import type { PaymentPlan } from '../services/paymentPlansService';
import { printReceipt, receiptBody, thanksLine } from '../shared/printReceipt';
import { nextInstallment, owedOn, paidInstallments, planDay, remainingOf } from './planRules';
import type { InstallmentPayment } from './RecordInstallmentPaymentModal';

/** `plan` is as it stands after the payment. */
function installmentReceipt(plan: PaymentPlan, payment: InstallmentPayment): string {
  // Counts all instalments whatever their status, so the third of twelve prints as "Installment 3
  // of 12".
  const count = plan.installments.length;
  // Undefined once no instalment is pending or overdue; the "Next Installment Due" row is then
  // left out.
  const next = nextInstallment(plan);
  return receiptBody({
    subtitle: 'Installment Payment Receipt',
    rows: [
      ['Plan Number', plan.planNumber],
      ['Original Invoice', plan.invoiceNumber],
      ['Patient', plan.patientName],
      ['Payment', `Installment ${payment.installmentNumber} of ${count}`],
      ['Date', planDay(payment.paymentDate)],
    ],
    total: ['Amount Paid', payment.amount],
    after: [
      ['Remaining Balance', formatMoney(remainingOf(plan))],
      ...(next
        ? ([['Next Installment Due', `${planDay(next.dueDate)} — ${formatMoney(owedOn(next))}`]] as const)
        : []),
    ],
    footer: [`Installments Paid: ${paidInstallments(plan)} of ${count}`, thanksLine()],
  });
}

export const printInstallmentReceipt = (plan: PaymentPlan, payment: InstallmentPayment): Promise<boolean> =>
  printReceipt('Payment Receipt', installmentReceipt(plan, payment));
