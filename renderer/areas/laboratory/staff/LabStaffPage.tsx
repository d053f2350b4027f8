import { Button, Select } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { asText, idOf } from '#core/kit/answers';
import { StateTag } from '#ui/badges/StateTag';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useLoaded } from '#ui/data/useLoaded';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { type IssuedPassword, TemporaryPasswordDialog } from '#ui/dialogs/TemporaryPasswordDialog';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { PersonCell } from '#ui/people/PersonCell';
import type { ScreenProps } from '#ui/shell/screen';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type FilteredHere, useRegister } from '#ui/table/useRegister';
import { type LabStaffMember, labStaffService } from '../services/labStaffService';
import { lisDepartmentsService } from '../services/lisDepartmentsService';
import { isLabAdmin } from '../shared/requests/labRoles';
import { StaffDialog } from './StaffDialog';
import { fullNameOf, memberName, roleChoices, roleLabel, usualDialCode } from './staffRules';
import './staff.css';

const TEMPORARY = 'Still using the temporary password issued at invite; they can change it in Settings';
const ALL = { state: 'all', role: '' };
type Filters = typeof ALL;

const isActive = ({ isActive: active }: LabStaffMember) => active;
const here: FilteredHere<LabStaffMember, Filters> = {
  textOf: member => `${memberName(member)} ${member.email} ${member.username}`,
  fits: (member, { state, role }) =>
    (state === 'all' || isActive(member) === (state === 'active')) && (!role || member.role === role),
  limit: 500,
};

function Member({ member }: { member: LabStaffMember }) {
  const { address } = useStoredPicture(member.avatarUrl);
  return <PersonCell name={memberName(member)} detail={member.email} picture={address} />;
}

const columns: Column<LabStaffMember>[] = [
  { id: 'name', title: 'Name', value: memberName, cell: member => <Member member={member} /> },
  {
    id: 'role',
    title: 'Role',
    value: member => roleLabel(member.role),
    cell: ({ role }) => roleLabel(role) || '—',
  },
  { id: 'department', title: 'Department', value: member => member.departmentName || '—' },
  { id: 'phone', title: 'Phone', value: member => member.phoneNumber || '—' },
  {
    id: 'status',
    title: 'Status',
    value: member => (isActive(member) ? 'Active' : 'Inactive'),
    cell: member => (
      <span className="lsm-status">
        <StateTag>{isActive(member) ? 'Active' : 'Inactive'}</StateTag>
        {member.mustChangePassword && (
          <Tag color="warning" title={TEMPORARY}>
            Temp password
          </Tag>
        )}
      </span>
    ),
  },
];

const step = statusActionOf<LabStaffMember>();
const firstNameOf = ({ firstName }: LabStaffMember) => firstName || 'Staff';
const failed = 'Action failed.';

const deactivate = step({
  label: 'Deactivate',
  tone: 'critical',
  when: isActive,
  warn: member =>
    `${memberName(member)} can no longer sign in. What they did stays, and you can reactivate them.`,
  submit: 'Deactivate account',
  keep: 'Keep it active',
  send: member => labStaffService.deactivate(member._id),
  done: member => `${firstNameOf(member)} deactivated.`,
  failed,
});
const reactivate = step({
  label: 'Reactivate',
  tone: 'main',
  when: member => !isActive(member),
  warn: member => `${memberName(member)} can sign in again, with the rights they had.`,
  submit: 'Reactivate account',
  send: member => labStaffService.reactivate(member._id),
  done: member => `${firstNameOf(member)} reactivated.`,
  failed,
});
const resetWith = (onPassword: (issued: IssuedPassword) => void) =>
  step({
    label: 'Reset password',
    warn: member =>
      `The password that ${memberName(member)} uses now stops working. You get a temporary one to pass on.`,
    submit: 'Reset password',
    needsConnection: true,
    send: async member => {
      const password = asText((await labStaffService.resetPassword(member._id)).temporaryPassword);
      if (password) onPassword({ name: fullNameOf(member) || member.email, password });
    },
    done: member => `Password of ${memberName(member)} reset`,
    failed,
  });

/** Who works in the laboratory; its administrators look after their accounts. */
export function LabStaffPage({ user }: ScreenProps) {
  const [edited, edit] = useState<LabStaffMember | 'new'>();
  const [issued, issue] = useState<IssuedPassword>();
  const mayChange = isLabAdmin(user);
  const register = useRegister<LabStaffMember, Filters>({
    name: 'laboratory staff',
    load: async (_, signal) => ({
      rows: await labStaffService.list({ limit: 500, status: 'all' }, signal),
    }),
    filters: ALL,
    here,
    size: 25,
    changes: ['lab-staff'],
  });
  const roles = useLoaded({
    when: mayChange,
    load: signal => labStaffService.getAssignableRoles(signal),
  });
  const departments = useLoaded({
    when: mayChange,
    load: signal => lisDepartmentsService.getAll({ limit: 100 }, signal),
  });
  const steps = useStatusActions<LabStaffMember>({ about: memberName, reload: register });
  const actions = useMemo(() => [resetWith(issue), deactivate, reactivate], []);

  const known = register.loaded.data?.rows ?? [];
  const usedRoles = [...new Set(known.map(({ role }) => role).filter(Boolean))];
  return (
    <>
      <PageHeader title="Staff">
        {mayChange && (
          <Button leftSection={<IconPlus size={16} />} onClick={() => edit('new')}>
            Add staff member
          </Button>
        )}
      </PageHeader>
      <ActionError of={steps} />
      <Register
        of={register}
        label="Staff"
        failed="The staff could not be loaded."
        columns={columns}
        people
        search="Name or email"
        next={member => (mayChange ? { label: 'Edit', onClick: () => edit(member) } : undefined)}
        actions={member => (mayChange ? steps.rowActions(member, actions) : [])}
        empty="Nobody works here yet"
      >
        <ViewTabs
          label="Status"
          options={[
            { value: 'all', label: 'All' },
            { value: 'active', label: 'Active' },
            { value: 'inactive', label: 'Inactive' },
          ]}
          {...register.field('state')}
        />
        <Select
          aria-label="Role"
          placeholder="Role"
          w={170}
          clearable
          data={roleChoices(usedRoles)}
          {...register.field('role')}
        />
      </Register>
      {steps.dialog}
      {edited && (
        <StaffDialog
          member={edited === 'new' ? undefined : edited}
          roles={roles}
          departments={(departments.data ?? []).map(each => ({
            value: idOf(each),
            label: asText(each.name),
          }))}
          dialCode={usualDialCode(known)}
          staff={register}
          onPassword={issue}
          onClose={() => edit(undefined)}
        />
      )}
      {issued && <TemporaryPasswordDialog {...issued} onClose={() => issue(undefined)} />}
    </>
  );
}
