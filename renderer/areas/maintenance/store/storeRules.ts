import type { WaitingChange } from '#core/http/waitingChanges';
import { asNumber, asText } from '#core/kit/answers';
import type { StockMovement, StorePart } from '../services/maintenanceRecords';

export const isLow = ({ balance, reorderAt }: Pick<StorePart, 'balance' | 'reorderAt'>): boolean =>
  balance <= reorderAt;

/** "24", "140 m": what is counted one by one needs no unit. */
export const amountText = (balance: number, unit: string): string =>
  unit && unit !== 'each' ? `${balance} ${unit}` : String(balance);

/** Nothing comes of a draft that nobody has ordered. */
export const orderWord = ({ status }: { status: string }): string =>
  ['draft', 'returned', 'awaiting_approval', 'approved'].includes(status) ? 'Not ordered yet' : 'On order';

const signed = (type: string, quantity: number) => (type === 'issued' ? -quantity : quantity);

/** What came or went on this device and the server has not counted yet. */
export const waitingOf = (changes: readonly WaitingChange[], partId: string): number =>
  changes
    .filter(({ kind, fields }) => kind === 'new' && fields.partId === partId)
    .reduce((sum, { fields }) => sum + signed(asText(fields.type), asNumber(fields.quantity) ?? 0), 0);

/** A line of the stock card: in or out, never with a sign. */
export function inAndOut({ type, quantity }: Pick<StockMovement, 'type' | 'quantity'>): {
  came?: number;
  went?: number;
} {
  const change = signed(type, quantity);
  return change >= 0 ? { came: change } : { went: -change };
}
