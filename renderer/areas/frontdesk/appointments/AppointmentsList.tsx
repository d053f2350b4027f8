/*
 * Shows the chosen appointments in the display that the calendar asks for: the hour grid, the
 * queue, or else the table. Failure and loading are settled first, then `Shown` hands each display
 * the parts of the page state that it needs. In the table, `checkIn` and `rowActions` decide for
 * each row what is offered: `allowedFor` tells what is permitted, `actions` runs the steps, and
 * the handlers lead to whatever needs a dialog or another view.
 */
import { useRef } from 'react';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { EmptyState } from '#ui/feedback/EmptyState';
import { DataTable } from '#ui/table/DataTable';
import type { RowAction } from '#ui/table/RowMenu';
import { type Appointment, CLOSED_APPOINTMENT_STATUSES } from '../services/appointment';
import { isRefusedBooking } from '../shared/appointmentRules';
import { AppointmentListPagination } from './AppointmentListPagination';
import { STEPS } from './appointmentActions';
import { dayColumns, rangeColumns } from './appointmentColumns';
import { missedAppointments } from './listRules';
import { pageWithin } from './pagerRules';
import { QueueBoard } from './queue/QueueBoard';
import { ScheduleGrid } from './schedule-grid/ScheduleGrid';
import type { AppointmentsPageState } from './useAppointmentsPage';

/**
 * What a row can ask of the surrounding view. Steps that need no further question do not pass
 * through here but go straight to `actions.run`.
 */
export interface AppointmentHandlers {
  onOpen: (appointment: Appointment) => void;
  onReschedule: (appointment: Appointment) => void;
  onDelete: (appointment: Appointment) => void;
  onAssignBed: (appointment: Appointment) => void;
  /** Starts a booking on the chosen day, from the schedule also at an hour and for a doctor. */
  onBook: (hour?: number, doctorKey?: string) => void;
  /** For a booking that the server refused. */
  onBookAgain: (refused: Appointment) => void;
}

/** Who did not come is marked as missed in a moment, and stands from the start where they will stand then. */
const isOver = (row: Appointment) =>
  CLOSED_APPOINTMENT_STATUSES.includes(row.status) || missedAppointments([row]).length > 0;

// The table would sort only the page it has, which looks like more than it is.
const pagedRangeColumns = rangeColumns.map(column => ({ ...column, sortable: false }));

interface AppointmentsListProps extends AppointmentHandlers {
  state: AppointmentsPageState;
}

/** The chosen appointments as a list, by hours and doctors, or in their order. */
export function AppointmentsList({ state, ...handlers }: AppointmentsListProps) {
  const { list } = state;
  // Tested before `Loaded`, because a failed load can still leave rows in hand, and those are
  // shown below the message with all their actions.
  if (list.failed) {
    return (
      <>
        <LoadFailed
          what="Could not load appointments"
          error={list.state.error}
          onRetry={list.reload}
          busy={list.state.refreshing}
        />
        {list.rows.length > 0 && <p className="ap-hint">These are the ones that this device knows of.</p>}
        {list.rows.length > 0 && <Shown state={state} {...handlers} />}
      </>
    );
  }
  return (
    <Loaded from={list.state} skeleton={<SkeletonRows rows={10} people />}>
      {() => <Shown state={state} {...handlers} />}
    </Loaded>
  );
}

/**
 * Reached only with something to show, or after a failure with at least one row. The grid and the
 * queue return early; any other display falls through to the table.
 */
function Shown({ state, ...handlers }: AppointmentsListProps) {
  const { calendar, list, actions, allowedFor } = state;
  const { onOpen, onBook } = handlers;
  if (calendar.display === 'grid') {
    return (
      <ScheduleGrid
        rows={list.rows}
        day={calendar.day}
        onOpen={onOpen}
        onBook={onBook}
        onMove={state.move}
        onCrowd={state.showCrowd}
      />
    );
  }
  if (calendar.display === 'queue') {
    return (
      <QueueBoard
        rows={list.rows}
        growing={state.isMarking}
        day={calendar.day}
        filter={state.queueFilter}
        onClearFilter={state.clearQueueFilter}
        allowedFor={allowedFor}
        actions={actions}
        onOpen={onOpen}
      />
    );
  }
  return <AppointmentTable state={state} {...handlers} />;
}

/**
 * Works in two modes. With `whole`, all rows are in hand and the table cuts out the page itself;
 * otherwise `list.rows` is shown as it came, without `page` and `pageSize`, and the total is the
 * one the list reports.
 */
