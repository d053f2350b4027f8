import { screen } from '#ui/shell/screen';

/** The doctor's own views. */
export const doctorScreens = {
  home: screen(() => import('./home/DoctorHomePage').then(m => m.DoctorHomePage)),
  patientDetails: screen(() => import('./patient/DoctorPatientPage').then(m => m.DoctorPatientPage)),
  patients: screen(() => import('./patients/DoctorPatientsPage').then(m => m.DoctorPatientsPage)),
  appointments: screen(() =>
    import('./appointments/DoctorAppointmentsPage').then(m => m.DoctorAppointmentsPage),
  ),
  calendar: screen(() => import('./calendar/DoctorCalendarPage').then(m => m.DoctorCalendarPage)),
  profile: screen(() => import('./profile/DoctorProfilePage').then(m => m.DoctorProfilePage)),
  orders: screen(() => import('./orders/DoctorOrdersPage').then(m => m.DoctorOrdersPage)),
};
