import type { AreaFile } from '#ui/shell/areaViews';
import { dashboardViews } from '#ui/shell/viewTable';

/** The nurse's views, and the order of the sidebar: that of a shift. */
export const nurseViews = dashboardViews(
  'nurse',
  import.meta.glob<AreaFile>('../../areas/*/views.ts', { eager: true, query: '?for=nurse' }),
  [
    'dashboard',
    'patients',
    'emergency',
    'medications',
    'tasks',
    'beds',
    'icuAdmissions',
    'wardStaffing',
    'transfusions',
    'theatrePreparation',
    'departmentWorkspace',
    'birth-child',
    'deceased',
    'commandCentre',
    'rosterBoard',
    'myShifts',
    'wardMeals',
    'documentUpload',
  ],
);
