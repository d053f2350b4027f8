import type { ComponentType } from 'react';
import { PageCard } from '../page/PageCard';
import { PageHeader } from '../page/PageHeader';
import { AdminDashboardShell } from './AdminDashboardShell';
import type { ScreenProps } from './screen';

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

/** The same for a page inside a role's frame. */
export function notBuiltPage(title: string): ComponentType<ScreenProps & Record<string, unknown>> {
  return () => (
    <>
      <PageHeader title={title} />
      <PageCard>{title} is not available yet.</PageCard>
    </>
  );
}
