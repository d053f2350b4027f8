/*
 * Draws the shared dashboard shell with one navigation entry and a card saying that nothing is
 * built yet. The laboratory's user is converted by `sessionUserOf` for the shell, and the
 * callbacks are passed through unchanged.
 */
import { sessionUserOf } from '#core/session/sessionUser';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { RoleDashboardShell } from '#ui/shell/RoleDashboardShell';
import type { LabUser } from './labContext';

/**
 * `selectedNav` below refers to an entry by its `id`, so the two have to be changed together.
 */
const navItems = [
  {
    id: 'dashboard',
    label: 'Dashboard',
    icon: 'dashboard-square-01-dark.svg',
    iconActive: 'dashboard-square-01.svg',
    ungated: true,
  },
];

interface LabDashboardProps {
  user: LabUser;
  onNavigate: (view: string) => void;
  onLogout: () => Promise<void>;
}

/** Stands in for the laboratory's dashboard until it exists, so that its people can sign in and out. */
export function LabDashboard({ user, onNavigate, onLogout }: LabDashboardProps) {
  return (
    <RoleDashboardShell
      user={sessionUserOf(user, '')}
      navItems={navItems}
      selectedNav="dashboard"
      onNavClick={onNavigate}
      onLogout={onLogout}
      roleLabel="Laboratory"
      isLab
    >
      <PageHeader title="Laboratory dashboard" />
      <PageCard>This dashboard is not built yet.</PageCard>
    </RoleDashboardShell>
  );
}
