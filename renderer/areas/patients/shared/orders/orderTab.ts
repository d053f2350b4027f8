/*
 * Sorts the statuses of orders into four tabs by looking up their normalised key in lists of
 * words. No list exists for "active", which takes whatever the others leave over.
 */
import { keyOf } from '../cards/cardVocabulary';

export type OrderTab = 'pending' | 'active' | 'completed' | 'rejected';

const words = (text: string) => text.trim().split(/\s+/);
const STATUSES: Partial<Record<OrderTab, string[]>> = {
  pending: words('pending requested ordered sent draft new stock_unavailable awaiting_approval'),
  completed: words(
    'completed resulted reported dispatched dispensed collected verified signed final delivered administered done',
  ),
  rejected: words(
    'rejected returned revoked cancelled canceled declined discontinued stopped refused expired entered_in_error referred_out',
  ),
};

/** Under which tab an order stands; a status that is not known here is one under way. */
export function orderTabOf(status: unknown): OrderTab {
  // An order without a status counts as pending, not as under way.
  const key = keyOf(status) || 'pending';
  const found = Object.entries(STATUSES).find(([, statuses]) => statuses.includes(key));
  // "in_progress", for example, stands in no list and so becomes "active".
  return (found?.[0] as OrderTab | undefined) ?? 'active';
}

export const isOver = (status: unknown): boolean => ['completed', 'rejected'].includes(orderTabOf(status));
