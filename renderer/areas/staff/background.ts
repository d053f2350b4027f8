import { addFacilityLoader, getCurrentUser } from '#core/session/sessionStore';
import { screen } from '#ui/shell/screen';
import { provideSection } from '#ui/shell/sections';

// Pages that show no shifts go by the hospital's days as well: whether a medicine is current, and whether blood has expired.
const loadClock = async () => (await import('./services/useRosterClock')).loadHospitalClock();
addFacilityLoader(loadClock);
if (getCurrentUser()) loadClock().catch(() => {});

provideSection(
  'shiftAttendance',
  screen(() => import('./shifts/attendance/ShiftAttendanceSection').then(m => m.ShiftAttendanceSection)),
);
provideSection(
  'myShifts',
  screen(() => import('./shared/my-shifts/MyShiftsPage').then(m => m.MyShiftsPage)),
);
