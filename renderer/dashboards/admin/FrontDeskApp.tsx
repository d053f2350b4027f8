import { bannerText, PageUnderBar, useConnectionBanner } from '#ui/shell/OfflineBar';
import type { ScreenProps } from '#ui/shell/screen';
import { useGuardedLogout } from '#ui/shell/useGuardedLogout';
import { useViews } from '#ui/shell/useViews';
import { ViewSwitch } from '#ui/shell/ViewSwitch';
import { SupportChatHost } from '#ui/support-chat/SupportChatHost';
import { adminViews } from './adminViews';
import { useDeskSession } from './useDeskSession';

/** The page of the front desk and of the facility's administrators. */
export function AdminApp() {
  const { user, updateUser, leave } = useDeskSession();
  const views = useViews(adminViews);
  const { refresh, ...connection } = useConnectionBanner();
  const { logout, dialog } = useGuardedLogout({ onLeft: leave, throwsOthers: true });
  if (!user) return null;

  const navigate: ScreenProps['onNavigate'] = (view, options) => {
    views.navigate(view, options);
    refresh();
  };
  return (
    <PageUnderBar bar={bannerText(connection)}>
      <ViewSwitch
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
