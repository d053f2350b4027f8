import { screen } from '#ui/shell/screen';
import { provideSection } from '#ui/shell/sections';
import { staffScreens } from './screens';

provideSection('shiftAttendance', staffScreens.shiftAttendance);
provideSection(
  'myShifts',
  screen(() => import('./shared/my-shifts/MyShiftsPage').then(m => m.MyShiftsPage)),
);
