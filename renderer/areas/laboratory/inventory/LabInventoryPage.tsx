/*
 * Shows the laboratory's stock as a register with search, filters and figures, and opens the
 * dialogs and the drawer for single items. `loadLabInventory` reads the pages, keeps the rows of
 * this facility and turns them into table rows, on which the filters and figures then work.
 * Departments are loaded apart and feed the column, the filter and both dialogs. `shown` and
 * `edited` decide between drawer and dialog, and a dialog gets the register so that the list can
 * be reloaded after a save.
 */
import { Button, Select } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { asText, idOf } from '#core/kit/answers';
import { filterByFacility, getLaboratoryScope } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { useLoaded } from '#ui/data/useLoaded';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageHeader } from '#ui/page/PageHeader';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type FilteredHere, useRegister } from '#ui/table/useRegister';
import { type LabStockItem, labInventoryService } from '../services/labInventoryService';
import { lisDepartmentsService } from '../services/lisDepartmentsService';
import { readPages } from '../shared/requests/readPages';
import {
  type LabInventoryRow,
  priceText,
  STOCK_CATEGORIES,
  summaryOf,
  toLabInventoryRow,
} from './inventoryRules';
import { StockItemDialog } from './StockItemDialog';
import { StockItemDrawer } from './StockItemDrawer';

/**
 * Keyed by `statusType`, the same words that the tiles filter by.
 */
const TONES = { low: 'warning', expired: 'critical', normal: 'good' };
/**
 * The starting filters, which restrict nothing: "all" for the state and an empty text for the
 * others. The type of the filters is taken from this object, so a new filter starts here and needs
 * its condition in `here`.
 */
const ALL = { state: 'all', category: '', departmentId: '' };
type Filters = typeof ALL;

/**
 * The conditions apply together: a row has to pass the state, the category and the department. The
 * search text is made of name and batch only.
 */
const here: FilteredHere<LabInventoryRow, Filters> = {
  textOf: row => `${row.name} ${row.batch}`,
  fits: (row, { state, category, departmentId }) =>
    (state === 'all' || row.statusType === state) &&
    (!category || row.category === category) &&
    (!departmentId || row.departmentId === departmentId),
  limit: 5000,
};
const isExpired = ({ statusType }: LabInventoryRow) => statusType === 'expired';

/**
 * Reads the stock with the scope of the current laboratory, and then filters by facility once more
 * on this device.
 */
async function loadLabInventory(signal?: AbortSignal) {
  const { rows, total } = await readPages<LabStockItem>((page, limit) =>
    labInventoryService.listLabInventory({ page, limit, ...getLaboratoryScope() }, signal),
  );
  // The rows dropped here are taken off the total as well. With 120 in total, 100 rows read and 90
  // of them own, the result is 120 - 10 = 110, so 20 count as not read. Without a total from the
  // server, the number of rows read is used.
  const own = filterByFacility<LabStockItem>(rows, getFacilityId());
  // What belongs to others is no missing row.
  return { rows: own.map(toLabInventoryRow), total: (total ?? rows.length) - (rows.length - own.length) };
}

