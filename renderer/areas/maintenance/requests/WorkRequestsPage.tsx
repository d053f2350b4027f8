/*
 * Lists the requests of this month or of any time in a register with tabs, search and a foot that
 * says what is counted. One load brings the requests, up to a fixed number; period, tab and search
 * then narrow them on the device, so switching needs no new request to the server. A click opens
 * the record in the stack of dialogs, which also holds the form for a new request.
 */
import { Button } from '@mantine/core';
import { useMemo } from 'react';
import { momentAt } from '#core/display/facilityTime';
import { Tag } from '#ui/badges/Tag';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { Toast } from '#ui/feedback/Toast';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageHeader } from '#ui/page/PageHeader';
import { WithSidePanel } from '#ui/page/SidePanel';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { badgeColumn } from '#ui/table/columns';
import { cutText } from '#ui/table/registerRules';
import type { Column } from '#ui/table/tableRules';
import { useMaintenanceDialogStack } from '../dialogs';
import type { MaintenanceRequest } from '../services/maintenanceRecords';
import { MOST, maintenanceService } from '../services/maintenanceService';
import { RegisterCard, type RegisterTab } from '../shared/RegisterCard';
import { formatMaintenanceWhen } from '../shared/times';
import { Wrapped } from '../shared/Wrapped';
import { useWorkshop } from '../shared/workshop';
import {
  isOpenEmergency,
  MAINTENANCE_COLLECTIONS,
  MAINTENANCE_PRIORITY_LABELS,
  MAINTENANCE_STATUS_LABELS,
  REQUEST_SOURCE_LABELS,
} from '../vocabulary';
import { awaitsAnswer, requestsSince } from './requestPeriod';

/**
 * The first case that fits wins. A request not yet sent says so before anything else, and an
 * overdue one shows that instead of its status.
 */
function stateOf(row: MaintenanceRequest) {
  if (row.savedHere) return <SyncPendingBadge item={{ _offlineQueued: true }} />;
  if (row.pastTarget) return <Tag color="critical">Overdue</Tag>;
  // Replaces the plain status with what is still missing, the answer of the person who asked.
  if (awaitsAnswer(row)) return <Tag color="info">Awaiting confirmation</Tag>;
  return <MAINTENANCE_STATUS_LABELS.Badge of={row.status} />;
}

/**
 * A function because the times need the zone. Where value and cell differ, value is the plain
 * content and cell only its look.
 */
const columnsOf = (zone?: string): Column<MaintenanceRequest>[] => [
  { id: 'number', title: 'Number', width: 100, value: row => row.number || 'Not sent' },
  {
    id: 'receivedAt',
    title: 'Received',
    width: 100,
    // The moment as stored, with its year and full precision; the cell shows the short form in the
    // facility's zone.
    value: row => row.receivedAt,
    cell: row => formatMaintenanceWhen(row.receivedAt, zone),
  },
  {
    id: 'location',
    title: 'Location',
    width: 100,
    // The department comes first and the exact location stands in when there is none. The cell
    // repeats the rule, so both must change together.
    value: row => row.departmentName || row.location,
    cell: row => <Wrapped text={row.departmentName || row.location} />,
  },
  { id: 'description', title: 'Request', value: row => row.description, story: true },
  { id: 'by', title: 'Requested by', width: 110, value: row => row.requestedByName },
  {
    id: 'source',
    title: 'Came by',
    width: 80,
    value: row => REQUEST_SOURCE_LABELS.label(row.source),
    cell: row => row.source && <REQUEST_SOURCE_LABELS.Badge of={row.source} />,
  },
  badgeColumn('priority', 'Priority', row => row.priority, MAINTENANCE_PRIORITY_LABELS, { width: 90 }),
  { id: 'status', title: 'Status', width: 165, value: row => row.status, cell: stateOf },
];

