/*
 * Shows the catering stock list with its low-stock alert, the adjustments waiting for a decision
 * and a side panel for one item. Loaded items are first overlaid with movements not yet sent, and
 * the alert, tab counts, table rows and side card read that merged list. The side panel remembers
 * which item was picked, while one piece of state decides which dialog is open. Booking, adding
 * and deciding are handed the stock loader to reload, so new figures come back through the same
 * path.
 */
import { Alert, Button } from '@mantine/core';
import { useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { InTurn } from '#ui/data/InTurn';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useWaitingWrites } from '#ui/data/useWaitingWrites';
import { PdfPreviewModal } from '#ui/documents/viewer/PdfPreviewModal';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { CateringStockItem } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import { AddStockItemDialog } from './AddStockItemDialog';
import { CateringStockCard } from './CateringStockCard';
import { RaiseRequisitionDialog } from './RaiseRequisitionDialog';
import { RecordStockDialog } from './RecordStockDialog';
import { StockHeader, type StockPageProps } from './StockViews';
import {
  itemsShown,
  lastMovement,
  lowInWords,
  STOCK_FILTERS,
  type StockRow,
  unsentOf,
  withUnsent,
} from './stockRules';
import '../meals.css';

const COLUMNS: Column<StockRow>[] = [
  { id: 'name', title: 'Item', value: item => item.name, cell: item => <b>{item.name}</b> },
  { id: 'unit', title: 'Unit', value: item => item.unit },
  { id: 'balance', title: 'In stock', value: item => item.balance },
  {
    id: 'reorder',
    title: 'Reorder at',
    // An item with daily supply shows a word here instead of its level, so this column's values
    // mix text and numbers.
    value: item => (item.supply === 'daily' ? 'Daily' : item.reorderLevel),
    align: 'right',
  },
  {
    id: 'status',
    title: 'Status',
    // Daily supply is tested first, so such an item reads "Daily delivery" even when its low flag
    // is set. The cell below follows the same order, and the two have to agree.
    value: item => (item.supply === 'daily' ? 'Daily delivery' : item.low ? 'Low' : 'OK'),
    cell: ({ supply, low }) =>
      supply === 'daily' ? (
        <Tag color="info">Daily delivery</Tag>
      ) : (
        <Tag color={low ? 'warning' : 'good'}>{low ? 'Low' : 'OK'}</Tag>
      ),
  },
  { id: 'last', title: 'Last movement', value: lastMovement },
];
/** An open stock card lists all movements, and leaves less room. */
const BESIDE_A_CARD = COLUMNS.filter(({ id }) => id !== 'last');

/**
 * One value holds whichever dialog is open, so two can't be open together. A movement may come
 * without an item, and the dialog then picks one itself.
 */
type Open =
  | { kind: 'add' }
  | { kind: 'raise' }
  | { kind: 'print'; item: CateringStockItem }
  | { kind: 'move'; type: string; itemId?: string };

