import { counted } from '#core/display/counts';
import type { MaintenanceSettings } from '../services/maintenanceRecords';

type Rules = Pick<MaintenanceSettings, 'approvalLimit' | 'quotes'>;

/** What the supervisor may spend alone; a total equal to it is within it. */
export const isOverLimit = (total: number, { approvalLimit = 0 }: Rules): boolean => total > approvalLimit;

/** A line without its price: a purchase of any size would be within the limit. */
export const unpricedLine = <Line extends { unitPrice?: number | null }>(
  lines: readonly Line[],
): Line | undefined => lines.find(({ unitPrice }) => unitPrice === undefined || unitPrice === null);

/** How many quotes a purchase of this size needs. */
export function quotesNeeded(total: number, { quotes: { above, count } }: Rules): number {
  return above !== undefined && total > above ? count || 1 : 0;
}

/** What becomes of a purchase of this size, in sentences. */
export function approvalNote(
  { total, attached }: { total: number; attached: number },
  rules: Rules,
  money: (value: number) => string,
): string {
  const limit = money(rules.approvalLimit ?? 0);
  const needed = quotesNeeded(total, rules);
  return [
    `Total ${money(total)}.`,
    isOverLimit(total, rules)
      ? `Over your limit of ${limit}, so it goes to the approver.`
      : `Within your limit of ${limit}: sending it approves it.`,
    needed > 0 &&
      `Purchases over ${money(rules.quotes.above ?? 0)} need ${needed} quote${needed > 1 ? 's' : ''}; ${attached} attached.`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** "3 days" of those that wait for somebody; nothing of the others. */
export const waitingText = ({ status, waitingDays }: { status: string; waitingDays: number }): string =>
  ['awaiting_approval', 'approved', 'ordered', 'part_received'].includes(status)
    ? counted(waitingDays, 'day')
    : '';

/** Where it is needed: at the fault, or in the store that raised it. */
export const placeOf = ({
  request,
  source,
}: {
  request?: { location: string } | undefined;
  source: string;
}): string => request?.location || (source === 'reorder' ? 'Parts Store' : '');
