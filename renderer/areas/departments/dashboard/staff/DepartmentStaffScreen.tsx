/*
 * Draws the staff screen of one department in three tabs: the people who work there, access to the
 * workspace, and requests for staff. The screen loads the staff once and shares the result, so the
 * tab count, the people left out of the request dialog and the table rows rest on the same data.
 * The table joins presence and membership to each person and derives the texts and row actions
 * from that. Requests and removals run through one shared step, ending access goes through a
 * dialog, and both reload staff and members.
 */
import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { loadPresence, presenceOf } from '#areas/staff/services/onShift';
import { staffMemberOf } from '#areas/staff/services/staffMember';
import { PatientLoad, PresenceTag } from '#areas/staff/shared/OnShiftCard';
import { RecordLeaveDialog } from '#areas/staff/shared/RecordLeaveDialog';
import { usePermissions } from '#core/access/accessHooks';
import { asText } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { PersonCell } from '#ui/people/PersonCell';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { RowAction } from '#ui/table/RowMenu';
import { searchRows } from '#ui/table/registerRules';
import type { Column } from '#ui/table/tableRules';
import { departmentsService } from '../../services/departmentsService';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import { DepartmentAccessManager } from '../../shared/DepartmentAccessManager';
import type { DepartmentScreenProps } from '../../shared/departmentScreens';
import { isRemovalMeant, leftBehind } from '../../shared/removal';
import { AddStaffRequestDialog } from './AddStaffRequestDialog';
import { StaffRequestsPanel } from './StaffRequestsPanel';
import { accessText, type Colleague, isAdmin, shiftText } from './staffRules';

type View = 'staff' | 'access' | 'requests';

/**
 * Built once outside the component, so the table gets the same array at each render.
 */
const columns: Column<Colleague>[] = [
  {
    id: 'name',
    title: 'Name',
    value: row => row.name,
    cell: row => (
      <PersonCell name={row.name || row.email} detail={row.role || '—'} picture={row.profilePicture} />
    ),
  },
  {
    id: 'now',
    title: 'Today',
    value: row => row.now?.status ?? '',
    cell: twoLines(
      // Of whom no roster tells anything, nobody knows.
      row => (row.now ? <PresenceTag status={row.now.status} /> : '—'),
      row => (row.isNowKnown ? shiftText(row) : '\u00a0'),
    ),
  },
  {
    id: 'load',
    title: 'Patients, access',
    value: accessText,
    // Both numbers must be there before the load is drawn. The test is against undefined, so a
    // load of 0 patients still counts as one. Everybody else gets the access text, which is also
    // the column's value where the load is drawn.
    cell: row =>
      row.now?.patientLoad !== undefined && row.now.patientCapacity !== undefined ? (
        <PatientLoad row={row.now} />
      ) : (
        accessText(row)
      ),
  },
];

/**
 * What the search looks through. The e-mail counts too, besides the fields the placeholder names.
 */
const textOf = (row: Colleague) => `${row.name} ${row.role} ${row.email} ${row.employeeId}`;

/** Who works in the department, who may use its workspace, and whom it has asked for. */
export function DepartmentStaffScreen({ department, user, asked, onNavigate }: DepartmentScreenProps) {
  const { _id: departmentId, name, access } = department;
  const first = asText(asked.view);
  // Only 'access' and 'requests' are taken over from what was asked; anything else, a missing view
  // included, opens 'staff'. This sets the first tab only, after which the tabs themselves decide.
  const [view, setView] = useState<View>(first === 'access' || first === 'requests' ? first : 'staff');
  const [isAsking, setAsking] = useState(false);
  const staff = useLoaded({
    choice: [departmentId],
    // The answer is turned into staff members here, so that the table, the picker's exclusions and
    // the count all read one shape. At most 500 people are asked for.
    load: async signal =>
      staffMemberOf.list(await departmentsService.getStaff(departmentId, { limit: 500 }, signal)),
    changes: ['staff', 'enrolments'],
  });
  // Feeds only the count on the Access tab: people who want to use the workspace, not the staff
  // the department has requested. Without the right to manage members it is not loaded, and the
  // tab gets null as its count.
  const asking = useLoaded({
    choice: [departmentId],
    when: access.canManageMembers,
    load: signal => departmentWorkspaceService.listRequests(departmentId, signal),
    changes: ['enrolments'],
  });
  return (
    <>
      <PageHeader title="Staff" detail={name}>
        <ViewTabs<View>
          label="Staff"
          value={view}
          onChange={setView}
          options={[
            { value: 'staff', label: 'Staff', count: staff.data?.length },
            {
              value: 'access',
              label: 'Access',
              count: access.canManageMembers ? asking.data?.length : null,
              color: 'warning',
              hint: 'People asking to use this workspace',
            },
            { value: 'requests', label: 'Requests' },
          ]}
        />
        {access.canManageMembers && (
          <Button leftSection={<IconPlus size={16} />} onClick={() => setAsking(true)}>
            Add staff
          </Button>
        )}
      </PageHeader>
      {view === 'staff' && (
        <People department={department} user={user} onNavigate={onNavigate} staff={staff} />
      )}
      {view === 'access' && (
        <DepartmentAccessManager
          departmentId={departmentId}
          departmentName={name}
          canAppointAdmins={access.canAppointAdmins}
          userId={user.id}
        />
      )}
      {view === 'requests' && <StaffRequestsPanel departmentId={departmentId} />}
      {isAsking && (
        <AddStaffRequestDialog
          departmentId={departmentId}
          excludeUserIds={staff.data?.map(({ userId }) => userId) ?? []}
          onClose={() => setAsking(false)}
        />
      )}
    </>
  );
}

