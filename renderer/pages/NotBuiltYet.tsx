import { Text } from '@mantine/core';
import { SignedInRoot } from '#auth/shared/SignedInRoot';
import type { SessionScope } from '#core/session/sessionStore';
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

interface NotBuiltYetProps {
  page: SessionScope;
  roleLabel: string;
}

/** Stands in for the dashboard of a role until it exists, so that its people can sign in and out. */
export function NotBuiltYet({ page, roleLabel }: NotBuiltYetProps) {
  return (
    <SignedInRoot page={page}>
      {({ user, onLogout }) => (
        <RoleDashboardShell
          user={user}
          navItems={navItems}
          selectedNav="dashboard"
          onNavClick={() => {}}
          onLogout={onLogout}
          roleLabel={roleLabel}
        >
          <PageHeader title={`${roleLabel} dashboard`} />
          <PageCard>
            <Text>This dashboard is not built yet.</Text>
          </PageCard>
        </RoleDashboardShell>
      )}
    </SignedInRoot>
  );
}
