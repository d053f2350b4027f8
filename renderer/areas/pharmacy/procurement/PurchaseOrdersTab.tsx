/*
 * Shows purchase orders and, as a second view, the deliveries, with buttons to begin an order or
 * to receive goods without one. The orders view joins three things around one register: the table,
 * a side panel for the opened order, and the status steps offered for a row. Which steps an order
 * has is worked out from the order and the user's approval permission, by the same function for
 * the table and the panel. The panel draws its facts from the row at once and loads the lines
 * separately.
 */
import { Button, Select } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { formatMoney } from '#core/display/money';
import { asText, idOf } from '#core/kit/answers';
import { dateOnly, formatDay, today } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { EmptyState } from '#ui/feedback/EmptyState';
import { FactList } from '#ui/page/FactList';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import { SidePanel, useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { ViewTabs } from '#ui/page/ViewTabs';
import { badgeColumn, moneyColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { PURCHASE_ORDER_STATUSES as STATUS } from '../services/pharmacyCodes';
import { type PurchaseOrder, stockProcurementApi } from '../services/stockProcurementApi';
import { usePharmacyCapabilities } from '../services/usePharmacyCapabilities';
import { Deliveries } from './Deliveries';
import { PurchaseOrderDialog } from './PurchaseOrderDialog';
import { stepsOf } from './purchaseOrderActions';
import { ORDER_STATES, orderTitle } from './purchaseOrderRules';
import { ReceiveUnorderedDialog } from './ReceiveGoodsDialog';

/**
 * Typed as unknown so that includes accepts a status of whatever type the order carries. Orders in
 * other states can't be late, however old their date is.
 */
const COMES: readonly unknown[] = [STATUS.ORDERED, STATUS.PARTIALLY_RECEIVED];
/**
 * The empty check is needed because an empty text sorts before every date, so an order without an
 * expected day would count as late. The comparison is strict: an order expected today isn't late
 * yet, one expected yesterday is.
 */
const isLate = (order: PurchaseOrder) =>
  COMES.includes(order.status) &&
  dateOnly(order.expectedDeliveryDate) !== '' &&
  dateOnly(order.expectedDeliveryDate) < today();

/**
 * An order without a number is shown by the first 8 characters of its id, so the row and the panel
 * title still have something to tell it by.
 */
const numberOf = (order: PurchaseOrder) => asText(order.orderNumber) || idOf(order).slice(0, 8);

const columns: Column<PurchaseOrder>[] = [
  {
    id: 'number',
    title: 'Order',
    value: numberOf,
    cell: row => (
      <span className="ps-lines">
        <b>{numberOf(row)}</b>
        <small>{formatDay(asText(row.createdAt))}</small>
      </span>
    ),
  },
  { id: 'supplier', title: 'Supplier', value: row => asText(row.supplier), whole: true },
  { id: 'medicines', title: 'Medicines', value: row => asText(row.medicineName), whole: true },
  moneyColumn('cost', 'Cost', row => row.totalCost, { decimals: 0 }),
  {
    id: 'expected',
    title: 'Expected',
    // The value is the bare day, while the cell below shows it formatted and adds the tag; keep
    // the two apart, or the column's value becomes display text.
    value: row => dateOnly(row.expectedDeliveryDate),
    cell: row => (
      <>
        {formatDay(dateOnly(row.expectedDeliveryDate))} {isLate(row) && <Tag color="critical">Late</Tag>}
      </>
    ),
  },
  badgeColumn('state', 'State', row => row.status, ORDER_STATES),
];

/** What there is room for while one of them is open. */
const besideOpen = columns.filter(({ id }) => ['number', 'supplier', 'state'].includes(id));

/**
 * The const assertion keeps the values as literals, from which the type of the kept view below is
 * derived. A view added here widens that type by itself, but the choice of what to render still
 * knows only orders and everything else.
 */
const VIEWS = [
  { value: 'orders', label: 'Orders' },
  { value: 'deliveries', label: 'Deliveries' },
] as const;

/** What is ordered from suppliers, and what they have brought. */
export function PurchaseOrdersTab() {
  // The chosen view is held under a name of its own, while the two dialog flags are plain state
  // and start closed each time the tab mounts.
  const [view, setView] = useKept<(typeof VIEWS)[number]['value']>('pharmacy purchases', 'orders');
  // Both flags live here and not in a view, so the dialogs can be opened from orders and
  // deliveries alike. A dialog is mounted only while its flag is set, so each opening starts with
  // new component state.
  const [isNew, setIsNew] = useState(false);
  const [isUnordered, setIsUnordered] = useState(false);
  return (
    <>
      <PageHeader title="Purchase orders">
        <ViewTabs label="View" value={view} onChange={setView} options={VIEWS} />
        <Button variant="default" onClick={() => setIsUnordered(true)}>
          Receive without an order
        </Button>
        <Button leftSection={<IconPlus size={16} />} onClick={() => setIsNew(true)}>
          New order
        </Button>
      </PageHeader>
      {view === 'orders' ? <Orders /> : <Deliveries />}
      {isNew && <PurchaseOrderDialog onClose={() => setIsNew(false)} />}
      {isUnordered && <ReceiveUnorderedDialog onClose={() => setIsUnordered(false)} />}
    </>
  );
}

/** Each on its way from the order to the shelf. */
function Orders() {
  const { permissions } = usePharmacyCapabilities();
  const register = useRegister({
    name: 'purchase orders',
    load: stockProcurementApi.listPurchaseOrders,
    filters: { status: '' },
    ordered: true,
    changes: ['purchase-orders'],
  });
  const panel = useSidePanel(register);
  const steps = useStatusActions<PurchaseOrder>({ about: orderTitle, reload: register });
  // Gives the steps in order of importance to the table: the first becomes the row's next step,
  // the rest its further actions. With no steps the first is undefined and the rest an empty list.
  // Both are left out while a panel is open, since its foot offers the steps of that order.
  const offered = (row: PurchaseOrder) =>
    steps.rowActions(row, stepsOf(row, permissions.canApprovePurchaseOrder));
  // Takes the opened order from the current rows where possible, so that after a reload the panel
  // shows its new state and steps. If the order has left the rows, for instance because its new
  // state no longer fits the filter, the copy from when it was opened is used and the panel stays.
  const open = panel.open && (register.rows.find(row => idOf(row) === idOf(panel.open)) ?? panel.open);
  return (
    <>
      <ActionError of={steps} />
      <WithSidePanel
        panel={
          open && (
            <OrderPanel
              key={idOf(open)}
              order={open}
              mayApprove={permissions.canApprovePurchaseOrder}
              reload={register}
              onClose={panel.close}
            />
          )
        }
      >
        <Register
          of={register}
          label="Purchase orders"
          columns={open ? besideOpen : columns}
          people
          search="Order number or supplier"
          onOpen={panel.show}
          openLabel=""
          openKey={open && idOf(open)}
          next={open ? undefined : row => offered(row)[0]}
          actions={open ? undefined : row => offered(row).slice(1)}
          empty={
            <EmptyState
              type="inventory"
              size="small"
              title="No purchase orders"
              description="Orders come from Replenishment, one a supplier, or begin here."
            />
          }
        >
          <Select
            aria-label="State"
            placeholder="All states"
            w={180}
            clearable
            data={ORDER_STATES.options}
            {...register.field('status')}
          />
        </Register>
      </WithSidePanel>
      {steps.dialog}
    </>
  );
}

/**
 * The order is the row from the register. Its reload is the register's, needed because a step
 * taken in the panel also changes the table beside it.
 */
interface OrderPanelProps {
  order: PurchaseOrder;
  mayApprove: boolean;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/** One order with its lines, and how much of each has come. */
function OrderPanel({ order, mayApprove, reload, onClose }: OrderPanelProps) {
  // Loaded by id for the lines alone; title, facts and steps use the row. It also follows changes
  // to the stock, besides those to orders.
  const whole = useLoaded({
    choice: [idOf(order)],
    load: signal => stockProcurementApi.getPurchaseOrder(idOf(order), signal),
    changes: ['purchase-orders', 'stock-inventory'],
  });
  // A step from the foot reloads both the register and the lines, as state and received amounts
  // come from different requests. The cost is tested against undefined, so a cost of 0 is still
  // shown. A reason is prefixed with who decided, if known. In the lines a missing quantity counts
  // as 0: 20 ordered and nothing recorded reads "0 of 20".
  return (
    <SidePanel
      title={numberOf(order)}
      sub={asText(order.supplier)}
      onClose={onClose}
      foot={
        <StatusActions
          of={order}
          actions={stepsOf(order, mayApprove)}
          about={orderTitle(order)}
          reload={[reload, whole]}
        />
      }
    >
      <FactList
        facts={[
          ['State', <ORDER_STATES.Badge key="state" of={order.status} />],
          ['Expected', formatDay(dateOnly(order.expectedDeliveryDate), 'short', '')],
          ['Cost', order.totalCost !== undefined && formatMoney(order.totalCost)],
          ['Ordered by', asText(order.createdByName)],
          ['Approved by', asText(order.approvedByName)],
          [
            'Reason',
            order.reason ? [order.decidedByName, order.reason].filter(Boolean).join(': ') : '',
            true,
          ],
          ['Notes', asText(order.notes), true],
        ]}
      />
      <Loaded from={whole} failed="The lines of this order could not be loaded.">
        {({ lines = [] }) => (
          <Rows label="Lines" rows={lines}>
            {line => (
              <Row
                key={idOf(line) || line.drugCode}
                title={asText(line.medicineName)}
                detail={[
                  asText(line.drugCode),
                  line.unitCost !== undefined && `${formatMoney(line.unitCost)} each`,
                ]
                  .filter(Boolean)
                  .join(' · ')}
              >
                {(line.quantityReceived ?? 0).toLocaleString('en')} of{' '}
                {(line.quantityOrdered ?? 0).toLocaleString('en')}
              </Row>
            )}
          </Rows>
        )}
      </Loaded>
    </SidePanel>
  );
}
