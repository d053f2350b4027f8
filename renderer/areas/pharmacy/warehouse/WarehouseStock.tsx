/*
 * Lists what the warehouse holds and lets rows be added, edited and deleted. Open recalls feed
 * both the State column and the marking of rows, so the two agree. Adding and editing share one
 * dialog, driven by a single piece of state, while deleting asks first and then runs as an action.
 * Both reload the register of the table.
 */
import { Alert, Button, Select } from '@mantine/core';
import { IconAlertTriangle, IconPlus } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageHeader } from '#ui/page/PageHeader';
import { badgeColumn, dayColumn, moneyColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import { inPharmacyWords } from '../services/pharmacyErrors';
import type { RecalledStockKeys } from '../services/recalledStock';
import { type WarehouseStockItem, warehouseService } from '../services/warehouseService';
import { STOCK_STATES } from '../stock/stockRows';
import { RECALLS_UNKNOWN, useOpenRecalls } from '../stock/useOpenRecalls';
import { WarehouseItemDialog } from './WarehouseItemDialog';
import { WAREHOUSE_STOCK_CATEGORIES } from './warehouseItemForm';
import { storeItemName, storeStateOf } from './warehouseWords';

/**
 * A function rather than a constant, because the state of a row depends on the recalls known at
 * the time. The expiry is cut to its first ten characters, which leaves the day without the time.
 */
const columnsFor = (recalls: RecalledStockKeys): Column<WarehouseStockItem>[] => [
  { id: 'medicine', title: 'Medicine', value: storeItemName, whole: true },
  { id: 'batch', title: 'Batch', value: row => row.batchNumber },
  {
    id: 'quantity',
    title: 'Quantity',
    // The value stays a number, and only the cell groups the digits: 12500 shows as "12,500".
    value: row => row.quantity,
    cell: row => row.quantity.toLocaleString('en'),
    align: 'right',
  },
  {
    id: 'category',
    title: 'Category',
    value: row => row.category,
    cell: row => (row.category ? <Tag>{row.category}</Tag> : '—'),
  },
  moneyColumn('cost', 'Cost', row => row.costPrice),
  dayColumn('expiry', 'Expiry', row => row.expiryDate.slice(0, 10)),
  badgeColumn('state', 'State', row => storeStateOf(row, recalls), STOCK_STATES),
];

/**
 * Filters and loader stand outside the component, so they are the same objects on each render.
 */
const FILTERS = { category: '' };
const load = (query: RegisterQuery<typeof FILTERS>, signal?: AbortSignal) =>
  warehouseService.getWarehouseStock(query, signal);

/** What the store itself holds. */
export function WarehouseStock() {
  // Undefined means no dialog, 'new' an empty one, and a row means that row is edited. The table
  // passes `edit` straight to onOpen, so opening a row stores it here.
  const [edited, edit] = useState<WarehouseStockItem | 'new'>();
  const prompt = usePrompt();
  // When the recalls are unknown a warning shows above the table, but the list itself remains
  // usable.
  const { keys, areUnknown } = useOpenRecalls();
  // The columns are rebuilt only when the recall keys change, not on each render.
  const columns = useMemo(() => columnsFor(keys), [keys]);
  const register = useRegister({
    name: 'warehouse stock',
    load,
    filters: FILTERS,
    ordered: true,
    changes: ['warehouse-stock'],
  });
  // Deletes without asking, so it should be reached through `ask` alone. A failure passes through
  // inPharmacyWords() and shows in the ActionError above the table.
  const remove = useAction(
    (row: WarehouseStockItem) => warehouseService.deleteWarehouseStock(row.id).catch(inPharmacyWords()),
    { reload: register, done: 'Deleted from the warehouse' },
  );
  // The question names batch and quantity as well, since the same medicine can be in the list more
  // than once.
  const ask = async (row: WarehouseStockItem) => {
    const question = {
      title: `Delete "${row.medicationName}" from warehouse?`,
      message: `Batch ${row.batchNumber || '—'}, ${row.quantity.toLocaleString('en')} in stock. This cannot be undone.`,
      confirmLabel: 'Delete',
      cancelLabel: 'Keep',
      danger: true,
    };
    // Nothing waits for the deletion here; `remove` itself takes care of the message and the
    // reload.
    if (await prompt.confirm(question)) void remove.run(row);
  };
  return (
    <>
      <PageHeader title="Stock Management" detail="What the warehouse holds for the pharmacy">
        <Button leftSection={<IconPlus size={16} />} onClick={() => edit('new')}>
          Add stock
        </Button>
      </PageHeader>
      {areUnknown && (
        <Alert role="alert" color="yellow" icon={<IconAlertTriangle size={18} />} mb="md">
          {RECALLS_UNKNOWN}
        </Alert>
      )}
      <ActionError of={remove} />
      <Register
        of={register}
        label="Warehouse stock"
        columns={columns}
        search="Medicine, code or batch"
        exportAs="warehouse-stock"
        marked={row => {
          // Worked out with the same function and keys as the State column, so the mark cannot
          // contradict the badge.
          const state = storeStateOf(row, keys);
          // Only these two states mark a row, with their label as the text. For any other, such as
          // 'low', the result is false.
          return ['recalled', 'expired'].includes(state) && STOCK_STATES.label(state);
        }}
        onOpen={edit}
        openLabel="Edit"
        actions={row => [{ label: 'Delete', danger: true, onClick: () => void ask(row) }]}
        empty="The warehouse is empty"
      >
        <Select
          aria-label="Category"
          placeholder="All categories"
          w={170}
          clearable
          data={[...WAREHOUSE_STOCK_CATEGORIES]}
          {...register.field('category')}
        />
      </Register>
      {edited && (
        <WarehouseItemDialog
          item={edited === 'new' ? undefined : edited}
          reload={register}
          onClose={() => edit(undefined)}
        />
      )}
    </>
  );
}
