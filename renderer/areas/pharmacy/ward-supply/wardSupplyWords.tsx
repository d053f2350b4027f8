import { counted } from '#core/display/counts';
import { vocabulary } from '#ui/badges/vocabulary';
import { countText } from '../services/countedUnits';
import type { SuppliedWard, WardLine, WardRecord } from '../services/wardSupplyCalls';

/** Where a ward's request stands. */
export const WARD_REQUISITION_STATUSES = vocabulary({
  draft: ['Draft'],
  submitted: ['Submitted'],
  partially_issued: ['Partially Issued', 'warning'],
  issued: ['Issued', 'good'],
  cancelled: ['Cancelled'],
});

export const WARD_URGENCIES = vocabulary({
  routine: ['Routine'],
  urgent: ['Urgent'],
  stat: ['STAT'],
});

const OPEN = ['submitted', 'partially_issued'];
/** As a filter: what the pharmacy has still to issue. */
export const OPEN_REQUISITIONS = OPEN.join(',');
export const isOpenRequisition = ({ status }: WardRecord): boolean => OPEN.includes(status);

const RANKS: Readonly<Record<string, number>> = { stat: 0, urgent: 1 };
const rankOf = ({ urgency }: WardRecord) => RANKS[urgency] ?? 2;
/** The most urgent first, then who has waited longest. */
export const inOrderOfWork = (a: WardRecord, b: WardRecord): number =>
  rankOf(a) - rankOf(b) || a.createdAt.localeCompare(b.createdAt);

/** The ward by its present name. */
export const wardNameOf = (
  { wardId, wardName }: WardRecord,
  wards: readonly SuppliedWard[],
  unknown = '—',
): string => wards.find(ward => ward.id === wardId)?.name || wardName || unknown;

/** How much of an item the ward has got. */
export function itemStatus({ quantity, issued }: WardLine): { label: string; color: string } {
  if (issued >= quantity) return { label: 'Fulfilled', color: 'good' };
  return issued > 0
    ? { label: `Partial (${issued}/${quantity})`, color: 'warning' }
    : { label: 'Pending', color: 'warning' };
}

/** "30 tablets"; only the number where nobody said of what. */
export const amountText = (count: number | undefined, unit: string): string =>
  count === undefined ? '—' : unit ? countText(count, unit.replace(/s$/, '')) : count.toLocaleString('en');

export const itemsText = (count: number): string => counted(count, 'item');
