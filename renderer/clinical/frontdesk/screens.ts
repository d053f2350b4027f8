import { screen } from '#ui/shell/screen';

/** The front desk's own views among the administrators'. */
export const frontDeskScreens = {
  dashboard: screen(() =>
    import('./overview/HospitalOverviewDashboard').then(m => m.HospitalOverviewDashboard),
  ),
  appointments: screen(() => import('./appointments/AppointmentsPage').then(m => m.AppointmentsPage)),
  myAssignedDocuments: screen(() => import('./AssignedDocumentsView').then(m => m.AssignedDocumentsView)),
};
