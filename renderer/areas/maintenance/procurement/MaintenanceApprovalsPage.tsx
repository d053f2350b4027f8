/*
 * Shows the purchases waiting for approval and opens one of them in a dialog. Two independent
 * loads feed it: the start data gives the user, currency and limit, while the approvals give the
 * rows. A known failure of either becomes one plain message that replaces the table; an unknown
 * one is left to the notice of the load it belongs to. The dialog reads its workshop from context,
 * so it is mounted only once the start data is there to be provided around it.
 */
import { Alert } from '@mantine/core';
import { useMemo, useState } from 'react';
import { counted } from '#core/display/counts';
import { statusOf } from '#core/http/ApiError';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { ProcurementRequest } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { MaintenanceStart } from '../shared/workshop';
import { formatMaintenanceMoney, MAINTENANCE_PRIORITY_LABELS } from '../vocabulary';
import { ProcurementDetailDialog } from './ProcurementDetailDialog';
import { placeOf } from './purchaseRules';

const columnsOf = (currency: string): Column<ProcurementRequest>[] => [
  { id: 'number', title: 'Number', width: 120, value: row => row.number },
  { id: 'location', title: 'Location', width: 190, value: placeOf, whole: true },
  { id: 'items', title: 'Items', value: row => row.lines.map(({ name }) => name).join(', '), whole: true },
  {
    id: 'total',
    title: 'Total',
    width: 120,
    align: 'right',
    // The bare number is the column's value and the formatted amount is only what the cell shows,
    // so the currency text stays out of the value.
    value: row => row.total,
    cell: row => formatMaintenanceMoney(row.total, currency),
  },
  {
    id: 'waiting',
    title: 'Waiting',
    width: 90,
    value: row => counted(row.waitingDays, 'day'),
  },
  {
    id: 'priority',
    title: 'Priority',
    width: 110,
    value: row => MAINTENANCE_PRIORITY_LABELS.label(row.request?.priority),
    // A purchase need not come from a request; without one the cell stays empty instead of reading
    // a priority from nothing.
    cell: row => row.request && <MAINTENANCE_PRIORITY_LABELS.Badge of={row.request.priority} />,
  },
];

/** What a failure means to whoever came to approve. */
function approvalsProblem(error: unknown): { text: string; isMissing?: boolean } | undefined {
  if (!error) return undefined;
  const said = error instanceof Error ? error.message : String(error);
  // Either the status or the wording is enough, so an error that carries no status is still
  // recognised by its message. This test comes first: a 404 gets this answer whatever its text
  // says. Only this result sets `isMissing`, which turns the page's alert from red to info.
  if (statusOf(error) === 404 || /cannot (get|post)\b|not found/i.test(said))
    return {
      text: 'Maintenance is not on this server yet, so there is nothing to approve. It appears here once the maintenance update is deployed.',
      isMissing: true,
    };
  // Has to stand before the test for 403: a 403 saying "Maintenance is not turned on" is about the
  // facility, and would otherwise be explained as a lack of approval rights.
  if (/not (turned|switched) on|\bfeature\b|not available at your facility/i.test(said))
    return { text: 'Maintenance is not turned on for this facility.' };
  if (statusOf(error) === 403 || /only approvers|permission|forbidden/i.test(said))
    return {
      text: 'Only the approvers chosen in Maintenance setup can see purchases waiting for approval.',
    };
  // An error nobody recognised, such as a 500 with a plain message, gives undefined. The page then
  // keeps its table and shows the ordinary load failure with the error itself.
  return undefined;
}

/** Purchases over the supervisor's limit, for those who decide on them. */
export function MaintenanceApprovalsPage(props: ScreenProps) {
  const start = useLoaded({ load: maintenanceService.bootstrap });
  const approvals = useLoaded({ load: maintenanceService.approvals, changes: ['maintenance'] });
  // Only the id is kept, since the dialog loads the purchase by itself. An id set while the start
  // data is still loading waits here until that data arrives.
  const [openId, setOpenId] = useState<string>();
  const { settings, user } = start.data ?? {};
  // An administrator decides here, and runs no workshop.
  const asApprover = useMemo(
    () => ({
      ...start,
      data: start.data && { ...start.data, user: { ...start.data.user, isSupervisor: false } },
    }),
    [start],
  );
  // Columns are rebuilt only when the currency changes; 'K' stands in until the settings are
  // known.
  const columns = useMemo(() => columnsOf(settings?.currency ?? 'K'), [settings?.currency]);
  // The start error is asked first. If it is absent or not recognised, the approvals error gets
  // its turn, so at most one message is shown.
  const problem = approvalsProblem(start.error) ?? approvalsProblem(approvals.error);
  const limit = settings?.approvalLimit;
  // Compared with undefined and not by truthiness, so a limit of 0 is still written out as an
  // amount.
  const whose =
    limit === undefined
      ? "the Maintenance Supervisor's limit"
      : `the Maintenance Supervisor's limit of ${formatMaintenanceMoney(limit, settings?.currency)}`;
  return (
    <AdminDashboardShell {...props} activePage="approvals" breadcrumbItems={['Approvals']}>
      <PageHeader
        title="Approvals"
        detail={`Maintenance purchases over ${whose}. Each one shows the inspection and the quotes.`}
      />
      {problem && (
        <Alert color={problem.isMissing ? 'info' : 'red'} mb="md">
          {problem.text}
        </Alert>
      )}
      {user && !user.isApprover && !problem && (
        <Alert color="info" mb="md">
          You can see what is waiting, but the approvers chosen in Maintenance setup decide.
        </Alert>
      )}
      {Boolean(start.error) && !start.data && !problem && (
        <LoadFailed
          what="Who may approve could not be loaded, so no purchase can be opened."
          error={start.error}
          onRetry={start.reload}
          busy={start.refreshing}
        />
      )}
      {!problem && (
        <PageCard title="Waiting for you" count={approvals.data?.length} flush>
          <Loaded from={approvals} failed="The purchases could not be loaded.">
            {rows => (
              <DataTable
                label="Purchases waiting for approval"
                rows={rows}
                columns={columns}
                empty="Nothing waiting for approval."
                // While that loads, the button has its place; the purchase opens as soon as it is known.
                onOpen={
                  start.data || start.loading ? ({ _id }: ProcurementRequest) => setOpenId(_id) : undefined
                }
                openLabel="Look"
              />
            )}
          </Loaded>
        </PageCard>
      )}
      {openId && start.data && (
        <MaintenanceStart value={asApprover}>
          <ProcurementDetailDialog key={openId} id={openId} onClose={() => setOpenId(undefined)} />
        </MaintenanceStart>
      )}
    </AdminDashboardShell>
  );
}
