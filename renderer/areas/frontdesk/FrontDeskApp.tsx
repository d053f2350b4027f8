/*
 * Joins the session, the current view and the connection banner, each from its own hook, into one
 * page. Logging out goes through the guard, which receives the session's `leave` and supplies the
 * dialog drawn beside the view.
 */
import { bannerText, PageUnderBar, useConnectionBanner } from '#ui/shell/OfflineBar';
import type { ScreenProps } from '#ui/shell/screen';
import { useGuardedLogout } from '#ui/shell/useGuardedLogout';
import { SupportChatHost } from '#ui/support-chat/SupportChatHost';
import { AdminViewSwitch } from './shared/AdminViewSwitch';
import { useAdminViews } from './shared/useAdminViews';
import { useDeskSession } from './useDeskSession';

const marks = { amber: '⟳', green: '✅', red: '🔴' };

/** The page of the front desk and of the facility's administrators. */
export function AdminApp() {
  const { user, updateUser, leave } = useDeskSession();
  const views = useAdminViews();
  const { refresh, ...connection } = useConnectionBanner();
  const { logout, dialog } = useGuardedLogout({ onLeft: leave, throwsOthers: true });
  // This return stands after all the hooks, because React needs them in the same order on every
  // render.
  if (!user) return null;

  // Views call this instead of `views.navigate`, so that each change of view also refreshes the
  // connection banner.
  const navigate: ScreenProps['onNavigate'] = (view, options) => {
    views.navigate(view, options);
    refresh();
  };
  const bar = bannerText(connection);
  return (
    <PageUnderBar bar={bar && { ...bar, text: `${marks[bar.colour]} ${bar.text}` }}>
      <AdminViewSwitch
        user={user}
        views={views}
        onNavigate={navigate}
        onLogout={logout}
        onUserUpdate={updateUser}
      />
      {dialog}
      <SupportChatHost user={user} />
    </PageUnderBar>
  );
}
