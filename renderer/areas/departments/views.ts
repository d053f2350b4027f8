import { IconStethoscope } from '@tabler/icons-react';
import { areaViews, given } from '#ui/shell/areaViews';

export interface AskedDepartment {
  departmentId?: string;
  tab?: 'access' | 'followup' | 'specialty';
}

declare module '#ui/shell/views' {
  interface Views {
    /** "access" opens what people ask for. */
    departments: { part?: 'access' };
    departmentWorkspace: AskedDepartment;
  }
}

export const views = areaViews({
  departments: {
    label: 'Departments',
    icon: 'departement.svg',
    for: ['admin'],
    open: () => import('./administration/AdminDepartmentsPage').then(m => m.AdminDepartmentsPage),
    props: context => ({ initialView: given(context, 'departments')?.part }),
    afresh: () => true,
  },
  departmentWorkspace: {
    label: 'My Department',
    icon: IconStethoscope,
    for: ['admin', 'doctor', 'nurse'],
    open: () => import('./my-department/DoctorMyDepartment').then(m => m.DoctorMyDepartment),
    props: context => ({ asked: given(context, 'departmentWorkspace') ?? undefined }),
    afresh: options => options?.departmentId !== undefined,
    but: {
      admin: { open: () => import('./my-department/AdminMyDepartment').then(m => m.AdminMyDepartment) },
      nurse: { open: () => import('./my-department/NurseMyDepartment').then(m => m.NurseMyDepartment) },
    },
  },
});
