import { counted } from '#core/display/counts';
import { formatOpsDateShort } from '#core/display/facilityTime';
import type { WaitingChange } from '#core/http/waitingChanges';
import { asNumber, asText } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';
import {
  type CateringRequisition,
  type CateringStockItem,
  type CateringStockMovement,
  stockMovement,
} from '../services/cateringRecords';
import type { StockMovementBody, StockSeen } from '../services/cateringService';
import { STOCK_MOVEMENT_TYPE_LABELS, stockAmount } from '../services/cateringWords';

export const STOCK_FILTERS = [
  { value: 'all', label: 'All items', has: () => true },
  { value: 'low', label: 'Low', has: ({ low }: CateringStockItem) => low },
  { value: 'daily', label: 'Daily delivery', has: ({ supply }: CateringStockItem) => supply === 'daily' },
];

export function itemsShown(items: readonly CateringStockItem[], filter: string, search: string) {
  const has = STOCK_FILTERS.find(({ value }) => value === filter)!.has;
  return items.filter(item => has(item) && holdsTyped(item.name, search));
}

export function lowInWords(items: readonly CateringStockItem[]): { lead: string; names: string } | undefined {
  const low = items.filter(item => item.low);
  if (low.length === 0) return undefined;
  const lead = `${counted(low.length, 'item is', 'items are')} at or below the reorder level:`;
  return { lead, names: `${low.map(({ name }) => name.toLowerCase()).join(', ')}.` };
}

export function lastMovement({ lastMovement: last, waits }: StockRow): string {
  if (waits) return 'Waiting to send';
  return last ? `${STOCK_MOVEMENT_TYPE_LABELS[last.type] ?? last.type} ${formatOpsDateShort(last.date)}` : '';
}

/** An item of the stores; `waits` where its newest movement is known here only. */
export type StockRow = CateringStockItem & { waits?: boolean };

/** A movement that waits on this device. */
export type Unsent = Pick<CateringStockMovement, 'type' | 'quantity' | 'date'> & {
  itemId: string;
  requisitionId?: string;
};

export const unsentOf = (changes: readonly Pick<WaitingChange, 'fields'>[]): Unsent[] =>
  changes.map(({ fields }) => {
    const { type, quantity, date } = stockMovement(fields);
    return {
      type,
      quantity,
      date,
      itemId: asText(fields.itemId),
      requisitionId: asText(fields.requisitionId),
    };
  });

/**
 * The stores with what has been booked on this computer and not been sent: whoever issues twice without a connection sees
 * what is left. An adjustment counts once a supervisor has agreed, whom it has not reached yet.
 */
export const withUnsent = (items: readonly CateringStockItem[], unsent: readonly Unsent[]): StockRow[] =>
  items.map(item => {
    const own = unsent.filter(({ itemId }) => itemId === item._id);
    const last = own.at(-1);
    if (!last) return item;
    const moved = own.map(({ type, quantity }) =>
      type === 'issued' ? -quantity : type === 'received' ? quantity : 0,
    );
    const balance = stockAmount(moved.reduce((sum, each) => sum + each, item.balance));
    const isLow = item.reorderLevel !== undefined && balance <= item.reorderLevel;
    return { ...item, balance, low: item.low || isLow, lastMovement: last, waits: true };
  });

/** In or out of the stores; an adjustment tells by its sign. */
export function cardAmounts({ type, quantity }: CateringStockMovement): { in?: number; out?: number } {
  const amount = Math.abs(quantity);
  if (type === 'received' || (type === 'adjusted' && quantity > 0)) return { in: amount };
  return type === 'issued' || (type === 'adjusted' && quantity < 0) ? { out: amount } : {};
}

export function cardReference({ type, reference, reason, status }: CateringStockMovement): string {
  const text =
    type === 'opening'
      ? 'Opening balance'
      : reference || reason || (STOCK_MOVEMENT_TYPE_LABELS[type] ?? type);
  return status === 'pending' ? `${text} (waiting approval)` : text;
}

export interface StockDraft {
  type: string;
  itemId: string;
  quantity: number | '';
  reference: string;
  requisitionId: string;
  reason: string;
  date: string;
}

export const balanceAfter = ({ balance }: CateringStockItem, { type, quantity }: StockDraft): number =>
  stockAmount(balance + (type === 'issued' ? -1 : 1) * (asNumber(quantity) ?? 0));

/**
 * What the shelf and the order hold as somebody books, so that a colleague's entry in between is noticed. What waits here is
 * sent first: `item` counts it already, but for adjustments, which are a supervisor's own word.
 */
export function seenBy(
  { itemId, requisitionId }: StockDraft,
  item: CateringStockItem | undefined,
  orders: readonly CateringRequisition[],
  { unsent, isSupervisor }: { unsent: readonly Unsent[]; isSupervisor: boolean },
): StockSeen {
  const waiting = (type: string, order?: string) =>
    unsent
      .filter(
        each => each.type === type && each.itemId === itemId && (!order || each.requisitionId === order),
      )
      .reduce((sum, { quantity }) => sum + quantity, 0);
  const line = orders.find(({ _id }) => _id === requisitionId)?.items.find(each => each.itemId === itemId);
  return {
    balance: item && item.balance + (isSupervisor ? waiting('adjusted') : 0),
    received: line && line.received + waiting('received', requisitionId),
  };
}

export const checkMovement = ({ type, itemId, quantity, reason, date }: StockDraft) => ({
  ...(!itemId && { itemId: 'Choose the item.' }),
  ...(!quantity && { quantity: 'Choose the item and the quantity.' }),
  // Else anybody could correct the stores without the supervisor's word.
  ...(Number(quantity) < 0 && type !== 'adjusted' && { quantity: 'Only an adjustment takes a minus.' }),
  ...(type === 'adjusted' && !reason.trim() && { reason: 'An adjustment needs a reason.' }),
  ...(!date && { date: 'On which day?' }),
});

export function movementBody({ type, itemId, quantity, reference, requisitionId, reason, date }: StockDraft) {
  const said = reference.trim() || (type === 'issued' ? 'Kitchen' : '');
  const body: StockMovementBody = { itemId, type, quantity: Number(quantity), date };
  if (type !== 'adjusted' && said) body.reference = said;
  if (type === 'received' && requisitionId) body.requisitionId = requisitionId;
  if (type === 'adjusted') body.reason = reason.trim();
  return body;
}

/** Orders that goods can still arrive for. */
export const openRequisitions = (all: readonly CateringRequisition[]) =>
  all.filter(({ status }) => status === 'sent' || status === 'part_received');
