/*
 * Ties the names of the staff views to their screens and to the options each is opened with, and
 * adds the roster's views to the same table.
 */
import { given, initialOptions, type ViewTable, view, visits } from '#ui/shell/viewTable';
import type { AllStaffOptions } from './directory/AllStaffDirectory';
import type { DoctorProfileOptions } from './doctor/DoctorProfilePage';
import type { StaffOptions } from './management/StaffManagementPage';
import { rosterView } from './rosterViews';
import { staffScreens } from './screens';
import type { ShiftDirectoryOptions } from './shift-directory/ShiftDirectoryPage';

/**
 * Merges into the shared interface, so the names here have to match the keys of the table below.
 */
declare module '#ui/shell/views' {
  interface Views {
    staff: StaffOptions;
    allStaff: AllStaffOptions;
    doctorProfile: DoctorProfileOptions;
    'shift-directory': ShiftDirectoryOptions;
  }
}

export const views: ViewTable = {
  staff: view(staffScreens.management, {
    props: initialOptions('staff'),
    fresh: visits('staff'),
    // Says yes whatever it is given.
    afresh: () => true,
  }),
  allStaff: view(staffScreens.allStaff, {
    props: initialOptions('allStaff'),
    // Without a department the value is "all", the same as if that had been asked for.
    fresh: context => given(context, 'allStaff')?.department ?? 'all',
    // New options replace the former ones whole, nothing is merged; the former stay only where
    // none are given.
    keep: (options, former) => options ?? former,
  }),
  doctorProfile: view(staffScreens.doctorProfile, {
    props: initialOptions('doctorProfile'),
    keep: (options, former) => options ?? former,
  }),
  'shift-directory': view(staffScreens.shiftDirectory, {
    props: initialOptions('shift-directory'),
    keep: (options, former) => options ?? former,
  }),
  ...rosterView(true),
  myShifts: view(staffScreens.myShiftsOfDesk),
};
