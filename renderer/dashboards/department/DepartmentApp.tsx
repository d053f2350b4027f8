import { SignedInRoot } from '#areas/auth/shared/SignedInRoot';
import { readDepartmentDashboardReturn } from '#areas/departments/services/departmentDashboard';
import { DepartmentDashboard } from './DepartmentDashboard';

const OWN_ROLES = ['department_admin', 'admin', 'super_admin', 'superadmin'];

/** The departments' page: for those who run one, and for whoever came over from their own dashboard. */
export const DepartmentApp = () => (
  <SignedInRoot
    page="department"
    admits={roles =>
      roles.some(role => OWN_ROLES.includes(role)) || readDepartmentDashboardReturn() !== undefined
    }
  >
    {signedIn => <DepartmentDashboard key={signedIn.user.id} {...signedIn} />}
  </SignedInRoot>
);
