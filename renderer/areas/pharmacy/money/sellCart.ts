import { isRefusal } from '#core/http/ApiError';
import type { Fields } from '#core/kit/answers';
import { createUuid } from '#core/offline/uuid';
import type { Checkout } from '../services/pharmacyMoneyCalls';
import { pharmacyService } from '../services/pharmacyService';
import { cartOf, type SaleLine } from './saleRules';

/** A checkout that nobody has answered. */
export interface SentCheckout {
  key: string;
  checkout: Checkout;
  content: string;
}

const readLines = async (patientId: string) => cartOf(await pharmacyService.getCart(patientId)).lines;

/**
 * Sells what lies in a patient's cart, once. Selling empties the cart, so an empty one tells what became of a checkout
 * without an answer; another content is another sale, though patient and payment are the same.
 */
export async function sellCart(
  checkout: Checkout,
  settle: (lines: readonly SaleLine[]) => Promise<void>,
  sent: { current?: SentCheckout },
): Promise<Fields & { invoiceGenerated?: boolean }> {
  // Prices and quantities as the server has them now.
  const lines = await readLines(checkout.patientId);
  const send = async (attempt: SentCheckout) => {
    sent.current = attempt;
    try {
      const sale = await pharmacyService.billingCheckout(attempt.checkout, { idempotencyKey: attempt.key });
      sent.current = undefined;
      return sale;
    } catch (error) {
      if (isRefusal(error)) sent.current = undefined;
      throw error;
    }
  };
  if (lines.length === 0) {
    if (sent.current) return send(sent.current);
    throw new Error('Cart is empty.');
  }
  await settle(lines);
  const content = JSON.stringify([checkout, lines.map(({ id, qty }) => [id, qty])]);
  const key = sent.current?.content === content ? sent.current.key : createUuid();
  const attempt = { key, checkout, content };
  try {
    return await send(attempt);
  } catch (error) {
    const left = sent.current && (await readLines(checkout.patientId).catch(() => undefined));
    if (left?.length !== 0) throw error;
    return send(attempt);
  }
}
