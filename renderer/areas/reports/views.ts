/*
 * Registers the reports page for admins and adds its parameters to the shared view types; its code
 * is imported upon opening.
 */
import type { Fields } from '#core/kit/answers';
import { areaViews } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    reports: Fields;
  }
}

export const views = areaViews({
  reports: {
    label: 'Reports & Analytics',
    icon: 'analytics-02.svg',
    for: ['admin'],
    open: () => import('./tabs/ReportsAnalyticsPage').then(m => m.ReportsAnalyticsPage),
    afresh: () => true,
  },
});
