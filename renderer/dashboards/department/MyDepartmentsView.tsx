import { DepartmentWorkspaceSwitchBar } from '#areas/departments/shared/DepartmentWorkspaceSwitchBar';
import type { ScreenProps } from '#ui/shell/screen';

/** Where somebody works, for those who work in several departments, and the way into others. */
export const MyDepartmentsView = ({ user, onNavigate }: ScreenProps) => (
  <DepartmentWorkspaceSwitchBar
    user={user}
    onOpen={departmentId => onNavigate('departmentScreen', { departmentId, screen: 'overview' })}
    emptyHint="You are not a member of any department yet. Ask for access below."
  />
);
