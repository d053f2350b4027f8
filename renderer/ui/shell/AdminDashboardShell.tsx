/*
 * Puts the sidebar, breadcrumb, header actions and banner around the screens of the admin and
 * front-desk dashboard. `AdminFrame` does the drawing, and there are two ways to it. Under a
 * `StandingAdminFrame`, a screen's `AdminDashboardShell` draws only its children and reports its
 * place through the `StandingFrame` context; without one, it draws a frame of its own. Sidebar
 * entries are worked out in each render from session facts, permissions and features, so changes
 * to those facts outside React state have to trigger a redraw.
 */
import {
  type ContextType,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { getPageFeature, hasRoleGroup, usePermissions } from '#core/access/accessControl';
import { isFeatureVisible, useFacilityFeatures } from '#core/access/features';
import { getUserDisplayName, isEmailLike } from '#core/display/names';
import { hasLabSession } from '#core/lab/labSession';
import {
  getFacilityId,
  getFacilityType,
  isBirthManagementEnabled,
  isDeathManagementEnabled,
  type StoredSessionUser,
  watchFacilityManagementFlags,
} from '#core/session/sessionStore';
import { avatarOf } from '#core/session/sessionUser';
import { mayLeavePage } from '../dialogs/unsaved';
import { useChatUnreadCount } from '../messaging/useChatUnreadCount';
import { isPlatformAdmin, isPostmortemAdmin, isReceptionist, showsAdminEntry } from './adminNavRules';
import { useBadgeCount } from './badges';
import { FacilityLevelBadge } from './FacilityLevelBadge';
import { NetworkStatusPill } from './NetworkStatusPill';
import { NotificationBell } from './NotificationBell';
import { ADMIN_NAV_ITEMS } from './navItems';
import { openNotified } from './openNotified';
import { ReadOnlyModuleBanner } from './ReadOnlyModuleBanner';
import { ChatButton, ShellFrame } from './ShellFrame';
import { Sidebar, type SidebarEntry } from './Sidebar';
import { facilityModules } from './shellSlots';
import { type ScreenPlace, StandingFrame } from './standingFrame';
import { useAppEvent } from './useAppEvent';
import { useFacilityName } from './useFacilityName';
import { usePresence } from './usePresence';
import { type SidebarMemory, useSidebarState } from './useSidebarState';
import type { Navigate, ViewName } from './views';
import { goBack } from './wayBack';

interface AdminDashboardShellProps {
  user: StoredSessionUser;
  activePage: string;
  /**
   * The crumbs after the first one; `AdminFrame` puts the facility in front of them.
   */
  breadcrumbItems?: string[];
  onNavigate: Navigate;
  onLogout: () => Promise<void> | void;
  className?: string;
  /**
   * Wins over an avatar announced while the frame stands, and over the one in the session.
   */
  avatarSrc?: string;
  /** Where the chat button leads back to from the messages. */
  backPage?: ViewName;
  children: ReactNode;
}

const MEMORY: SidebarMemory = { key: 'velto_sidebar_collapsed_admin', folded: '1', open: '0' };
const SCROLL_KEY = 'velto_admin_sidebar_scroll';
/** Views without an entry, to which notices lead. */
const INSIDE = ['postmortem', 'patientDetails', 'rosterBoard', 'dataSharing', 'facilityFeatures', 'mpi'];
const PRN_KEY = 'velto_feature_prn_interval_review';

/**
 * Offered unless switched off: a missing key, 'true' or unreadable storage gives true, any other
 * stored text gives false.
 */
function prnReviewOffered(): boolean {
  try {
    const stored = localStorage.getItem(PRN_KEY);
    return stored === null || stored === 'true';
  } catch {
    return true;
  }
}

/**
 * Chooses the first crumb, and the order matters: a receptionist sees the role whatever the
 * facility is called, and a platform admin sees the platform only while no facility is selected. A
 * placeholder or an email address in place of a name gives way to the kind of facility, so '—' in
 * a 'clinic' becomes 'Clinic'.
 */
function facilityCrumb(user: StoredSessionUser, name = ''): string {
  if (isReceptionist(user)) return 'Receptionist';
  if (isPlatformAdmin(user) && !getFacilityId()) return 'Velto Platform';
  const placeholder = ['', 'Hospital Name', 'Facility Name', '—', '--'].includes(name) || isEmailLike(name);
  if (!placeholder) return name;
  return getFacilityType() === 'clinic' ? 'Clinic' : 'Hospital';
}

const counted = (count: number, one: string, many: string) => ({
  count,
  title: count === 1 ? `1 ${one}` : `${count} ${many}`,
});

/** Keeps the sidebar where it was when another page of the application has been there meanwhile. */
function useSidebarScroll() {
  const ref = useRef<HTMLElement>(null);
  // A layout effect, so the offset is set before the browser paints and the list does not visibly
  // jump.
  useLayoutEffect(() => {
    try {
      const offset = Number.parseInt(sessionStorage.getItem(SCROLL_KEY) ?? '0', 10);
      // Text that is not a number parses to NaN, which fails this comparison and leaves the list
      // at the top.
      if (ref.current && offset > 0) ref.current.scrollTop = offset;
    } catch {
      // It then starts at the top.
    }
  }, []);
  const remember = () => {
    try {
      sessionStorage.setItem(SCROLL_KEY, String(Math.round(ref.current?.scrollTop ?? 0)));
    } catch {
      // The next screen's sidebar then starts at the top.
    }
  };
  return { ref, remember };
}

/** Around a screen of the administrators' and front-desk dashboard. Where a frame stands already, it only says where it is. */
export function AdminDashboardShell(props: AdminDashboardShellProps) {
  const { activePage, className, backPage } = props;
  const standing = useContext(StandingFrame);
  // Joined into one string because the array may be a new one in each render; as a dependency it
  // would run the effect each time, and each report redraws the standing frame. ['Patients',
  // 'Records'] travels as one text and is split again below. A crumb must therefore contain no
  // line break. The empty text is handled apart, since splitting it would give one empty crumb.
  const breadcrumb = (props.breadcrumbItems ?? []).join('\n');
  useLayoutEffect(
    () => standing?.showPlace(breadcrumb ? breadcrumb.split('\n') : [], { activePage, className, backPage }),
    [standing, breadcrumb, activePage, className, backPage],
  );
  // `AdminFrame` is a component of its own so that its hooks, with their counts and listeners, do
  // not run a second time inside a standing frame.
  return standing ? props.children : <AdminFrame {...props} />;
}

interface StandingAdminFrameProps
  extends Pick<AdminDashboardShellProps, 'user' | 'onNavigate' | 'onLogout' | 'children'> {
  view: ViewName;
}

/** The frame of the administrators' and front-desk dashboard: it stays while the screens in it change. */
export function StandingAdminFrame({ view, children, ...person }: StandingAdminFrameProps) {
  // The last place reported, marked with the view it was reported under. After a change of view
  // the mark no longer matches, so the old crumbs and class are ignored and `view` serves as the
  // active page until the new screen reports.
  const [shown, show] = useState<Partial<ScreenPlace> & { view: ViewName; breadcrumbItems: string[] }>();
  // Another one for each view: a screen that goes on from one to the next says its place anew.
  const standing = useMemo<ContextType<typeof StandingFrame>>(
    () => ({
      showPlace: (breadcrumb, place) => show({ ...place, view, breadcrumbItems: [...breadcrumb] }),
    }),
    [view],
  );
  // Of a screen that could not be drawn nobody hears.
  const place = shown?.view === view ? shown : undefined;
  return (
    <AdminFrame
      {...person}
      activePage={place?.activePage ?? view}
      breadcrumbItems={place?.breadcrumbItems}
      className={place?.className}
      backPage={place?.backPage}
    >
      <StandingFrame value={standing}>{children}</StandingFrame>
    </AdminFrame>
  );
}

function AdminFrame(props: AdminDashboardShellProps) {
  const { user, activePage, onNavigate } = props;
  const [newAvatar, setNewAvatar] = useState<string>();
  // The state's value is never read; setting it only makes the frame render again and read the
  // stored flags anew.
  const [, redraw] = useState(0);
  const sidebar = useSidebarState(MEMORY);
  const scroll = useSidebarScroll();
  const presence = usePresence();
  const permissions = usePermissions();
  const facilityName = useFacilityName();
  const tasks = useBadgeCount('tasks');
  const formRequests = useBadgeCount('formRequests');
  // A hook may not be called conditionally, so the condition goes in as an argument.
  const postmortems = useBadgeCount('postmortems', isPostmortemAdmin(user) && isDeathManagementEnabled());
  const shared = useBadgeCount('sharedDocuments');
  const unread = useChatUnreadCount(true, activePage);
  useFacilityFeatures();
  // What the watcher returns is handed to React as the effect's cleanup.
  useEffect(() => watchFacilityManagementFlags(() => redraw(n => n + 1)), []);
  useAppEvent('velto:prn-interval-review-changed', () => redraw(n => n + 1));
  useAppEvent('velto:avatar-updated', ({ avatar }) => setNewAvatar(avatar));

  // Gathered anew in each render, as much of it comes from plain calls and not from React state.
  // `showsAdminEntry` decides from these facts which entries are offered.
  const facts = {
    user,
    facilityId: getFacilityId(),
    facilityType: (getFacilityType() ?? '').toLowerCase(),
    birthManagement: isBirthManagementEnabled(),
    deathManagement: isDeathManagementEnabled(),
    prnReview: prnReviewOffered(),
    research: facilityModules.showsResearch(user, permissions),
    facilityRequests: facilityModules.showsFacilityRequests(),
    myShifts: facilityModules.showsMyShifts(user),
    documentUpload: hasRoleGroup(user),
    sharedDocuments: shared > 0,
    canAccessScreen: permissions.canAccessScreen,
    isFeatureVisible,
  };
  // Keyed by sidebar entry, not by counter: waiting form requests appear on 'formBuilder',
  // postmortems on 'deceased'.
  const badges: Record<string, SidebarEntry['badges']> = {
    tasks: [counted(tasks, 'new task', 'new tasks')],
    formBuilder: [counted(formRequests, 'form request waiting', 'form requests waiting')],
    deceased: [counted(postmortems, 'autopsy needs your action', 'autopsies need your action')],
  };
  // The postmortem view is highlighted as part of 'deceased'. `choose` still compares with
  // `activePage`, so from there a click on 'deceased' navigates instead of counting as a click on
  // the current page.
  const active = activePage === 'postmortem' ? 'deceased' : activePage;
  const offered = ADMIN_NAV_ITEMS.filter(item => showsAdminEntry(item.id, facts));
  // Of documents and studies one may hear later than of the rest: above others they would push them from under the pointer.
  const [hadResearch] = useState(facts.research);
  // Research counts as late only if the first render did not offer it, which `hadResearch`
  // remembers; if it was there from the start, it keeps its usual place. Assigned documents go
  // last for everybody but receptionists.
  const isLate = ({ id }: { id: string }) =>
    (id === 'myAssignedDocuments' && !isReceptionist(user)) || (id === 'researchDashboard' && !hadResearch);
  // Two filters over the same list keep the order of `ADMIN_NAV_ITEMS` within both groups.
  const entries = [...offered.filter(item => !isLate(item)), ...offered.filter(isLate)].map(
    (item): SidebarEntry => {
      const both = item.id === 'deceased' && isPostmortemAdmin(user);
      return {
        id: item.id,
        name: both ? 'Deceased Management & Postmortem' : item.label,
        label: both ? (
          <>
            Deceased Management <br />& Postmortem
          </>
        ) : (
          item.label
        ),
        icon: item.id === active ? (item.iconActive ?? item.icon) : item.icon,
        badges: badges[item.id],
      };
    },
  );

  // Research is opened by its module and not by `onNavigate`, so leaving has to be agreed here
  // first. A click on the entry of the current page tries `goBack` and navigates only if that
  // returns false; for another entry `goBack` is not called at all.
  const choose = (id: string) => {
    if (id === 'researchDashboard')
      void mayLeavePage().then(agreed => agreed && facilityModules.openResearch('admin'));
    else if (id !== activePage || !goBack()) onNavigate(id as ViewName);
  };
  // A lookup of views for `openNotified`: the entries offered to this person plus those in
  // `INSIDE`, which have no entry to be found by.
  const views = Object.fromEntries([...offered.map(({ id }) => id), ...INSIDE].map(id => [id, true]));
  const inMessages = activePage === 'messages';

  return (
    <ShellFrame
      className={props.className}
      breadcrumb={[facilityCrumb(user, facilityName), ...(props.breadcrumbItems ?? [])]}
      placeMark={!isReceptionist(user) && <FacilityLevelBadge />}
      actions={
        <>
          <NetworkStatusPill />
          <ChatButton
            active={inMessages}
            unread={unread}
            onOpen={() => onNavigate(inMessages ? (props.backPage ?? 'dashboard') : 'messages')}
          />
          <NotificationBell
            userId={user._id ?? user.id}
            // Whoever is not signed in to the laboratory would hear nothing on this page.
            isLab={activePage === 'externalDiagnostics' && hasLabSession()}
            onNotificationClick={item => openNotified(item, views, onNavigate)}
          />
        </>
      }
      banner={<ReadOnlyModuleBanner feature={getPageFeature(activePage)} />}
      sidebar={
        <Sidebar
          entries={entries}
          active={active}
          onChoose={choose}
          person={{
            name: getUserDisplayName(user) || 'User',
            line: user.email || '—',
            avatar: props.avatarSrc || newAvatar || avatarOf(user),
            presence,
          }}
          settingsActive={activePage === 'settings'}
          onSettings={() => onNavigate('settings')}
          onLogout={props.onLogout}
          folded={sidebar.folded}
          animated={sidebar.animated}
          onFold={sidebar.toggle}
          listRef={scroll.ref}
          onScroll={scroll.remember}
        />
      }
    >
      {props.children}
    </ShellFrame>
  );
}
