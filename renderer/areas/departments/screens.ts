/*
 * Registers the three department pages as screens, each with its own dynamic import, so that a
 * page's module loads only when its loader runs.
 */
import { screen } from '#ui/shell/screen';

export const departmentScreens = {
  doctorDepartment: screen(() =>
    import('./my-department/DoctorMyDepartment').then(module => module.DoctorMyDepartment),
  ),
  nurseDepartment: screen(() =>
    import('./my-department/NurseMyDepartment').then(module => module.NurseMyDepartment),
  ),
  administration: screen(() =>
    import('./administration/AdminDepartmentsPage').then(module => module.AdminDepartmentsPage),
  ),
};
