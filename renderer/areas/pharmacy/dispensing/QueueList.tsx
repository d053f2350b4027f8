/*
 * Draws the dispensing queue as a table in which each row offers the one step that comes next for
 * it. The state of the queue, the quantities typed and the steps under way all come in as props;
 * the list itself only remembers which row has its quantities dialog open. Quantities go from the
 * cell or the dialog into dispensing, where the Dispense step of the row later finds them. A
 * prescription just dispensed keeps its place for a while as a notice instead of a row.
 */
import { Button } from '@mantine/core';
import { type ReactNode, useMemo, useState } from 'react';
import { unparted } from '#core/display/measures';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { NumberField } from '#ui/inputs/NumberField';
import { PageCard } from '#ui/page/PageCard';
import { Toolbar } from '#ui/page/Toolbar';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { CdsBadge } from '../prescriptions/CdsBadge';
import { isContraindicated } from '../prescriptions/cdsAlertTier';
import { prescriptionColumns as columns, firstMedicineText } from '../prescriptions/prescriptionColumns';
import { dosageText, othersText } from '../prescriptions/prescriptionWords';
import type { PrescriptionActions } from '../prescriptions/usePrescriptionActions';
import { unitFor } from '../services/countedUnits';
import { outstandingOf, type PharmacyPrescriptionRow } from '../services/prescriptionRows';
import { EmptyQueue } from './EmptyQueue';
import { JustDispensedNotice } from './JustDispensedNotice';
import { QuantitiesDialog } from './QuantitiesDialog';
import { QueueMarks } from './QueueMarks';
import { closedWord, isHeld, isLeftOf, needsAcknowledging, withFormer } from './queueRules';
import type { Dispensing } from './useDispense';
import type { QueueState } from './useDispensingQueue';
import type { QueueSteps } from './useQueueSteps';
import '../prescriptions/prescriptions.css';

type Row = PharmacyPrescriptionRow;

interface QueueListProps {
  state: QueueState;
  user: StoredSessionUser;
  dispensing: Dispensing;
  steps: QueueSteps;
  decisions: PrescriptionActions;
  filters: ReactNode;
  onOpen: (row: Row) => void;
}

/** How much is handed out: a box for one medicine, a dialog for several. */
function QuantityControl({
  row,
  dispensing,
  onEdit,
}: {
  row: Row;
  dispensing: Dispensing;
  onEdit: () => void;
}) {
  // The first line stands for the prescription only where it is the sole one; with several, the
  // button below leads to the dialog that lists them all.
  const [line] = row.lines;
  // One wrong amount among several is enough to turn the button red, since the single amounts
  // can't be seen from the table.
  const isWrong = row.lines.some(each => dispensing.isWrong(each.orderId));
  if (!line || closedWord(row)) return null;
  // Typed first, then outstanding, then empty. A cleared box is an empty string, which ?? keeps,
  // so the outstanding amount doesn't jump back in while someone is typing.
  const quantity = dispensing.typed[line.orderId] ?? outstandingOf(line) ?? '';
  if (row.lines.length > 1)
    return (
      <Button
        size="compact-xs"
        variant="default"
        color={isWrong ? 'red' : undefined}
        disabled={dispensing.busy}
        onClick={onEdit}
      >
        Edit Quantities ({row.lines.length})
      </Button>
    );
  return (
    <span className="dq-amount">
      <NumberField
        size="xs"
        w={64}
        aria-label={`Qty of ${line.name}`}
        placeholder="—"
        min={1}
        decimals={0}
        disabled={dispensing.busy}
        error={isWrong}
        value={quantity}
        onChange={value => dispensing.setQuantities({ [line.orderId]: value })}
      />
      {unitFor(quantity, line.unit)}
    </span>
  );
}

