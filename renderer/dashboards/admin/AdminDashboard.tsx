import type { StoredSessionUser } from '#core/session/sessionStore';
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
      <ViewSwitch {...props} views={views} />
      <SupportChatHost user={props.user} />
    </>
  );
}
