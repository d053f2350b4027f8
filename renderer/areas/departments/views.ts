import { IconStethoscope } from '@tabler/icons-react';
import { areaViews } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    departments: NoOptions;
    departmentWorkspace: NoOptions;
  }
}

export const views = areaViews({
  departments: {
    label: 'Departments',
    icon: 'departement.svg',
    for: ['admin'],
    open: () => import('./administration/AdminDepartmentsPage').then(m => m.AdminDepartmentsPage),
    afresh: () => true,
  },
  departmentWorkspace: {
    label: 'My Department',
    icon: IconStethoscope,
    for: ['admin', 'doctor', 'nurse'],
    open: () => import('./my-department/DoctorMyDepartment').then(m => m.DoctorMyDepartment),
    but: {
      admin: { open: () => import('./my-department/AdminMyDepartment').then(m => m.AdminMyDepartment) },
      nurse: { open: () => import('./my-department/NurseMyDepartment').then(m => m.NurseMyDepartment) },
    },
  },
});
