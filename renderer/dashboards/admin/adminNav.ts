/*
 * Collects what the areas offer to administrators and binds it to one ordered list of view ids.
 * The glob is eager, so the table is complete as soon as the module has been evaluated.
 */
import type { AreaFile } from '#ui/shell/areaViews';
import { provideAdminEntries } from '#ui/shell/navItems';
import { dashboardViews } from '#ui/shell/viewTable';

/** The views of the administrators and the front desk, shown by the pages `admin-auth` and `admin`. */
export const adminViews = dashboardViews(
  'admin',
  import.meta.glob<AreaFile>('../../areas/*/views.ts', { eager: true, query: '?for=admin' }),
  [
    'dashboard',
    'patients',
    'emergency',
    'beds',
    'icuAdmissions',
    'wardStaffing',
    'appointments',
    'registry',
    'deceased',
    'staff',
    'patientAccess',
    'billing',
    'drugMaster',
    'departments',
    'departmentWorkspace',
    'approvals',
    'facility-requests',
    'operatingTheatres',
    'externalDiagnostics',
    'referrals',
    'researchDashboard',
    'reports',
    'audit',
    'formBuilder',
    'clinical-library',
    'prnIntervalReview',
    'tasks',
    'myShifts',
    'myAssignedDocuments',
    'documentUpload',
    'levelAuthority',
  ],
);

// Runs on import, as a side effect: the shell's entries are provided once this module has loaded,
// without any call from a page.
provideAdminEntries(adminViews.entries);