/** The whole queue at a glance; a row leads to the bench. */
export function QueueList({ state, user, dispensing, steps, decisions, filters, onOpen }: QueueListProps) {
  // The row as it was when its dialog was opened; undefined means that no dialog is open.
  const [edited, edit] = useState<Row>();
  const { recalls } = state;
  const { closeJust } = dispensing;
  // Dropped when the queue as now filtered or searched doesn't ask for that row: otherwise the
  // notice would turn up in a list it has no place in.
  const just = dispensing.just && state.isAskedFor(dispensing.just.row) ? dispensing.just : undefined;
  // True when the queue holds a row that isLeftOf counts as the remainder of the one just
  // dispensed. Only then does the notice get a way to close it and reach that remainder, and not
  // while a dispensing is running.
  const hasRest = just && !dispensing.busy && state.rows.some(row => isLeftOf(just.row, row));
  // With nothing just dispensed the very same array is passed on, so the table sees no change.
  // Otherwise withFormer puts the dispensed row among the others, which gives the notice a row to
  // stand in for.
  const rows = useMemo(() => (just ? withFormer(state.rows, just) : state.rows), [state.rows, just]);
  // The cells read recalls, dispensing and steps, so these are the dependencies. Whatever else a
  // cell comes to read has to join them, or the cells go on showing the old value.
  const shown = useMemo(
    (): Column<Row>[] => [
      {
        ...columns.rx,
        width: 130,
        // The spread keeps the shared column's other settings; only the width and the cell are
        // replaced here. The medicine and CDS columns are built the same way.
        cell: row => (
          <CellLines>
            {row.rxId}
            <small>from {row.doctor}</small>
          </CellLines>
        ),
      },
      columns.patient,
      {
        ...columns.medicines,
        cell: row => (
          <span className="ui-whole">
            {firstMedicineText(row)}
            {dosageText(row) && <small className="rx-more">{unparted(dosageText(row))}</small>}
            {row.lines.length > 1 && <small className="rx-more">+ {unparted(othersText(row))}</small>}
            <span className="dq-marks">
              <QueueMarks of={row} recalls={recalls} />
            </span>
          </span>
        ),
      },
      {
        id: 'quantity',
        title: 'Qty',
        cell: row => <QuantityControl row={row} dispensing={dispensing} onEdit={() => edit(row)} />,
      },
      {
        ...columns.cds,
        // Three cases: no override shows the badge alone, an override still open adds the button
        // that starts the review, and one that was dealt with adds a short word. The button uses
        // the same test that blocks Dispense, so the two can't disagree.
        cell: row => (
          <span className="dq-cds">
            <CdsBadge of={row} />
            {row.hasOverride &&
              (needsAcknowledging(row) ? (
                <Button
                  size="compact-xs"
                  variant="light"
                  color="warning"
                  title="Review and acknowledge this CDS override before dispensing"
                  onClick={() => steps.review(row)}
                >
                  ⚠ Acknowledge
                </Button>
              ) : (
                <small>✓ Acknowledged</small>
              ))}
          </span>
        ),
      },
      columns.turnaround,
    ],
    [recalls, dispensing, steps],
  );
  // One flag for the whole table: while any row is being dispensed or stepped, the steps of all
  // rows are blocked.
  const isBusy = dispensing.busy || steps.busy;
  return (
    <PageCard flush>
      <Toolbar>{filters}</Toolbar>
      <Loaded from={state.queue} also={state.marks} failed="The queue could not be loaded.">
        {() => (
          <DataTable
            name="pharmacy queue"
            label="Dispensing queue"
            rows={rows}
            instead={row =>
              row.id === just?.row.id && (
                <JustDispensedNotice user={user} of={just} onRest={hasRest ? closeJust : undefined} />
              )
            }
            columns={shown}
            people
            critical={isContraindicated}
            onOpen={onOpen}
            openLabel=""
            next={row => {
              // The order of the tests matters. A closed prescription has no next step whatever
              // else is true of it, and a held one must be continued before Dispense is offered.
              if (closedWord(row)) return undefined;
              // The same call serves both ways: as Continue for a held row, and as Hold among the
              // actions of a row that isn't held.
              if (isHeld(row)) return { label: 'Continue', disabled: isBusy, onClick: () => steps.hold(row) };
              const mustAcknowledge = needsAcknowledging(row);
              // All rows are blocked while something runs, but only the row named by busyRow
              // changes its label. The hint appears only for an open override, the one obstacle
              // the user can clear from this row.
              return {
                label: dispensing.busyRow === row.id ? 'Dispensing…' : 'Dispense',
                disabled: isBusy || mustAcknowledge,
                hint: mustAcknowledge ? 'Acknowledge the CDS override before dispensing' : undefined,
                onClick: () => dispensing.dispense(row, { ask: true }),
              };
            }}
            actions={row =>
              closedWord(row)
                ? []
                : [
                    !isHeld(row) && { label: 'Hold', disabled: isBusy, onClick: () => steps.hold(row) },
                    ...decisions.elsewhere(row),
                    { label: 'Cancel', danger: true, disabled: isBusy, onClick: () => steps.cancel(row) },
                  ]
            }
            empty={<EmptyQueue isSearching={state.isSearching} />}
          />
        )}
      </Loaded>
      {edited && <QuantitiesDialog row={edited} dispensing={dispensing} onClose={() => edit(undefined)} />}
    </PageCard>
  );
}