/** What the kitchen keeps in its stores, and the card of one item. */
export function CateringStockPage({ onView }: StockPageProps) {
  // Recording stock is offered to everybody. Adding items, raising requisitions and deciding on
  // adjustments are drawn for a supervisor alone, while others still see the adjustments that
  // wait.
  const { isSupervisor } = useKitchen();
  const stock = useLoaded({
    load: cateringService.stockItems,
    changes: ['catering', 'catering-stock'],
  });
  // 'all' and an empty search are the resting values that the table below compares with to tell
  // whether it is filtered, so a changed default has to be changed there too.
  const [filter, setFilter] = useState('all');
  const [search, setSearch] = useState('');
  const [open, setOpen] = useState<Open>();
  const close = () => setOpen(undefined);
  // These are stock movements still waiting to be sent from here.
  const unsent = unsentOf(useWaitingWrites(['catering-stock']));
  // Until the stock has loaded this is an empty list, which also keeps "Record stock" disabled.
  // With a balance of 10 and waiting issues of 5 and 2, the row shows 3.
  const items = withUnsent(stock.data?.items ?? [], unsent);
  // Taken as loaded: unsent movements are merged into the items above but not into this list.
  const pending = stock.data?.pendingAdjustments ?? [];
  const panel = useSidePanel<CateringStockItem>();
  // The item is looked up again by id instead of using the copy the panel holds, so an open card
  // follows reloads and unsent movements. If the id is no longer in the list, the card disappears
  // and the table gets its full columns back.
  const shown = items.find(({ _id }) => _id === panel.open?._id);
  const low = lowInWords(items);
  // The promise resolves to the choice itself and drops the service's answer, because the message
  // afterwards has to know which button was pressed. All rows share this one action, so while one
  // decision is running the buttons of the others are disabled as well.
  const decide = useAction(
    (id: string, approve: boolean) => cateringService.decideAdjustment(id, approve).then(() => approve),
    {
      // Running it with false, for example, ends in "Adjustment rejected."
      done: approve => (approve ? 'Adjustment approved.' : 'Adjustment rejected.'),
      reload: stock,
      // The buttons sit in a plain list without a form that could show an error, so a failure is
      // told in a toast.
      onFailed: error => Toast.error(apiErrorMessage(error)),
    },
  );
  return (
    <>
      <StockHeader
        view="stock"
        onView={onView}
        detail="Catering's own stores, kept separate from pharmacy and medical supplies."
      >
        <Button
          variant="default"
          disabled={items.length === 0}
          onClick={() => setOpen({ kind: 'move', type: 'received', itemId: shown?._id })}
        >
          Record stock
        </Button>
        {isSupervisor && (
          <>
            <Button variant="default" onClick={() => setOpen({ kind: 'add' })}>
              Add item
            </Button>
            <Button onClick={() => setOpen({ kind: 'raise' })}>Raise requisition</Button>
          </>
        )}
      </StockHeader>
      <WithSidePanel
        panel={
          shown && (
            <CateringStockCard
              key={shown._id}
              item={shown}
              onAction={type => setOpen({ kind: 'move', type, itemId: shown._id })}
              onPrint={() => setOpen({ kind: 'print', item: shown })}
              onClose={panel.close}
            />
          )
        }
      >
        <InTurn ready={!stock.loading} placeholder={<SkeletonRows rows={10} />}>
          {() => (
            <>
              {low && (
                <Alert color="warning" mb="sm">
                  <b>{low.lead}</b> {low.names}
                </Alert>
              )}
              {pending.length > 0 && (
                <div className="ml-above">
                  <PageCard title="Adjustments to approve" count={pending.length}>
                    {pending.map(({ _id, itemId, itemName, quantity, reason, recordedByName }) => {
                      // An adjustment that carries no item name, or an empty one, takes it from
                      // the loaded item with the same id.
                      const name = itemName || items.find(item => item._id === itemId)?.name;
                      return (
                        <div key={_id} className="ml-open">
                          <span>
                            <b>{name}:</b> {quantity > 0 && '+'}
                            {quantity}. {reason}
                          </span>
                          <small>By {recordedByName}</small>
                          {isSupervisor && (
                            <>
                              <Button
                                size="xs"
                                variant="default"
                                disabled={decide.busy}
                                onClick={() => decide.run(_id, false)}
                              >
                                Reject
                              </Button>
                              <Button size="xs" disabled={decide.busy} onClick={() => decide.run(_id, true)}>
                                Approve
                              </Button>
                            </>
                          )}
                        </div>
                      );
                    })}
                  </PageCard>
                </div>
              )}
              <PageCard flush>
                <Toolbar
                  right={
                    <SearchBox value={search} onChange={setSearch} placeholder="Search item..." width={200} />
                  }
                >
                  <ViewTabs
                    label="Stock items"
                    value={filter}
                    onChange={setFilter}
                    options={STOCK_FILTERS.map(({ value, label, has }) => ({
                      value,
                      label,
                      count: stock.data && items.filter(has).length,
                    }))}
                  />
                </Toolbar>
                <Loaded from={stock} failed="The stores could not be loaded.">
                  {() => (
                    <DataTable
                      label="Stock"
                      rows={itemsShown(items, filter, search)}
                      rowKey={item => item._id}
                      columns={shown ? BESIDE_A_CARD : COLUMNS}
                      empty={`No stock items yet.${isSupervisor ? ' Add what catering keeps in its stores.' : ''}`}
                      filtered={filter !== 'all' || search !== ''}
                      onClearFilters={() => {
                        // Both have to go back, because either one alone still counts as filtered.
                        setFilter('all');
                        setSearch('');
                      }}
                      onOpen={panel.show}
                      openLabel=""
                      openKey={shown?._id}
                    />
                  )}
                </Loaded>
              </PageCard>
            </>
          )}
        </InTurn>
      </WithSidePanel>
      {open?.kind === 'add' && <AddStockItemDialog reload={stock} onClose={close} />}
      {open?.kind === 'move' && (
        <RecordStockDialog items={items} initial={open} reload={stock} onClose={close} />
      )}
      {open?.kind === 'raise' && (
        <RaiseRequisitionDialog
          items={items}
          onClose={close}
          onDone={() => {
            // The dialog is closed before the view changes. The number of the new requisition is
            // handed over too, but this page has no use for it.
            close();
            onView('requisitions');
          }}
        />
      )}
      {open?.kind === 'print' && (
        <PdfPreviewModal
          title={`Stock card, ${open.item.name}`}
          load={() => cateringService.reportPdf('stock-card', { itemId: open.item._id })}
          onClose={close}
        />
      )}
    </>
  );
}
