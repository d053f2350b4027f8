/*
 * Lists the requisitions sent to Accounts and opens one in a side panel, where it can be printed,
 * resent, given its order number or followed by a delivery. The requisitions fill the table and
 * the panel; the stock items are needed for the delivery dialog, together with movements still
 * waiting to be sent. Recording a delivery reloads both. The order number is saved on leaving its
 * field, and a save already running picks up a later correction by itself.
 */
import { Button, TextInput } from '@mantine/core';
import { useMemo, useRef, useState } from 'react';
import { formatOpsDateShort, formatOpsDay, formatOpsTime } from '#core/display/facilityTime';
import { apiErrorMessage } from '#core/kit/errors';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useWaitingWrites } from '#ui/data/useWaitingWrites';
import { Dialog } from '#ui/dialogs/Dialog';
import { PdfPreviewModal } from '#ui/documents/viewer/PdfPreviewModal';
import { Toast } from '#ui/feedback/Toast';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { SidePanel, useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { badgeColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { CateringRequisition } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import { REQUISITION_STATUS_PILLS } from '../vocabulary';
import { RecordStockDialog } from './RecordStockDialog';
import { StockHeader, type StockPageProps } from './StockViews';
import { unsentOf, withUnsent } from './stockRules';
import '../meals.css';

/**
 * Apart from "all", the values are requisition statuses and are compared as they stand. Received
 * and cancelled requisitions have no tab and are found under All.
 */
const FILTERS = [
  { value: 'all', label: 'All' },
  { value: 'sent', label: 'Waiting' },
  { value: 'part_received', label: 'Part received' },
];

const columnsOf = (tz?: string): Column<CateringRequisition>[] => [
  { id: 'number', title: 'Number', value: row => row.number, cell: row => <b>{row.number}</b> },
  {
    id: 'raised',
    title: 'Raised',
    // The value is the raw time, and only the cell turns it into a day in the facility's zone.
    value: row => row.createdAt,
    cell: row => formatOpsDay(row.createdAt, tz),
  },
  { id: 'items', title: 'Items', value: row => row.items.length },
  { id: 'what', title: 'What', value: row => row.items.map(({ name }) => name).join(', ') },
  badgeColumn('status', 'Status', row => row.status, REQUISITION_STATUS_PILLS),
];

/**
 * Holds the order as it was when the button was pressed. A delivery starts on the first line still
 * short: with 10 of 10 and 2 of 5 received, that is the second line. A line without a quantity
 * counts as 0 asked and is passed over.
 */
type Open = { kind: 'delivery' | 'print'; order: CateringRequisition };

/** What was asked of Accounts, and what of it has arrived. */
export function CateringRequisitionsPage({ onView }: StockPageProps) {
  const orders = useLoaded({ load: cateringService.requisitions, changes: ['catering', 'catering-stock'] });
  // Loaded along with the page, before any delivery is opened. If the dialog is asked for sooner
  // than the items arrive, a plain dialog with the loading or failed state stands in for it.
  const stock = useLoaded({ load: cateringService.stockItems, changes: ['catering', 'catering-stock'] });
  // Movements that have not yet been sent are worked into the items given to the delivery dialog,
  // which would otherwise show stock without them.
  const unsent = unsentOf(useWaitingWrites(['catering-stock']));
  const [filter, setFilter] = useState('all');
  const [open, setOpen] = useState<Open>();
  const { tz } = useKitchen();
  const columns = useMemo(() => columnsOf(tz), [tz]);
  const all = orders.data ?? [];
  // Serves both the tab counts and the table, so a tab's number and its rows agree.
  const fits = (value: string) => all.filter(({ status }) => value === 'all' || status === value);
  const panel = useSidePanel<CateringRequisition>();
  // Finds the current version of the opened requisition, so the panel follows a reload. It
  // searches all of them, so the panel stays open when a change of status or tab takes the row out
  // of the table.
  const shown = all.find(({ _id }) => _id === panel.open?._id);
  return (
    <>
      <StockHeader
        view="requisitions"
        onView={onView}
        detail="FF3 order requests, each with its FF4 General Expense form, sent to Accounts, and what has arrived."
      />
      <WithSidePanel
        panel={
          shown && (
            <Requisition
              key={shown._id}
              order={shown}
              reload={orders}
              onDelivery={() => setOpen({ kind: 'delivery', order: shown })}
              onPrint={() => setOpen({ kind: 'print', order: shown })}
              onClose={panel.close}
            />
          )
        }
      >
        <PageCard flush>
          <Toolbar>
            <ViewTabs
              label="Requisitions"
              value={filter}
              onChange={setFilter}
              options={FILTERS.map(({ value, label }) => ({
                value,
                label,
                count: orders.data && fits(value).length,
              }))}
            />
          </Toolbar>
          <Loaded from={orders} failed="The requisitions could not be loaded.">
            {() => (
              <DataTable
                label="Requisitions to Accounts"
                rows={fits(filter)}
                rowKey={row => row._id}
                columns={columns}
                pageSize={25}
                empty="No requisitions yet."
                filtered={filter !== 'all'}
                onClearFilters={() => setFilter('all')}
                onOpen={panel.show}
                openLabel=""
                openKey={shown?._id}
              />
            )}
          </Loaded>
        </PageCard>
      </WithSidePanel>
      {open?.kind === 'delivery' && !stock.data && (
        <Dialog title="Record stock" size={520} onClose={() => setOpen(undefined)}>
          <Loaded from={stock} failed="The stores could not be loaded.">
            {() => null}
          </Loaded>
        </Dialog>
      )}
      {open?.kind === 'delivery' && stock.data && (
        <RecordStockDialog
          items={withUnsent(stock.data.items, unsent)}
          initial={{
            type: 'received',
            itemId: open.order.items.find(line => line.received < (line.quantity ?? 0))?.itemId,
            requisitionId: open.order._id,
          }}
          reload={[orders, stock]}
          onClose={() => setOpen(undefined)}
        />
      )}
      {open?.kind === 'print' && (
        <PdfPreviewModal
          title={`Requisition ${open.order.number}`}
          load={() => cateringService.reportPdf('requisition', { id: open.order._id })}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  );
}

interface RequisitionProps {
  order: CateringRequisition;
  /**
   * Only the requisitions are reloaded from the panel: neither resending nor an order number goes
   * through the stock.
   */
  reload: { reload: () => Promise<void> };
  onDelivery: () => void;
  onPrint: () => void;
  onClose: () => void;
}

function Requisition({ order, reload, onDelivery, onPrint, onClose }: RequisitionProps) {
  // A supervisor can edit the order number and resend; others see the number as a plain fact.
  const { tz, isSupervisor } = useKitchen();
  const { _id, status, sentAt, sentTo } = order;
  // Until somebody types, it is what the order has, which a colleague may enter meanwhile.
  const [typed, setTyped] = useState<string>();
  // The number as last left in the field. It is a ref because a running save has to see a value
  // set after it started, which state captured by its closure would not show. The panel is keyed
  // by requisition, so the value cannot pass to another one.
  const left = useRef('');
  const save = useAction(
    async () => {
      // Declared outside the loop body because the loop condition reads it too.
      let orderNumber: string;
      // Whoever corrects it while it is being saved has it saved once more.
      do {
        // Copied before the first wait, so the condition can tell whether the field was left again
        // meanwhile. If "A1" is being saved and "A12" is left, the two differ and a second round
        // sends "A12".
        orderNumber = left.current;
        await cateringService.updateRequisition(_id, { orderNumber });
        // Waited for before the typed text is dropped; otherwise the field would briefly fall back
        // to the old number.
        await reload.reload();
      } while (orderNumber !== left.current);
      // Drops the typed text only if it is still what was saved. Somebody may have gone on typing
      // without leaving the field, and that text must survive. The updater form reads the current
      // text, not the one from when the save began.
      setTyped(now => (now?.trim() === orderNumber ? undefined : now));
    },
    // The panel may be closed by then: leaving the field is what saves.
    { done: 'Order number saved.', onFailed: error => Toast.error(apiErrorMessage(error)) },
  );
  const leaveNumber = () => {
    const number = typed?.trim();
    // Nothing typed, or nothing changed, needs no save. During a save the comparison with the
    // order is not enough: if "A1" is being replaced by "A2" and the user goes back to "A1", the
    // order may still say "A1", yet it has to be sent again. An emptied field is a change like any
    // other and clears the number.
    if (number === undefined || (number === order.orderNumber && !save.busy)) return setTyped(undefined);
    // Must be set before the run, since the save takes its number from here and receives no
    // argument.
    left.current = number;
    void save.run();
  };
  // Its failure is shown inside the panel, where the button is, unlike that of the order number.
  const resend = useAction(() => cateringService.resendRequisition(_id), { done: 'Sent again.', reload });
  // Shown only when there is a sending time; otherwise the fact reads "Not sent".
  const sent = `${formatOpsDay(sentAt, tz)}, ${formatOpsTime(sentAt, tz)} to ${sentTo}`;
  return (
    <SidePanel
      title={order.number}
      sub={<REQUISITION_STATUS_PILLS.Badge of={status} />}
      onClose={onClose}
      foot={
        <>
          <Button variant="default" onClick={onPrint}>
            Print
          </Button>
          {isSupervisor && status === 'sent' && (
            <Button variant="default" loading={resend.busy} onClick={() => resend.run()}>
              Resend
            </Button>
          )}
          {!['received', 'cancelled'].includes(status) && (
            <Button onClick={onDelivery}>Record delivery</Button>
          )}
        </>
      }
    >
      <ActionError of={resend} />
      <FactList
        facts={[
          ['Raised by', order.raisedByName],
          ['Sent', sentAt ? sent : 'Not sent'],
          ['Needed by', formatOpsDateShort(order.neededBy)],
          ['Note for Accounts', order.note],
          // A supervisor has the field for it below.
          ['Order number from Accounts', !isSupervisor && order.orderNumber],
        ]}
      />
      <table className="ml-cycle ml-card">
        <thead>
          <tr>
            {['Item', 'Asked', 'Received'].map(title => (
              <th key={title} scope="col">
                {title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {order.items.map(({ itemId, name, unit, quantity, received }) => (
            <tr key={`${itemId} ${name}`}>
              <td>
                {name}, {unit}
              </td>
              <td>{quantity}</td>
              <td>{received}</td>
            </tr>
          ))}
        </tbody>
      </table>
      {isSupervisor && (
        <div className="ml-fields">
          <TextInput
            label="Order number from Accounts"
            placeholder="Add when Accounts replies"
            value={typed ?? order.orderNumber}
            onChange={event => setTyped(event.currentTarget.value)}
            onBlur={leaveNumber}
          />
        </div>
      )}
      <p className="ml-quiet">
        Recording a delivery adds it to the stock card and marks what is still to come.
      </p>
    </SidePanel>
  );
}
