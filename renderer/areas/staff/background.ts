import { addFacilityLoader, getCurrentUser, hasHealthRecordSession } from '#core/session/sessionStore';
import { screen } from '#ui/shell/screen';
import { provideSection } from '#ui/shell/sections';

/** A hospital's clock is set once, and many pages stand open for weeks. */
const CLOCK_EACH_MS = 30 * 60_000;

// Pages that show no shifts go by the hospital's days as well: whether a medicine is current, and whether blood has expired.
const loadClock = async () => {
  if (getCurrentUser() && hasHealthRecordSession())
    await (await import('./services/useRosterClock')).loadHospitalClock();
};
addFacilityLoader(loadClock);
const look = () => void loadClock().catch(() => {});
look();
setInterval(look, CLOCK_EACH_MS);

provideSection(
  'shiftAttendance',
  screen(() => import('./shifts/attendance/ShiftAttendanceSection').then(m => m.ShiftAttendanceSection)),
);
provideSection(
  'myShifts',
  screen(() => import('./shared/my-shifts/MyShiftsPage').then(m => m.MyShiftsPage)),
);
