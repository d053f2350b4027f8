/*
 * Shows a technician's own work orders and inspections as one list, with tiles that sum them up
 * and one next step per row. The two lists load separately and jobRows merges, filters and sorts
 * them; the tiles wait for both, while the register can already work with one. Steps on a work
 * order run through the status actions, and an inspection is started by an action of its own. Both
 * actions refresh the two lists together, because either kind of row may have changed. Opened rows
 * go to the dialog stack, which is drawn beside and over the page.
 */
import { useMemo } from 'react';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { PageHeader } from '#ui/page/PageHeader';
import { WithSidePanel } from '#ui/page/SidePanel';
import { StatTiles } from '#ui/page/StatTiles';
import type { ScreenProps } from '#ui/shell/screen';
import { badgeColumn } from '#ui/table/columns';
import { cutText } from '#ui/table/registerRules';
import type { Column } from '#ui/table/tableRules';
import { useMaintenanceDialogStack } from '../dialogs';
import { jobSteps } from '../jobs/jobSteps';
import type { MaintenanceInspection, MaintenanceWorkOrder } from '../services/maintenanceRecords';
import { MOST_OWN, maintenanceService } from '../services/maintenanceService';
import { RegisterCard, type RegisterTab } from '../shared/RegisterCard';
import { formatMaintenanceWhen } from '../shared/times';
import { useWorkshop } from '../shared/workshop';
import { isFinished, MAINTENANCE_COLLECTIONS, MAINTENANCE_PRIORITY_LABELS } from '../vocabulary';
import { hoursText, type JobRow, jobRows } from './technicianRows';

/**
 * Label and colour for each kind a JobRow can have. A new kind needs its pair here, because the
 * Type cell reads both without a fallback.
 */
const KINDS = {
  inspection: ['Inspection', 'warning'],
  servicing: ['Servicing', 'good'],
  workorder: ['Work order', 'info'],
};

/**
 * Built by a function because the time at which a job was done is written in the workshop's zone.
 */
const columnsOf = (zone?: string): Column<JobRow>[] => [
  { id: 'number', title: 'Number', width: 110, value: row => row.number },
  { id: 'location', title: 'Location', width: 170, value: row => row.location, whole: true },
  { id: 'job', title: 'Job', value: row => row.job, story: true },
  {
    id: 'kind',
    title: 'Type',
    width: 110,
    value: row => row.kind,
    cell: row => <Tag color={KINDS[row.kind][1]}>{KINDS[row.kind][0]}</Tag>,
  },
  badgeColumn('priority', 'Priority', row => row.priority, MAINTENANCE_PRIORITY_LABELS, { width: 110 }),
  {
    id: 'planned',
    title: 'Planned',
    width: 150,
    // The value is the sortable text, such as 2026-03-10T14:00, while the cell shows words meant
    // for reading.
    value: row => row.planned,
    // The order of the tests matters. Work saved on this device may still be open on the server,
    // so it is asked about first; otherwise it could be shown as Overdue although it is done. An
    // order that waits for parts is not called Overdue here either and keeps its planned text.
    cell: row => {
      if (row.isSavedHere) return <Tag color="warning">Done, waiting to send</Tag>;
      if (row.isDone) return formatMaintenanceWhen(row.doneAt, zone);
      // Servicing is due on its day, whether somebody has planned it or not.
      if (!row.planned && row.order?.overdue && row.order.status !== 'waiting_parts')
        return <Tag color="critical">Overdue</Tag>;
      return row.plannedText;
    },
  },
];

/**
 * The two tests are exact opposites, so each row is in one tab and in no other. A job saved here
 * but not yet completed in the loaded data stays under To do, with its waiting tag.
 */
const TABS: RegisterTab<JobRow>[] = [
  {
    value: 'todo',
    label: 'To do',
    empty: 'Nothing assigned to you right now.',
    holds: ({ isDone }) => !isDone,
  },
  { value: 'done', label: 'Done', empty: 'Nothing done this week yet.', holds: ({ isDone }) => isDone },
];
/**
 * These are column ids from columnsOf; a column renamed there has to be renamed here as well.
 */
const SPARE = ['kind', 'location', 'priority'];
const textOf = ({ number, location, job }: JobRow) => [number, location, job].join(' ');

/** Of two lists that make one: the one that is awaited, then one that is old, then one that is there. */
const listToShow = (lists: readonly LoadedState<unknown>[]): LoadedState<unknown> =>
  lists.find(({ data, error }) => data === undefined && !error) ??
  lists.find(({ data, error, fromCache }) => data !== undefined && (error || fromCache)) ??
  lists.find(({ data }) => data !== undefined) ??
  lists[0]!;

