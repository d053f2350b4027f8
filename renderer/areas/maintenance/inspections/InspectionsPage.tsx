/*
 * Shows the inspection register as a table in which opening a row opens a dialog for that
 * inspection. Whose inspections to list is part of the query, so switching between own and
 * everyone's loads again, while the tabs and the search get functions that judge one loaded row at
 * a time. The column rules and the search text reach into the linked request with optional
 * chaining, so a row without a request still renders. Rows can also carry a mark that they were
 * completed on this device, and the status column reads that mark before the status itself.
 */
import { useMemo } from 'react';
import { Tag } from '#ui/badges/Tag';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { WithSidePanel } from '#ui/page/SidePanel';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import type { Column } from '#ui/table/tableRules';
import { useMaintenanceDialogStack } from '../dialogs';
import type { MaintenanceInspection } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { RegisterCard, type RegisterTab } from '../shared/RegisterCard';
import { formatMaintenanceWhen } from '../shared/times';
import { useWorkshop } from '../shared/workshop';
import {
  isFinished,
  MAINTENANCE_COLLECTIONS,
  MAINTENANCE_PRIORITY_LABELS,
  MAINTENANCE_STATUS_LABELS,
} from '../vocabulary';

/**
 * The latest stage reached wins: an inspection planned for 3 March and started on 4 March shows 4
 * March until doneAt is set. With `||` an empty string falls through just as a missing value does.
 */
const dateOf = ({ doneAt, startedAt, plannedAt }: MaintenanceInspection) => doneAt || startedAt || plannedAt;

const columnsOf = (zone?: string): Column<MaintenanceInspection>[] => [
  { id: 'number', title: 'Number', width: 110, value: row => row.number },
  { id: 'request', title: 'Request', width: 110, value: row => row.request?.number },
  {
    id: 'location',
    title: 'Location',
    width: 170,
    // The department name wins, and the request's location stands in where that name is empty or
    // missing.
    value: row => row.request?.departmentName || row.request?.location,
    whole: true,
  },
  { id: 'fault', title: 'Fault', value: row => row.request?.description, story: true },
  {
    id: 'priority',
    title: 'Priority',
    width: 110,
    value: row => MAINTENANCE_PRIORITY_LABELS.label(row.request?.priority),
    // Without a request there is no badge at all, since reading its priority directly would throw.
    cell: row => row.request && <MAINTENANCE_PRIORITY_LABELS.Badge of={row.request.priority} />,
  },
  {
    id: 'inspector',
    title: 'Inspector',
    width: 140,
    value: row => row.inspectorName || 'Not assigned',
  },
  {
    id: 'date',
    title: 'Date',
    width: 120,
    value: dateOf,
    cell: row => formatMaintenanceWhen(dateOf(row), zone),
  },
  {
    id: 'status',
    title: 'Status',
    width: 130,
    value: row => row.status,
    // The order of the tests matters. A completion saved here but not yet sent comes first, so the
    // row does not show as late while it waits. After that, a request past its inspection time
    // counts as late only while the status is unfinished; a finished row gets its plain status
    // badge even when pastInspect is set.
    cell: row =>
      row.savedHere === 'completed' ? (
        <Tag color="warning">Waiting to send</Tag>
      ) : row.request?.pastInspect && !isFinished(row.status) ? (
        <Tag color="critical">Late</Tag>
      ) : (
        <MAINTENANCE_STATUS_LABELS.Badge of={row.status} />
      ),
  },
];

/**
 * A tab without `holds` sets no condition. A status that counts as finished but is not 'completed'
 * therefore fits neither of the other two tabs and is found under All.
 */
const TABS: RegisterTab<MaintenanceInspection>[] = [
  { value: 'all', label: 'All' },
  { value: 'open', label: 'To do', holds: ({ status }) => !isFinished(status) },
  { value: 'completed', label: 'Completed', holds: ({ status }) => status === 'completed' },
];
const WHOSE = [
  { value: 'mine', label: 'Mine' },
  { value: 'all', label: 'Everyone' },
];

/**
 * join writes undefined as an empty string, so a row without a request or an inspector adds no
 * stray "undefined" to the searched text.
 */
const textOf = ({ number, request, inspectorName }: MaintenanceInspection) =>
  [number, request?.number, request?.location, request?.description, inspectorName].join(' ');

/** Who looks at what, and what they found. */
export function InspectionsPage({ onNavigate }: ScreenProps) {
  const { tz, isSupervisor } = useWorkshop();
  const [whose, setWhose] = useKept('maintenance inspections whose', isSupervisor ? 'all' : 'mine');
  const stack = useMaintenanceDialogStack(onNavigate);
  // `whose` has to be in `view` because load closes over it; the filter is sent as the text 'true'
  // or left out entirely.
  const loaded = useLoaded({
    view: [whose],
    load: signal => maintenanceService.listInspections(whose === 'mine' ? { mine: 'true' } : {}, signal),
    changes: MAINTENANCE_COLLECTIONS,
  });
  // The date column closes over the time zone, so the columns are rebuilt when it changes and
  // otherwise keep their identity between renders.
  const columns = useMemo(() => columnsOf(tz), [tz]);
  return (
    <WithSidePanel panel={stack.panel}>
      <PageHeader
        title="Inspections"
        detail="A technician looks at each request before the work is planned: what was found, the scope of work and what is needed."
      />
      <RegisterCard
        name="maintenance inspections"
        title="Inspection Register"
        loaded={loaded}
        rows={loaded.data?.rows}
        columns={columns}
        textOf={textOf}
        tabs={TABS}
        firstTab={isSupervisor ? 'all' : 'open'}
        search="Search number, location or job"
        empty="No inspections."
        failed="The inspections could not be loaded."
        filters={<ViewTabs label="Whose" value={whose} onChange={setWhose} options={WHOSE} />}
        onOpen={row => stack.open({ kind: 'inspection', id: row._id })}
        foot={() =>
          'Each inspection is recorded here, then goes to a work order, procurement or is closed with no work needed.'
        }
      />
      {stack.dialog}
    </WithSidePanel>
  );
}
