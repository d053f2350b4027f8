/*
 * Builds the staff page: a header with up to three views (staff, on shift, requests), a side panel
 * for one person, and the forms and dialogs that act on people. It holds the view, the search text
 * and the open person. The lists come from `useStaff`, and what the viewer may do from
 * `useStaffRights` and `useRosterAbilities`. Every step on a person goes through `useStaffSteps`,
 * whose callbacks reload the list, close the panel or change the view. Options passed by another
 * screen are carried out once, after the first render.
 */
import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useEffect, useMemo, useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { Fields } from '#core/kit/answers';
import { expectList, isRecord } from '#core/kit/answers';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import type { ViewName } from '#ui/shell/views';
import { AddExistingStaffDialog } from '../editor/AddExistingStaffDialog';
import { StaffPanel } from '../profile/StaffPanel';
import { LeaveRequestsPanel } from '../roster/LeaveRequestsPanel';
import { SwapApprovalPanel } from '../roster/SwapApprovalPanel';
import { isAtWork } from '../services/onShift';
import { useRosterAbilities } from '../services/rosterAbilities';
import { rosterService } from '../services/rosterService';
import { accountOf, type StaffMember, staffMemberOf } from '../services/staffMember';
import { staffService } from '../services/staffService';
import { useStaffSteps } from '../steps/useStaffSteps';
import { DepartmentStaffRequestsPanel } from './DepartmentStaffRequestsPanel';
import { LicenseExpiryAlert } from './LicenseExpiryAlert';
import { OnShiftView } from './OnShiftView';
import { requestFigures } from './requestRules';
import { StaffList } from './StaffList';
import { licenceEntries } from './staffGroups';
import { LISTED, useStaff } from './useStaff';
import { useStaffRights } from './useStaffRights';
import './staff-management.css';

/** What other screens ask for when they lead here. */
export interface StaffOptions {
  /**
   * 'edit', 'delete' and 'details' do nothing unless `staff` is given as well; 'add' needs no
   * person.
   */
  view?: 'edit' | 'delete' | 'details' | 'add';
  /**
   * Typed loosely because it is turned into a `StaffMember` by `given` before anything uses it.
   */
  staff?: object;
  role?: string;
  departmentId?: string | null;
  /**
   * `role`, `departmentId` and this one only prefill the form for a new person.
   */
  department?: string;
  /**
   * Unlike `department`, this leads straight on to the directory of all staff, narrowed to that
   * department.
   */
  departmentFilter?: string;
  /**
   * Read only after an edit that was itself asked for with `view: 'edit'`; otherwise the page
   * stays where it is.
   */
  returnTo?: ViewName;
  /** Either opens what waits for a decision. */
  part?: 'leave' | 'requests';
}

interface StaffManagementPageProps extends ScreenProps {
  initialOptions?: StaffOptions | null;
}

type View = 'staff' | 'shift' | 'requests';
/**
 * Gives undefined when no usable record was passed, so the steps that need a person are skipped.
 */
const given = (options: StaffOptions | null | undefined): StaffMember | undefined =>
  isRecord(options?.staff) ? staffMemberOf(options.staff as Fields) : undefined;