/** A technician's own work, in the order in which to do it. */
export function TechnicianJobsPage({ onNavigate }: ScreenProps) {
  const { tz, me, isSupervisor } = useWorkshop();
  const { day: today } = useFacilityClock(tz);
  const stack = useMaintenanceDialogStack(onNavigate);
  // The number of orders is limited, so the foot of the register may have to say that the list is
  // cut. It does so only when no finished order is among those loaded.
  const orders = useLoaded({
    load: signal => maintenanceService.listWorkOrders({ mine: 'true', limit: MOST_OWN }, signal),
    changes: MAINTENANCE_COLLECTIONS,
  });
  const inspections = useLoaded({
    load: signal => maintenanceService.listInspections({ mine: 'true' }, signal),
    changes: MAINTENANCE_COLLECTIONS,
  });
  const lists: LoadedState<unknown>[] = [orders, inspections];
  // The register knows one state, so the more telling of the two is lent to it. With the orders
  // here and the inspections still on their way, it gets the waiting one. With the inspections
  // failed and the orders here, it gets the orders, and the notice above the register names the
  // list that is missing.
  const loaded = {
    ...listToShow(lists),
    // Has to come after the spread: the borrowed state brings its own reload, which would refresh
    // only one of the two lists.
    reload: async () => {
      await Promise.all(lists.map(list => list.reload()));
    },
  };
  // Tests for undefined and not for length, since an empty list is a complete answer.
  const isWhole = orders.data !== undefined && inspections.data !== undefined;
  // Whatever has arrived is shown, with an empty list in place of the other. The fallbacks stand
  // inside the callback because a new [] among the dependencies would differ on each render and
  // defeat the memo.
  const rows = useMemo(
    () => jobRows({ orders: orders.data?.rows ?? [], inspections: inspections.data?.rows ?? [] }, today, tz),
    [orders.data, inspections.data, today, tz],
  );
  const steps = useStatusActions<MaintenanceWorkOrder>({
    about: ({ number, location }) => `${number} · ${location}`,
    reload: loaded,
  });
  const columns = useMemo(() => columnsOf(tz), [tz]);
  // One failed list is enough to leave the tiles without a number, as half a sum would look like a
  // whole one.
  const missing = lists.some(({ error }) => error) ? null : undefined;
  const todo = isWhole ? rows.filter(({ isDone }) => !isDone) : undefined;
  const done = isWhole ? rows.filter(({ isDone }) => isDone) : undefined;
  // Servicing is a work order of a special kind, so it opens in the same dialog as the others.
  const openRow = (row: JobRow) =>
    stack.open({ kind: row.kind === 'inspection' ? 'inspection' : 'workorder', id: row._id });
  const start = useAction(
    async ({ _id, number }: MaintenanceInspection) => {
      await maintenanceService.startInspection(_id, `Inspection ${number} started`);
      return `${number} started.`;
    },
    { done: text => text, reload: loaded },
  );
  // The report opens only when the run gives back something truthy, which is why the action
  // returns its message. Otherwise the technician stays on the list, where the error of the start
  // is drawn.
  const begin = async (inspection: MaintenanceInspection) => {
    if (await start.run(inspection)) stack.open({ kind: 'inspection', id: inspection._id });
  };
  return (
    <WithSidePanel panel={stack.panel}>
      <PageHeader title="My jobs" />
      <StatTiles
        flat
        tiles={[
          { label: 'Assigned to me', value: todo?.length ?? missing },
          {
            label: 'Emergency',
            value: todo?.filter(({ priority }) => priority === 'emergency').length ?? missing,
          },
          { label: 'Done this week', value: done?.length ?? missing },
          { label: 'Hours logged this week', value: done ? hoursText(done) : missing },
        ]}
      />
      <ActionError of={steps} />
      <ActionError of={start} />
      {!isWhole && (orders.data || inspections.data) && Boolean(orders.error || inspections.error) && (
        <LoadFailed
          what={`Your ${orders.data ? 'inspections' : 'work orders'} could not be loaded.`}
          error={orders.error || inspections.error}
          onRetry={loaded.reload}
          busy={orders.refreshing || inspections.refreshing}
        />
      )}
      <RegisterCard
        name="maintenance my jobs"
        title="Today and coming up"
        loaded={loaded}
        rows={rows}
        columns={columns}
        textOf={textOf}
        tabs={TABS}
        firstTab="todo"
        search="Search number, location or job"
        empty="Nothing assigned to you right now."
        failed="Your jobs could not be loaded."
        onOpen={openRow}
        openKey={stack.panelId}
        spare={SPARE}
        // What is still to be done comes first: only that can be missed here.
        foot={() =>
          orders.data && !orders.data.rows.some(({ status }) => isFinished(status))
            ? cutText(orders.data, MOST_OWN, 'newest')
            : ''
        }
        next={row => {
          // Finished work has no next step, and work waiting to be sent must not be done a second
          // time.
          if (row.isDone || row.isSavedHere) return undefined;
          if (row.inspection)
            return row.isStarted
              ? { label: 'Record inspection', onClick: () => openRow(row) }
              : {
                  label: 'Start inspection',
                  disabled: start.busy,
                  // The branch above has established that the inspection exists, but the type
                  // checker does not carry that into the callback.
                  onClick: () => void begin(row.inspection!),
                };
          // A row without an inspection was built from an order, so this is present.
          const order = row.order!;
          if (order.status === 'waiting_parts') return undefined;
          // Only the last of the offered actions fits the row, and an empty list gives undefined
          // and so no button. The steps are asked for as a technician's, even if a supervisor is
          // looking at this page.
          return steps.rowActions(order, jobSteps(order, { me, isSupervisor: false })).at(-1);
        }}
      />
      {!isSupervisor && (
        <p className="mt-foot">
          If a job is not yours, ask the Maintenance Supervisor to change it. Your work is saved on this
          computer when there is no connection and sent when it returns.
        </p>
      )}
      {steps.dialog}
      {stack.dialog}
    </WithSidePanel>
  );
}
