/*
 * Maps the keys of the department dashboard to its screens, each imported only when it is loaded.
 * The overview is the exception: its import starts as soon as this module runs, provided there is
 * a document.
 */
import { screen } from '#ui/shell/screen';
import type { DepartmentScreens } from './shared/departmentScreens';

/**
 * Held in a const of its own so that the early load and the map below use the same screen object.
 * A failure of that early load is swallowed, because nobody is waiting for it yet and it would
 * otherwise surface as an unhandled rejection.
 */
const overview = screen(() =>
  import('./dashboard/overview/DepartmentOverviewScreen').then(module => module.DepartmentOverviewScreen),
);
// People begin on it: it comes while they are still being signed in.
if (typeof document !== 'undefined') overview.load().catch(() => {});

/** Screens of the departments' dashboard, by their keys. */
export const screens: DepartmentScreens = {
  overview,
  patients: screen(() =>
    import('./dashboard/patients/DepartmentPatientsScreen').then(module => module.DepartmentPatientsScreen),
  ),
  specialty: screen(() =>
    import('./dashboard/patients/DepartmentClinicScreen').then(module => module.DepartmentClinicScreen),
  ),
  queue: screen(() =>
    import('./dashboard/queue/DepartmentQueueScreen').then(module => module.DepartmentQueueScreen),
  ),
  beds: screen(() =>
    import('./dashboard/queue/DepartmentBedsScreen').then(module => module.DepartmentBedsScreen),
  ),
  referrals: screen(() =>
    import('./dashboard/referrals/DepartmentReferralsScreen').then(
      module => module.DepartmentReferralsScreen,
    ),
  ),
  staff: screen(() =>
    import('./dashboard/staff/DepartmentStaffScreen').then(module => module.DepartmentStaffScreen),
  ),
  audit: screen(() =>
    import('./dashboard/logs/DepartmentAuditTrailScreen').then(module => module.DepartmentAuditTrailScreen),
  ),
  settings: screen(() =>
    import('./dashboard/logs/DepartmentSettingsScreen').then(module => module.DepartmentSettingsScreen),
  ),
};
