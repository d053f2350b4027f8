import { screen } from '#ui/shell/screen';

/** The front desk's own views among the administrators'. */
export const frontDeskScreens = {
  appointments: screen(() => import('./appointments/AppointmentsPage').then(m => m.AppointmentsPage)),
  patients: screen(() => import('./patients/AdminPatientsPage').then(m => m.AdminPatientsPage)),
  staffProfile: screen(() => import('./staff-profile/StaffProfileView').then(m => m.StaffProfileView)),
};
