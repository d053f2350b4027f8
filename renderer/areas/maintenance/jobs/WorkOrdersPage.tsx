/*
 * Shows the work orders either as a register with tabs and search or as a week plan by person.
 * Both views and the list of unplanned jobs below the plan draw on one load, so switching views
 * asks for nothing new here. Opening a job anywhere passes its id to the dialog stack, which
 * supplies the side panel and the dialogs. The current day comes from the facility's clock and
 * decides the columns' wording, the week shown and what counts as unplanned.
 */
import { Anchor, Button } from '@mantine/core';
import { useMemo, useState } from 'react';
import { addDaysIso, formatOpsDateShort, formatOpsDayMonth, weekStartIso } from '#core/display/facilityTime';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { WithSidePanel } from '#ui/page/SidePanel';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { badgeColumn } from '#ui/table/columns';
import { cutText } from '#ui/table/registerRules';
import type { Column } from '#ui/table/tableRules';
import { useMaintenanceDialogStack } from '../dialogs';
import type { MaintenanceWorkOrder } from '../services/maintenanceRecords';
import { MOST, maintenanceService } from '../services/maintenanceService';
import { RegisterCard, type RegisterTab } from '../shared/RegisterCard';
import { useWorkshop } from '../shared/workshop';
import {
  isFinished,
  isOpenEmergency,
  MAINTENANCE_COLLECTIONS,
  MAINTENANCE_PRIORITY_LABELS,
  MAINTENANCE_STATUS_LABELS,
} from '../vocabulary';
import { jobsToPlan, peopleOn, plannedText } from './jobRules';
import { WeekPlanGrid } from './WeekPlanGrid';

/**
 * A function of the day because the planned column says "Today" for jobs of that day.
 */
const columnsOf = (today: string): Column<MaintenanceWorkOrder>[] => [
  { id: 'number', title: 'Number', width: 110, value: row => row.number },
  { id: 'location', title: 'Location', width: 160, value: row => row.location, whole: true },
  { id: 'title', title: 'Work', value: row => row.title, story: true },
  {
    id: 'assigned',
    title: 'Assigned',
    width: 150,
    // peopleOn gives an empty text when there is neither a worker nor a contractor, and the words
    // take its place.
    value: row => peopleOn(row) || 'Not assigned',
  },
  {
    id: 'planned',
    title: 'Planned',
    width: 130,
    // Date first and then time, so that the text also compares in order of time: "2026-03-02
    // 09:00" comes before "2026-03-04 08:00". The readable wording is left to the cell.
    value: row => row.plannedDate && `${row.plannedDate} ${row.plannedStart}`,
    cell: row => plannedText(row, today),
  },
  badgeColumn('priority', 'Priority', row => row.priority, MAINTENANCE_PRIORITY_LABELS, { width: 110 }),
  {
    id: 'status',
    title: 'Status',
    width: 150,
    value: row => MAINTENANCE_STATUS_LABELS.label(row.status),
    // The first that applies wins: a change still waiting to be sent hides "Overdue", and
    // "Overdue" hides the status. The value above stays the status label in all three cases.
    cell: row =>
      row.savedHere ? (
        <Tag color="warning">Waiting to send</Tag>
      ) : row.overdue ? (
        <Tag color="critical">Overdue</Tag>
      ) : (
        <MAINTENANCE_STATUS_LABELS.Badge of={row.status} />
      ),
  },
];

/**
 * A tab for exactly one status, labelled with that status's own word.
 */
const under = (value: string): RegisterTab<MaintenanceWorkOrder> => ({
  value,
  label: MAINTENANCE_STATUS_LABELS.label(value),
  holds: ({ status }) => status === value,
});
/**
 * "Open" takes whatever isn't finished, not just the status of that name, so a job can be under it
 * and under a tab of its own status. "All" has no test. The register starts on "open", so that
 * value has to stay in step with firstTab.
 */
const TABS: RegisterTab<MaintenanceWorkOrder>[] = [
  { value: 'open', label: 'Open', holds: ({ status }) => !isFinished(status) },
  ...['in_progress', 'waiting_parts', 'completed', 'cancelled'].map(under),
  { value: 'all', label: 'All' },
];
const VIEWS = [
  { value: 'list', label: 'List' },
  { value: 'plan', label: 'Plan' },
];
/**
 * The values are distances from this week in weeks, kept as text for the tabs and made numbers
 * when the Monday is worked out.
 */
