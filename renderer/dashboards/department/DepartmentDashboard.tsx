/*
 * Loads the person's departments once for the whole page and shares them with the screens below.
 * When the list first arrives, it picks a starting place and navigates there; from then on the
 * view options say which department and screen are open, and sidebar, breadcrumb and waiting
 * counts are derived from them. Sidebar clicks and notices are both turned into a place and go
 * through the same `navigate`. If the open department drops out of a reloaded list, the page falls
 * back to the list of departments.
 */
import { Alert, Button } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import {
  departmentTargetStore,
  type ReturnRole,
  readDepartmentDashboardReturn,
  returnFromDepartmentDashboard,
} from '#areas/departments/services/departmentDashboard';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { departmentScreensFor } from '#areas/departments/vocabulary';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeavePage } from '#ui/dialogs/unsaved';
import type { BellNotification } from '#ui/shell/notificationRules';
import { openNotified } from '#ui/shell/openNotified';
import { RoleDashboardShell } from '#ui/shell/RoleDashboardShell';
import type { SignedInPerson } from '#ui/shell/RoleViews';
import { StandingFrame, useStandingPlace } from '#ui/shell/standingFrame';
import { useIsServerAvailable } from '#ui/shell/usePresence';
import { useViews } from '#ui/shell/useViews';
import { ViewSwitch } from '#ui/shell/ViewSwitch';
import type { ViewName } from '#ui/shell/views';
import {
  type DepartmentPlace,
  departmentEntries,
  firstPlace,
  navIdOf,
  noticePlace,
  placeOfNav,
} from './departmentNav';
import { departmentViews } from './departmentViews';
import { MyDepartments } from './myDepartments';
import { useWaitingForHead } from './useWaitingForHead';

const BACK: Record<ReturnRole, string> = {
  doctor: 'Doctor dashboard',
  nurse: 'Nurse dashboard',
  admin: 'Administration',
};

/** The list of the hospital's whole staff belongs to its administrators, though one person is edited from here. */
const NOTICE_VIEWS = { patientDetails: departmentViews.patientDetails };

/**
 * The return happens only after the question about unsaved work has been answered with yes;
 * otherwise the page stays as it is.
 */
const leave = async () => {
  if (await mayLeavePage()) returnFromDepartmentDashboard();
};

const Offline = () => (
  <Alert color="yellow" radius={0} py="xs" icon={<IconAlertTriangle size={18} />}>
    You are offline. Department workspaces need a connection to the server.
  </Alert>
);

