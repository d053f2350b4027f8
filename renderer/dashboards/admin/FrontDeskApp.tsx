/*
 * Draws the desk for whoever the session hook reports, and nothing while there is nobody. The
 * inner component joins the views, the connection bar and the guarded logout. Logging out ends in
 * `leave`, which clears the user: the desk disappears and the hook opens the sign-in page.
 */
import { firstAdminView } from '#areas/auth/shared/firstAdminView';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { StandingAdminFrame } from '#ui/shell/AdminDashboardShell';
import { bannerText, PageUnderBar, useConnectionBanner } from '#ui/shell/OfflineBar';
import type { ScreenProps } from '#ui/shell/screen';
import { useGuardedLogout } from '#ui/shell/useGuardedLogout';
import { useViews } from '#ui/shell/useViews';
import { ViewSwitch } from '#ui/shell/ViewSwitch';
import { SupportChatHost } from '#ui/support-chat/SupportChatHost';
import { adminViews } from './adminNav';
import { useDeskSession } from './useDeskSession';

/** The page of the front desk and of the facility's administrators. */
export function AdminApp() {
  const { user, ...session } = useDeskSession();
  // The key gives another person a new desk with its own view state, while `updateUser` changing a
  // name or picture keeps the present one.
  return user ? <Desk key={user.id} user={user} {...session} /> : null;
}

interface DeskProps extends Omit<ReturnType<typeof useDeskSession>, 'user'> {
  user: StoredSessionUser;
}

/** Begins once it is known who works here: that decides what is shown first. */
function Desk({ user, updateUser, leave }: DeskProps) {
  const views = useViews(adminViews.table, firstAdminView(user));
  const { refresh, ...connection } = useConnectionBanner();
  const { logout, dialog } = useGuardedLogout({ onLeft: leave, throwsOthers: true });

  // Both the frame and the view switch get this wrapper, so that a change of view from either also
  // refreshes the banner; `views.navigate` alone would skip that.
  const navigate: ScreenProps['onNavigate'] = (view, options) => {
    views.navigate(view, options);
    refresh();
  };
  return (
    <PageUnderBar bar={bannerText(connection)}>
      <StandingAdminFrame user={user} view={views.navigation.view} onNavigate={navigate} onLogout={logout}>
        <ViewSwitch
          user={user}
          views={views}
          onNavigate={navigate}
          onLogout={logout}
          onUserUpdate={updateUser}
        />
      </StandingAdminFrame>
      {dialog}
      <SupportChatHost user={user} />
    </PageUnderBar>
  );
}
