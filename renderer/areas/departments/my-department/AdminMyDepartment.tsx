import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { DepartmentWorkspaceSwitchBar } from '../shared/DepartmentWorkspaceSwitchBar';
import { openPatientWith } from './MyDepartment';

/** The departments of whoever works at the front desk or administers, and their look into the others. */
export const AdminMyDepartment = (props: ScreenProps) => (
  <AdminDashboardShell {...props} activePage="departmentWorkspace" breadcrumbItems={['My Department']}>
    <DepartmentWorkspaceSwitchBar
      user={props.user}
      dashboardRole="admin"
      onOpenPatient={openPatientWith(props)}
    />
  </AdminDashboardShell>
);