/** The dashboard of whoever runs a department or works in one: the departments at the left, one screen of one of them. */
export function DepartmentDashboard({ user, onLogout, onUserUpdate }: SignedInPerson) {
  const mine = useLoaded({
    load: signal => departmentWorkspaceService.myDepartments(signal),
    changes: ['departments', 'enrolments'],
  });
  const views = useViews(departmentViews);
  const { view, options, openedFrom } = views.navigation;
  const { standing, place: shownPlace } = useStandingPlace(views.navigation);
  const isOnline = useIsServerAvailable('ehr');
  // The function itself is passed, so the way back is read at the first render and the button
  // stays the same for as long as the dashboard is mounted.
  const [back] = useState(readDepartmentDashboardReturn);

  const { navigate } = views;
  const departments = mine.data?.departments;
  const begun = useRef(false);
  // Its screens stand in the sidebar at once: coming with the first of them, they would push the others down.
  const [awaited, setAwaited] = useState<string>();
  // A layout effect, so that the first place is chosen before the browser paints the loaded list.
  // It waits for the departments, and `begun` lets it act once: a later reload brings a new array,
  // which would otherwise throw the person back to the start.
  useLayoutEffect(() => {
    if (begun.current || !departments) return;
    begun.current = true;
    const { tab, ...first } =
      firstPlace(departments, {
        target: departmentTargetStore.read(),
        tab: departmentTargetStore.takeTab(),
      }) ?? {};
    // With two departments, neither of them headed, and no target, `firstPlace` gives nothing and
    // the view stays where it is.
    if (!first.departmentId) return;
    setAwaited(first.departmentId);
    // A tab becomes a request to the screen: `access` in a managed department opens `staff` with
    // `{ view: 'access' }`.
    navigate('departmentScreen', { ...first, asked: tab ? { view: tab } : {} });
  }, [departments, navigate]);

  const chosen = (options.departmentScreen ?? {}) as DepartmentPlace;
  const department = departments?.find(({ _id }) => _id === chosen.departmentId);
  // A patient's details and the settings count as inside, so the department's screens stay
  // unfolded in the sidebar while either is shown.
  const isInside = view === 'departmentScreen' || view === 'patientDetails' || view === 'settings';
  // While the list is still loading, a department that is not found is not yet gone; without the
  // check for `undefined` the page would leave it too early.
  const isGone = view === 'departmentScreen' && departments !== undefined && !department;
  useEffect(() => {
    if (isGone) navigate('dashboard');
  }, [isGone, navigate]);
  const openId = isInside ? department?._id : undefined;
  useEffect(() => {
    if (!openId) return;
    departmentTargetStore.set(openId);
    // From here on `openId` alone unfolds the sidebar. Left standing, the awaited id would keep
    // the first department unfolded after a return to the list.
    setAwaited(undefined);
  }, [openId]);

  const waiting = useWaitingForHead(isInside ? department : undefined);
  const screens = department ? departmentScreensFor(department) : [];
  // An unknown key reads as the overview, which is also the screen that `DepartmentPlaceView`
  // draws for it.
  const label = screens.find(({ key }) => key === chosen.screen)?.label ?? 'Overview';
  // A patient opened from a department's screen still belongs to it: the breadcrumb and the marked
  // entry remain those of that screen.
  const isDepartment = view === 'departmentScreen' || openedFrom[view] === 'departmentScreen';
  const crumb =
    isDepartment && department && view !== 'settings' ? `${department.name} / ${label}` : undefined;
  // `dept:a-1:queue` gives a place, whereas `settings` gives none and is taken as a view's name.
  // The empty `asked` drops what an earlier notice had asked of the screen.
  const choose = (id: string) => {
    const place = placeOfNav(id);
    if (place) navigate('departmentScreen', { ...place, asked: {} });
    else navigate(id as ViewName);
  };
  const openNotice = (notice: BellNotification) => {
    // While the departments are unknown, the empty list yields no place, and the notice goes to
    // `openNotified`.
    const place = noticePlace(notice, departments ?? [], department);
    if (place) navigate('departmentScreen', place);
    else openNotified(notice, NOTICE_VIEWS, navigate);
  };
  return (
    <RoleDashboardShell
      user={user}
      roleLabel="Department"
      navItems={departmentEntries(departments ?? [], openId ?? awaited, waiting)}
      selectedNav={view}
      activeNavId={isDepartment && view !== 'settings' ? navIdOf(chosen) : view}
      onNavClick={choose}
      onNotificationClick={openNotice}
      onLogout={onLogout}
      collapsible
      containerClassName="admin-dashboard-container"
      customBreadcrumb={
        crumb ?? (view === 'dashboard' ? 'My departments' : shownPlace.join(' / ') || undefined)
      }
      offlineBanner={!isOnline && <Offline />}
      headerActions={
        back && (
          <Button variant="subtle" size="xs" onClick={() => void leave()}>
            ← {BACK[back]}
          </Button>
        )
      }
    >
      <StandingFrame value={standing}>
        <MyDepartments value={mine}>
          <ViewSwitch
            user={user}
            views={views}
            onNavigate={navigate}
            onLogout={onLogout}
            onUserUpdate={onUserUpdate}
          />
        </MyDepartments>
      </StandingFrame>
    </RoleDashboardShell>
  );
}
