import { formatMoney } from '#core/display/money';
import { timeNow } from '#core/kit/dates';
import { askPerson } from '#ui/dialogs/usePrompt';
import type { AdvanceDeposit } from '../services/depositsService';
import { printReceipt, receiptBody, receiptDate, thanksLine } from '../shared/printReceipt';
import { DEPOSIT_PAYMENT_METHODS } from '../vocabulary';

export const printDepositReceipt = (deposit: AdvanceDeposit): Promise<boolean> =>
  printReceipt(
    'Deposit Receipt',
    receiptBody({
      subtitle: 'Advance Deposit Receipt',
      rows: [
        ['Receipt No.', deposit.depositNumber],
        ['Patient', deposit.patientName],
        ['Date', receiptDate(deposit.collectedAt || timeNow())],
        ['Payment Method', DEPOSIT_PAYMENT_METHODS.label(deposit.paymentMethod)],
      ],
      total: ['Amount Collected', deposit.amount],
      footer: ["This deposit will be applied against the patient's future invoice(s).", thanksLine()],
    }),
  );

/** Whoever leaves money gets a paper for it. */
export async function offerDepositReceipt(deposit: AdvanceDeposit): Promise<void> {
  const isWanted = await askPerson({
    title: 'Print receipt?',
    message: `${formatMoney(deposit.amount)} collected from ${deposit.patientName}.`,
    confirmLabel: 'Print Receipt',
    cancelLabel: 'Not now',
  });
  if (isWanted) await printDepositReceipt(deposit);
}
