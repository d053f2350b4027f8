/*
 * Draws the table of reorder suggestions, one column for each fact about an item, with a field for
 * the quantity to order. Typed quantities don't live in the rows: the field reads and writes them
 * through `TypingContext`, keyed by drug code. The colour of the cover and the hints of the
 * classes come from the replenishment rules.
 */
import { createContext, use } from 'react';
import { asNumber, asText } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { NumberField } from '#ui/inputs/NumberField';
import type { Column } from '#ui/table/tableRules';
import type { ReorderSuggestion } from '../services/stockProcurementApi';
import { MedicineName } from '../stock/stockColumns';
import { ABC_HINTS, codeOf, type OrderQuantities, urgencyOf, VEN_HINTS } from './replenishmentRules';

/**
 * One shared object for "nothing typed", so its identity stays the same from one render to the
 * next.
 */
export const NOT_TYPED: OrderQuantities = {};

interface Typing {
  typed: OrderQuantities;
  /**
   * An empty string goes back to the suggestion, while 0 counts as typed: with 40 suggested, ''
   * orders 40 and 0 orders 0.
   */
  type: (code: string, quantity: number | '') => void;
}
/** Past the table, so that a keystroke draws the fields and not every row. */
export const TypingContext = createContext<Typing>({ typed: NOT_TYPED, type: () => {} });

function OrderQuantity({ of }: { of: ReorderSuggestion }) {
  const { typed, type } = use(TypingContext);
  return (
    <NumberField
      size="xs"
      aria-label={`Order quantity of ${asText(of.medicineName)}`}
      title="Blank uses the suggested quantity"
      placeholder={String(of.suggestedQuantity ?? '')}
      min={0}
      decimals={0}
      value={typed[codeOf(of)] ?? ''}
      onChange={quantity => type(codeOf(of), quantity)}
    />
  );
}

export const columns: Column<ReorderSuggestion>[] = [
  {
    id: 'item',
    title: 'Item',
    value: row => asText(row.medicineName),
    cell: row => <MedicineName name={asText(row.medicineName)} detail={codeOf(row)} />,
  },
  {
    id: 'onHand',
    title: 'On hand',
    value: row => asNumber(row.onHand),
    cell: row => <span title="Units currently on hand">{row.onHand?.toLocaleString('en') ?? '—'}</span>,
    align: 'right',
  },
  {
    id: 'usage',
    title: 'Avg / day',
    value: row => asNumber(row.averageDailyUsage),
    cell: row => <span title="Server-computed average daily usage">{row.averageDailyUsage ?? '—'}</span>,
    align: 'right',
  },
  {
    id: 'cover',
    title: 'Cover',
    value: row => asNumber(row.daysCover),
    // No number means that the cover is unknown, which is not the same as 0 days. By `urgencyOf`,
    // 3 days are critical, 5 are a warning and 8 get no colour.
    cell: row =>
      asNumber(row.daysCover) === undefined ? (
        <span title="No dispensing history in the window">no history</span>
      ) : (
        <Tag color={urgencyOf(row)} title="How many days the current stock lasts at that rate">
          {row.daysCover} d
        </Tag>
      ),
    align: 'left',
  },
  {
    id: 'point',
    title: 'Reorder pt',
    value: row => asNumber(row.reorderPoint),
    cell: row => (
      <span title="(avg daily usage × supplier lead time) + safety stock">{row.reorderPoint ?? '—'}</span>
    ),
    align: 'right',
  },
  {
    id: 'quantity',
    title: 'Order qty',
    // There is no `value` here, as what is typed stands in the context and not in the row.
    cell: row => <OrderQuantity of={row} />,
    width: 100,
  },
  {
    id: 'supplier',
    title: 'Supplier',
    value: row => asText(row.supplierName),
    // Asks for the supplier's id and not the name, as `ordersBySupplier` does when it skips an
    // item.
    cell: row =>
      row.supplierId ? (
        <span className="ps-lines">
          {asText(row.supplierName)}
          {typeof row.leadTimeDays === 'number' && <small>{row.leadTimeDays} d lead</small>}
        </span>
      ) : (
        <span title="Cannot auto-order without a supplier">none on record</span>
      ),
  },
  {
    id: 'class',
    title: 'Class',
    // Missing classes leave no stray space: A and V give "A V", V alone gives "V", and neither
    // gives an empty text.
    value: row => [row.abcClass, row.venClass].filter(Boolean).join(' '),
    cell: row => (
      <span title="ABC = consumption value · VEN = clinical criticality">
        {row.abcClass && <Tag title={ABC_HINTS[row.abcClass]}>{row.abcClass}</Tag>}
        {row.venClass && <Tag title={VEN_HINTS[row.venClass]}>{row.venClass}</Tag>}
        {!row.abcClass && !row.venClass && '—'}
      </span>
    ),
  },
];
