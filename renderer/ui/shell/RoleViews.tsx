import { type ComponentType, type ReactNode, useCallback, useEffect, useReducer } from 'react';
import { usePermissions } from '#core/access/accessControl';
import { useFacilityFeatures } from '#core/access/features';
import {
  isDeathManagementEnabled,
  type StoredSessionUser,
  watchFacilityManagementFlags,
} from '#core/session/sessionStore';
import { mayLeavePage } from '../dialogs/unsaved';
import { useBadgeCount } from './badges';
import type { ShellNavItem } from './navItems';
import type { Navigation } from './navigation';
import { openNotified } from './openNotified';
import { RoleDashboardShell, type RoleDashboardShellProps } from './RoleDashboardShell';
import { Awaited } from './screen';
import { facilityModules } from './shellSlots';
import { StandingFrame, useStandingPlace } from './standingFrame';
import { useViews } from './useViews';
import { ViewSwitch } from './ViewSwitch';
import type { Navigate, ViewName } from './views';
import type { AroundViewsProps, DashboardViews } from './viewTable';
import { goBack } from './wayBack';

export interface SignedInPerson {
  user: StoredSessionUser;
  onLogout: () => Promise<void>;
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

interface RoleViewsProps extends SignedInPerson {
  roleLabel: string;
  dashboard: DashboardViews;
  /** The sidebar, where it depends on more than the rights of the person. */
  navItems?: ShellNavItem[];
  /** What opens first, where the role has no dashboard of its own. */
  home?: ViewName;
  around?: ComponentType<AroundViewsProps>;
  /** What else the frame shows for this role. */
  frame?: Pick<
    RoleDashboardShellProps,
    | 'offlineBanner'
    | 'headerActions'
    | 'collapsible'
    | 'isLab'
    | 'showNotifications'
    | 'notificationFetchFn'
    | 'containerClassName'
  >;
  /** Where the research dashboard leads back to, for roles that have a way there. */
  researchFrom?: 'doctor';
}

/** Stands in everybody's sidebar as soon as a colleague has shared something with them. */
const isSharedDocuments = ({ id }: ShellNavItem) => id === 'myAssignedDocuments';

/** The entry under which a view stands: its own, or that of the list from which its record was opened, step by step. */
function entryOver(
  view: string,
  openedFrom: Readonly<Record<string, ViewName>>,
  hasEntry: (id: string) => boolean,
): string | undefined {
  const seen = new Set<string>();
  let at: string | undefined = view;
  while (at && !hasEntry(at) && !seen.has(at)) {
    seen.add(at);
    at = openedFrom[at];
  }
  return at && hasEntry(at) ? at : openedFrom[view];
}

const Bare = ({ children }: AroundViewsProps) => children;

/** A role's dashboard once somebody is signed in: one frame that stays, and the views of a table inside it. */
export function RoleViews({ home = 'dashboard', around: Around = Bare, ...props }: RoleViewsProps) {
  const { user, onLogout, onUserUpdate, researchFrom } = props;
  const { table, above } = props.dashboard;
  const views = useViews(table, home);
  const navigate = useCallback<Navigate>(
    (name, options) => {
      if (name === 'researchDashboard') {
        if (researchFrom)
          void mayLeavePage().then(agreed => agreed && facilityModules.openResearch(researchFrom));
        return;
      }
      views.navigate(name, options);
    },
    [views.navigate, researchFrom],
  );
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => watchFacilityManagementFlags(redraw), []);
  useFacilityFeatures();
  return (
    <RoleFrame {...props} home={home} navigation={views.navigation} navigate={navigate}>
      <Around user={user} view={views.navigation.view} onNavigate={navigate}>
        {above.map(
          ({ Shown, offered }, index) =>
            offered?.() !== false && (
              // biome-ignore lint/suspicious/noArrayIndexKey: the same ones for as long as the page is open
              <Awaited key={index} fallback={null}>
                <Shown user={user} onNavigate={navigate} />
              </Awaited>
            ),
        )}
        <ViewSwitch
          user={user}
          views={views}
          onNavigate={navigate}
          onLogout={onLogout}
          onUserUpdate={onUserUpdate}
        />
      </Around>
    </RoleFrame>
  );
}

interface RoleFrameProps extends Omit<RoleViewsProps, 'around'> {
  home: ViewName;
  navigation: Navigation;
  navigate: Navigate;
  children: ReactNode;
}

/** Counts, rights and places come one after the other: each draws the frame anew, and not the screen in it. */
function RoleFrame(props: RoleFrameProps) {
  const { user, frame, home, navigation, navigate } = props;
  const { table, entries: all } = props.dashboard;
  const { navItems = all } = props;
  const { view, openedFrom } = navigation;
  const { standing, place } = useStandingPlace(navigation);
  const permissions = usePermissions({ enabled: !frame?.isLab });
  const shared = useBadgeCount('sharedDocuments', !frame?.isLab && Boolean(table.myAssignedDocuments));
  const autopsies = useBadgeCount('ownPostmortems', Boolean(table.postmortem) && isDeathManagementEnabled());
  const entries = [
    ...navItems.filter(item => !isSharedDocuments(item)),
    ...all.filter(item => isSharedDocuments(item) && shared > 0),
  ]
    .filter(({ id }) =>
      id === 'researchDashboard'
        ? facilityModules.showsResearch(user, permissions)
        : table[id as ViewName]?.offered?.() !== false,
    )
    .map(item =>
      item.id === 'postmortem' && autopsies > 0
        ? { ...item, badge: autopsies, badgeTitle: `${autopsies} waiting for you` }
        : item,
    );
  const hasEntry = (id: string | undefined) => entries.some(item => item.id === id);
  const toggles = table[view]?.toggle;
  const under = toggles ? view : entryOver(view, openedFrom, hasEntry);
  return (
    <RoleDashboardShell
      {...frame}
      user={user}
      navItems={entries}
      selectedNav={view}
      activeNavId={under ?? home}
      onNavClick={id => (id === view && !toggles && goBack()) || navigate(id as ViewName)}
      onProfileClick={table.profile && (() => navigate('profile'))}
      onNotificationClick={item => openNotified(item, table, navigate)}
      onLogout={props.onLogout}
      roleLabel={props.roleLabel}
      customBreadcrumb={place.length > 0 ? place.join(' / ') : undefined}
    >
      <StandingFrame value={standing}>{props.children}</StandingFrame>
    </RoleDashboardShell>
  );
}
