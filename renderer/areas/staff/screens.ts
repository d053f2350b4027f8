/*
 * Ties each staff screen to a function that imports its page and picks the named component from
 * the module. The imports are dynamic, so a page's code is not loaded along with this table.
 * Renaming a page's export or moving its file has to be followed here; rosterView takes its
 * rosterBoard screen from this table.
 */
import { screen } from '#ui/shell/screen';

export const staffScreens = {
  allStaff: screen(() => import('./directory/AllStaffDirectory').then(m => m.AllStaffDirectory)),
  shiftDirectory: screen(() =>
    import('./shift-directory/ShiftDirectoryPage').then(m => m.ShiftDirectoryPage),
  ),
  doctorProfile: screen(() => import('./doctor/DoctorProfilePage').then(m => m.DoctorProfilePage)),
  management: screen(() => import('./management/StaffManagementPage').then(m => m.StaffManagementPage)),
  myShifts: screen(() => import('./shifts/MyShiftsScreen').then(m => m.MyShiftsScreen)),
  myShiftsOfDesk: screen(() => import('./shifts/MyShiftsAdminPage').then(m => m.MyShiftsAdminPage)),
  rosterBoard: screen(() => import('./roster/RosterBoardPage').then(m => m.RosterBoardPage)),
  nurseShifts: screen(() => import('./shifts/nurse/NurseShiftsPage').then(m => m.NurseShiftsPage)),
  commandCentre: screen(() =>
    import('./shifts/command-centre/CommandCentreScreen').then(m => m.CommandCentreScreen),
  ),
  shiftAttendance: screen(() =>
    import('./shifts/attendance/ShiftAttendanceSection').then(m => m.ShiftAttendanceSection),
  ),
};
