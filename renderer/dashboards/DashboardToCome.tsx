import { useState } from 'react';
import type { SessionScope } from '#core/session/sessionStore';
import { notBuiltPage } from '#ui/shell/notBuilt';
import { view } from '#ui/shell/viewTable';
import { commonViews } from './commonViews';
import { homeEntry } from './homeEntry';
import { RoleDashboard } from './RoleDashboard';

const navItems = [homeEntry];

/** Stands in for a role's page until its dashboard exists: its people sign in, write messages and have settings. */
export function DashboardToCome({ page, roleLabel }: { page: SessionScope; roleLabel: string }) {
  const [views] = useState(() => ({
    dashboard: view(notBuiltPage(`${roleLabel} dashboard`)),
    ...commonViews,
  }));
  return <RoleDashboard page={page} roleLabel={roleLabel} navItems={navItems} table={views} />;
}