/** Everybody who works here, who is at work now, and whose licence runs out. */
export function StaffManagementPage(props: StaffManagementPageProps) {
  const { user, onNavigate, onLogout, initialOptions } = props;
  const rights = useStaffRights(user);
  const roster = useRosterAbilities();
  // Either value of `part` asks for the requests view; without one the third argument is
  // undefined.
  const [view, setView] = useKept<View>('staff.view', 'staff', initialOptions?.part && 'requests');
  // Kept here and not in `StaffList`, which is unmounted whenever another view or a form is shown:
  // the search is still there on return.
  const [text, setText] = useState('');
  const [isLinking, setLinking] = useState(false);
  const staff = useStaff();
  const panel = useSidePanel<StaffMember>();
  // One load feeds both the count on the tab and `DepartmentStaffRequestsPanel`, so the two work
  // from the same answer. It is repeated every two minutes, and only for admins.
  const requests = useLoaded({
    when: rights.isAdmin,
    load: signal => departmentWorkspaceService.listFacilityStaffRequests(signal),
    every: 120_000,
  });
  /** Leave and swaps that wait for an answer. */
  const absences = useLoaded({
    when: roster.canAssign,
    // Both lists are asked for at once under the same signal. If either fails the whole load
    // fails, so a sum of only one half is never returned.
    load: async signal => {
      const [leave, swaps] = await Promise.all([
        staffService.getLeaveRequests({ status: 'pending' }, signal),
        rosterService.getSwapsPendingApproval(signal),
      ]);
      // Three leave requests and two swaps give 5.
      return expectList(leave).length + swaps.length;
    },
    changes: ['staff', 'leave-requests', 'rosters'],
  });

  // The page supplies what should happen afterwards; the steps themselves supply `form`,
  // `formTitle`, `dialogs` and the `actions` handed to the lists and the panel.
  const steps = useStaffSteps({
    rights,
    onNavigate,
    returnTo: 'staff',
    onOpen: panel.show,
    // Where the list was merged from the first page and the complete load, this `reload` fetches
    // both again.
    onChanged: () => void staff.people.reload(),
    onGone: ({ _id }) => {
      // Compared by `_id`, so removing one person leaves the panel of another open.
      if (panel.open?._id === _id) panel.close();
    },
    onAdded: () => setView('staff'),
    // Whoever was sent here to change one person goes back to where they were.
    onEdited: () => {
      if (initialOptions?.view === 'edit' && initialOptions.returnTo) onNavigate(initialOptions.returnTo);
    },
  });
  const { actions } = steps;
  // What another screen asked for is done once: whoever closes it wants to see the list.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the options are read when the page opens
  useEffect(() => {
    // The conditions below are checked one after another and don't exclude each other. Adding
    // comes before the early return because it has no person to work on.
    const person = given(initialOptions);
    const { view: asked, departmentFilter, role = '', department = '', departmentId } = initialOptions ?? {};
    if (departmentFilter) onNavigate('allStaff', { department: departmentFilter });
    if (asked === 'add')
      steps.addAs({ role, department, adminDepartmentIds: departmentId ? [departmentId] : [] });
    if (!person) return;
    if (asked === 'edit') void steps.edit(person);
    // Asking to delete oneself is passed over silently. `remove` is optional among the actions,
    // hence the call that does nothing when it is absent.
    if (asked === 'delete' && !rights.isSelf(person)) actions.remove?.(person);
    if (asked === 'details') actions.open(person);
  }, []);

  // Until the staff are loaded this is an empty list, so the alert gets no entries. It is sorted
  // again only when `everybody` changes, not at each key typed into the search.
  const licences = useMemo(() => licenceEntries(staff.everybody ?? []), [staff.everybody]);

  // True for whoever can decide at least one of the two queues; it governs the requests tab and
  // whether that view may be shown.
  const answers = rights.isAdmin || roster.canAssign;
  // The kept view may be 'requests' although this user cannot answer any. They then see 'staff',
  // while the kept choice itself stays untouched.
  const shown = view === 'requests' && !answers ? 'staff' : view;
  // Holds one entry for each queue this user may answer, and undefined for one that has no data
  // yet. With 4 open department requests and 3 absences the tab shows 7; if the absences are
  // missing it shows no count, not 4. A queue the user has no right to is left out altogether, so
  // it cannot blank the count.
  const waiting = [
    ...(rights.isAdmin ? [requests.data && requestFigures(requests.data).pending] : []),
    ...(roster.canAssign ? [absences.data] : []),
  ];
  // Of what could not be loaded nobody knows how much waits.
  const pending = waiting.includes(undefined)
    ? undefined
    : waiting.reduce<number>((sum, count = 0) => sum + count, 0);
  // Reckoned from usual hours it would count people on leave.
  const onShift = staff.presence.data?.isByHours
    ? undefined
    : staff.presence.data?.rows.filter(isAtWork).length;

  // A form from `steps` takes the place of header, lists and panel, but the state above survives
  // it. The dialogs stand outside that choice, so they can appear over the form as well as over
  // the lists.
  return (
    <AdminDashboardShell
      user={user}
      activePage="staff"
      breadcrumbItems={['Staff Management', ...(steps.formTitle ? [steps.formTitle] : [])]}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      {steps.form ?? (
        <>
          <PageHeader title="Staff Management">
            <ViewTabs<View>
              label="View"
              value={shown}
              onChange={next => {
                // The panel closes with the change, so a person opened in one view isn't left
                // standing beside another.
                setView(next);
                panel.close();
              }}
              options={[
                { value: 'staff', label: 'Staff', count: staff.stats.data?.totalStaff },
                { value: 'shift', label: 'On shift', count: onShift },
                // Why somebody is away concerns whoever plans the shifts.
                ...(answers
                  ? [{ value: 'requests' as const, label: 'Requests', count: pending, color: 'warning' }]
                  : []),
              ]}
            />
            {rights.isAdmin && (
              <Button variant="default" onClick={() => onNavigate('access-control')}>
                Access Control
              </Button>
            )}
            {rights.canAdd && (
              <>
                <Button variant="default" onClick={() => setLinking(true)}>
                  Add existing staff
                </Button>
                <Button leftSection={<IconPlus size={16} />} onClick={steps.add}>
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
                  presence={staff.presence.data}
                  canChange={rights.canChange}
                  actions={actions}
                  onClose={panel.close}
                  onAccess={
                    rights.isAdmin
                      ? person => onNavigate('access-control', { userId: accountOf(person) })
                      : undefined
                  }
                />
              )
            }
          >
            {shown === 'staff' && (
              <StaffList
                staff={staff}
                text={text}
                onText={setText}
                openId={panel.open?._id}
                actions={actions}
                isSelf={rights.isSelf}
                onAllStaff={() => onNavigate('allStaff', {})}
                notice={
                  <>
                    <LicenseExpiryAlert entries={licences} onOpen={actions.open} />
                    {staff.isMissingLicences && (
                      <p className="smg-note" role="alert">
                        {`Licences of the first ${LISTED} only: those of the others could not be loaded. `}
                        <Button size="compact-xs" variant="default" onClick={() => void staff.all.reload()}>
                          Try again
                        </Button>
                      </p>
                    )}
                  </>
                }
              />
            )}
            {shown === 'shift' && (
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
            {shown === 'requests' && (
              <div className="smg-stack">
                {rights.isAdmin && (
                  <DepartmentStaffRequestsPanel
                    requests={requests}
                    canDecide={rights.isAdmin}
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
      {steps.dialogs}
      {isLinking && (
        <AddExistingStaffDialog
          onClose={() => setLinking(false)}
          onAdded={() => void staff.people.reload()}
        />
      )}
    </AdminDashboardShell>
  );
}
