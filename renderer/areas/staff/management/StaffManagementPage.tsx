import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useEffect, useMemo, useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { Fields } from '#core/kit/answers';
import { expectList, isRecord } from '#core/kit/answers';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { mayLeave } from '#ui/dialogs/unsaved';
import { Toast } from '#ui/feedback/Toast';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { AddExistingStaffDialog } from '../editor/AddExistingStaffDialog';
import { AddStaffForm } from '../editor/AddStaffForm';
import { StaffForm } from '../editor/StaffForm';
import type { AddedStaff } from '../editor/saveStaff';
import { TemporaryPasswordDialog } from '../editor/TemporaryPasswordDialog';
import { useStaffPlaces } from '../editor/useStaffPlaces';
import { DeleteStaffDialog } from '../profile/DeleteStaffDialog';
import { StaffPanel } from '../profile/StaffPanel';
import { LeaveRequestsPanel } from '../roster/LeaveRequestsPanel';
import { SwapApprovalPanel } from '../roster/SwapApprovalPanel';
import { isAtWork, presenceOf } from '../services/onShift';
import { rosterService } from '../services/rosterService';
import { accountOf, type StaffMember, staffMemberOf } from '../services/staffMember';
import { staffService } from '../services/staffService';
import { useRosterAbilities } from '../shared/rosterAbilities';
import { DepartmentStaffRequestsPanel } from './DepartmentStaffRequestsPanel';
import { LicenseExpiryAlert } from './LicenseExpiryAlert';
import { OnShiftView } from './OnShiftView';
import { requestFigures } from './requestRules';
import { StaffList } from './StaffList';
import { licenceEntries } from './staffGroups';
import { useStaff } from './useStaff';
import { useStaffRights } from './useStaffRights';
import './staff-management.css';

const NewTaskDialog = lazyDialog(() =>
  import('#areas/tasks/shared/NewTaskDialog').then(m => m.NewTaskDialog),
);

/** What other screens ask for when they lead here. */
export interface StaffOptions {
  view?: 'edit' | 'delete' | 'details' | 'add';
  staff?: object;
  role?: string;
  departmentId?: string | null;
  department?: string;
  departmentFilter?: string;
  returnTo?: string;
}

interface StaffManagementPageProps extends ScreenProps {
  initialOptions?: StaffOptions | null;
}

type View = 'staff' | 'shift' | 'requests';
type Form =
  { kind: 'add'; prefill?: { role: string; department: string } } | { kind: 'edit'; person: StaffMember };

const given = (options: StaffOptions | null | undefined): StaffMember | undefined =>
  isRecord(options?.staff) ? staffMemberOf(options.staff as Fields) : undefined;

