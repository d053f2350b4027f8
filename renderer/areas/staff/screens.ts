import { screen } from '#ui/shell/screen';

export const staffScreens = {
  myShifts: screen(() => import('./shifts/MyShiftsScreen').then(m => m.MyShiftsScreen)),
  myShiftsOfDesk: screen(() => import('./shifts/MyShiftsAdminPage').then(m => m.MyShiftsAdminPage)),
};
