import type { AreaFile } from '#ui/shell/areaViews';
import { dashboardViews } from '#ui/shell/viewTable';

/** The imaging department's views, and its sidebar: what is asked, when it is done, where its report goes. */
export const radiologyViews = dashboardViews(
  'radiology',
  import.meta.glob<AreaFile>('../../areas/*/views.ts', { eager: true, query: '?for=radiology' }),
  ['imaging-requests', 'appointments', 'result-dispatch', 'tasks', 'myShifts', 'facility-requests'],
);
export const RADIOLOGY_NAV_ITEMS = radiologyViews.entries;
