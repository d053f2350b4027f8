import { asNumber, asText, type Fields, firstOf, listOf, recordOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { pharmacyErrorCode } from '../services/pharmacyErrors';

/** An empty field pays everything; more than is due is money to give back, and no part payment. */
export function partPayment(amount: unknown, balance: number): number | undefined {
  const given = asNumber(amount);
  return given !== undefined && given < balance ? given : undefined;
}

const timeOf = (payment: Fields) => asText(firstOf(payment.paidAt, payment.date, payment.createdAt));

/**
 * What the server has taken: a payment in full is whatever is due by then, less after a colleague's payment and more
 * after another tax or discount.
 */
export function recordedBy(answer: unknown, paying: number): number {
  const payments = listOf(recordOf(answer)?.payments);
  const last = payments.sort((a, b) => timeOf(a).localeCompare(timeOf(b))).at(-1);
  return asNumber(last?.amount) ?? paying;
}

export function amountProblem(amount: unknown): string | undefined {
  if (amount === '' || amount === null || amount === undefined) return undefined;
  return (asNumber(amount) ?? 0) > 0 ? undefined : 'Invalid payment amount.';
}

const PAYMENT: Readonly<Record<string, string>> = {
  ALREADY_PAID: 'This invoice is already paid.',
  AMOUNT_EXCEEDS_BALANCE: 'Amount exceeds outstanding balance.',
  INVALID_AMOUNT: 'Invalid payment amount.',
};
const REFUND: Readonly<Record<string, string>> = {
  NOT_PAID: 'Only paid or partially paid invoices can be refunded.',
  ALREADY_REFUNDED: 'This invoice has already been refunded.',
};

const inWords =
  (table: Readonly<Record<string, string>>, said: readonly [RegExp, string], failed: string) =>
  (error: unknown): string => {
    const code = pharmacyErrorCode(error);
    if (Object.hasOwn(table, code)) return table[code]!;
    const text = asText(apiErrorMessage(error, ''));
    return said[0].test(text) ? table[said[1]]! : failed;
  };

export const paymentProblem = inWords(
  PAYMENT,
  [/already paid/i, 'ALREADY_PAID'],
  'Failed to record payment. Please try again.',
);
export const refundProblem = inWords(
  REFUND,
  [/already been refunded/i, 'ALREADY_REFUNDED'],
  'Failed to process refund. Please try again.',
);
