/*
 * Renders a role's page in the shared shell and keeps in local state which of three views fills
 * it. The shell reports clicks by id, and that id alone decides between the placeholder card, the
 * settings and the messages. The nav list holds the dashboard alone, so the other two ids have to
 * come from the shell itself.
 */
import { Suspense, useState } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { RoleDashboardShell } from '#ui/shell/RoleDashboardShell';
import { screen } from '#ui/shell/screen';
import { settingsScreens } from '../screens';

/**
 * Made once at module level, so the component stays the same between renders; made inside the
 * render, it would lose its state each time.
 */
const Messages = screen(() => import('#ui/messaging/DirectMessagesView').then(m => m.DirectMessagesView));

const DASHBOARD = {
  id: 'dashboard',
  label: 'Dashboard',
  icon: 'dashboard-square-01-dark.svg',
  iconActive: 'dashboard-square-01.svg',
  ungated: true,
};

interface DashboardToComeProps {
  user: StoredSessionUser;
  roleLabel: string;
  onLogout: () => Promise<void>;
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

/** Stands in for a role's dashboard until it exists: its people sign in and out, write messages and have settings. */
export function DashboardToCome({ user, roleLabel, onLogout, onUserUpdate }: DashboardToComeProps) {
  // A click on the open view leads back: 'settings' while 'settings' is shown gives 'dashboard'.
  const [page, setPage] = useState('dashboard');
  return (
    <RoleDashboardShell
      user={user}
      navItems={[DASHBOARD]}
      selectedNav={page}
      onNavClick={id => setPage(id === page ? 'dashboard' : id)}
      onLogout={onLogout}
      roleLabel={roleLabel}
    >
      <Suspense fallback={<SkeletonRows />}>
        {page === 'settings' && <settingsScreens.userSettings user={user} onUserUpdate={onUserUpdate} />}
        {page === 'messages' && <Messages user={user} />}
      </Suspense>
      {page === 'dashboard' && (
        <>
          <PageHeader title={`${roleLabel} dashboard`} />
          <PageCard>This dashboard is not built yet.</PageCard>
        </>
      )}
    </RoleDashboardShell>
  );
}
