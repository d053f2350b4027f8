import { inWords } from '#core/kit/words';
import type { Call } from '../../kit/routes';
import { invoicesOf, revenueOf } from '../billing/invoices';
import { cents, money } from '../billing/money';
import type { ReportDays } from './days';

/** What was paid in these days by what it was paid for; a part payment goes to all lines of its invoice alike. */
export function revenueMix(call: Call, { isIn }: Pick<ReportDays, 'isIn'>) {
  const lines = new Map<string, number>();
  const put = (category: string, amount: number) => lines.set(category, (lines.get(category) ?? 0) + amount);
  let total = 0;
  for (const payment of revenueOf(call)) {
    if (!isIn(payment.createdAt)) continue;
    const paid = cents(payment.amount);
    total += paid;
    const items = (payment.invoiceId && invoicesOf(call).get(payment.invoiceId)?.lineItems) || [];
    const whole = items.reduce((sum, { netAmount }) => sum + cents(netAmount), 0);
    let left = paid;
    for (const [at, { category, netAmount }] of items.entries()) {
      // Nothing is lost by rounding: the last line takes the rest.
      const part = at === items.length - 1 ? left : Math.round((paid * cents(netAmount)) / (whole || 1));
      put(String(category ?? 'other'), part);
      left -= part;
    }
    if (items.length === 0) put('other', paid);
  }
  const buckets = [...lines]
    .filter(([, amount]) => amount !== 0)
    .sort(([, a], [, b]) => b - a)
    .map(([category, amount]) => ({ serviceLine: inWords(category), amount: money(amount) }));
  return { total: money(total), buckets, items: buckets };
}
