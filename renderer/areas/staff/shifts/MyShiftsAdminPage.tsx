/*
 * Shows the user's own shifts in the admin shell if canUseMyShiftsPage allows it, and otherwise
 * leads to the dashboard.
 */
import { useEffect } from 'react';
import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import { canUseMyShiftsPage } from '#ui/shell/adminNavRules';
import type { ScreenProps } from '#ui/shell/screen';
import { MyShiftsPage } from '../shared/my-shifts/MyShiftsPage';

/** The own shifts of the front desk, the billing office and support staff. */
export function MyShiftsAdminPage({ user, onNavigate, onLogout }: ScreenProps) {
  const isTheirs = canUseMyShiftsPage(user);
  // Navigation changes state outside this component, which React does not allow during a render,
  // so it waits for the effect.
  useEffect(() => {
    if (!isTheirs) onNavigate('dashboard');
  }, [isTheirs, onNavigate]);
  // The effect runs after this render, so null keeps the shifts from appearing in the meantime.
  if (!isTheirs) return null;
  return (
    <AdminDashboardShell
      user={user}
      activePage="myShifts"
      breadcrumbItems={['My Shifts']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader title="My Shifts" />
      <MyShiftsPage user={user} />
    </AdminDashboardShell>
  );
}
