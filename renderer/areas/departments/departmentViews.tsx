import { screen } from '#ui/shell/screen';
import type { DepartmentScreens } from './shared/departmentScreens';

/** Screens of the departments' dashboard, by their keys. */
export const screens: DepartmentScreens = {
  overview: screen(() =>
    import('./dashboard/overview/DepartmentOverviewScreen').then(module => module.DepartmentOverviewScreen),
  ),
  patients: screen(() =>
    import('./dashboard/patients/DepartmentPatientsScreen').then(module => module.DepartmentPatientsScreen),
  ),
};
