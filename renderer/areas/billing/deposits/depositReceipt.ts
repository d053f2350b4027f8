import { timeNow } from '#core/kit/dates';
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
