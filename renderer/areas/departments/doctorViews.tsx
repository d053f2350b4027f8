/*
 * Gives the departmentWorkspace page of the shell the screen of a doctor's department.
 */
import { type ViewTable, view } from '#ui/shell/viewTable';
import { departmentScreens } from './screens';

export const views: ViewTable = {
  departmentWorkspace: view(departmentScreens.doctorDepartment),
};
