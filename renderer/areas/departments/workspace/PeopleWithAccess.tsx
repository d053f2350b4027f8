/*
 * Lists the members of a department in a read-only table. The columns are built once, when the
 * module loads: fixed ones around a run of columns taken from the vocabulary of record tabs. The
 * component loads the members for the given department and leaves the waiting and failed states to
 * `Loaded`.
 */
import { Text } from '@mantine/core';
import { formatDay } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { staffDisplayName } from '#ui/inputs/staffDirectory';
import { PageCard } from '#ui/page/PageCard';
import { CellLines } from '#ui/table/CellLines';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { DepartmentMember } from '../services/workspace/people';
import { ENROLMENT_RECORD_TABS, TAB_ACCESS_LEVELS } from '../vocabulary';

/**
 * The tab columns follow the vocabulary, so a tab added there gets its column here, between the
 * facility roles and the status.
 */
const columns: Column<DepartmentMember>[] = [
  { id: 'name', title: 'Name', value: staffDisplayName },
  {
    id: 'here',
    title: 'Role here',
    // Any role but `department_admin` reads "Member", and the primary mark is added to an admin's
    // role alone.
    value: ({ memberRole, isPrimaryAdmin }) =>
      memberRole === 'department_admin' ? `Department Admin${isPrimaryAdmin ? ' (primary)' : ''}` : 'Member',
  },
  { id: 'roles', title: 'Facility roles', value: ({ roles }) => roles || '—' },
  ...ENROLMENT_RECORD_TABS.options.map(
    ({ value, label }): Column<DepartmentMember> => ({
      id: value,
      title: label,
      // A tab that a member's `tabAccess` doesn't mention counts as "none" instead of leaving the
      // cell without a level.
      value: ({ tabAccess }) => TAB_ACCESS_LEVELS.label(tabAccess[value] ?? 'none').toLowerCase(),
    }),
  ),
  {
    id: 'status',
    title: 'Status',
    value: ({ status }) => inWords(status),
    // Adds the last day on a second line where access expires; `value` stays the bare status.
    cell: ({ status, expiresAt }) => (
      <CellLines>
        {inWords(status)}
        {expiresAt && <small>until {formatDay(expiresAt)}</small>}
      </CellLines>
    ),
  },
];

const keyOf = ({ userId }: DepartmentMember) => userId;

/** Who may use a department's workspace, for those who only look into it. */
export function PeopleWithAccess({ departmentId }: { departmentId: string }) {
  const members = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.listMembers(departmentId, signal),
  });
  return (
    <PageCard title="People with access" flush>
      <Text size="sm" c="dimmed" px="md" py="xs">
        Only the facility's Super Admin and Department Admins can change this.
      </Text>
      <Loaded from={members} failed="The people with access could not be loaded.">
        {rows => (
          <DataTable
            label="People with access"
            rows={rows}
            columns={columns}
            rowKey={keyOf}
            empty="Nobody has been given access yet."
          />
        )}
      </Loaded>
    </PageCard>
  );
}
