import { stockAmount } from '#areas/catering/services/cateringWords';
import { roundMoney, timesMoney } from '#core/kit/cents';
import type { Call } from '#servers/kit/routes';
import type { Row } from '#servers/kit/table';
import { settingsOf } from './kitchen';

export interface StoredItem {
  name: string;
  unit: string;
  balance: number;
  reorderLevel: number | null;
  unitCost: number | null;
  supply: string;
  facilityId: string;
}
export interface StoredMovement {
  itemId: string;
  type: string;
  quantity: number;
  date: string;
  at: string;
  balanceAfter: number;
  reference?: string;
  reason?: string;
  status?: string;
  facilityId: string;
}
export interface StoredOrder {
  number: string;
  status: string;
  sentTo: string;
  items: {
    itemId: string;
    name: string;
    unit: string;
    quantity: number;
    received?: number;
    /** When the last of it was booked. */
    receivedAt?: string;
  }[];
  facilityId: string;
  [more: string]: unknown;
}

export const itemsOf = (call: Call) => call.table<StoredItem>('ehr:catering-stock');
export const movementsOf = (call: Call) => call.table<StoredMovement>('ehr:catering-movements');
export const ordersOf = (call: Call) => call.table<StoredOrder>('ehr:catering-requisitions');

export const itemsHere = (call: Call): (StoredItem & Row)[] =>
  itemsOf(call)
    .by('facilityId', call.facilityId)
    .sort((a, b) => a.name.localeCompare(b.name));
export const ordersHere = (call: Call): (StoredOrder & Row)[] =>
  ordersOf(call)
    .by('facilityId', call.facilityId)
    .sort((a, b) => String(b.createdAt).localeCompare(String(a.createdAt)));

/** What a movement adds to the stores; an adjustment that waits adds nothing yet. */
const addedBy = ({ type, quantity, status }: StoredMovement): number =>
  status === 'pending' ? 0 : type === 'issued' ? -quantity : quantity;

/**
 * An item's card: the day counts, and within it the order in which it was booked. What was booked later for an earlier day
 * changes the balances after it, and the last one is what is there.
 */
export function movementsFor(call: Call, itemId: string): (StoredMovement & Row)[] {
  const card = movementsOf(call)
    .by('itemId', itemId)
    .filter(({ status }) => status !== 'rejected')
    .sort((a, b) => a.date.localeCompare(b.date) || a.at.localeCompare(b.at));
  const moved = card.reduce((sum, each) => sum + addedBy(each), 0);
  let balance = (itemsOf(call).get(itemId)?.balance ?? moved) - moved;
  return card.map(each => {
    balance = stockAmount(balance + addedBy(each));
    return { ...each, balanceAfter: balance };
  });
}

/** What the kitchen has used of each item on a day. */
export function consumptionOf(call: Call, date: string) {
  const rows = itemsHere(call).flatMap(({ _id, name, unit, unitCost }) => {
    const all = movementsFor(call, _id).filter(({ status }) => status !== 'pending');
    const ofDay = all.filter(each => each.date === date);
    const sum = (type: string) =>
      stockAmount(
        ofDay.filter(each => each.type === type).reduce((total, { quantity }) => total + quantity, 0),
      );
    const used = sum('issued');
    if (used === 0) return [];
    const closing = ofDay.at(-1)?.balanceAfter ?? 0;
    const [received, adjusted] = [sum('received'), sum('adjusted')];
    const cost = unitCost === null ? null : timesMoney(unitCost, used);
    return {
      name,
      unit,
      opening: stockAmount(closing + used - received - adjusted),
      received,
      used,
      closing,
      unitCost,
      cost,
    };
  });
  const total = rows.reduce((sum, { cost }) => sum + (cost ?? 0), 0);
  return { rows, total: roundMoney(total), currency: settingsOf(call).currency };
}
