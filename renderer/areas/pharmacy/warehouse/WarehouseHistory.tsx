/*
 * Lists past warehouse transfers and returns together, with no actions on the rows. The columns
 * come from movementColumns, dated by completion, with a Type column added to tell the two
 * directions apart. A change to either transfers or returns concerns this list, so it names both
 * topics to its register.
 */
import { Tag } from '#ui/badges/Tag';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageHeader } from '#ui/page/PageHeader';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { type WarehouseRecord, warehouseService } from '../services/warehouseService';
import { movementColumns } from './WarehouseMovements';

/**
 * Number is split off so that Type can stand second: number, type, items, date, status.
 */
const [reference, ...others] = movementColumns('Reference', 'Date', 'completedAt');
const columns: Column<WarehouseRecord>[] = [
  reference!,
  {
    id: 'type',
    title: 'Type',
    // Whatever is not marked as a return counts as a transfer, a missing mark included.
    value: row => (row.isReturn ? 'Return' : 'Transfer'),
    cell: row => <Tag>{row.isReturn ? 'Return' : 'Transfer'}</Tag>,
  },
  ...others,
];

/** What has been moved, in either direction. */
export function WarehouseHistory() {
  const register = useRegister({
    name: 'warehouse history',
    // Page and limit are picked out by name, so nothing else in the query reaches the service.
    load: ({ page, limit }, signal) => warehouseService.getWarehouseHistory({ page, limit }, signal),
    ordered: true,
    changes: ['warehouse-transfers', 'warehouse-returns'],
  });
  return (
    <>
      <PageHeader title="Transfer History" detail="Complete log of all warehouse transfers and returns" />
      <Register
        of={register}
        label="Transfer history"
        columns={columns}
        people
        exportAs="warehouse-history"
        empty={
          <EmptyState
            type="inventory"
            size="small"
            title="No transfer history"
            description="Transfer history will appear here once transfers or returns are completed"
          />
        }
      />
    </>
  );
}
