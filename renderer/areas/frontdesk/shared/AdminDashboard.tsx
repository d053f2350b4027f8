import type { StoredSessionUser } from '#core/session/sessionStore';
import type { ScreenProps } from '#ui/shell/screen';
import { SupportChatHost } from '#ui/support-chat/SupportChatHost';
import { AdminViewSwitch } from './AdminViewSwitch';
import { useAdminViews } from './useAdminViews';

interface AdminDashboardProps {
  user: StoredSessionUser;
  /** The view that it opens with. */
  first?: string;
  onLogout: ScreenProps['onLogout'];
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

/** The administrators' views for a page whose root does nothing else at a navigation. */
export function AdminDashboard({ first, ...props }: AdminDashboardProps) {
  const views = useAdminViews(first);
  return (
    <>
      <AdminViewSwitch {...props} views={views} />
      <SupportChatHost user={props.user} />
    </>
  );
}
