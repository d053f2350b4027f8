import type { AreaFile } from '#ui/shell/areaViews';
import { dashboardViews } from '#ui/shell/viewTable';

/** The doctor's views, and the order of the sidebar: that of a working day. */
export const doctorViews = dashboardViews(
  'doctor',
  import.meta.glob<AreaFile>('../../areas/*/views.ts', { eager: true, query: '?for=doctor' }),
  [
    'dashboard',
    'patients',
    'emergency',
    'appointments',
    'orders',
    'tasks',
    'icuRounds',
    'beds',
    'theatreBookings',
    'referrals',
    'departmentWorkspace',
    'birth-child-management',
    'postmortem',
    'calendar',
    'documentUpload',
    'researchDashboard',
  ],
);
