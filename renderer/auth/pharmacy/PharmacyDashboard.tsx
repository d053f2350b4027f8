import type { StoredSessionUser } from '#core/session/sessionStore';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { RoleDashboardShell } from '#ui/shell/RoleDashboardShell';

const navItems = [
  {
    id: 'dashboard',
    label: 'Dashboard',
    icon: 'dashboard-square-01-dark.svg',
    iconActive: 'dashboard-square-01.svg',
    ungated: true,
  },
];

interface PharmacyDashboardProps {
  user: StoredSessionUser;
  onLogout: () => Promise<void>;
}

/** Stands in for the pharmacy's dashboard until it exists, so that its people can sign in and out. */
export const PharmacyDashboard = ({ user, onLogout }: PharmacyDashboardProps) => (
  <RoleDashboardShell
    user={user}
    navItems={navItems}
    selectedNav="dashboard"
    onNavClick={() => {}}
    onLogout={onLogout}
    roleLabel="Pharmacy"
  >
    <PageHeader title="Pharmacy dashboard" />
    <PageCard>This dashboard is not built yet.</PageCard>
  </RoleDashboardShell>
);
