import { toCents as cents, fromCents as money, sumMoney as sum } from '#core/kit/cents';

export { cents, money, sum };

/** The states of an invoice of which something is still to be paid. */
export const OWED = ['pending', 'overdue', 'unpaid', 'partially_paid', 'partially_written_off', 'on_plan'];

export interface Line {
  id: string;
  category: string;
  description: string;
  quantity: number;
  unitPrice: number;
  netAmount: number;
  serviceDate: string;
  [more: string]: unknown;
}

const WITHOUT_CENTS = 'VUV UGX RWF XOF XAF JPY KRW VND'.split(' ');

/** Discount and tax both count on the subtotal, in whole coins: nobody can pay a quarter of a vatu. */
export function reckon(
  lines: readonly Pick<Line, 'netAmount'>[],
  discountPercentage = 0,
  taxPercentage = 0,
  currency?: string,
) {
  const coin = WITHOUT_CENTS.includes(currency ?? '') ? 100 : 1;
  const part = (of: number, share: number) => Math.round((of * share) / 100 / coin) * coin;
  const subtotal = cents(sum(lines.map(line => line.netAmount)));
  const discount = part(subtotal, discountPercentage);
  const tax = part(subtotal, taxPercentage);
  return {
    subtotal: money(subtotal),
    discountPercentage,
    discountAmount: money(discount),
    taxPercentage,
    taxAmount: money(tax),
    totalAmount: money(subtotal - discount + tax),
  };
}

/** Shares of a sum without a rest: the last one takes what rounding leaves. */
export function split(amount: number, parts: number): number[] {
  const all = cents(amount);
  const each = Math.floor(all / parts);
  return Array.from({ length: parts }, (_, at) => money(at === parts - 1 ? all - each * (parts - 1) : each));
}
