/*
 * Draws the list view: figures on top, tabs by care setting beside a search, and below them a
 * table, the catalogue or the inactive departments. The data comes in through `state`, while tab
 * and search belong to the page above and change through its setters. `found` is worked out from
 * the search and feeds both the counts of the care settings and the rows. Retrying, reactivating
 * and taking back run here and reload afterwards; adding, editing and opening are handed to the
 * page.
 */
import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { formatMoney } from '#core/display/money';
import { asNumber, asText } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { DeleteConfirmModal } from '#ui/dialogs/DeleteConfirmModal';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { DataTable } from '#ui/table/DataTable';
import type { Department } from '../services/department';
import { departmentsService } from '../services/departmentsService';
import { sendDepartmentAgain, takeBackDepartment } from '../services/unsentDepartments';
import { CARE_SETTINGS, getDepartmentMeta } from '../vocabulary';
import { DepartmentCataloguePanel } from './catalogue/DepartmentCataloguePanel';
import { departmentColumns, type ListedDepartment } from './departmentColumns';
import { topStats } from './departmentStats';
import { DeactivatedDepartmentsPanel } from './removal/DeactivatedDepartmentsPanel';
import { DepartmentRemovalDialog } from './removal/DepartmentRemovalDialog';
import type { AdminDepartments } from './useAdminDepartments';

/** What the page shows; one department by its identifier. */
export type View = 'list' | 'consultations' | 'access' | 'analytics' | { departmentId: string };

/**
 * The care settings come from `CARE_SETTINGS`, so a setting added there gets its tab by itself.
 * The other two are no settings and draw panels of their own.
 */
export type DepartmentTab = (typeof CARE_SETTINGS)[number] | 'catalogue' | 'inactive';

interface DepartmentListProps {
  state: AdminDepartments;
  tab: DepartmentTab;
  setTab: (tab: DepartmentTab) => void;
  search: string;
  setSearch: (text: string) => void;
  /**
   * Without it the list can still be read, but adding, editing, retrying and removing are not
   * offered.
   */
  canManage: boolean;
  onView: (view: View) => void;
  onAdd: () => void;
  onEdit: (department: Department) => void;
}

/**
 * Tells a department that so far exists on this device only. It decides how one is removed: by a
 * plain question, or through the removal dialog.
 */
const isLocal = ({ _id }: Department) => _id.startsWith('local_');
/**
 * Goes by name and record together. The page uses it too, to turn to the tab of a department just
 * added.
 */
export const settingOf = (department: Department) => getDepartmentMeta(department.name, department).type;

/** Its room stays free until the number is known: the buttons beside it stay where they are. */
const waiting = (title: string, count: number | undefined) =>
  count === 0 ? (
    title
  ) : (
    <>
      {title}
      <span className="ui-tab-room"> {count && `(${count})`}</span>
    </>
  );

