/*
 * Draws the administrators' frame around the current view, with the support chat beside it. Frame
 * and view switch share one navigation state from useViews, so a choice in the frame changes what
 * the switch shows.
 */
import type { StoredSessionUser } from '#core/session/sessionStore';
import { StandingAdminFrame } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { useViews } from '#ui/shell/useViews';
import { ViewSwitch } from '#ui/shell/ViewSwitch';
import type { ViewName } from '#ui/shell/views';
import { SupportChatHost } from '#ui/support-chat/SupportChatHost';
import { adminViews } from './adminNav';

interface AdminDashboardProps {
  user: StoredSessionUser;
  /** The view that it opens with. */
  first?: ViewName;
  onLogout: ScreenProps['onLogout'];
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

/** The administrators' views for a page whose root does nothing else at a navigation. */
export function AdminDashboard({ first, ...props }: AdminDashboardProps) {
  const views = useViews(adminViews.table, first);
  return (
    <>
      <StandingAdminFrame
        user={props.user}
        view={views.navigation.view}
        onNavigate={views.navigate}
        onLogout={props.onLogout}
      >
        <ViewSwitch {...props} views={views} />
      </StandingAdminFrame>
      <SupportChatHost user={props.user} />
    </>
  );
}
