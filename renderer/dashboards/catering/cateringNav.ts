import type { AreaFile } from '#ui/shell/areaViews';
import type { ShellNavItem } from '#ui/shell/navItems';
import { dashboardViews } from '#ui/shell/viewTable';

/** The kitchen's views, and the order of its sidebar. */
export const cateringViews = dashboardViews(
  'catering',
  import.meta.glob<AreaFile>('../../areas/*/views.ts', { eager: true, query: '?for=catering' }),
  ['today', 'statements', 'menu', 'requests', 'stock', 'facility-requests', 'reports'],
);
export const CATERING_NAV_ITEMS = cateringViews.entries;

/** The kitchen's own record says who is a supervisor, not the screens of a role. */
export const cateringEntries = (isSupervisor: boolean): ShellNavItem[] =>
  CATERING_NAV_ITEMS.filter(({ id }) => isSupervisor || id !== 'reports');
