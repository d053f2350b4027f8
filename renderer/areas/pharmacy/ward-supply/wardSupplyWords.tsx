import { vocabulary } from '#ui/badges/vocabulary';
import { countText } from '../services/countedUnits';
import type { SuppliedWard, WardLine, WardRecord } from '../services/wardSupplyCalls';

/** Where a ward's request stands. */
export const WARD_REQUISITION_STATUSES = vocabulary({
  draft: ['Draft', 'neutral'],
  submitted: ['Submitted', 'info'],
  partially_issued: ['Partially Issued', 'warning'],
  issued: ['Issued', 'good'],
  cancelled: ['Cancelled', 'neutral'],
});

export const WARD_URGENCIES = vocabulary({
  routine: ['Routine', 'neutral'],
  urgent: ['Urgent', 'warning'],
  stat: ['STAT', 'critical'],
});

export const isOpenRequisition = ({ status }: WardRecord): boolean =>
  ['submitted', 'partially_issued'].includes(status);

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
    : { label: 'Pending', color: 'neutral' };
}

/** "30 tablets"; only the number where nobody said of what. */
export const amountText = (count: number | undefined, unit: string): string =>
  count === undefined ? '—' : unit ? countText(count, unit.replace(/s$/, '')) : count.toLocaleString('en');

export const itemsText = (count: number): string => `${count} item${count === 1 ? '' : 's'}`;
