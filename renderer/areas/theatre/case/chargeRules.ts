import type { ChargeCostItem, TheatreCharge } from '../services/theatreRecords';

/** An amount in whole cents, half a cent up: 0.375 is 0.38, however a computer holds it. */
const inCents = (amount: number): number => Math.round(amount * 100 + 1e-7);

export const lineTotal = ({ quantity, unitCost }: Pick<ChargeCostItem, 'quantity' | 'unitCost'>): number =>
  inCents(quantity * unitCost) / 100;

/** A line of the form keeps what is being typed: "" is no number yet. */
export type ChargeLine = Omit<ChargeCostItem, 'quantity' | 'unitCost'> & {
  quantity: number | '';
  unitCost: number | '';
};

/** Only other numbers give another total: one that was agreed on stays. */
export function changedLine(line: ChargeLine, changes: Partial<ChargeLine>): ChargeLine {
  const next = { ...line, ...changes };
  if (next.quantity === line.quantity && next.unitCost === line.unitCost) return next;
  const numbers = { quantity: Number(next.quantity), unitCost: Number(next.unitCost) };
  return { ...next, total: lineTotal(numbers) };
}

/** All lines with the base amount of the operation. */
export const chargeTotal = (items: readonly Pick<ChargeCostItem, 'total'>[], tariffAmount = 0): number =>
  (items.reduce((sum, { total }) => sum + inCents(total), 0) + inCents(tariffAmount)) / 100;

export const amountText = ({ currency }: TheatreCharge, amount = 0): string =>
  `${currency} ${amount.toFixed(2)}`;

export const NEW_ITEM: ChargeCostItem = {
  category: 'other',
  description: '',
  quantity: 1,
  unitCost: 0,
  total: 0,
};
