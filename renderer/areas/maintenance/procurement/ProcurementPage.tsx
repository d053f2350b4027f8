/*
 * Shows the register of purchases with tabs, search and four figures above it. One load supplies
 * everything: the tiles count its rows by status and take its two sums, and the register card gets
 * the same rows with the columns, tabs and search text defined here. Opening a row or raising a
 * request goes through the dialog stack, whose panel wraps the page and whose dialog is rendered
 * at its end, so both must stay in the output.
 */
import { Button } from '@mantine/core';
import { useMemo } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { WithSidePanel } from '#ui/page/SidePanel';
import { StatTiles } from '#ui/page/StatTiles';
import type { ScreenProps } from '#ui/shell/screen';
import { badgeColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import { useMaintenanceDialogStack } from '../dialogs';
import type { ProcurementRequest } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { RegisterCard, type RegisterTab } from '../shared/RegisterCard';
import { formatMaintenanceWhen } from '../shared/times';
import { useWorkshop } from '../shared/workshop';
import { formatMaintenanceMoney, MAINTENANCE_COLLECTIONS, PROCUREMENT_STATUSES } from '../vocabulary';
import { placeOf, waitingText } from './purchaseRules';

const columnsOf = (zone: string | undefined, currency: string): Column<ProcurementRequest>[] => [
  { id: 'number', title: 'Number', width: 110, value: row => row.number },
  {
    id: 'createdAt',
    title: 'Raised',
    width: 110,
    // The stored time is the column's value and only the cell turns it into the facility's
    // wording, which need not follow the order of time.
    value: row => row.createdAt,
    cell: row => formatMaintenanceWhen(row.createdAt, zone),
  },
  {
    id: 'from',
    title: 'From',
    width: 110,
    // An inspection's number wins over the source. Without one, a purchase with source 'reorder'
    // reads "Parts Store" and every other source reads "Manual".
    value: row => row.inspection?.number || (row.source === 'reorder' ? 'Parts Store' : 'Manual'),
  },
  { id: 'location', title: 'Location', width: 150, value: placeOf, whole: true },
  { id: 'items', title: 'Items', value: row => row.lines.map(({ name }) => name).join(', '), whole: true },
  {
    id: 'total',
    title: 'Total',
    width: 110,
    align: 'right',
    value: row => row.total,
    cell: row => formatMaintenanceMoney(row.total, currency),
  },
  { id: 'waiting', title: 'Waiting', width: 80, value: waitingText },
  badgeColumn('status', 'Status', row => row.status, PROCUREMENT_STATUSES, { width: 150 }),
];

/**
 * Builds a tab named and labelled after its first status; further statuses are held by it without
 * showing in its label.
 */
const under = (value: string, ...more: string[]): RegisterTab<ProcurementRequest> => ({
  value,
  label: PROCUREMENT_STATUSES.label(value),
  // For `under('ordered', 'part_received')` a row with either status is held, and one with
  // 'received' is not.
  holds: ({ status }) => status === value || more.includes(status),
});
/**
 * Each status belongs to one tab at most. A status named in none of them has no tab of its own, so
 * a new one must be added here to get a place beside "All", which has no `holds` test.
 */
const TABS = [
  { value: 'all', label: 'All' },
  under('draft', 'returned'),
  under('awaiting_approval'),
  under('approved'),
  under('ordered', 'part_received'),
  under('received'),
];

/**
 * What the search looks through. `join` writes an absent request number or supplier as empty text,
 * so the word "undefined" never becomes something to find.
 */
const textOf = (row: ProcurementRequest) =>
  [
    row.number,
    row.request?.number,
    placeOf(row),
    row.supplierName,
    ...row.lines.map(({ name }) => name),
  ].join(' ');

/** Everything that jobs and the store need bought. */
export function ProcurementPage({ onNavigate }: ScreenProps) {
  const { money, tz, currency } = useWorkshop();
  const stack = useMaintenanceDialogStack(onNavigate);
  const loaded = useLoaded({ load: maintenanceService.listProcurements, changes: MAINTENANCE_COLLECTIONS });
  const { data } = loaded;
  const columns = useMemo(() => columnsOf(tz, currency), [tz, currency]);
  // Tells the tiles why a figure is absent: null after a failure, undefined while the first answer
  // is still awaited.
  const missing = loaded.error ? null : undefined;
  // Counts over all loaded rows, whatever tab or search is in use. With rows of status ordered,
  // part_received and received, `count('ordered', 'part_received')` gives 2. Data that is already
  // there is counted even if a later load failed.
  const count = (...states: string[]) =>
    data ? data.rows.filter(({ status }) => states.includes(status)).length : missing;
  return (
    <WithSidePanel panel={stack.panel}>
      <PageHeader
        title="Procurement"
        detail="Materials, parts, equipment or contractors a job needs. Up to your limit you approve it; above it, the approver does."
      >
        <Button onClick={() => stack.open({ kind: 'raise' })}>Raise a request</Button>
      </PageHeader>
      <StatTiles
        flat
        tiles={[
          { label: 'Awaiting approval', value: count('awaiting_approval') },
          { label: 'Ordered, not all received', value: count('ordered', 'part_received') },
          { label: 'Open value', value: data ? money(data.openValue) : missing },
          { label: 'Spent this month', value: data ? money(data.spentThisMonth) : missing },
        ]}
      />
      <RegisterCard
        name="maintenance procurement"
        title="Procurement Register"
        loaded={loaded}
        columns={columns}
        textOf={textOf}
        rows={data?.rows}
        tabs={TABS}
        search="Search number, item or supplier"
        empty="No procurement requests."
        failed="The procurement requests could not be loaded."
        onOpen={row => stack.open({ kind: 'procurement', id: row._id })}
        foot={() => 'A weekly email every Monday lists everything still open, with how long each has waited.'}
      />
      {stack.dialog}
    </WithSidePanel>
  );
}