export const WORK_REQUEST_STATUS_TABS: RegisterTab<MaintenanceRequest>[] = [
  { value: 'all', label: 'All' },
  ...['pending', 'open', 'in_progress', 'waiting_parts', 'completed', 'cancelled'].map(value => ({
    value,
    label: MAINTENANCE_STATUS_LABELS.label(value),
    // Goes by the stored status and not by the badge: an overdue request in progress is found
    // under that status. The tab "All" has no test and so leaves nothing out.
    holds: ({ status }: MaintenanceRequest) => status === value,
  })),
];

const PERIODS = [
  { value: 'month', label: 'This month' },
  { value: 'any', label: 'Any time' },
];

/**
 * What the search looks through. Missing parts become empty text in the join, so a request without
 * a number can still be found.
 */
const textOf = (row: MaintenanceRequest) =>
  [row.number, row.location, row.departmentName, row.description, row.requestedByName].join(' ');

/** Every request, whichever way it came. */
export function WorkRequestsPage({ onNavigate }: ScreenProps) {
  const { tz } = useWorkshop();
  // The month at the facility, which around midnight can differ from the month on this computer.
  const month = useFacilityClock(tz).day.slice(0, 7);
  const [period, setPeriod] = useKept('maintenance requests period', 'month');
  const stack = useMaintenanceDialogStack(onNavigate);
  const isMonth = period === 'month';
  // The period is not part of the query, so all holds the loaded rows of every period and the
  // total refers to them.
  const loaded = useLoaded({
    load: signal => maintenanceService.listRequests({ limit: MOST }, signal),
    changes: MAINTENANCE_COLLECTIONS,
  });
  const all = loaded.data?.rows;
  // Midnight on the first of the month in the facility's zone. "Any time" gives an empty string,
  // and no text sorts before that, so no row counts as older.
  const since = isMonth ? momentAt(`${month}-01`, '00:00', tz) : '';
  // Stays undefined until the rows have loaded, which is not the same as an empty register.
  const rows = useMemo(() => all && requestsSince(all, since), [all, since]);
  // Under "This month" older requests can remain because they are still open. One received last
  // month is enough for the foot to say "this month or still open", so that the count is not
  // misread.
  const hasOlder = rows?.some(({ receivedAt }) => receivedAt && receivedAt < since);
  const ofPeriod = hasOlder ? ' this month or still open' : ' this month';
  // Keeps the same columns between renders until the zone changes.
  const columns = useMemo(() => columnsOf(tz), [tz]);
  return (
    <WithSidePanel panel={stack.panel}>
      <PageHeader
        title="Work requests"
        detail="Every request, numbered as it arrives, whether it came through Velto, by phone, email or on the paper form."
      >
        <Button onClick={() => stack.open({ kind: 'log' })}>Log a request</Button>
      </PageHeader>
      <RegisterCard
        name="maintenance requests"
        title="Work Request Register"
        loaded={loaded}
        rows={rows}
        columns={columns}
        textOf={textOf}
        tabs={WORK_REQUEST_STATUS_TABS}
        search="Search number, location or job"
        empty="No requests."
        failed="The requests could not be loaded."
        first={isOpenEmergency}
        filters={<ViewTabs label="Period" value={period} onChange={setPeriod} options={PERIODS} />}
        onOpen={row => {
          // Without a number there is no record on the server to open. The message tells apart a
          // request the server refused, which waiting will not help, and one that is still to be
          // sent.
          if (row.number) stack.open({ kind: 'request', id: row._id });
          else
            Toast.info(
              row.savedHere === 'refused'
                ? 'The server did not take this request. "Not saved" says why.'
                : 'Not sent yet. It opens once the server has it.',
            );
        }}
        foot={shown =>
          `Showing ${shown} of ${rows?.length ?? 0}${isMonth ? ofPeriod : ''}. ${cutText(
            { rows: all ?? [], total: loaded.data?.total },
            MOST,
            'newest',
          )} Export the register to CSV or print it from Reports.`
        }
      />
      {stack.dialog}
    </WithSidePanel>
  );
}