/**
 * The staff come in as the whole loaded result, not just as rows, because the table also needs its
 * error state and has to reload it after a change.
 */
type PeopleProps = Pick<DepartmentScreenProps, 'department' | 'user' | 'onNavigate'> & {
  staff: ReturnType<typeof useLoaded<ReturnType<typeof staffMemberOf>[]>>;
};

/**
 * One change to send for one person. The action runs send and, if that succeeds, hands on the
 * sentence in done.
 */
interface Step {
  of: Colleague;
  send: () => Promise<unknown>;
  done: string;
}

function People({ department, user, onNavigate, staff }: PeopleProps) {
  const { _id: departmentId, name: departmentName, access } = department;
  const grants = usePermissions();
  const [search, setSearch] = useState('');
  const [onLeave, setOnLeave] = useState<Colleague>();
  // Whose access is about to end, and in which way: 'revoke' takes the membership away,
  // 'removeAdmin' only the admin role. The row menu sets it, and closing the dialog clears it.
  const [ending, setEnding] = useState<{ of: Colleague; kind: 'revoke' | 'removeAdmin' }>();
  // Joined to the staff by userId further down. Until this has arrived, the row menu offers
  // nothing that depends on access.
  const members = useLoaded({
    choice: [departmentId],
    when: access.canManageMembers,
    load: signal => departmentWorkspaceService.listMembers(departmentId, signal),
    changes: ['enrolments'],
  });
  // Loaded without a department; presenceOf then finds each person in the answer.
  const presence = useLoaded({ load: loadPresence, changes: ['staff'] });
  // Revoking is asked about only once it is known whose patients would be forgotten.
  const forgotten = useLoaded({
    choice: [departmentId, ending?.of.userId],
    when: ending?.kind === 'revoke',
    // An empty text is a full answer here and means that no patients are left behind. The dialog
    // therefore waits for something other than undefined, not for a text with words in it.
    load: async () =>
      ending
        ? leftBehind({ departmentId, departmentName, userId: ending.of.userId, name: ending.of.name })
        : '',
  });
  const step = useAction(
    async ({ send, done }: Step) => {
      // Awaited before the sentence is returned, so a call that fails never reports success.
      await send();
      return done;
    },
    { reload: [staff, members], done: done => done },
  );
  // Staff are the base of the join: the rows appear as soon as they are loaded, and presence and
  // membership fill in later. Somebody with an empty userId gets no member, as otherwise two
  // records without an account would match each other. areMembersKnown is false only while a user
  // who manages members still lacks the list.
  const colleagues = useMemo(
    () =>
      (staff.data ?? []).map(
        (person): Colleague => ({
          ...person,
          now: presenceOf(presence.data, person),
          isNowKnown: presence.data !== undefined,
          areMembersKnown: members.data !== undefined || !access.canManageMembers,
          member: members.data?.find(({ userId }) => userId !== '' && userId === person.userId),
        }),
      ),
    [staff.data, presence.data, members.data, access.canManageMembers],
  );

  // Without a role this asks for the person as they are, with one it asks for their appointment.
  // The wording of the success text follows the same choice, so ask(row) speaks of joining and
  // ask(row, 'Department Admin') of being appointed.
  const ask = (of: Colleague, role?: string) =>
    step.run({
      of,
      send: () =>
        departmentWorkspaceService.createStaffRequest(departmentId, { targetUserId: of.userId, role }),
      done: role
        ? `Asked the hospital admin to appoint ${of.name}.`
        : `Request sent — ${of.name} joins this department once the hospital admin approves.`,
    });
  // The question comes first, and a refusal ends here without running the step, so neither a
  // message nor a reload follows.
  const remove = async (of: Colleague) => {
    if (await isRemovalMeant({ departmentId, departmentName, userId: of.userId, name: of.name }))
      await step.run({
        of,
        send: () => departmentsService.unassignStaff(departmentId, of.userId),
        done: `${of.name} no longer works in ${departmentName}.`,
      });
  };
  // Entries that do not apply stay in the list as false, which keeps the order of the menu fixed.
  // Without the right to manage members there is no menu entry at all, not even Edit.
  const actionsOf = (row: Colleague): (RowAction | false)[] => {
    if (!access.canManageMembers) return [];
    // Keeps users from revoking their own access or removing themselves from the department.
    const isOther = row.userId !== user.id;
    const canAppoint = access.canAppointAdmins;
    // Of a guest from another department its own head knows the rosters.
    const plansShifts = row.departmentId === departmentId || grants.has('roster', 'assign');
    // Access goes by the account; as long as the members are not known, nobody can say what somebody has.
    const isKnown = row.userId !== '' && members.data !== undefined;
    // Take a colleague of this department who has an account and is a plain member, seen by
    // somebody who may appoint admins. They get Revoke access, Request as admin, Edit, Record
    // leave and Remove from department. While the members are still loading, the first two are
    // absent and the other three remain.
    return [
      isKnown &&
        isAdmin(row) &&
        canAppoint && { label: 'Remove admin', onClick: () => setEnding({ of: row, kind: 'removeAdmin' }) },
      isKnown &&
        row.member !== undefined &&
        !isAdmin(row) &&
        isOther && { label: 'Revoke access', onClick: () => setEnding({ of: row, kind: 'revoke' }) },
      isKnown &&
        !row.member && { label: 'Request access', disabled: step.busy, onClick: () => void ask(row) },
      isKnown &&
        !isAdmin(row) &&
        canAppoint && {
          label: 'Request as admin',
          disabled: step.busy,
          // This is the role as a staff request names it; isAdmin tests the member's own key,
          // 'department_admin', instead.
          onClick: () => void ask(row, 'Department Admin'),
        },
      {
        label: 'Edit',
        // The whole joined row goes along, so the edit view is handed presence and membership as
        // well as the staff fields.
        onClick: () => onNavigate('staff', { view: 'edit', staff: row, returnTo: 'departmentScreen' }),
      },
      plansShifts && { label: 'Record leave', onClick: () => setOnLeave(row) },
      isOther &&
        row.userId !== '' && {
          label: 'Remove from department',
          disabled: step.busy,
          danger: true,
          onClick: () => void remove(row),
        },
    ];
  };
  // Returns the promise to the dialog, which awaits no shared step here. The reason is optional,
  // so an empty one is replaced by a sentence naming this screen. keepAsMember has to stay true,
  // because the dialog promises that a former admin remains a member.
  const endAccess = ({ of, kind }: NonNullable<typeof ending>, reason: string) =>
    kind === 'revoke'
      ? departmentWorkspaceService.removeMember(
          departmentId,
          of.userId,
          reason || 'Access revoked from the Staff screen',
        )
      : departmentWorkspaceService.removeAdmin(departmentId, of.userId, {
          reason: reason || 'Admin role removed from the Staff screen',
          keepAsMember: true,
        });
  // Failed presence gets its own notice and does not hold back the table, which depends on the
  // staff alone. The notice is left out when earlier presence data is still there. Removing an
  // admin asks at once, whereas revoking waits for the text on patients, since its message
  // contains that text.
  return (
    <PageCard flush>
      <Toolbar>
        <SearchBox value={search} onChange={setSearch} placeholder="Name, role or employee ID" />
      </Toolbar>
      <ActionError of={step} m="md" />
      {presence.error !== null && !presence.data && (
        <LoadFailed
          error={presence.error}
          what="Who is at work could not be loaded."
          onRetry={presence.reload}
          busy={presence.refreshing}
        />
      )}
      <Loaded from={staff} failed="The staff could not be loaded.">
        {() => (
          <DataTable<Colleague>
            label="Staff"
            rows={searchRows(colleagues, search, textOf)}
            columns={columns}
            people
            pageSize={25}
            actions={actionsOf}
            filtered={search.trim() !== ''}
            onClearFilters={() => setSearch('')}
            empty="Nobody works in this department yet"
          />
        )}
      </Loaded>
      {onLeave && <RecordLeaveDialog of={onLeave} onClose={() => setOnLeave(undefined)} />}
      {ending && (ending.kind !== 'revoke' || forgotten.data !== undefined) && (
        <ReasonDialog
          title={ending.kind === 'revoke' ? 'Revoke access' : 'Remove admin'}
          sub={ending.of.name}
          message={
            ending.kind === 'revoke'
              ? `${ending.of.name} will no longer see the patients of ${departmentName}. ${forgotten.data}`
              : `${ending.of.name} no longer runs ${departmentName}, and stays a member.`
          }
          required={false}
          confirmLabel={ending.kind === 'revoke' ? 'Revoke access' : 'Remove admin'}
          danger
          onConfirm={reason => endAccess(ending, reason)}
          reload={[staff, members]}
          done={
            ending.kind === 'revoke'
              ? `${ending.of.name} no longer has dashboard access.`
              : `${ending.of.name} is no longer a Department Admin (still a member).`
          }
          onClose={() => setEnding(undefined)}
        />
      )}
    </PageCard>
  );
}