const WEEKS = [
  { value: '-1', label: 'Last week' },
  { value: '0', label: 'This week' },
  { value: '1', label: 'Next week' },
];
/**
 * How many unplanned jobs are named below the plan; of 8, six are named and "and 2 more" follows.
 */
const NAMED = 6;

/**
 * These are ids from columnsOf and have to change with them.
 */
const SPARE = ['assigned', 'planned', 'priority'];
/**
 * What the search looks through. People are in it too, although the search field names only
 * number, location and job.
 */
const textOf = (row: MaintenanceWorkOrder) => [row.number, row.location, row.title, peopleOn(row)].join(' ');

/** The jobs as a list, and as a week by person. */
export function WorkOrdersPage({ onNavigate }: ScreenProps) {
  const { tz, workers, isSupervisor } = useWorkshop();
  const { day: today } = useFacilityClock(tz);
  const [view, setView] = useKept('maintenance jobs view', 'list');
  // Plain state, unlike the view, so the page starts on this week whenever it is opened anew.
  const [week, setWeek] = useState('0');
  const stack = useMaintenanceDialogStack(onNavigate);
  // At most MOST orders are fetched, and the plan can only show what is among them. The register's
  // foot gets the total as well, to tell when the list was cut.
  const loaded = useLoaded({
    load: signal => maintenanceService.listWorkOrders({ limit: MOST }, signal),
    changes: MAINTENANCE_COLLECTIONS,
  });
  const rows = loaded.data?.rows;
  // Made again only when the day changes, so the table gets the same array on other renders.
  const columns = useMemo(() => columnsOf(today), [today]);
  // Anything but "plan" counts as the list, also a kept value that is neither.
  const isPlan = view === 'plan';
  // On Wednesday 2026-03-04 the week starts on 2026-03-02, and "Next week" adds 7 days to give
  // 2026-03-09.
  const monday = addDaysIso(weekStartIso(today), 7 * Number(week));
  // Taken from all loaded rows, whichever week is chosen. It stays undefined until they are there,
  // which the paragraph below the plan checks for.
  const unplanned = rows && jobsToPlan(rows, today);
  const open = ({ _id }: MaintenanceWorkOrder) => stack.open({ kind: 'workorder', id: _id });
  return (
    <WithSidePanel panel={stack.panel}>
      <PageHeader
        title="Work orders"
        detail={
          isPlan
            ? 'Plan the week by person. Open a job to change who does it or when.'
            : 'The jobs, who is on them and when. Servicing jobs from the asset plans appear here on their own.'
        }
      >
        <ViewTabs label="View" value={isPlan ? 'plan' : 'list'} onChange={setView} options={VIEWS} />
        {isSupervisor && <Button onClick={() => stack.open({ kind: 'issue' })}>Issue work order</Button>}
      </PageHeader>
      {isPlan ? (
        <PageCard
          title={`Plan, week of ${formatOpsDayMonth(monday)}`}
          tools={<ViewTabs label="Week" value={week} onChange={setWeek} options={WEEKS} />}
          flush
        >
          <Loaded from={loaded} failed="The work orders could not be loaded.">
            {({ rows: all }) => (
              <WeekPlanGrid rows={all} workers={workers} weekStart={monday} today={today} onOpen={open} />
            )}
          </Loaded>
        </PageCard>
      ) : (
        <RegisterCard
          name="maintenance jobs"
          title="Work Order Register"
          loaded={loaded}
          rows={rows}
          columns={columns}
          textOf={textOf}
          tabs={TABS}
          firstTab="open"
          search="Search number, location or job"
          empty="No work orders."
          failed="The work orders could not be loaded."
          onOpen={open}
          openKey={stack.panelId}
          first={isOpenEmergency}
          spare={SPARE}
          foot={() => cutText({ rows: rows ?? [], total: loaded.data?.total }, MOST, 'newest')}
        />
      )}
      {isPlan && unplanned && unplanned.length > 0 && (
        <p className="mt-foot">
          Not planned yet:{' '}
          {unplanned.slice(0, NAMED).map((order, at) => (
            <span key={order._id}>
              {at > 0 && ', '}
              <Anchor component="button" type="button" size="sm" onClick={() => open(order)}>
                {order.number} {order.title}
              </Anchor>
              {order.plannedDate && ` (was planned for ${formatOpsDateShort(order.plannedDate)})`}
            </span>
          ))}
          {unplanned.length > NAMED && ` and ${unplanned.length - NAMED} more`}. Servicing jobs from the asset
          plans appear here on their own.
        </p>
      )}
      {stack.dialog}
    </WithSidePanel>
  );
}