function AppointmentTable({ state, ...handlers }: AppointmentsListProps) {
  const { calendar, list, whole, listPage, filters } = state;
  const { page, size } = listPage;
  // Marks the start of the table for the pagination, which scrolls here after a jump.
  const top = useRef<HTMLDivElement>(null);
  const total = whole ? list.rows.length : list.total;
  // Sorting is switched off only when a range has more rows than fit: 80 at 50 a page lose it, 30
  // at 50 a page keep the columns as they are, because one page then holds them all.
  const columns = whole ? dayColumns : total > size ? pagedRangeColumns : rangeColumns;
  return (
    <div ref={top}>
      <DataTable
        label="Appointments"
        name="appointments"
        outdated={filters.outdated}
        rows={list.rows}
        page={whole ? pageWithin(page, Math.ceil(total / size)) : undefined}
        pageSize={whole ? size : undefined}
        growing={state.isMarking}
        columns={columns}
        people
        done={isOver}
        onOpen={handlers.onOpen}
        openLabel=""
        next={row => checkIn(row, state)}
        actions={row => rowActions(row, state, handlers)}
        filtered={filters.isSet}
        onClearFilters={filters.clear}
        empty={
          <EmptyState
            type="calendar"
            title={`No appointments for ${calendar.label === 'Today' ? 'today' : calendar.label}`}
            action={{ label: 'Book appointment', onClick: () => handlers.onBook() }}
          />
        }
      />
      {total > 0 && (
        <AppointmentListPagination {...listPage} total={total} onChange={state.setListPage} top={top} />
      )}
    </div>
  );
}

/** What the desk does most has a button of its own. */
function checkIn(row: Appointment, { allowedFor, actions }: AppointmentsPageState): RowAction | undefined {
  // A provisional or refused booking gets no button here, whatever `allowedFor` says; `rowActions`
  // has its own entries for both.
  if (row.isProvisional || isRefusedBooking(row) || !allowedFor(row).checkIn) return undefined;
  return {
    label: 'Check In',
    disabled: actions.isRunning('checkIn', row),
    // The promise is dropped on purpose, as a click has nothing to wait for; while it runs,
    // `isRunning` disables the button.
    onClick: () => void actions.run('checkIn', row),
  };
}

/**
 * Gives the menu of one row in the order shown. An entry that does not apply stays as `false`,
 * which the return type permits. There are three cases, and the first that fits ends the function.
 */
function rowActions(
  row: Appointment,
  { allowedFor, actions }: AppointmentsPageState,
  { onReschedule, onAssignBed, onBookAgain, onDelete }: AppointmentHandlers,
): (RowAction | false)[] {
  const allowed = allowedFor(row);
  // Shared by all three cases, so each row can be deleted whatever its state.
  const remove = { label: 'Delete', danger: true, onClick: () => onDelete(row) };
  // Comes before the provisional case: a row that is both refused and provisional gets only
  // Delete, with neither "Book again" nor "Create Patient".
  if (isRefusedBooking(row))
    return [!row.isProvisional && { label: 'Book again', onClick: () => onBookAgain(row) }, remove];
  // Without a patient record the ordinary steps are not offered, only creating the patient and
  // deleting.
  if (row.isProvisional) {
    const disabled = actions.isRunning('createPatient', row);
    return [
      { label: 'Create Patient', disabled, onClick: () => void actions.run('createPatient', row) },
      remove,
    ];
  }
  // The operation type is taken from `actions.run` itself, so a name that `run` does not accept
  // fails to compile.
  const act = (operation: Parameters<typeof actions.run>[0], label: string) => ({
    label,
    disabled: actions.isRunning(operation, row),
    onClick: () => void actions.run(operation, row),
  });
  // `checkIn` is skipped among the steps because it has its own button on the row. The other steps
  // each name the right in `allowed` that they depend on.
  return [
    ...STEPS.map(
      ({ operation, right, label }) => operation !== 'checkIn' && allowed[right] && act(operation, label),
    ),
    allowed.reschedule && { label: 'Reschedule', onClick: () => onReschedule(row) },
    allowed.notAvailable && act('notAvailable', 'Not Available'),
    allowed.noShow && act('noShow', 'No Show'),
    allowed.assign && { label: 'Assign Bed', onClick: () => onAssignBed(row) },
    allowed.cancel && { ...act('cancel', 'Cancel appointment'), danger: true },
    remove,
  ];
}
