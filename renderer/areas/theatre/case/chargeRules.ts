import type { ChargeCostItem, TheatreCharge } from '../services/theatreRecords';

/** An amount in whole cents, half a cent up: 0.375 is 0.38, however a computer holds it. */
const inCents = (amount: number): number => Math.round(amount * 100 + 1e-7);

export const lineTotal = ({ quantity, unitCost }: Pick<ChargeCostItem, 'quantity' | 'unitCost'>): number =>
  inCents(quantity * unitCost) / 100;

/** All lines with the base amount of the operation. */
export const chargeTotal = (
  items: readonly Pick<ChargeCostItem, 'quantity' | 'unitCost'>[],
  tariffAmount = 0,
): number => (items.reduce((sum, item) => sum + inCents(lineTotal(item)), 0) + inCents(tariffAmount)) / 100;

export const amountText = ({ currency }: TheatreCharge, amount = 0): string =>
  `${currency} ${amount.toFixed(2)}`;

export const NEW_ITEM: ChargeCostItem = {
  category: 'other',
  description: '',
  quantity: 1,
  unitCost: 0,
  total: 0,
};
