/*
 * Lists the sync conflicts of the facility, a page of 50 at a time, refreshed every 45 seconds,
 * and opens one in a dialog. Raw rows become conflicts with a number for display, and the
 * unsettled ones go to the top of their page. Settling sends the chosen strategy, then closes the
 * dialog or shows the newer state that came back, and reloads both this list and the count held by
 * the page.
 */
import { useState } from 'react';
import { usePermissions } from '#core/access/accessControl';
import { expectPage, type Fields } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { offlineSyncService } from '#core/offline/syncEngine';
import { Tag } from '#ui/badges/Tag';
import { Toast } from '#ui/feedback/Toast';
import { CellLines } from '#ui/table/CellLines';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { endOfId, shortId } from './auditRules';
import { ConflictDialog } from './ConflictDialog';
import { type ConflictStrategy, resolveSyncConflict } from './resolveSyncConflict';
import { conflictKind, conflictState, type SyncConflict, syncConflict, whoseRecord } from './syncConflicts';

/**
 * The number is only for display and as a spare row key; settling goes by _id.
 */
type Row = SyncConflict & { number: string };

/**
 * Kinds not named here are drawn in the warning colour.
 */
const KIND_COLORS: Readonly<Record<string, string>> = { exact: 'good', none: 'critical' };

const columns: Column<Row>[] = [
  { id: 'number', title: 'No.', value: row => row.number, width: 96 },
  {
    id: 'record',
    title: 'Record',
    value: row => row.recordKind,
    cell: row => {
      const kind = conflictKind(row);
      return (
        <CellLines>
          {`${inWords(row.recordKind) || '--'}${row.isDelete ? ' · delete' : ''}`}
          <small>
            {kind ? (
              <Tag color={KIND_COLORS[kind.kind] ?? 'warning'}>{kind.label}</Tag>
            ) : (
              row.entityType || '--'
            )}
          </small>
        </CellLines>
      );
    },
  },
  { id: 'whose', title: 'Whose', value: row => whoseRecord(row) || '--' },
  { id: 'key', title: 'Key', value: row => (row.key ? shortId(row.key) : '--') },
  {
    id: 'score',
    title: 'Score',
    // Only a missing score becomes '--'. A score of 0 is a real one and reads '0%'.
    value: row => (row.score === undefined ? '--' : `${row.score}%`),
    width: 80,
  },
  {
    id: 'settled',
    title: 'Settled by',
    value: row => row.resolvedByName,
    cell: row =>
      row.isResolved ? (
        <CellLines>
          {row.resolvedByName || '--'}
          {row.resolvedAt && <small>{formatDateTime(row.resolvedAt)}</small>}
        </CellLines>
      ) : (
        '--'
      ),
  },
  {
    id: 'state',
    title: 'State',
    value: conflictState,
    cell: row => <Tag color={row.isResolved ? 'neutral' : 'warning'}>{conflictState(row)}</Tag>,
    width: 110,
  },
];

const NO_RIGHT = "You don't have permission to resolve sync conflicts";

/**
 * Loads one page and sorts only within it, so an unsettled conflict on page 2 does not move to
 * page 1. Rows in the same state keep the server's order, as the sort is stable.
 */
async function loadConflicts({ page, limit }: { page: number; limit: number }) {
  const found = expectPage<Fields>(
    await offlineSyncService.getFacilityConflicts({ page, limit }),
    'conflicts',
  );
  const rows = found.rows.map((each, at): Row => {
    const conflict = syncConflict(each);
    // Without an _id the number is the place in the whole list, taken before sorting: the third
    // row of page 2 has at = 2, and (2 - 1) * 50 + 2 + 1 gives C53.
    return { ...conflict, number: conflict._id ? endOfId(conflict._id) : `C${(page - 1) * limit + at + 1}` };
  });
  // What nobody has settled yet stands first, whatever the server's order.
  return { ...found, rows: rows.sort((a, b) => Number(a.isResolved) - Number(b.isResolved)) };
}

const isUndecided = (row: Row) => !row.isResolved;
const isSettled = (row: Row) => row.isResolved;

/** Offline edits that met a newer record: each is settled by choosing the version that holds. */
export function SyncConflictLog({ onSettled }: { onSettled: () => unknown }) {
  const { has, ready } = usePermissions();
  // False until the permissions are ready, so the list starts with 'View' and offers 'Resolve'
  // only once the right is known.
  const mayResolve = ready && has('audit_log', 'update');
  const register = useRegister<Row>({
    name: 'sync-conflicts',
    load: loadConflicts,
    size: 50,
    ordered: true,
    every: 45_000,
    // Rows without an _id would otherwise share one empty key.
    rowKey: row => row._id || row.number,
  });
  // Holds the conflict itself and not its place in the list, so the regular refresh neither closes
  // nor changes an open dialog.
  const [open, setOpen] = useState<SyncConflict>();

  const settle = async (conflict: SyncConflict, strategy: ConflictStrategy) => {
    // The three results are read independently: a problem can be reported and the dialog still
    // close, if the conflict is over all the same.
    const { isOver, now, problem } = await resolveSyncConflict(conflict._id, strategy);
    if (problem) Toast.error(problem);
    else Toast.success('Conflict settled');
    // A newer state replaces the open one. If its serverTimestamp differs, the dialog's key does
    // too, and a half-made confirmation is dropped with the old dialog.
    if (isOver) setOpen(undefined);
    else if (now) setOpen(now);
    // With neither result nothing is known to have changed, so the dialog stays and no reload is
    // made. Otherwise the action remains busy until list and count are both fresh.
    if (isOver || now) await Promise.all([register.reload(), onSettled()]);
  };
  return (
    <>
      <Register
        of={register}
        label="Sync conflicts"
        failed="The sync conflicts could not be loaded."
        columns={columns}
        empty="No offline edit has met a newer record"
        done={isSettled}
        onOpen={setOpen}
        openLabel=""
        next={row => {
          // The hint about the missing right appears only on an open conflict; a settled one is
          // there to be viewed by anybody. Both labels open the same dialog.
          const resolves = mayResolve && isUndecided(row);
          return {
            label: resolves ? 'Resolve' : 'View',
            hint: !resolves && isUndecided(row) ? NO_RIGHT : undefined,
            onClick: () => setOpen(row),
          };
        }}
      />
      {open && (
        <ConflictDialog
          // Another state of the same conflict is decided about anew.
          key={`${open._id} ${open.serverTimestamp}`}
          conflict={open}
          mayResolve={mayResolve}
          onSettle={strategy => settle(open, strategy)}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  );
}
