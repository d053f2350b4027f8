/*
 * Shows the stock of the facility as a searchable list with figures above it, and opens the
 * dialogs that change it. The list and the figures load separately, and both load again after a
 * change, so they keep in step. Open recalls and the excursions of the cold chain feed the
 * columns, and the recalls also decide which rows are critical and which action a row offers
 * first. One `opened` state holds the dialog in view together with its row. Reordering leaves for
 * another tab through `onTab`, and counting a controlled drug goes to its register through
 * `onRegister`.
 */
import { Alert, Button, Select } from '@mantine/core';
import { IconAlertTriangle, IconPlus } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { formatMoney } from '#core/display/money';
import { inOtherWords } from '#core/http/ApiError';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { DeleteConfirmModal } from '#ui/dialogs/DeleteConfirmModal';
import { PageHeader } from '#ui/page/PageHeader';
import type { StatTile } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import { Register } from '#ui/table/Register';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import { useExcursions } from '../outgoing/excursions';
import { FridgeLogUnread } from '../outgoing/FridgeLogUnread';
import { WriteOffDialog } from '../outgoing/WriteOffDialog';
import { pharmacyService } from '../services/pharmacyService';
import type { StockItem } from '../services/stockCalls';
import { PERIOD_IN_WORDS, type PharmacyPeriod } from '../vocabulary';
import { AdjustStockDialog, NewCategoryDialog, PackUnitsDialog } from './StockDialogs';
import { InactiveStock, StockMovements } from './StockHistory';
import type { StockTabProps } from './StockHub';
import { StockItemDialog } from './StockItemDialog';
import { stockColumns } from './stockColumns';
import {
  isUnusable,
  type StockRow,
  stockRowName,
  stockRowOf,
  stockRowPack,
  stockStateOf,
  stockSummary,
} from './stockRows';
import type { WantedMedicine } from './stockTabs';
import { useCategories } from './useCategories';
import { RECALLS_UNKNOWN, useOpenRecalls } from './useOpenRecalls';

const VIEWS = [
  { value: 'stock', label: 'In use' },
  { value: 'movements', label: 'Movements' },
  { value: 'inactive', label: 'Inactive' },
] as const;

/**
 * Given to the register and to the figures alike. With different lists, the tiles could go on
 * showing numbers that the rows below have already left behind.
 */
const CHANGES = ['stock-inventory', 'stock', 'inventory', 'medicines'];
/**
 * The filters at rest. An empty category means no restriction, and `load` then leaves it out of
 * the request.
 */
const EVERYTHING = { category: '' };
const SIZE = 20;

/**
 * The category is sent in small letters, so 'Tablets' is asked for as 'tablets'. `total` is the
 * server's count and is not reduced by the facility filter, so a page can have fewer rows than the
 * total suggests even when nothing else follows.
 */
async function load({ category, ...query }: RegisterQuery<typeof EVERYTHING>, signal?: AbortSignal) {
  const asked = { ...query, ...(category && { category: category.toLowerCase() }) };
  const { rows, total } = await pharmacyService.getStockList(asked, signal);
  return { total, rows: filterByFacility<StockItem>(rows, getFacilityId()).map(stockRowOf) };
}

/**
 * Stands in for the answer of a failed request, so that one failure does not take the other
 * figures with it.
 */
const none = () => undefined;

/**
 * What Replenishment needs to find the medicine again or to start an order for it: the code, the
 * name with its pack, and the supplier and cost of this batch.
 */
const wantedOf = (row: StockRow): WantedMedicine => ({
  drugCode: row.drugCode,
  medicineName: stockRowPack(row),
  supplier: row.supplier,
  unitCost: row.purchasePrice,
});

/**
 * These dialogs work on one row. In `Opened` they can't be named without it, while 'add' and
 * 'category' have none.
 */
type OfRow = 'edit' | 'adjust' | 'units' | 'writeOff' | 'delete';
type Opened = { name: 'add' | 'category' } | { name: OfRow; row: StockRow };

