/*
 * Lists a single view, the user's own shifts.
 */
import { type ViewTable, view } from '#ui/shell/viewTable';
import { staffScreens } from './screens';

export const views: ViewTable = {
  myShifts: view(staffScreens.myShifts),
};
