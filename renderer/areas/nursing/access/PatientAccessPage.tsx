import { Group } from '@mantine/core';
import { useState } from 'react';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { asNumber } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { BoardChips } from '#ui/board/Board';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAllThere } from '#ui/data/useAllThere';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox } from '#ui/page/Toolbar';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { dayColumn, personColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import {
  describeNurseScope,
  matchesNurseScopeFilter,
  matchesNurseSearch,
  NURSE_SCOPE_FILTERS,
  type NurseScope,
  type NurseScopeRow,
} from '../services/nurseScopeRules';
import { nurseScopeService } from '../services/nurseScopeService';
import { NurseScopePicker } from '../shared/NurseScopePicker';
import { ScopeNamesCell, ScopeReasonText } from './ScopeCells';
import { saveNurseScopeChange } from './saveNurseScopeChange';
import './patient-access.css';

const nameOf = ({ firstName, lastName, email }: NurseScopeRow) =>
  [firstName, lastName].filter(Boolean).join(' ') || email || 'Unknown';

function SeesCell({ row }: { row: NurseScopeRow }) {
  const { title, needsReview, isDefault, expired, expiringSoon, daysLeft } = describeNurseScope(row);
  return (
    <Group gap={6} wrap="nowrap">
      {title}
      {isDefault && <Tag color="neutral">Not decided yet</Tag>}
      {expired && <Tag color="critical">Expired</Tag>}
      {!expired && expiringSoon && <Tag color="warning">{`${daysLeft} d left`}</Tag>}
      {needsReview && !expired && !expiringSoon && <Tag color="warning">Review</Tag>}
    </Group>
  );
}

const columns: Column<NurseScopeRow>[] = [
  personColumn('nurse', 'Nurse', row => [nameOf(row), row.role, row.employeeId]),
  {
    id: 'sees',
    title: 'Sees',
    value: row => describeNurseScope(row).title,
    cell: row => <SeesCell row={row} />,
  },
  {
    id: 'departments',
    title: 'Departments',
    value: row => row.departmentNames?.join(', '),
    cell: row => (
      <ScopeNamesCell
        names={row.departmentNames}
        empty="None"
        warn={describeNurseScope(row).level === 'department'}
        warning="Can see a department's patients, but is a member of none."
      />
    ),
  },
  {
    id: 'wards',
    title: 'Wards',
    value: row => row.wardNames?.join(', '),
    cell: row => (
      <ScopeNamesCell
        names={row.wardNames}
        empty="None"
        warn={describeNurseScope(row).level === 'ward'}
        warning="Can see a ward's patients, but has no ward."
      />
    ),
  },
  { id: 'reason', title: 'Reason', cell: row => <ScopeReasonText text={row.reason} /> },
  dayColumn('until', 'Until', row => row.expiresAt),
];

/** Which patients each nurse's lists show, for whoever answers for it. */
export function PatientAccessPage(props: ScreenProps) {
  const [filter, setFilter] = useState('all');
  const [search, setSearch] = useState('');
  const [open, setOpen] = useState<NurseScopeRow>();
  const nurses = useLoaded({
    remember: 'nursing.scopes',
    choice: [getFacilityId()],
    load: signal => nurseScopeService.list(undefined, signal),
  });
  const report = useLoaded({
    choice: [getFacilityId()],
    load: signal => nurseScopeService.enforcement(undefined, signal),
  });
  const rows = nurses.data ?? [];
  const shown = rows.filter(row => matchesNurseScopeFilter(row, filter) && matchesNurseSearch(row, search));
  const wide = asNumber(report.data?.wholeHospital);
  return (
    <AdminDashboardShell {...props} activePage="patientAccess" breadcrumbItems={['Patient Access']}>
      <PageHeader
        title="Patient Access"
        detail={
          report.data?.enforced === false
            ? 'The server does not filter by these choices yet.'
            : wide === undefined
              ? undefined
              : `${wide} nurse${wide === 1 ? ' sees' : 's see'} the whole hospital`
        }
      >
        <SearchBox value={search} onChange={setSearch} placeholder="Name, ward or department" />
      </PageHeader>
      <Group mb="md">
        <BoardChips
          label="Show"
          filter={filter}
          onFilter={next => setFilter(next || 'all')}
          options={NURSE_SCOPE_FILTERS.map(({ value, label }) => ({
            value,
            label,
            count: nurses.data && rows.filter(row => matchesNurseScopeFilter(row, value)).length,
          }))}
        />
      </Group>
      <PageCard flush>
        <Loaded
          from={nurses}
          failed="The nurses could not be loaded."
          empty="This facility has no nurses yet"
        >
          {() => (
            <DataTable
              name="nursing.scopes"
              label="Nurses"
              rows={shown}
              columns={columns}
              rowKey={row => row.userId ?? nameOf(row)}
              people
              pageSize={25}
              onOpen={setOpen}
              openLabel="Change"
              filtered={filter !== 'all' || search !== ''}
              onClearFilters={() => {
                setFilter('all');
                setSearch('');
              }}
            />
          )}
        </Loaded>
      </PageCard>
      {open && (
        <ScopeDialog key={open.userId} row={open} reload={nurses} onClose={() => setOpen(undefined)} />
      )}
    </AdminDashboardShell>
  );
}

const frameOf = (row: NurseScopeRow) => ({
  title: nameOf(row),
  sub: [row.role, row.employeeId].filter(Boolean).join(' · '),
  size: 640,
});

interface ScopeDialogProps {
  row: NurseScopeRow;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

function ScopeDialog({ row, reload, onClose }: ScopeDialogProps) {
  const userId = row.userId ?? '';
  const wards = useLoaded({ load: signal => bedManagementService.getWards(undefined, signal) });
  const own = useLoaded({
    choice: [userId],
    load: async signal => {
      const [scope, wardIds] = await Promise.all([
        nurseScopeService.get(userId, undefined, signal),
        nurseScopeService.getWards(userId, undefined, signal),
      ]);
      return { ...scope, wardIds };
    },
  });
  const isThere = useAllThere(own, wards);
  if (isThere && own.data)
    return (
      <ScopeForm
        row={row}
        first={own.data}
        wards={wards.data}
        areWardsMissing={Boolean(wards.error)}
        reload={reload}
        onClose={onClose}
      />
    );
  return (
    <Dialog {...frameOf(row)} onClose={onClose}>
      <Loaded from={own} failed="What this nurse sees now could not be loaded.">
        {() => <SkeletonRows />}
      </Loaded>
    </Dialog>
  );
}

interface ScopeFormProps extends ScopeDialogProps {
  first: NurseScope;
  /** Undefined while they are not known. */
  wards: readonly { id?: string; _id?: string; name: string }[] | undefined;
  areWardsMissing: boolean;
}

function ScopeForm({ row, first, wards, areWardsMissing, reload, onClose }: ScopeFormProps) {
  const draft = useDraft<{ scope: NurseScope }, string | undefined>({
    first: { scope: first },
    save: ({ scope }) => saveNurseScopeChange(row, scope),
    failed: 'Could not save that change.',
    done: text => text ?? 'Saved',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog {...frameOf(row)} draft={draft} submit="Save" onClose={onClose}>
      <NurseScopePicker
        value={draft.values.scope}
        onChange={scope => draft.change({ scope })}
        userId={row.userId ?? null}
        facilityId={getFacilityId() ?? undefined}
        wards={wards}
        areWardsMissing={areWardsMissing}
        departmentCount={row.departmentCount ?? 1}
        disabled={draft.busy}
      />
    </FormDialog>
  );
}
