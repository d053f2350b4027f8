/*
 * Offers the administration's department screen to the shell under `departments`.
 */
import { type ViewTable, view } from '#ui/shell/viewTable';
import { departmentScreens } from './screens';

export const views: ViewTable = {
  departments: view(departmentScreens.administration),
};
