/*
 * Lists the maintenance requests of a person or of their department, and opens the form for a new
 * one or the drawer for an existing one. The chosen scope decides what is loaded and how the last
 * column reads. Form and drawer both get the loaded list as their reload, so a save in either one
 * refreshes the table. Emergencies that have not reached the server stand above the table as
 * alerts for as long as the list holds them.
 */
import { Alert, Button } from '@mantine/core';
import { IconPhone, IconTool } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { formatOpsDayMonth, wallTimeOf } from '#core/display/facilityTime';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { tellDone } from '#ui/data/tellDone';
import { useLoaded } from '#ui/data/useLoaded';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { badgeColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { MaintenanceRequest } from '../services/maintenanceRecords';
import { isQueuedOffline, maintenanceService } from '../services/maintenanceService';
import { isFinished } from '../services/maintenanceWords';
import { MAINTENANCE_PRIORITY_LABELS } from '../vocabulary';
import { awaitsConfirmation, MaintenanceRequestDetail } from './MaintenanceRequestDetail';
import { MaintenanceRequestForm } from './MaintenanceRequestForm';
import { Wrapped } from './Wrapped';

/**
 * The values are also what the service is asked for, so they must stay the same as in SCOPES.
 */
type Scope = 'mine' | 'department';

const SCOPES = [
  { value: 'mine', label: 'My requests' },
  { value: 'department', label: 'My department' },
];

/** Nobody has to do anything about it any more. */
const isOver = ({ confirmedAt, status }: MaintenanceRequest) => confirmedAt !== '' || status === 'cancelled';

/**
 * The order matters: a confirmed request is still completed, so it has to be caught as over before
 * the completed case turns it green. Of those still running, a mere request or one waiting for
 * parts gets the warning colour.
 */
function progressColor(request: MaintenanceRequest): string {
  const { status, stage } = request;
  if (isOver(request)) return 'neutral';
  if (status === 'completed') return 'good';
  return stage === 'request' || status === 'waiting_parts' ? 'warning' : 'info';
}

const columns: Column<MaintenanceRequest>[] = [
  { id: 'number', title: 'Number', width: 110, value: row => row.number || 'Not sent' },
  { id: 'description', title: 'Request', value: row => row.description, story: true },
  { id: 'location', title: 'Where', width: 160, value: row => row.location, whole: true },
  badgeColumn('priority', 'Priority', row => row.priority, MAINTENANCE_PRIORITY_LABELS, { width: 100 }),
  {
    id: 'progress',
    title: 'Status',
    width: 200,
    value: row => row.progress,
    // Anything still saved on this computer hides the progress, which the server has yet to bring
    // up to date. That includes a waiting confirmation, which reads "Waiting to send". Overdue is
    // left off once the work is finished.
    cell: row =>
      row.savedHere ? (
        <Tag color="warning">{row.savedHere === 'refused' ? 'Not sent' : 'Waiting to send'}</Tag>
      ) : (
        <>
          <Tag color={progressColor(row)}>{row.progress}</Tag>
          {row.pastTarget && !isFinished(row.status) && <Tag color="critical">Overdue</Tag>}
        </>
      ),
  },
];

/**
 * Built for each scope, because only the author is asked to confirm.
 */
function whoColumn(asks: boolean): Column<MaintenanceRequest> {
  const who = (row: MaintenanceRequest) => {
    // A confirmation comes first: from then on its day counts, and no longer who has the job.
    if (row.confirmedAt) return `Confirmed ${formatOpsDayMonth(wallTimeOf(row.confirmedAt)?.day)}`;
    // Left empty in the person's own list, where the same condition puts the "Confirm fixed"
    // button on the row. In the department's list the name stays, as there is no button.
    return asks && awaitsConfirmation(row) ? '' : row.withWho;
  };
  return {
    id: 'who',
    title: 'With',
    width: 150,
    value: who,
    cell: row => (row.confirmedAt ? who(row) : <Wrapped text={who(row)} />),
  };
}

interface MaintenanceRequestsCardProps {
  /** The names of the person's own departments. */
  departments?: readonly string[];
}

/** What somebody has asked the workshop for, and the button that asks for more. */
export function MaintenanceRequestsCard({ departments = [] }: MaintenanceRequestsCardProps) {
  const [scope, setScope] = useState<Scope>('mine');
  const [isAsking, setAsking] = useState(false);
  // Only the id is kept, so that the drawer gets the fresh row after each reload and not a copy
  // from when it was opened.
  const [openId, setOpenId] = useState<string>();
  // The scope is part of the choice, so switching tabs loads the other list.
  const requests = useLoaded({
    choice: [scope],
    load: signal => maintenanceService.myRequests(scope, signal),
    changes: ['maintenance', 'maintenance-requests'],
  });
  // Undefined while nothing is chosen or when the loaded list lacks that id, and then no drawer is
  // shown.
  const open = requests.data?.find(({ _id }) => _id === openId);
  // Both kinds mean that maintenance knows nothing of the emergency. A waiting confirmation does
  // not match, since that request did arrive.
  const alarms = requests.data?.filter(
    row => row.priority === 'emergency' && /new|refused/.test(row.savedHere),
  );
  // Keeps the same array between renders until the scope changes, so the table is not handed new
  // columns each time.
  const allColumns = useMemo(() => [...columns, whoColumn(scope === 'mine')], [scope]);
  const tellSent = (request: MaintenanceRequest) => {
    // Only a request that was really sent has a number to show. A queued one gets a warning in its
    // place, except for an emergency, which the alert above the table covers.
    if (!isQueuedOffline(request)) return tellDone(`Request ${request.number} sent to Maintenance.`, false);
    // What else is to be done about an emergency stands in sight until it is sent.
    if (request.priority !== 'emergency')
      Toast.warning('Saved on this computer. It is sent to Maintenance when the connection returns.', 8000);
  };
  // Form and drawer are mounted only while needed, so each opening starts with fresh state. The
  // key on the drawer does the same when another request is opened, and keeps a half-typed answer
  // from passing to the wrong one.
  return (
    <PageCard
      title="Maintenance requests"
      flush
      tools={
        <Button
          size="sm"
          variant="default"
          leftSection={<IconTool size={16} />}
          onClick={() => setAsking(true)}
        >
          Request maintenance
        </Button>
      }
    >
      <Toolbar>
        <ViewTabs
          label="Whose requests"
          value={scope}
          onChange={value => setScope(value as Scope)}
          options={SCOPES}
        />
      </Toolbar>
      {alarms?.map(({ _id, description, location }) => (
        <Alert key={_id} color="critical" radius={0} icon={<IconPhone size={18} />}>
          <b>Not sent, phone Maintenance now:</b> {description}, {location}
        </Alert>
      ))}
      <Loaded
        from={requests}
        failed="The maintenance requests could not be loaded."
        skeleton={<SkeletonRows rows={2} />}
      >
        {rows => (
          <DataTable
            label="Maintenance requests"
            rows={rows}
            columns={allColumns}
            empty="No maintenance requests yet."
            pageSize={6}
            done={isOver}
            onOpen={row => setOpenId(row._id)}
            openKey={openId}
            openLabel=""
            next={row =>
              scope === 'mine' && awaitsConfirmation(row)
                ? { label: 'Confirm fixed', onClick: () => setOpenId(row._id) }
                : undefined
            }
          />
        )}
      </Loaded>
      {isAsking && (
        <MaintenanceRequestForm
          departments={departments}
          reload={requests}
          onClose={() => setAsking(false)}
          onSent={tellSent}
        />
      )}
      {open && (
        <MaintenanceRequestDetail
          key={open._id}
          row={open}
          reload={requests}
          onClose={() => setOpenId(undefined)}
        />
      )}
    </PageCard>
  );
}
