/*
 * Puts the messages view into the administrators' shell, with the same user for both. The shell
 * gets the remaining screen props and the way back; initialOptions goes to the view alone, which
 * here offers the staff directory, as useChatRoster stays unset.
 */
import { AdminDashboardShell } from '../shell/AdminDashboardShell';
import type { ScreenProps } from '../shell/screen';
import type { ViewName } from '../shell/views';
import { DirectMessagesView } from './DirectMessagesView';

interface MessagesPageProps extends ScreenProps {
  /** Where the chat button leads back to. */
  backPage?: ViewName;
  initialOptions?: Record<string, unknown> | null;
}

/** The administrators' and front desk's messages. */
export function MessagesPage({ backPage, initialOptions, ...props }: MessagesPageProps) {
  return (
    <AdminDashboardShell {...props} activePage="messages" breadcrumbItems={['Messages']} backPage={backPage}>
      <DirectMessagesView user={props.user} initialOptions={initialOptions} />
    </AdminDashboardShell>
  );
}
