import type { ComponentType } from 'react';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';

/** Stands in for a screen that does not exist yet; takes whatever the screen will take. */
export function notBuilt(
  activePage: string,
  title: string,
): ComponentType<ScreenProps & Record<string, unknown>> {
  return ({ user, onNavigate, onLogout }) => (
    <AdminDashboardShell
      user={user}
      activePage={activePage}
      breadcrumbItems={[title]}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader title={title} />
      <PageCard>{title} is not available yet.</PageCard>
    </AdminDashboardShell>
  );
}
