import type { SessionScope } from '#core/session/sessionStore';
import { notBuiltPage } from '#ui/shell/notBuilt';
import { view } from '#ui/shell/viewTable';
import { commonViews } from './commonViews';
import { homeEntry } from './homeEntry';
import { RoleDashboard } from './RoleDashboard';

const views = { dashboard: view(notBuiltPage('This dashboard')), ...commonViews };
const navItems = [homeEntry];

/** Stands in for a role's page until its dashboard exists: its people sign in, write messages and have settings. */
export const DashboardToCome = ({ page, roleLabel }: { page: SessionScope; roleLabel: string }) => (
  <RoleDashboard page={page} roleLabel={roleLabel} navItems={navItems} table={views} />
);
