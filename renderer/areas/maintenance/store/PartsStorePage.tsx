/*
 * Lists the parts on hand, with a stock card beside the list for the chosen one, and opens the
 * dialogs that change a part or record a movement. One load of the parts feeds the table, the card
 * and the movement dialog, and both dialogs get it to reload after saving. Movements that still
 * wait on this computer are shown next to the balance and not added to it. A reorder opens its
 * purchase on the dialog stack, whose panel takes the place of the stock card.
 */
import { Button } from '@mantine/core';
import { useMemo, useState } from 'react';
import { formatOpsDayMonth, wallTimeOf } from '#core/display/facilityTime';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useWaitingWrites } from '#ui/data/useWaitingWrites';
import { PageHeader } from '#ui/page/PageHeader';
import { SidePanel, useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import type { ScreenProps } from '#ui/shell/screen';
import type { Column } from '#ui/table/tableRules';
import { useMaintenanceDialogStack } from '../dialogs';
import type { StorePart } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { RegisterCard, type RegisterTab } from '../shared/RegisterCard';
import { useWorkshop } from '../shared/workshop';
import { MAINTENANCE_COLLECTIONS } from '../vocabulary';
import { PartFormDialog } from './PartFormDialog';
import { StockMovementDialog } from './StockMovementDialog';
import { amountText, inAndOut, isLow, orderWord, waitingOf } from './storeRules';

const levelOf = (part: StorePart) =>
  isLow(part) ? <Tag color="warning">Low</Tag> : <Tag color="good">OK</Tag>;

/**
 * A function and not a constant, because the stock column needs the waiting writes, which come
 * from a hook in the page.
 */
const columnsOf = (waiting: ReturnType<typeof useWaitingWrites>): Column<StorePart>[] => [
  { id: 'name', title: 'Part', value: row => row.name },
  { id: 'trade', title: 'Trade', width: 130, value: row => row.trade },
  {
    id: 'balance',
    title: 'In store',
    width: 110,
    // The bare balance; what waits changes only the cell.
    value: row => row.balance,
    cell: row => {
      // With 12 in store, a waiting sum of -3 stands beside it as -3 and one of 5 as +5. A sum of
      // 0 shows nothing.
      const more = waitingOf(waiting, row._id);
      return (
        <>
          {amountText(row.balance, row.unit)}
          {more !== 0 && (
            <span className="mt-late" title="Waits on this computer">
              {' '}
              {more > 0 ? '+' : ''}
              {more}
            </span>
          )}
        </>
      );
    },
  },
  { id: 'reorderAt', title: 'Reorder at', width: 100, value: row => row.reorderAt },
  { id: 'level', title: 'Level', width: 80, value: row => (isLow(row) ? 'Low' : 'OK'), cell: levelOf },
  { id: 'store', title: 'Where', width: 100, value: row => row.store },
];

/**
 * Kept outside the component: RegisterCard remembers its filtered rows by the tab object, so a new
 * array on each render would filter them again each time. The Low tab, the Level column and the
 * reorder button share isLow, so they agree.
 */
const TABS: RegisterTab<StorePart>[] = [
  { value: 'all', label: 'All' },
  { value: 'low', label: 'Low', holds: isLow },
];
/**
 * Hidden while a stock card is open, to make room for it.
 */
const SPARE = ['trade', 'store', 'reorderAt'];
/**
 * A missing trade or store joins as empty text, so a search for "null" does not find it.
 */
const textOf = ({ name, trade, store }: StorePart) => [name, trade, store].join(' ');

/**
 * The page's own dialog that is open, if any. "part" without a part adds a new one; "movement"
 * without a part leaves it to be chosen in the dialog.
 */
type Open = { kind: 'part'; part?: StorePart } | { kind: 'movement'; part?: StorePart };

/** The parts on hand, and what is ordered of them. */
export function PartsStorePage({ onNavigate }: ScreenProps) {
  const { isSupervisor } = useWorkshop();
  const stack = useMaintenanceDialogStack(onNavigate);
  const [open, setOpen] = useState<Open>();
  const loaded = useLoaded({ load: maintenanceService.parts, changes: MAINTENANCE_COLLECTIONS });
  const rows = loaded.data;
  const waiting = useWaitingWrites(['maintenance-store']);
  const columns = useMemo(() => columnsOf(waiting), [waiting]);
  const panel = useSidePanel<StorePart>(undefined, row => row._id);
  // Looked up by id in the current rows rather than taken from the panel, so the card shows new
  // figures after a reload and goes away when its part has left the list.
  const chosen = rows?.find(({ _id }) => _id === panel.open?._id);
  const reorder = useAction(
    async ({ _id, name, onOrder }: StorePart) => {
      // If this fails, nothing is opened and no success text is returned.
      const purchase = await maintenanceService.reorder(_id);
      stack.open({ kind: 'procurement', id: purchase._id });
      // onOrder comes from the row as it was when pressed, so it tells an order that stood before
      // from one raised just now. The purchase is opened in both cases.
      return onOrder
        ? `${name} is on ${purchase.number} already.`
        : `${purchase.number} raised for ${name}. Check it and send it for approval.`;
    },
    { done: text => text, reload: loaded },
  );
  // A panel of the stack goes before the stock card, and the chosen part is not cleared for it.
  // The key gives each part a card of its own, so nothing of the last one is carried over.
  return (
    <WithSidePanel
      panel={
        stack.panel ??
        (chosen && (
          <StockCard
            key={chosen._id}
            part={chosen}
            onEdit={isSupervisor ? () => setOpen({ kind: 'part', part: chosen }) : undefined}
            onMove={() => setOpen({ kind: 'movement', part: chosen })}
            onClose={panel.close}
          />
        ))
      }
    >
      <PageHeader
        title="Parts store"
        detail="Parts kept on hand. Parts used on a job come off here; reorder raises a procurement request."
      >
        <Button variant="default" disabled={!rows} onClick={() => setOpen({ kind: 'movement' })}>
          Record a movement
        </Button>
        {isSupervisor && <Button onClick={() => setOpen({ kind: 'part' })}>Add part</Button>}
      </PageHeader>
      <ActionError of={reorder} />
      <RegisterCard
        name="maintenance parts"
        title="Parts"
        loaded={loaded}
        rows={rows}
        columns={columns}
        textOf={textOf}
        tabs={TABS}
        search="Search part"
        empty="No parts yet. Add the parts you keep on hand with today's counts."
        failed="The parts could not be loaded."
        onOpen={panel.show}
        openKey={chosen?._id}
        spare={SPARE}
        next={part => {
          // Only supervisors get a button, and only on parts that are low.
          if (!isSupervisor || !isLow(part)) return undefined;
          const { onOrder } = part;
          // A part on order leads to its purchase instead of raising another. The busy state is
          // shared by the whole table: while one part is being reordered, the Reorder buttons of
          // the others are disabled too.
          return onOrder
            ? {
                label: orderWord(onOrder),
                onClick: () => stack.open({ kind: 'procurement', id: onOrder._id }),
              }
            : { label: 'Reorder', disabled: reorder.busy, onClick: () => void reorder.run(part) };
        }}
        foot={() => 'Reorder opens a procurement request with the usual supplier and quantity filled in.'}
      />
      {open?.kind === 'part' && (
        <PartFormDialog part={open.part} reload={loaded} onClose={() => setOpen(undefined)} />
      )}
      {open?.kind === 'movement' && (
        <StockMovementDialog
          parts={rows ?? []}
          part={open.part}
          reload={[loaded]}
          onClose={() => setOpen(undefined)}
        />
      )}
      {stack.dialog}
    </WithSidePanel>
  );
}

interface StockCardProps {
  part: StorePart;
  /**
   * Left out for those who may not change parts; the card then has no Edit button.
   */
  onEdit?: () => void;
  onMove: () => void;
  onClose: () => void;
}

/**
 * How many movements the table shows, from the front of the list as the service orders it; nothing
 * is sorted here.
 */
const LATEST = 12;
/**
 * How many references stand below the table. They are picked from all loaded movements, with blank
 * ones dropped before the cut, so one may belong to a movement that the table no longer shows.
 */
const NAMED = 5;

/** What came and went of one part. */
function StockCard({ part, onEdit, onMove, onClose }: StockCardProps) {
  const { tz } = useWorkshop();
  // Loaded for this part alone, apart from the page's list, so the card can be loading or fail
  // while the list stays usable.
  const movements = useLoaded({
    choice: [part._id],
    load: signal => maintenanceService.movements(part._id, signal),
    changes: MAINTENANCE_COLLECTIONS,
  });
  return (
    <SidePanel
      title={`${part.name}, stock card`}
      sub={`${amountText(part.balance, part.unit)} in store`}
      onClose={onClose}
      foot={
        <>
          {onEdit && (
            <Button variant="default" size="xs" onClick={onEdit}>
              Edit
            </Button>
          )}
          <Button size="xs" onClick={onMove}>
            Record a movement
          </Button>
        </>
      }
    >
      <Loaded
        from={movements}
        failed="The stock card could not be loaded."
        empty="Nothing has come or gone yet."
      >
        {rows => (
          <>
            <table className="mt-lines">
              <thead>
                <tr>
                  <th>Date</th>
                  <th>In</th>
                  <th>Out</th>
                  <th>Bal</th>
                </tr>
              </thead>
              <tbody>
                {rows.slice(0, LATEST).map(row => {
                  // The balance in the last column is the one kept with each movement, not a sum
                  // made here, so cutting the list does not upset it.
                  const { came, went } = inAndOut(row);
                  return (
                    <tr key={row._id}>
                      <td>{formatOpsDayMonth(wallTimeOf(row.at, tz)?.day)}</td>
                      <td>{came}</td>
                      <td>{went}</td>
                      <td>{row.balanceAfter}</td>
                    </tr>
                  );
                })}
              </tbody>
            </table>
            <p className="mt-quiet">
              {rows
                .map(({ reference }) => reference)
                .filter(Boolean)
                .slice(0, NAMED)
                .join(', ')}
            </p>
          </>
        )}
      </Loaded>
    </SidePanel>
  );
}
