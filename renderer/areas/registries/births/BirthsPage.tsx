import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import type { BirthDesk, BirthsOptions } from './birthDesks';

export interface BirthsPageProps extends ScreenProps {
  desk: BirthDesk;
  initialOptions?: BirthsOptions | null;
}

/** Births, the newborn unit, children and their vaccines. */
export function BirthsPage({ user, onNavigate, onLogout }: BirthsPageProps) {
  return (
    <AdminDashboardShell
      user={user}
      activePage="registry"
      breadcrumbItems={['Birth/Child Management']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader title="Birth/Child Management" />
    </AdminDashboardShell>
  );
}
