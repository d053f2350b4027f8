import type { AreaFile } from '#ui/shell/areaViews';
import { dashboardViews } from '#ui/shell/viewTable';

/** The pharmacy's views, and its sidebar: first what waits at the counter, then the shelves, then everything around them. */
export const pharmacyViews = dashboardViews(
  'pharmacy',
  import.meta.glob<AreaFile>('../../areas/*/views.ts', { eager: true, query: '?for=pharmacy' }),
  [
    'dashboard',
    'prescriptions',
    'dispensing-queue',
    'referrals',
    'stock',
    'ward-stock',
    'warehouse',
    'controlled-drugs',
    'compounding',
    'stewardship',
    'medication-issues',
    'billing',
    'reports',
    'pharmacy-tasks',
    'calendar',
    'myShifts',
  ],
);
export const PHARMACY_NAV_PAGES = pharmacyViews.entries;
