import type { AreaFile } from '#ui/shell/areaViews';
import type { ShellNavItem } from '#ui/shell/navItems';
import { dashboardViews } from '#ui/shell/viewTable';

/** The workshop's views, and the order of its sidebar. */
export const maintenanceViews = dashboardViews(
  'maintenance',
  import.meta.glob<AreaFile>('../../areas/*/views.ts', { eager: true, query: '?for=maintenance' }),
  [
    'dashboard',
    'requests',
    'inspections',
    'procurement',
    'workorders',
    'assets',
    'servicing',
    'parts',
    'facility-requests',
    'reports',
  ],
);
export const MAINTENANCE_NAV_ITEMS = maintenanceViews.entries;

/** The workshop's own record says who is a supervisor. The others begin with their own jobs, in the same place. */
export const maintenanceEntries = (isSupervisor: boolean): ShellNavItem[] =>
  isSupervisor
    ? MAINTENANCE_NAV_ITEMS
    : MAINTENANCE_NAV_ITEMS.filter(({ id }) => id !== 'reports').map(entry =>
        entry.id === 'dashboard' ? { ...entry, label: 'My Jobs' } : entry,
      );