/** Everybody who works here, who is at work now, and whose licence runs out. */
export function StaffManagementPage(props: StaffManagementPageProps) {
  const { user, onNavigate, onLogout, initialOptions } = props;
  const rights = useStaffRights(user);
  const roster = useRosterAbilities();
  const [view, setView] = useKept<View>('staff.view', 'staff');
  const [text, setText] = useState('');
  const [form, setForm] = useState<Form>();
  const [task, setTask] = useState<StaffMember>();
  const [removing, setRemoving] = useState<StaffMember>();
  const [added, setAdded] = useState<AddedStaff>();
  const [isLinking, setLinking] = useState(false);
  const places = useStaffPlaces();
  const staff = useStaff(text);
  const panel = useSidePanel<StaffMember>();
  const requests = useLoaded({
    when: rights.canChange,
    load: signal => departmentWorkspaceService.listFacilityStaffRequests(signal),
    every: 120_000,
  });
  /** Leave and swaps that wait for an answer. */
  const absences = useLoaded({
    when: roster.canAssign,
    load: async signal => {
      const [leave, swaps] = await Promise.all([
        staffService.getLeaveRequests({ status: 'pending' }, signal),
        rosterService.getSwapsPendingApproval(signal),
      ]);
      return expectList(leave).length + swaps.length;
    },
    changes: ['staff', 'leave-requests', 'rosters'],
  });

  const startAdding = (prefill?: { role: string; department: string }) => {
    if (rights.canAdd) return setForm({ kind: 'add', prefill });
    Toast.error(
      rights.isOnlyDesk
        ? 'Receptionists are not allowed to add new staff.'
        : 'You are not allowed to add new staff.',
    );
  };
  const open = (person: StaffMember) => {
    if (/doctor/i.test(person.role)) onNavigate('doctorProfile', { staff: person, returnTo: 'staff' });
    else panel.show(person);
  };
  // What another screen asked for is done once: whoever closes it wants to see the list.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the options are read when the page opens
  useEffect(() => {
    const person = given(initialOptions);
    const { view: asked, departmentFilter, role = '', department = '' } = initialOptions ?? {};
    if (departmentFilter) onNavigate('allStaff', { department: departmentFilter });
    if (asked === 'add') startAdding({ role, department });
    if (!person) return;
    if (asked === 'edit' && rights.canChange) setForm({ kind: 'edit', person });
    if (asked === 'delete' && rights.canChange && !rights.isSelf(person)) setRemoving(person);
    if (asked === 'details') open(person);
  }, []);

  const message = (person: StaffMember) =>
    onNavigate('messages', {
      openDirectWith: {
        userId: accountOf(person),
        displayName: person.name,
        avatarUrl: person.profilePicture,
      },
    });
  const edit = async (person: StaffMember) => {
    if (await mayLeave()) setForm({ kind: 'edit', person });
  };
  const actions = {
    open,
    message,
    assignTask: setTask,
    ...(rights.canChange && { edit: (person: StaffMember) => void edit(person), remove: setRemoving }),
  };

  const everybody = staff.isPart ? staff.everybody.data : staff.people.data?.rows;
  const [licensed, setLicensed] = useState(everybody);
  // A search shows a few people only, and says nothing about anybody else's licence.
  useEffect(() => {
    if (staff.search === '' && everybody) setLicensed(everybody);
  }, [everybody, staff.search]);
  const licences = useMemo(() => licenceEntries(licensed ?? []), [licensed]);

  const waiting = requests.data ? requestFigures(requests.data).pending : undefined;
  const pending =
    waiting === undefined && absences.data === undefined ? undefined : (waiting ?? 0) + (absences.data ?? 0);
  const onShift = staff.presence.data?.rows.filter(isAtWork).length;
  const close = () => setForm(undefined);

  return (
    <AdminDashboardShell
      user={user}
      activePage="staff"
      breadcrumbItems={[
        'Staff Management',
        ...(form ? [form.kind === 'add' ? 'Add staff' : form.person.name] : []),
      ]}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      {form?.kind === 'add' && (
        <AddStaffForm
          prefill={form.prefill}
          places={places}
          onBack={close}
          onAdded={person => {
            setAdded(person);
            setView('staff');
            close();
          }}
        />
      )}
      {form?.kind === 'edit' && (
        <StaffForm
          staff={form.person}
          onBack={close}
          onSaved={() => {
            close();
            void staff.people.reload();
          }}
        />
      )}
      {!form && (
        <>
          <PageHeader title="Staff Management">
            <ViewTabs<View>
              label="View"
              value={view}
              onChange={next => {
                setView(next);
                panel.close();
              }}
              options={[
                { value: 'staff', label: 'Staff', count: staff.stats.data?.totalStaff },
                { value: 'shift', label: 'On shift', count: onShift },
                { value: 'requests', label: 'Requests', count: pending, color: 'critical' },
              ]}
            />
            {rights.canAdd && (
              <>
                <Button variant="default" onClick={() => setLinking(true)}>
                  Add existing staff
                </Button>
                <Button leftSection={<IconPlus size={16} />} onClick={() => startAdding()}>
                  Add staff
                </Button>
              </>
            )}
          </PageHeader>
          <WithSidePanel
            panel={
              panel.open && (
                <StaffPanel
                  key={panel.open._id}
                  person={panel.open}
                  row={presenceOf(staff.presence.data, panel.open)}
                  isByHours={staff.presence.data?.isByHours}
                  canChange={rights.canChange}
                  onClose={panel.close}
                  onMessage={message}
                  onAssignTask={setTask}
                  onEdit={actions.edit}
                />
              )
            }
          >
            {view === 'staff' && (
              <>
                <LicenseExpiryAlert entries={licences} onOpen={open} />
                <StaffList
                  staff={staff}
                  text={text}
                  onText={setText}
                  openId={panel.open?._id}
                  actions={actions}
                  isSelf={rights.isSelf}
                  onAllStaff={() => onNavigate('allStaff')}
                />
              </>
            )}
            {view === 'shift' && (
              <OnShiftView
                staff={staff}
                actions={actions}
                isSelf={rights.isSelf}
                onDirectory={rows =>
                  onNavigate('shift-directory', { onShiftData: rows, allStaff: staff.people.data?.rows })
                }
                onDepartment={department => onNavigate('allStaff', { department })}
                onRoster={roster.canView ? () => onNavigate('rosterBoard') : undefined}
              />
            )}
            {view === 'requests' && (
              <div className="smg-stack">
                {rights.canChange && (
                  <DepartmentStaffRequestsPanel
                    requests={requests}
                    canDecide={rights.canChange}
                    onChanged={() => void staff.people.reload()}
                  />
                )}
                <LeaveRequestsPanel
                  canApprove={roster.canAssign}
                  canRecord={roster.canAssign}
                  onChanged={() => void absences.reload()}
                />
                {roster.canAssign && <SwapApprovalPanel />}
              </div>
            )}
          </WithSidePanel>
        </>
      )}
      {task && <NewTaskDialog key={task._id} staff={task} onClose={() => setTask(undefined)} />}
      {removing && (
        <DeleteStaffDialog
          key={removing._id}
          person={removing}
          onClose={() => setRemoving(undefined)}
          onDeleted={person => {
            setRemoving(undefined);
            if (panel.open?._id === person._id) panel.close();
            void staff.people.reload();
          }}
        />
      )}
      {isLinking && (
        <AddExistingStaffDialog
          onClose={() => setLinking(false)}
          onAdded={() => void staff.people.reload()}
        />
      )}
      {added && (
        <TemporaryPasswordDialog
          person={added}
          onClose={() => {
            setAdded(undefined);
            void staff.people.reload();
          }}
        />
      )}
    </AdminDashboardShell>
  );
}
