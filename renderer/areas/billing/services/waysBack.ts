import { fromCents, toCents } from '#core/kit/cents';

/** Money that came in, or below zero went out, by the code of its method. */
export interface PaidPart {
  method: string;
  amount: number;
}

/**
 * The ways in which an amount goes back: those in which it came, the newest first, or a drawer would hold less than it
 * should. What an insurer has paid goes back last: who stands at the counter gets their own. `paid` begins with the
 * newest; what nobody knows the way of goes back by `otherwise`.
 */
export function waysBack(paid: readonly PaidPart[], amount: number, otherwise = 'cash'): PaidPart[] {
  const came = new Map<string, number>();
  for (const { method, amount } of paid) came.set(method, (came.get(method) ?? 0) + toCents(amount));
  const ways = [...came].sort(([a], [b]) => Number(a === 'insurance') - Number(b === 'insurance'));
  let left = toCents(amount);
  const back: PaidPart[] = [];
  for (const [method, cents] of [...ways, [otherwise, Number.MAX_SAFE_INTEGER] as const]) {
    const part = Math.min(left, Math.max(0, cents));
    left -= part;
    const known = back.find(each => each.method === method);
    if (known) known.amount = fromCents(toCents(known.amount) + part);
    else if (part > 0) back.push({ method, amount: fromCents(part) });
  }
  return back;
}
