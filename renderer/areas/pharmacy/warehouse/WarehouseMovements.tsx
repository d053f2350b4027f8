/*
 * Shows one of three lists, requests, transfers or returns, with a button to start a new one.
 * KINDS holds what differs between them, and movementColumns gives the columns they share, which
 * the history list uses too. The steps a row offers come from WAREHOUSE_STEPS by kind and status,
 * and run through useStatusActions, which reloads the same register the table shows.
 */
import { Button, Select, Text } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import type { Page } from '#core/kit/answers';
import { formatDay, parseDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { actionsIn } from '#ui/dialogs/statusActions';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageHeader } from '#ui/page/PageHeader';
import { badgeColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import { warehouseService as service, type WarehouseRecord } from '../services/warehouseService';
import { StockPickerDialog } from './StockPickerDialog';
import { WAREHOUSE_STEPS } from './warehouseActions';
import { contentOf, WAREHOUSE_STATES, WAREHOUSE_URGENCIES } from './warehouseWords';
import './warehouse.css';

/**
 * Taken from the keys of WAREHOUSE_STEPS, so a kind added there does not compile until KINDS has
 * an entry for it.
 */
type Kind = keyof typeof WAREHOUSE_STEPS;
const FILTERS = { status: '' };

/**
 * What one list needs beyond the shared parts. `numbered` and `dated` are titles for shared
 * columns, `own` are the columns that follow those, and `add` is the text of the button.
 */
interface KindRules {
  title: string;
  detail: string;
  load: (query: RegisterQuery<typeof FILTERS>, signal?: AbortSignal) => Promise<Page<WarehouseRecord>>;
  changes: readonly string[];
  /**
   * The statuses the filter offers. They only pick from WAREHOUSE_STATES.options, so the order on
   * screen is the order there, not the one given here.
   */
  states: readonly (typeof WAREHOUSE_STATES.codes)[number][];
  numbered: string;
  dated: string;
  own: readonly Column<WarehouseRecord>[];
  add: string;
  empty: readonly [title: string, description: string];
}

/**
 * Returns show the same column as "Reason". They spread it into a copy, because changing the title
 * here would change it for requests and transfers as well.
 */
const notes: Column<WarehouseRecord> = { id: 'notes', title: 'Notes', value: row => row.notes, whole: true };

/**
 * Each `load` is handed over as a bare function, so the service methods must work without `this`
 * being the service.
 */
const KINDS: Record<Kind, KindRules> = {
  requests: {
    title: 'Stock Requests',
    detail: 'Requests submitted from pharmacy · approve or reject',
    load: service.getWarehouseRequests,
    changes: ['warehouse-requests'],
    states: ['pending', 'approved', 'rejected', 'cancelled'],
    numbered: 'Request #',
    dated: 'Requested',
    own: [badgeColumn('urgency', 'Urgency', row => row.urgency, WAREHOUSE_URGENCIES), notes],
    add: 'Request Stock',
    empty: ['No stock requests', "Request stock from the warehouse when you're running low"],
  },
  transfers: {
    title: 'Transfers',
    detail: 'Stock movements from warehouse to pharmacy',
    load: service.getWarehouseTransfers,
    changes: ['warehouse-transfers'],
    states: ['pending', 'approved', 'received', 'rejected', 'cancelled'],
    numbered: 'Transfer #',
    dated: 'Requested',
    own: [notes],
    add: 'New Transfer',
    empty: ['No transfers found', 'Create a transfer request to move stock from warehouse to pharmacy'],
  },
  returns: {
    title: 'Returns',
    detail: 'Return unused pharmacy stock back to the warehouse',
    load: service.getWarehouseReturns,
    changes: ['warehouse-returns'],
    states: ['pending', 'approved', 'rejected'],
    numbered: 'Return #',
    dated: 'Initiated',
    own: [{ ...notes, title: 'Reason' }],
    add: 'Return Stock',
    empty: ['No returns', 'Return unused pharmacy stock back to the warehouse'],
  },
};

/** The columns that all of these lists have; what is in it shows below its number. */
export const movementColumns = (
  numbered: string,
  dated: string,
  moment: 'createdAt' | 'completedAt' = 'createdAt',
): Column<WarehouseRecord>[] => [
  { id: 'number', title: numbered, value: row => row.reference },
  {
    id: 'items',
    title: 'Items',
    // The value stays a bare number while the cell adds words: 3 shows as "3 item(s)", and a
    // missing count as "— item(s)".
    value: row => row.itemCount,
    cell: row => (
      <span className="ps-lines wh-items">
        {row.itemCount ?? '—'} item(s)
        <small>{contentOf(row)}</small>
      </span>
    ),
    align: 'left',
  },
  {
    id: 'at',
    title: dated,
    // `moment` picks the field for both the value and the cell. The value is the parsed day, not
    // the formatted text, so the two must keep reading the same field.
    value: row => parseDay(row[moment]),
    cell: row => formatDay(row[moment], 'numeric'),
  },
  {
    id: 'status',
    title: 'Status',
    // The value is the label in words, the same status that the cell draws as a badge. The extra
    // line needs both an approved status and a transfer id, so an approved record without a
    // transfer shows the badge alone.
    value: row => WAREHOUSE_STATES.label(row.status),
    cell: row => (
      <span className="ps-lines wh-state">
        <WAREHOUSE_STATES.Badge of={row.status} />
        {row.status === 'approved' && row.transferId && <small>Transfer created</small>}
      </span>
    ),
  },
];

/**
 * Built once when the module loads, so a list gets the same array on each render. It has to stand
 * below KINDS and movementColumns, which it uses at once. For requests the order is number, items,
 * date, status, urgency, notes. Object.fromEntries loses the key names, hence the cast.
 */
const COLUMNS = Object.fromEntries(
  Object.entries(KINDS).map(([kind, { numbered, dated, own }]) => [
    kind,
    [...movementColumns(numbered, dated), ...own],
  ]),
) as Record<Kind, Column<WarehouseRecord>[]>;

/** Requests, transfers or returns: what is on its way between the store and the pharmacy. */
export function WarehouseMovements({ kind }: { kind: Kind }) {
  const { title, detail, load, changes, states, add, empty } = KINDS[kind];
  // The picker is mounted only while this is true, so each opening starts with fresh state.
  const [isNew, setIsNew] = useState(false);
  const register = useRegister({
    name: `warehouse ${kind}`,
    load,
    filters: FILTERS,
    ordered: true,
    changes,
  });
  const steps = useStatusActions<WarehouseRecord>({
    about: row => `${row.reference} · ${row.itemCount ?? '—'} item(s)`,
    reload: register,
  });
  // The order in WAREHOUSE_STEPS counts: the first action offered becomes the row's `next`, and
  // the others go to `actions`. A pending request has Approve listed first, with Reject and Cancel
  // after it. Where nothing is offered, `next` is undefined and `actions` is empty.
  const offered = (row: WarehouseRecord) =>
    steps.rowActions(row, actionsIn<WarehouseRecord>(WAREHOUSE_STEPS[kind], row.status));
  return (
    <>
      <PageHeader title={title} detail={detail}>
        <Button leftSection={<IconPlus size={16} />} onClick={() => setIsNew(true)}>
          {add}
        </Button>
      </PageHeader>
      <ActionError of={steps} />
      <Register
        of={register}
        label={title}
        columns={COLUMNS[kind]}
        people
        next={row => offered(row)[0]}
        actions={row => offered(row).slice(1)}
        empty={<EmptyState type="inventory" size="small" title={empty[0]} description={empty[1]} />}
      >
        <Select
          aria-label={`Filter ${kind} by status`}
          placeholder="All Statuses"
          w={180}
          clearable
          data={WAREHOUSE_STATES.options.filter(({ value }) => states.includes(value))}
          {...register.field('status')}
        />
        {kind === 'requests' && (
          <Text size="sm" c="gray.7">
            An approved request becomes a transfer
          </Text>
        )}
      </Register>
      {steps.dialog}
      {isNew && <StockPickerDialog kind={kind} reload={register} onClose={() => setIsNew(false)} />}
    </>
  );
}
