/*
 * Builds the table columns for five lists of ward records out of one shared set. Seven columns
 * depend on the row alone and are made once, when the module loads. The ward column is made anew
 * at each call of `wardColumns`, because it needs the list of wards to find a name. Where a column
 * has both, `value` gives the plain datum and `cell` draws it, so the two can differ.
 */
import { formatDateTime, parseMoment } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import type { Column } from '#ui/table/tableRules';
import type { SuppliedWard, WardRecord } from '../services/wardSupplyCalls';
import { itemsText, WARD_REQUISITION_STATUSES, WARD_URGENCIES, wardNameOf } from './wardSupplyWords';

type WardColumn = Column<WardRecord>;

const number: WardColumn = {
  id: 'number',
  title: 'Number',
  value: row => row.number,
  cell: row => (
    <span className="ui-whole">
      {row.number || '—'} <SyncPendingBadge item={row} />
      {row.twin && (
        <Tag color="warning" title="The same medicines of the same ward: was it written down twice?">
          Same as {row.twin}?
        </Tag>
      )}
    </span>
  ),
};
const items: WardColumn = {
  id: 'items',
  title: 'Items',
  value: row => row.itemCount,
  cell: row => itemsText(row.itemCount),
  align: 'left',
};
const at: WardColumn = {
  id: 'at',
  title: 'When',
  // The parsed moment is the value and the written date only the cell, so what works with the
  // value doesn't depend on how a date is written.
  value: row => parseMoment(row.createdAt),
  cell: row => formatDateTime(row.createdAt),
};
const by: WardColumn = { id: 'by', title: 'By', value: row => row.by };
const reason: WardColumn = { id: 'reason', title: 'Reason', value: row => row.reason };
const urgency: WardColumn = {
  id: 'urgency',
  title: 'Urgency',
  value: row => row.urgency,
  // A row without an urgency reads "Routine" just as a routine one does; a badge is kept for what
  // is more pressing.
  cell: row =>
    row.urgency && row.urgency !== 'routine' ? <WARD_URGENCIES.Badge of={row.urgency} /> : 'Routine',
};
const status: WardColumn = {
  id: 'status',
  title: 'Status',
  // The value is the word people read, not the stored code, so that it agrees with the badge.
  value: row => WARD_REQUISITION_STATUSES.label(row.status),
  cell: row => <WARD_REQUISITION_STATUSES.Badge of={row.status || 'unknown'} />,
};

/** The columns of each list between wards and their pharmacy. */
export function wardColumns(wards: readonly SuppliedWard[]) {
  // The name in `wards` goes before the one stored in the record, so a renamed ward shows its
  // present name; with neither, a dash stands there.
  const ward: WardColumn = { id: 'ward', title: 'Ward', value: row => wardNameOf(row, wards), whole: true };
  return {
    requisitions: [number, ward, items, urgency, status, at],
    issues: [number, ward, items, by, at],
    returns: [number, ward, items, reason, at],
    lists: [ward, items, by, at],
    counts: [ward, items, by, at],
  };
}
