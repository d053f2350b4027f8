import { screen } from '#ui/shell/screen';
import { provideSection } from '#ui/shell/sections';

provideSection(
  'shiftAttendance',
  screen(() => import('./shifts/attendance/ShiftAttendanceSection').then(m => m.ShiftAttendanceSection)),
);
provideSection(
  'myShifts',
  screen(() => import('./shared/my-shifts/MyShiftsPage').then(m => m.MyShiftsPage)),
);
