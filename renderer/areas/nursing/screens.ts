import { screen } from '#ui/shell/screen';

export const nursingScreens = {
  patients: screen(() => import('./patients/NursePatientsPage').then(m => m.NursePatientsPage)),
  patientAccess: screen(() => import('./access/PatientAccessPage').then(m => m.PatientAccessPage)),
  wardStaffing: screen(() => import('./staffing/NurseWardRosterView').then(m => m.NurseWardRosterView)),
  tasks: screen(() => import('./tasks/NurseTaskManagement').then(m => m.NurseTaskManagement)),
  medicines: screen(() => import('./medicines/MedicinesPage').then(m => m.MedicinesPage)),
  patientDetail: screen(() => import('./patient/NursePatientDetail').then(m => m.NursePatientDetail)),
  transfusions: screen(() =>
    import('./transfusions/ActiveBloodTransfusionsPage').then(m => m.ActiveBloodTransfusionsPage),
  ),
};
