/*
 * Lists goods receipts in a register and shows one of them in a side panel. The register loads the
 * rows and the panel hook, built on that register, holds the opened one; from it come both the
 * panel content and the choice between the full and the narrow set of columns. A few small
 * functions turn a receipt into its order number, medicine names and damage flag, so that a table
 * row and its panel say the same.
 */
import { counted } from '#core/display/counts';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { FactList } from '#ui/page/FactList';
import { Row, Rows } from '#ui/page/Rows';
import { SidePanel, useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { momentColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { type GoodsReceipt, stockProcurementApi } from '../services/stockProcurementApi';

/**
 * An empty order number also falls through to the words, so a receipt without an order still has a
 * title in the table and in the panel.
 */
const orderOf = ({ orderNumber }: GoodsReceipt) => orderNumber || 'Without an order';
/** A name may hold a comma before its brand. */
const namesOf = ({ lines }: GoodsReceipt) => [...new Set(lines.map(line => line.medicineName))].join('; ');
/**
 * One damaged line marks the whole receipt, even if the other lines are fine.
 */
const isDamaged = ({ lines }: GoodsReceipt) => lines.some(line => line.isDamaged);

const columns: Column<GoodsReceipt>[] = [
  momentColumn('at', 'Received', row => row.receivedAt, { width: 160 }),
  {
    id: 'order',
    title: 'Order',
    value: orderOf,
    // The bold text comes from the same function as the column's value, so what is shown can't
    // drift from it; the supplier is only in the cell.
    cell: row => (
      <span className="ps-lines">
        <b>{orderOf(row)}</b>
        <small>{row.supplier}</small>
      </span>
    ),
  },
  {
    id: 'medicines',
    title: 'What came',
    value: namesOf,
    cell: row => (
      <span className="ui-whole">
        {namesOf(row)} {isDamaged(row) && <Tag color="warning">Damaged</Tag>}
      </span>
    ),
  },
  { id: 'by', title: 'By', value: row => row.receivedBy },
];

/** What there is room for while one of them is open. */
const besideOpen = columns.filter(({ id }) => ['at', 'order'].includes(id));

/** What suppliers have brought, batch by batch, also what was damaged and never reached the shelf. */
export function Deliveries() {
  const register = useRegister({
    name: 'pharmacy deliveries',
    load: stockProcurementApi.listGoodsReceipts,
    ordered: true,
    changes: ['purchase-orders'],
  });
  const panel = useSidePanel(register);
  const { open } = panel;
  return (
    <WithSidePanel panel={open && <DeliveryPanel key={open._id} of={open} onClose={panel.close} />}>
      <Register
        of={register}
        label="Deliveries"
        columns={open ? besideOpen : columns}
        people
        search="Order, supplier, medicine or batch"
        onOpen={panel.show}
        openLabel=""
        openKey={open?._id}
        empty="Nothing was delivered yet"
      />
    </WithSidePanel>
  );
}

/**
 * The damaged fact counts lines, not units: two damaged lines of 10 and 5 give a count of 2.
 * Without damage the fact is false instead of a count. The row key includes the damage flag
 * because one batch can come partly whole and partly damaged, as two lines.
 */
const DeliveryPanel = ({ of, onClose }: { of: GoodsReceipt; onClose: () => void }) => (
  <SidePanel
    title={orderOf(of)}
    sub={[of.supplier, formatDateTime(of.receivedAt)].filter(Boolean).join(' · ')}
    onClose={onClose}
  >
    <FactList
      facts={[
        ['Received by', of.receivedBy],
        ['Damaged', isDamaged(of) && counted(of.lines.filter(line => line.isDamaged).length, 'line')],
        ['Notes', of.notes, true],
      ]}
    />
    <Rows label="What came" rows={of.lines}>
      {line => (
        <Row
          key={`${line.medicineName} ${line.batchNumber} ${line.isDamaged}`}
          title={line.medicineName}
          detail={[
            line.batchNumber && `Batch ${line.batchNumber}`,
            line.expiryDate && `expires ${formatDay(line.expiryDate)}`,
            line.isDamaged && `damaged, not added to stock${line.damageNotes && `: ${line.damageNotes}`}`,
          ]
            .filter(Boolean)
            .join(' · ')}
        >
          {line.quantity.toLocaleString('en')}
        </Row>
      )}
    </Rows>
  </SidePanel>
);
