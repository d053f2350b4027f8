import { IconCalendarWeek, IconClockHour4, IconDeviceDesktopAnalytics } from '@tabler/icons-react';
import { normalizeUserRoles } from '#core/kit/roles';
import { getCurrentUser } from '#core/session/sessionStore';
import { areaViews, given, initialOptions } from '#ui/shell/areaViews';
import type { AllStaffOptions } from './directory/AllStaffDirectory';
import type { DoctorProfileOptions } from './doctor/DoctorProfilePage';
import type { StaffOptions } from './management/StaffManagementPage';
import type { RosterBoardOptions } from './roster/useRosterBoard';
import type { ShiftDirectoryOptions } from './shift-directory/ShiftDirectoryPage';

declare module '#ui/shell/views' {
  interface Views {
    allStaff: AllStaffOptions;
    commandCentre: { part?: 'overview' | 'leave' };
    doctorProfile: DoctorProfileOptions;
    myShifts: { part?: 'shifts' | 'leave' };
    /** With the unit, the period and the shift to open. */
    rosterBoard: RosterBoardOptions;
    'shift-directory': ShiftDirectoryOptions;
    staff: StaffOptions;
  }
}

const isHeadNurse = () =>
  normalizeUserRoles(getCurrentUser()).some(role => role.replace(/-/g, ' ') === 'head nurse');

export const views = areaViews({
  staff: {
    label: 'Staff Management',
    icon: 'Staff-Management.svg',
    for: ['admin', 'department'],
    open: () => import('./management/StaffManagementPage').then(m => m.StaffManagementPage),
    props: initialOptions('staff'),
    afresh: () => true,
    // Only the editor of one person is opened from there.
    but: { department: { label: undefined, afresh: undefined } },
  },
  allStaff: {
    for: ['admin'],
    open: () => import('./directory/AllStaffDirectory').then(m => m.AllStaffDirectory),
    props: initialOptions('allStaff'),
    fresh: context => given(context, 'allStaff')?.department ?? 'all',
    keep: (options, former) => options ?? former,
  },
  doctorProfile: {
    for: ['admin'],
    open: () => import('./doctor/DoctorProfilePage').then(m => m.DoctorProfilePage),
    props: initialOptions('doctorProfile'),
    keep: (options, former) => options ?? former,
  },
  'shift-directory': {
    for: ['admin'],
    open: () => import('./shift-directory/ShiftDirectoryPage').then(m => m.ShiftDirectoryPage),
    props: initialOptions('shift-directory'),
    keep: (options, former) => options ?? former,
  },
  commandCentre: {
    label: 'Command Centre',
    icon: IconDeviceDesktopAnalytics,
    for: ['nurse'],
    offered: isHeadNurse,
    open: () => import('./shifts/command-centre/CommandCentreScreen').then(m => m.CommandCentreScreen),
    props: context => ({ asked: given(context, 'commandCentre')?.part }),
    afresh: options => options?.part !== undefined,
  },
  myShifts: {
    label: 'My Shifts',
    icon: IconClockHour4,
    for: ['admin', 'nurse', 'pharmacy', 'radiology'],
    open: () => import('./shifts/MyShiftsScreen').then(m => m.MyShiftsScreen),
    but: {
      admin: { open: () => import('./shifts/MyShiftsAdminPage').then(m => m.MyShiftsAdminPage) },
      nurse: {
        open: () => import('./shifts/nurse/NurseShiftsPage').then(m => m.NurseShiftsPage),
        props: context => ({ asked: given(context, 'myShifts')?.part }),
        afresh: options => options?.part !== undefined,
      },
    },
  },
  rosterBoard: {
    label: 'Roster Board',
    icon: IconCalendarWeek,
    for: ['admin', 'nurse'],
    offered: isHeadNurse,
    open: () => import('./roster/RosterBoardPage').then(m => m.RosterBoardPage),
    props: context => ({ options: given(context, 'rosterBoard'), hasStaffPage: false }),
    fresh: context => {
      const asked = given(context, 'rosterBoard');
      return `${asked?.unitId ?? ''} ${asked?.periodId ?? ''} ${asked?.slotId ?? ''}`;
    },
    keep: options => (options?.unitId || options?.part ? options : null),
    afresh: options => options?.part !== undefined,
    but: {
      admin: {
        label: undefined,
        offered: undefined,
        props: context => ({ options: given(context, 'rosterBoard'), hasStaffPage: true }),
      },
    },
  },
});