/** What the laboratory has on its shelves, and what has to be ordered or thrown away. */
export function LabInventoryPage() {
  const [isAdding, setAdding] = useState(false);
  // Serves as the key of the dialog for adding. Raising it makes React mount a fresh dialog, so
  // the next item starts with an empty form.
  const [round, setRound] = useState(0);
  // The row as it was when it was opened. The drawer looks up the current one by id and uses this
  // copy only if the row is no longer in the list.
  const [shown, show] = useState<LabInventoryRow>();
  // While this is set the drawer is hidden. `shown` stays as it was, so the drawer comes back when
  // editing ends.
  const [edited, edit] = useState<LabInventoryRow>();
  const register = useRegister<LabInventoryRow, Filters>({
    name: 'laboratory inventory',
    // The first argument is passed over because filtering happens on this device: no filter is
    // sent along.
    load: (_, signal) => loadLabInventory(signal),
    filters: ALL,
    here,
    size: 25,
    changes: ['lab-inventory'],
  });
  const departments = useLoaded({
    load: signal => lisDepartmentsService.getAll({ limit: 100 }, signal),
    changes: ['lab-departments'],
  });
  // Kept until the departments themselves change, because the columns are built anew with each new
  // list. Before they have arrived the list is empty.
  const choices = useMemo(
    () => (departments.data ?? []).map(each => ({ value: idOf(each), label: asText(each.name) })),
    [departments.data],
  );
  // Undefined until the list has been loaded, which is something else than an empty list.
  const rows = register.loaded.data?.rows;
  const summary = useLoaded({
    when: rows?.length === 0,
    // The summary of the server is asked for only when the list has loaded and is empty. Otherwise
    // the rows themselves give the figures.
    load: signal => labInventoryService.getLabInventorySummary(getLaboratoryScope(), signal),
  });
  // Of a list that this device never had, only what was entered here is known.
  const isRest = register.loaded.fromCache && rows?.every(({ _isLocal }) => _isLocal);
  // Figures come from the loaded rows, not from the filtered ones, so choosing a filter does not
  // change them.
  const figures = rows?.length ? summaryOf(rows) : summary.data;
  // Null stands for a figure that cannot be known, undefined for one that may still come. An empty
  // list from the cache also counts as such a rest, since `every` is true for no rows, and gives
  // null instead of a misleading zero.
  const figure = (value: number | string | undefined) =>
    isRest ? null : (value ?? (register.loaded.error || summary.error ? null : undefined));

  // The map spares a search through all departments for each row.
  const columns = useMemo<Column<LabInventoryRow>[]>(() => {
    const names = new Map(choices.map(({ value, label }) => [value, label]));
    return [
      { id: 'name', title: 'Item', value: row => row.name, whole: true },
      { id: 'batch', title: 'Batch', value: row => row.batch },
      { id: 'category', title: 'Category', value: row => row.category },
      {
        id: 'department',
        title: 'Department',
        // Its names come later than the rows, and push no column away.
        width: 150,
        // A dash stands for an item without a department as well as for one whose department name
        // is not known yet.
        value: row => names.get(row.departmentId) ?? '—',
      },
      {
        id: 'expiry',
        title: 'Expires on',
        // The raw day is the value and the worded one is only drawn; the price below is split in
        // the same way.
        value: row => row._rawExpiryDate,
        cell: row => row.expiryDate,
      },
      { id: 'price', title: 'Price', value: row => row._rawPrice, cell: row => row.price },
      { id: 'stock', title: 'In stock', value: row => row.stock },
      {
        id: 'status',
        title: 'Status',
        value: row => row.status,
        cell: row => (
          <>
            <Tag color={TONES[row.statusType]}>{row.status}</Tag> <SyncPendingBadge item={row} />
          </>
        ),
      },
    ];
  }, [choices]);

  // Items without an id get no "Edit", because the dialog reads and updates an item by its id. The
  // drawer and its edit button both look up the row anew, so that after a reload they work with
  // the current figures. Only the dialog for adding gets `onAgain`, and with it the button for
  // another item.
  return (
    <>
      <PageHeader title="Inventory">
        <Button leftSection={<IconPlus size={16} />} onClick={() => setAdding(true)}>
          Add item
        </Button>
      </PageHeader>
      <Register
        of={register}
        label="Stock"
        failed="The stock could not be loaded."
        columns={columns}
        search="Item or batch"
        exportAs="laboratory-stock"
        tiles={[
          { label: 'Items', value: figure(figures?.total) },
          {
            label: 'Low stock',
            value: figure(figures?.low),
            color: figures?.low ? 'warning' : undefined,
            ...register.tile({ state: 'low' }),
          },
          {
            label: 'Expired',
            value: figure(figures?.expired),
            color: figures?.expired ? 'critical' : undefined,
            ...register.tile({ state: 'expired' }),
          },
          { label: 'Total value', value: figure(figures && priceText(figures.totalValue)) },
        ]}
        critical={isExpired}
        onOpen={show}
        openLabel=""
        next={row => (row.id ? { label: 'Edit', onClick: () => edit(row) } : undefined)}
        empty="Nothing in stock yet"
      >
        <Select
          aria-label="Category"
          placeholder="Category"
          w={150}
          clearable
          data={STOCK_CATEGORIES}
          {...register.field('category')}
        />
        <Select
          aria-label="Department"
          placeholder="Department"
          w={190}
          clearable
          data={choices}
          {...register.field('departmentId')}
        />
      </Register>
      {isAdding && (
        <StockItemDialog
          key={round}
          departments={choices}
          stock={register}
          onClose={() => setAdding(false)}
          onAgain={() => setRound(round + 1)}
        />
      )}
      {shown && !edited && (
        <StockItemDrawer
          row={rows?.find(({ id }) => id === shown.id) ?? shown}
          department={choices.find(({ value }) => value === shown.departmentId)?.label ?? ''}
          onEdit={() => edit(rows?.find(({ id }) => id === shown.id) ?? shown)}
          onClose={() => show(undefined)}
        />
      )}
      {edited && (
        <StockItemDialog
          row={edited}
          departments={choices}
          stock={register}
          onClose={() => edit(undefined)}
        />
      )}
    </>
  );
}
