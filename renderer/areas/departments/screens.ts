import { screen } from '#ui/shell/screen';

export const departmentScreens = {
  administration: screen(() =>
    import('./administration/AdminDepartmentsPage').then(module => module.AdminDepartmentsPage),
  ),
};
