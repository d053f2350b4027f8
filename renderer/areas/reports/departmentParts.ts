/*
 * Hands over the reports screen behind a callback, so its module is imported only when that
 * callback runs.
 */
import type { DepartmentScreens } from '#areas/departments/shared/departmentScreens';
import { screen } from '#ui/shell/screen';

export const screens: DepartmentScreens = {
  reports: screen(() =>
    import('./centre/DepartmentReportsScreen').then(module => module.DepartmentReportsScreen),
  ),
};
