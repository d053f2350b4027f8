import { isRecord } from '#core/kit/answers';
import { type AreaFile, areaViews, given } from '#ui/shell/areaViews';
import { dashboardViews } from '#ui/shell/viewTable';

const own = areaViews({
  dashboard: {
    for: ['department'],
    early: true,
    open: () => import('./MyDepartmentsView').then(m => m.MyDepartmentsView),
  },
  departmentScreen: {
    for: ['department'],
    early: true,
    open: () => import('./DepartmentPlaceView').then(m => m.DepartmentPlaceView),
    props: context => ({ place: given(context, 'departmentScreen') ?? {} }),
    // Nothing of one department, or of what it was asked for before, may stay on another screen.
    fresh: context => JSON.stringify(given(context, 'departmentScreen')),
    keep: (options, former) => options ?? former,
    // The notice of a referral opens it each time, also where it was closed before.
    afresh: options => isRecord(options?.asked) && options.asked.referralId !== undefined,
  },
});

/** Every view of the departments' dashboard; its sidebar is that of the departments. */
export const departmentViews = dashboardViews(
  'department',
  {
    ...import.meta.glob<AreaFile>('../../areas/*/views.ts', { eager: true, query: '?for=department' }),
    own: { views: own },
  },
  [],
).table;