/** Every batch on the shelves, with what is low, recalled or about to expire. */
export function StockInventoryTab({ onTab, onRegister }: StockTabProps) {
  const [view, setView] = useKept<(typeof VIEWS)[number]['value']>('pharmacy stock view', 'stock');
  // Only read here. It sets the span of the takings, both in the request and in the words under
  // the tile.
  const [period] = useKept<PharmacyPeriod>('pharmacy period', 'daily');
  // At most one dialog is open at a time, and undefined means none.
  const [opened, setOpened] = useState<Opened>();
  const categories = useCategories();
  const recalls = useOpenRecalls();
  const excursions = useExcursions();
  // Built again only when the recalls or excursions change, not at each keystroke in the search.
  const columns = useMemo(() => stockColumns(recalls.keys, excursions), [recalls.keys, excursions]);
  const register = useRegister({
    name: 'pharmacy stock',
    load,
    filters: EVERYTHING,
    size: SIZE,
    ordered: true,
    changes: CHANGES,
  });
  // The period is part of the choice because the statistics depend on it: another period needs
  // another answer. The dashboard is asked without it.
  const figures = useLoaded({
    remember: 'pharmacy stock figures',
    choice: [period],
    load: async signal => {
      // Both requests run at once, and each catches its own error. If only the statistics fail,
      // the tiles that come from the dashboard still have their numbers.
      const [dashboard, stats] = await Promise.all([
        pharmacyService.getStockInventoryDashboard(undefined, signal).catch(none),
        pharmacyService.getStats({ period }, signal).catch(none),
      ]);
      return { dashboard, stats };
    },
    changes: CHANGES,
  });
  const close = () => setOpened(undefined);
  // Spread into the dialogs that change stock, so they all reload the list and the figures and
  // close in the same way.
  const changed = { reload: [register, figures], onClose: close };
  const remove = useAction(
    (row: StockRow) =>
      pharmacyService.deleteStockInventory(row.id).catch((error: unknown) => {
        // Names the item, because the dialog is closed by then and the message stands above the
        // list.
        throw inOtherWords(error, `Failed to delete "${stockRowName(row)}". Please try again.`);
      }),
    { reload: changed.reload, done: 'Removed from stock' },
  );

  const page = register.loaded.data;
  // Whether the rows on screen are the whole stock. With 14 rows of 14 they are, and the summary
  // may count them itself. With 20 of 45, with a filter set, before the first answer or without a
  // total they are not, and undefined is passed instead of a part that would look like the whole.
  const isWhole = !register.table.filtered && page?.total !== undefined && page.total <= page.rows.length;
  const summary =
    figures.data &&
    stockSummary(figures.data.dashboard, figures.data.stats, isWhole ? register.rows : undefined);
  // Three answers for a tile: undefined as long as there is no summary, null when the summary
  // lacks this figure, otherwise the text, such as '1,234' for 1234. A figure of 0 counts as known
  // and is shown.
  const figure = (value: number | undefined, shown = value?.toLocaleString('en')) =>
    summary ? (value === undefined ? null : shown) : undefined;
  // The amount is formatted even when the value is missing, but `figure` then drops that text and
  // answers null.
  const money = (value: number | undefined) => figure(value, formatMoney(value, { decimals: 0 }));
  const tiles: StatTile[] = [
    { label: 'Medicines', value: figure(summary?.medicines) },
    {
      label: 'Out of stock',
      value: figure(summary?.outOfStock),
      color: summary?.outOfStock ? 'critical' : undefined,
      onClick: () => onTab('replenishment'),
    },
    {
      label: 'Low on stock',
      value: figure(summary?.lowStock),
      color: summary?.lowStock ? 'warning' : undefined,
      onClick: () => onTab('replenishment'),
    },
    {
      label: 'Expire in 90 days',
      value: figure(summary?.expiring),
      detail: summary?.expired ? `${summary.expired.toLocaleString('en')} have expired` : undefined,
      onClick: () => onTab('expiry-horizons'),
    },
    { label: 'Stock value', value: money(summary?.value), detail: 'At cost' },
    { label: 'Received', value: money(summary?.sales), detail: `From sales, ${PERIOD_IN_WORDS[period]}` },
  ];

  // Takes the dialog, then the row, and answers the click handler. Mind the last call:
  // `open('adjust')(row)` opens nothing yet, it only makes the handler.
  const open = (name: OfRow) => (row: StockRow) => () => setOpened({ name, row });
  const reorder = (row: StockRow) => ({
    label: 'Reorder',
    hint: 'Open Replenishment to raise a purchase order for this item',
    onClick: () => onTab('replenishment', wantedOf(row)),
  });
  const writeOff = (row: StockRow) => ({ label: 'Write off', onClick: open('writeOff')(row) });
  // Asked first when the button of a row is chosen: a short row gets Reorder there, and any other
  // row finds it in the menu.
  const isShort = (row: StockRow) => ['out', 'low'].includes(stockStateOf(row, recalls.keys));
  // A batch that can't be used any more gets Write off as its button, unless it is short. Without
  // a medicine id it does not, because the write-off is made out for that id.
  const mustLeave = (row: StockRow) => row.medicineId !== '' && isUnusable(row, recalls.keys);
  // Narrows `opened` to the dialogs that have a row, so `edited.row` can be read below without
  // another check.
  const edited = opened && 'row' in opened ? opened : undefined;

  return (
    <>
      <PageHeader title="Inventory">
        <ViewTabs label="View" value={view} onChange={setView} options={VIEWS} />
        <Button variant="default" onClick={() => setOpened({ name: 'category' })}>
          New category
        </Button>
        <Button leftSection={<IconPlus size={16} />} onClick={() => setOpened({ name: 'add' })}>
          Add stock
        </Button>
      </PageHeader>
      {recalls.areUnknown && (
        <Alert role="alert" color="yellow" icon={<IconAlertTriangle size={18} />} mb="md">
          {RECALLS_UNKNOWN}
        </Alert>
      )}
      {view === 'stock' && <FridgeLogUnread />}
      <ActionError of={remove} />
      {view === 'movements' && <StockMovements />}
      {view === 'inactive' && <InactiveStock />}
      {view === 'stock' && (
        <Register
          of={register}
          label="Stock items"
          columns={columns}
          people
          search="Medicine, code, barcode or batch"
          tiles={tiles}
          critical={row => isUnusable(row, recalls.keys)}
          onOpen={row => setOpened({ name: 'edit', row })}
          openLabel="Edit"
          next={row => (isShort(row) ? reorder(row) : mustLeave(row) ? writeOff(row) : undefined)}
          actions={row => [
            !isShort(row) && reorder(row),
            // The server doesn't know yet what waits here, and takes a count at once or not at all.
            row.id !== '' &&
              !row._isLocal &&
              (row.isControlledDrug
                ? { label: 'Count in the register', hint: 'With a witness', onClick: onRegister }
                : { label: 'Adjust stock', onClick: open('adjust')(row) }),
            // Else nothing would tell where the rest of it went.
            row.stock > 0 && !mustLeave(row) && row.medicineId !== '' && writeOff(row),
            { label: 'Pack size & units', onClick: open('units')(row) },
            row.id !== '' && {
              label: 'Delete',
              danger: true,
              disabled: row.stock > 0,
              hint: row.stock > 0 ? 'Write off what is left of it first' : undefined,
              onClick: open('delete')(row),
            },
          ]}
          empty="Nothing is in stock yet"
        >
          <Select
            aria-label="Category"
            placeholder="All Categories"
            w={170}
            clearable
            searchable
            data={categories.withThoseOf(register.rows)}
            {...register.field('category')}
          />
        </Register>
      )}
      {opened?.name === 'add' && <StockItemDialog categories={categories.list} {...changed} />}
      {opened?.name === 'category' && <NewCategoryDialog reload={categories} onClose={close} />}
      {edited?.name === 'edit' && (
        <StockItemDialog row={edited.row} categories={categories.list} {...changed} />
      )}
      {edited?.name === 'adjust' && <AdjustStockDialog row={edited.row} {...changed} />}
      {edited?.name === 'units' && <PackUnitsDialog row={edited.row} {...changed} />}
      {edited?.name === 'writeOff' && (
        <WriteOffDialog
          batch={{
            key: edited.row.id,
            medicineId: edited.row.medicineId,
            drugCode: edited.row.drugCode,
            medicineName: stockRowPack(edited.row),
            batchNumber: edited.row.batch,
            expiryDate: edited.row.expiryDate,
            unit: '',
            quantity: edited.row.stock,
            unitPrice: edited.row.purchasePrice,
          }}
          reason={stockStateOf(edited.row, recalls.keys)}
          onClose={close}
        />
      )}
      {edited?.name === 'delete' && (
        <DeleteConfirmModal
          isOpen
          itemType="Stock item"
          title="Delete stock item"
          question={`Delete ${stockRowName(edited.row)}?`}
          message="It can still be read under Inactive."
          confirmLabel="Delete"
          onCancel={close}
          onConfirm={() => {
            // The dialog closes before the deletion is answered. `edited` keeps the row for this
            // handler, and a failure is shown by `ActionError` on the page.
            close();
            void remove.run(edited.row);
          }}
        />
      )}
    </>
  );
}