/** The departments by where they treat people, with the catalogue and those that are switched off. */
export function DepartmentList(props: DepartmentListProps) {
  const { state, tab, setTab, search, setSearch, canManage, onView, onAdd, onEdit } = props;
  const { departments, running, off, consultations, accessRequests } = state;
  // One state serves both dialogs at the end; `isLocal` picks which of them opens.
  const [leaving, setLeaving] = useState<Department>();
  const pending = consultations.data;
  // Searches name, code and head as one text, then puts the pending consultations on each row.
  // While these are not loaded, the rows are there without them.
  const found = useMemo(
    () =>
      running
        .filter(({ name, code, headName }) => holdsTyped(`${name} ${code} ${headName}`, search))
        .map((each): ListedDepartment => ({ ...each, pending: pending?.[each._id] })),
    [running, search, pending],
  );
  // Reloads the whole state, because the department leaves one list and joins another.
  const reactivate = useAction(({ _id }: Department) => departmentsService.reactivate(_id), {
    reload: state,
    failed: 'The department could not be reactivated.',
    done: 'Department reactivated',
  });
  const retry = useAction(({ _id }: Department) => sendDepartmentAgain(_id), {
    reload: departments,
    done: false,
    failed: 'Retry failed. Please try again.',
    // The result picks the words: sent now, or only queued again.
    onDone: isSent =>
      isSent
        ? Toast.success('Department synced successfully!')
        : Toast.info('Department re-queued for sync.'),
  });
  const removeLocal = useAction(({ _id }: Department) => takeBackDepartment(_id), {
    reload: departments,
    done: false,
    failed: 'Could not delete department. Please try again.',
    // Three ends: never sent, so it is simply gone; sent, with the deletion still waiting for the
    // connection; or deleted on the server as well.
    onDone: (wasSent, waits) => {
      if (!wasSent) Toast.success('Offline department removed.');
      else if (waits) Toast.info('Department will be deleted when back online.');
      else Toast.success('Department deleted successfully.');
    },
  });

  // Undefined stays undefined, so `waiting` keeps the room empty instead of claiming none. Counts
  // of 2 and 3 give `Consultations (5)`, and a sum of 0 gives the title alone.
  const total = pending && Object.values(pending).reduce((sum, count) => sum + count, 0);
  // Gives no number before the rows are known, as 0 would say that there are none. The care
  // settings count what the search found, the inactive tab counts all of `off`.
  const countOf = (rows: readonly unknown[], isKnown: boolean) => (isKnown ? rows.length : undefined);
  const isLoaded = departments.data !== undefined;
  return (
    <>
      <PageHeader title="Departments">
        <Button variant="default" onClick={() => onView('consultations')}>
          {waiting('Consultations', total)}
        </Button>
        <Button variant="default" onClick={() => onView('access')}>
          {waiting('Access requests', accessRequests)}
        </Button>
        <Button variant="default" onClick={() => onView('analytics')}>
          Analytics
        </Button>
        {canManage && (
          <Button leftSection={<IconPlus size={16} />} onClick={onAdd}>
            Add department
          </Button>
        )}
      </PageHeader>
      <Figures state={state} />
      <div className="da-tools">
        <ViewTabs<DepartmentTab>
          label="Departments"
          value={tab}
          onChange={setTab}
          options={[
            ...CARE_SETTINGS.map(value => ({
              value,
              label: value,
              count: countOf(
                found.filter(each => settingOf(each) === value),
                isLoaded,
              ),
            })),
            { value: 'catalogue', label: 'Catalogue' },
            { value: 'inactive', label: 'Inactive', count: countOf(off, state.inactive.data !== undefined) },
          ]}
        />
        <SearchBox value={search} onChange={setSearch} placeholder="Department, code or head" />
      </div>
      <ActionError of={reactivate} />
      <ActionError of={retry} />
      <ActionError of={removeLocal} />
      {tab === 'catalogue' && (
        <DepartmentCataloguePanel canManage={canManage} searchQuery={search} onChanged={state.reload} />
      )}
      {tab === 'inactive' && (
        <Loaded from={state.inactive} failed="The deactivated departments could not be loaded.">
          {() => (
            <DeactivatedDepartmentsPanel
              departments={off}
              onReactivate={reactivate.run}
              reactivatingId={reactivate.running?.[0]._id}
              canManage={canManage}
              searchQuery={search}
            />
          )}
        </Loaded>
      )}
      {tab !== 'catalogue' && tab !== 'inactive' && (
        <PageCard flush>
          <Loaded from={departments} failed="Could not load departments">
            {() => (
              <DataTable
                name="admin departments"
                label="Departments"
                rows={found.filter(each => settingOf(each) === tab)}
                columns={departmentColumns}
                people
                onOpen={({ _id }) => onView({ departmentId: _id })}
                openLabel="View details"
                actions={department => [
                  canManage &&
                    department._syncFailed === true && {
                      label: 'Retry Sync',
                      disabled: retry.busy,
                      onClick: () => void retry.run(department),
                    },
                  canManage && { label: 'Edit', onClick: () => onEdit(department) },
                  canManage && { label: 'Remove…', danger: true, onClick: () => setLeaving(department) },
                ]}
                filtered={search.trim() !== ''}
                onClearFilters={() => setSearch('')}
                empty="No departments here yet"
              />
            )}
          </Loaded>
        </PageCard>
      )}
      {leaving && !isLocal(leaving) && (
        <DepartmentRemovalDialog
          department={leaving}
          onClose={() => setLeaving(undefined)}
          onDone={() => void state.reload()}
        />
      )}
      <DeleteConfirmModal
        isOpen={leaving !== undefined && isLocal(leaving)}
        itemType="Department"
        question={`Remove ${leaving?.name ?? 'this department'}?`}
        message="It was never sent to the server, and is then gone from this computer."
        onCancel={() => setLeaving(undefined)}
        onConfirm={async () => {
          // `leaving` is cleared after the removal has run, so the question stays open until then.
          // The check is needed because the dialog is mounted even while nothing is leaving.
          if (leaving) await removeLocal.run(leaving);
          setLeaving(undefined);
        }}
      />
    </>
  );
}

