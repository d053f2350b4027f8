/*
 * Puts together the page of a signed-in desk user: connection bar, current view, logout dialog and
 * support chat. The session supplies the user and the way out, and each navigation also refreshes
 * the connection state behind the bar.
 */
import { bannerText, ConnectionBar, useConnectionBanner } from '#ui/shell/OfflineBar';
import type { ScreenProps } from '#ui/shell/screen';
import { useGuardedLogout } from '#ui/shell/useGuardedLogout';
import { SupportChatHost } from '#ui/support-chat/SupportChatHost';
import { AdminViewSwitch } from './shared/AdminViewSwitch';
import { useAdminViews } from './shared/useAdminViews';
import { useDeskSession } from './useDeskSession';
import './front-desk.css';

const marks: Record<string, string> = { amber: '⟳', green: '✅', red: '🔴' };

/** The page of the front desk and of the facility's administrators. */
export function AdminApp() {
  const { user, updateUser, leave } = useDeskSession();
  const views = useAdminViews();
  // refresh is split off because bannerText needs only the state of the connection.
  const { refresh, ...connection } = useConnectionBanner();
  const { logout, dialog } = useGuardedLogout({ onLeft: leave, throwsOthers: true });
  // Stands below the hooks, since React needs the same hooks called in the same order on each
  // render.
  if (!user) return null;

  const navigate: ScreenProps['onNavigate'] = (view, options) => {
    views.navigate(view, options);
    refresh();
  };
  const banner = bannerText(connection);
  return (
    <div className="fd-page">
      {banner && (
        <ConnectionBar colour={banner.colour}>
          {marks[banner.colour]} {banner.text}
        </ConnectionBar>
      )}
      <AdminViewSwitch
        user={user}
        views={views}
        onNavigate={navigate}
        onLogout={logout}
        onUserUpdate={updateUser}
      />
      {dialog}
      <SupportChatHost user={user} />
    </div>
  );
}
