/** Whole cents of an amount. */
export const cents = (amount: unknown): number => Math.round(Number(amount ?? 0) * 100 + 1e-7) || 0;
export const money = (inCents: number): number => inCents / 100;
export const sum = (amounts: readonly unknown[]): number =>
  money(amounts.reduce<number>((total, amount) => total + cents(amount), 0));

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

/** Discount and tax both count on the subtotal. */
export function reckon(lines: readonly Line[], discountPercentage = 0, taxPercentage = 0) {
  const subtotal = cents(sum(lines.map(line => line.netAmount)));
  const discount = Math.round((subtotal * discountPercentage) / 100);
  const tax = Math.round((subtotal * taxPercentage) / 100);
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
