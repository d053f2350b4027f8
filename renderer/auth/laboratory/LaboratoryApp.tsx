/*
 * Restores the laboratory session once on mount and shows a waiting screen until there is a user,
 * then the shell around a placeholder page. Without a session, and after signing out, control goes
 * to `leaveForSignIn`.
 */
import { useEffect, useState } from 'react';
import { lisAuthService } from '#core/lab/labSignIn';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { sessionUserOf } from '#core/session/sessionUser';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { RoleDashboardShell } from '#ui/shell/RoleDashboardShell';
import { AuthWaiting } from '../shared/AuthFrame';
import { leaveForSignIn } from '../shared/roleRouting';

const navItems = [
  { id: 'dashboard', label: 'Dashboard', icon: 'dashboard-square-01-dark.svg', ungated: true },
];

/** Laboratory staff have their session on the laboratory's own server; their dashboard is not built yet. */
export function LaboratoryApp() {
  const [user, setUser] = useState<StoredSessionUser>();
  useEffect(() => {
    // A failed restore becomes undefined before the `then`, so it leads to sign-in like a missing
    // session instead of leaving the waiting screen up.
    lisAuthService
      .restoreAuth()
      .catch(() => undefined)
      .then(session => (session ? setUser(sessionUserOf(session.user, '')) : leaveForSignIn()));
  }, []);
  if (!user) return <AuthWaiting />;
  return (
    <RoleDashboardShell
      user={user}
      navItems={navItems}
      selectedNav="dashboard"
      onNavClick={() => {}}
      onLogout={async () => {
        // The user is cleared only once the logout has resolved; the waiting screen then stands
        // in.
        await lisAuthService.logout();
        setUser(undefined);
        leaveForSignIn();
      }}
      roleLabel="Laboratory"
    >
      <PageHeader title="Laboratory dashboard" />
      <PageCard>This dashboard is not built yet.</PageCard>
    </RoleDashboardShell>
  );
}