/** Undefined is still loading, null could not be loaded. */
const figure = <Value,>(value: Value | undefined, failed: boolean) => value ?? (failed ? null : undefined);

/**
 * The first four tiles take their values from the departments and their stats, the others from
 * `performance`. The two groups wait and fail apart, so one can show figures while the other
 * cannot.
 */
function Figures({ state: { departments, running, stats, performance } }: { state: AdminDepartments }) {
  const isKnown = departments.data !== undefined;
  // Figures once loaded stay, even when a later load fails, and a new try shows as loading and not
  // as failed.
  const failed = !isKnown && departments.error !== null && !departments.loading;
  // Does not wait for the stats: once the departments are there, `topStats` runs with whatever
  // `stats` has.
  const top = isKnown ? topStats(running, stats.data) : undefined;
  // The figure may come under either name; the first that has text counts.
  const handled = asText(performance.data?.patientsHandled) || asText(performance.data?.totalPatientsHandled);
  // Without a text the tile is left out. A number is shown as money, other text as it came.
  const revenue = asText(performance.data?.revenue) || asText(performance.data?.totalRevenue);
  // May be missing though `top` is known, and then reads `--`; `top` itself missing means loading
  // or failed.
  const fullest = top?.highestOccupancy;
  const { inactivePatients, inactiveDepartments, inactive } = performance.data ?? {};
  const idle = asNumber(inactivePatients);
  // The second name counts only when the first is null or missing. 3 gives `3 inactive`; with 0 or
  // no number the note is left out.
  const off = asNumber(inactiveDepartments ?? inactive);
  return (
    <StatTiles
      tiles={[
        {
          label: 'Active departments',
          value: figure(top?.activeDepartments, failed),
          detail: off ? `${off} inactive` : undefined,
        },
        { label: 'Staff assigned', value: figure(top?.totalStaffAssigned, failed) },
        {
          label: 'Patients seen today',
          value: figure(top?.patientsSeenToday, failed),
          detail: top?.fastestGrowing && `Fastest growing: ${top.fastestGrowing}`,
        },
        {
          label: 'Highest occupancy',
          value: figure(top && (fullest ? `${fullest.occupancyPercent}%` : '--'), failed),
          detail: fullest?.name,
        },
        {
          label: 'Patients handled',
          value: figure(performance.data && (handled || '--'), performance.error !== null),
          detail: idle ? `${idle} inactive` : undefined,
        },
        ...(revenue
          ? [{ label: 'Revenue', value: asNumber(revenue) === undefined ? revenue : formatMoney(revenue) }]
          : []),
      ]}
    />
  );
}
