/*
 * Shows one ward record, read-only: a table of its items, then who made it, the reason and the
 * notes. The medicine column is fixed; the others come from the caller as pairs of a title and a
 * function that turns an item into text, and WARD_COLUMNS holds the ready sets. One list of pairs
 * draws both the heading and the cells, so the two keep the same order.
 */
import { Button } from '@mantine/core';
import { formatDateTime } from '#core/kit/dates';
import { Dialog } from '#ui/dialogs/Dialog';
import { FactList } from '#ui/page/FactList';
import type { SuppliedWard, WardLine, WardRecord } from '../services/wardSupplyCalls';
import { amountText, wardNameOf } from './wardSupplyWords';
import './ward-supply.css';

/**
 * The title is also the React key of its heading and cells, so no title may come twice in one set.
 */
export type WardColumn = readonly [title: string, value: (item: WardLine) => string];

const count = (number: number) => number.toLocaleString('en');
/**
 * An empty batch number gets the dash too, hence || and not ??.
 */
const batch: WardColumn = ['Batch', item => item.batchNumber || '—'];
const quantity: WardColumn = ['Quantity', item => amountText(item.quantity, item.unit)];

/** What is shown of the items of each kind of record. */
export const WARD_COLUMNS = {
  moved: [batch, quantity],
  returned: [batch, quantity, ['Back on the shelf', item => (item.isUnfit ? 'No: not to be given' : 'Yes')]],
  list: [
    ['Par level', item => count(item.quantity)],
    ['Reorder point', item => count(item.reorderPoint)],
  ],
  count: [
    ['Counted', item => count(item.quantity)],
    ['Expected', item => (item.expected === undefined ? '—' : count(item.expected))],
    [
      'Difference',
      ({ expected, quantity: counted }) => {
        // Without an expected amount there is nothing to compare with, and taking it as 0 would
        // show the whole count as a surplus. An expected 0 does go on to the subtraction.
        if (expected === undefined) return '—';
        const difference = counted - expected;
        // Only the plus has to be added, as a negative number brings its own sign: 12 counted with
        // 10 expected gives +2, 7 with 10 gives -3, 10 with 10 gives Agrees.
        return difference === 0 ? 'Agrees' : `${difference > 0 ? '+' : ''}${count(difference)}`;
      },
    ],
  ],
} satisfies Record<string, readonly WardColumn[]>;

interface WardRecordDialogProps {
  title: string;
  record: WardRecord;
  wards: readonly SuppliedWard[];
  /**
   * The caller chooses the set that fits, as the record is not asked here for its kind.
   */
  columns: readonly WardColumn[];
  onClose: () => void;
}

/** An issue, a return, a stock list or a count, with its items. */
export const WardRecordDialog = ({ title, record, wards, columns, onClose }: WardRecordDialogProps) => (
  <Dialog
    title={title}
    sub={`${wardNameOf(record, wards, 'Unknown Ward')} · ${formatDateTime(record.createdAt)}`}
    size={640}
    onClose={onClose}
    foot={<Button onClick={onClose}>Close</Button>}
  >
    <table className="ws-lines">
      <thead>
        <tr>
          <th>Medicine</th>
          {columns.map(([name]) => (
            <th key={name}>{name}</th>
          ))}
        </tr>
      </thead>
      <tbody>
        {record.items.map(item => (
          <tr key={`${item.drugCode} ${item.medicineName} ${item.batchNumber}`}>
            <td>
              {item.medicineName || '—'}
              <small>{item.drugCode}</small>
            </td>
            {columns.map(([name, value]) => (
              <td key={name}>{value(item)}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
    <FactList
      facts={[
        ['By', record.by],
        ['Reason', record.reason, true],
        ['Notes', record.notes, true],
      ]}
    />
  </Dialog>
);
