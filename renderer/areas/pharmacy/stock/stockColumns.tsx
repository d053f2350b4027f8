/*
 * Describes how a batch is shown in the inventory table, with a plain value and, where that is not
 * enough, a drawn cell for each column. Nothing is stored here: state, value and expiry are worked
 * out from the row by the rules in stockRows and expiry whenever a column is read. The recall keys
 * and cold chain readings are fixed when stockColumns is called, so new ones need a new set of
 * columns.
 */
import { unparted } from '#core/display/measures';
import { formatMoney } from '#core/display/money';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { moneyColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import type { ColdChainReading } from '../outgoing/coldChainRules';
import { excursionOf } from '../outgoing/excursions';
import type { RecalledStockKeys } from '../services/recalledStock';
import { daysLeftText, daysToExpiry, expiryTone } from './expiry';
import { STOCK_STATES, type StockRow, stockStateOf, stockValue } from './stockRows';
import './stock.css';

/** A medicine with a quiet line below it, in the lists of stock. */
export const MedicineName = ({ name, detail }: { name: string; detail?: string }) => (
  <span className="ps-lines">
    <b>{unparted(name)}</b>
    {detail && <small>{detail}</small>}
  </span>
);

/** A last day, and how near it is in words and colour. */
function ExpiryDay({ of: expiryDate }: { of: string }) {
  // Counted once, so that words and colour rest on the same number. Without a readable date it is
  // undefined, which gives "— left" and no colour.
  const days = daysToExpiry(expiryDate);
  return (
    <span className="ps-lines">
      {formatDay(expiryDate)}
      <small data-tone={expiryTone(days)}>{daysLeftText(days)}</small>
    </span>
  );
}

/** The columns of the inventory; which batches are recalled decides about their state. */
export const stockColumns = (
  recalls: RecalledStockKeys,
  excursions: readonly ColdChainReading[] = [],
): Column<StockRow>[] => [
  {
    id: 'medicine',
    title: 'Medicine',
    value: row => [row.name, row.strength].filter(Boolean).join(' '),
    // The generic name is left out where it only repeats the name in other case, as "aspirin"
    // below "Aspirin". Parts that are false or empty are filtered out before joining, so no
    // separator stands alone.
    cell: row => (
      <MedicineName
        name={[row.name, row.strength].filter(Boolean).join(' ')}
        detail={[
          row.genericName.toLowerCase() !== row.name.toLowerCase() && row.genericName,
          row.brandName.toUpperCase(),
          row.drugCode,
          row.isControlledDrug && 'Controlled',
        ]
          .filter(Boolean)
          .join(' · ')}
      />
    ),
  },
  { id: 'batch', title: 'Batch', value: row => row.batch },
  {
    id: 'stock',
    title: 'Stock',
    value: row => row.stock,
    cell: row => row.stock.toLocaleString('en'),
    align: 'right',
  },
  {
    id: 'category',
    title: 'Category',
    value: row => row.category,
    cell: row => (row.category ? <Tag>{row.category}</Tag> : '—'),
  },
  {
    id: 'price',
    title: 'Price',
    value: row => row.price,
    // Compared with undefined, not tested for truth, so that a price of 0 is shown as money and
    // not as "N/A".
    cell: row => (row.price === undefined ? 'N/A' : formatMoney(row.price)),
    align: 'right',
  },
  moneyColumn('value', 'Value', stockValue, { decimals: 0 }),
  {
    id: 'expiry',
    title: 'Expiry',
    // Year, month and day stand in that order, so comparing these texts compares the days.
    value: row => row.expiryDate,
    cell: row => <ExpiryDay of={row.expiryDate} />,
  },
  {
    id: 'state',
    title: 'State',
    value: row => STOCK_STATES.label(stockStateOf(row, recalls)),
    // An excursion is mentioned only while some of the batch is left. The badge takes the same
    // recalls as the value above, or label and badge could disagree.
    cell: row => (
      <>
        <STOCK_STATES.Badge of={stockStateOf(row, recalls)} />{' '}
        {row.stock > 0 && excursionOf(excursions, row.batch) && (
          <small className="ps-warm">{excursionOf(excursions, row.batch)}</small>
        )}
        <SyncPendingBadge item={row} showText={false} />
      </>
    ),
  },
];
