/*
 * Puts the frame of a dashboard together from what the page hands in: it filters the entries by
 * the person's rights, adds their badges, works out the title and passes all of it to `ShellFrame`
 * and `Sidebar`. Which page is shown is not kept here; it comes in as `selectedNav`, and each
 * press goes back out through `onNavClick`. The choice of server comes first, because rights, task
 * counts and the read-only banner are asked for only where the health records are the source.
 */
import { type ReactNode, useMemo } from 'react';
import { getPageFeature, usePermissions } from '#core/access/accessControl';
import { counted } from '#core/display/counts';
import { getUserDisplayName } from '#core/display/names';
import { capital } from '#core/kit/words';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { avatarOf } from '#core/session/sessionUser';
import { useChatUnreadCount } from '../messaging/useChatUnreadCount';
import { SupportChatHost } from '../support-chat/SupportChatHost';
import { useBadgeCount } from './badges';
import { type BellNotification, NotificationBell } from './NotificationBell';
import type { ShellNavItem } from './navItems';
import { ReadOnlyModuleBanner } from './ReadOnlyModuleBanner';
import { ChatButton, ShellFrame } from './ShellFrame';
import { Sidebar } from './Sidebar';
import { SyncStatusIndicator } from './SyncStatusIndicator';
import { useFacilityName } from './useFacilityName';
import { type SidebarMemory, useSidebarState } from './useSidebarState';

export interface RoleDashboardShellProps {
  user: StoredSessionUser;
  navItems: ShellNavItem[];
  /**
   * The page really shown: it gives the title and marks the chat and settings buttons, even while
   * another entry is highlighted.
   */
  selectedNav: string;
  /** The entry to highlight when the page shown stands under another one. */
  activeNavId?: string;
  /**
   * Also called with `messages` and `settings` by the shell's own buttons, so the page must handle
   * these two even without entries for them.
   */
  onNavClick: (id: string) => void;
  /**
   * A promise is awaited by the sidebar, which reports a rejection to the person.
   */
  onLogout: () => Promise<void> | void;
  roleLabel: string;
  children: ReactNode;
  offlineBanner?: ReactNode;
  containerClassName?: string;
  /**
   * Only true has an effect: false does not undo what a role label of `Laboratory` or `Lab`
   * decides.
   */
  isLab?: boolean;
  /** The server that keeps these people's accounts, where it is neither the health records' nor the laboratory's. */
  server?: 'surveillance';
  /**
   * Left out, it counts as true.
   */
  showNotifications?: boolean;
  notificationFetchFn?: () => Promise<unknown>;
  notificationMarkReadFn?: (ids: string[]) => Promise<unknown>;
  onNotificationClick?: (item: BellNotification) => void;
  onNotificationIconClick?: () => void;
  headerActions?: ReactNode;
  /**
   * Without it the person in the sidebar is shown as plain text and cannot be pressed.
   */
  onProfileClick?: () => void;
  collapsible?: boolean;
  /**
   * Replaces the title only, not the first place of the breadcrumb. An empty string counts as
   * given, so pass undefined for the usual title.
   */
  customBreadcrumb?: string;
}

/**
 * Compared with `roleLabel` letter by letter: renaming a role there without changing it here takes
 * its chat button away.
 */
const WITH_CHAT = new Set(['Nurse', 'Doctor', 'Pharmacy', 'Catering', 'Maintenance']);
/**
 * These win over the label of a sidebar entry with the same id.
 */
const PAGE_TITLES: Record<string, string> = {
  settings: 'Settings',
  'new-sale': 'New Sale',
  profile: 'My Profile',
  messages: 'Messages',
  calendar: 'Calendar',
};

/** The frame of every role dashboard; the page owns its entries and decides what each of them shows. */
export function RoleDashboardShell(props: RoleDashboardShellProps) {
  const { user, navItems, selectedNav, onNavClick, roleLabel, collapsible = false } = props;
  const active = props.activeNavId ?? selectedNav;
  const lab = props.isLab || roleLabel === 'Laboratory' || roleLabel === 'Lab';
  // A given server goes before the laboratory: with both set, the source is `surveillance`, while
  // the bell is still told that this is a lab.
  const source = props.server ?? (lab ? 'lis' : 'ehr');
  const asksRecords = source === 'ehr';
  // Without `collapsible` there is nothing to remember, hence null. The key is made per role:
  // `Nurse` gives `velto:sidebar-collapsed:nurse`, an empty label ends in `default`.
  const memory = useMemo<SidebarMemory | null>(() => {
    const key = `velto:sidebar-collapsed:${roleLabel.toLowerCase() || 'default'}`;
    return collapsible ? { key, folded: 'true', open: 'false' } : null;
  }, [collapsible, roleLabel]);
  const sidebar = useSidebarState(memory);
  // Switched off by a flag and not by a condition around the call, since hooks must run in the
  // same order at every render. The counts below follow the same rule.
  const { canAccessScreen } = usePermissions({ enabled: asksRecords });
  const tasks = useBadgeCount('tasks', asksRecords);
  const chat = WITH_CHAT.has(roleLabel);
  const unread = useChatUnreadCount(chat, selectedNav);

  const facilityName = useFacilityName();
  const name = getUserDisplayName(user, roleLabel) || roleLabel;
  // `hidden` goes before everything else; `ungated` spares an entry only the check of rights. The
  // task badge is added even at zero and left to the sidebar to drop, whereas an entry's own badge
  // of zero is not added at all.
  const entries = navItems
    .filter(item => !item.hidden && (item.ungated || canAccessScreen(item.id)))
    .map(item => ({
      id: item.id,
      name: item.label,
      label: item.label,
      icon: item.id === active ? (item.iconActive ?? item.icon) : item.icon,
      sub: item.sub,
      badges: [
        ...(item.taskBadge ? [{ count: tasks, title: counted(tasks, 'new task') }] : []),
        ...(item.badge ? [{ count: item.badge, title: item.badgeTitle, critical: item.badgeCritical }] : []),
      ],
    }));
  // A page without an entry or a fixed title takes the label of the highlighted entry, for example
  // that of the list from which a record was opened.
  const title =
    props.customBreadcrumb ??
    PAGE_TITLES[selectedNav] ??
    navItems.find(item => item.id === selectedNav)?.label ??
    navItems.find(item => item.id === active)?.label ??
    'Dashboard';

  // The breadcrumb starts with the role where a server is given; otherwise with the facility, or
  // with the person's name as long as no facility name is there.
  return (
    <ShellFrame
      className={props.containerClassName}
      source={source}
      above={props.offlineBanner}
      breadcrumb={[capital(props.server ? roleLabel : facilityName || name), title]}
      banner={asksRecords && <ReadOnlyModuleBanner feature={getPageFeature(active)} />}
      actions={
        <>
          <SyncStatusIndicator source={source} />
          {props.headerActions}
          {chat && (
            <ChatButton
              active={selectedNav === 'messages'}
              unread={unread}
              onOpen={() => onNavClick('messages')}
            />
          )}
          {(props.showNotifications ?? true) && (
            <NotificationBell
              userId={user._id ?? user.id}
              isLab={lab}
              fetchFn={props.notificationFetchFn}
              markAllReadFn={props.notificationMarkReadFn}
              onNotificationClick={props.onNotificationClick}
              onIconClick={props.onNotificationIconClick}
            />
          )}
        </>
      }
      sidebar={
        <Sidebar
          entries={entries}
          active={active}
          onChoose={onNavClick}
          person={{
            name,
            line: user.email,
            avatar: avatarOf(user),
            presence: 'signedIn',
            onOpen: props.onProfileClick,
          }}
          settingsActive={selectedNav === 'settings'}
          onSettings={() => onNavClick('settings')}
          onLogout={props.onLogout}
          folded={sidebar.folded}
          animated={sidebar.animated}
          onFold={collapsible ? sidebar.toggle : undefined}
        />
      }
    >
      {props.children}
      <SupportChatHost user={user} />
    </ShellFrame>
  );
}
