import { IconCalendarUser, IconChecklist, IconDroplet, IconPill, IconUserShield } from '@tabler/icons-react';
import { hasWards } from '#core/access/features';
import { firstOf } from '#core/kit/answers';
import { type AboveViews, areaViews, backPage, given, initialOptions } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    /** The medicine round; with a patient, it opens on their medicines. */
    medications: { patientId?: string };
    patientAccess: NoOptions;
    transfusions: NoOptions;
    /** Who covers which beds of a ward. */
    wardStaffing: NoOptions;
  }
}

export const views = areaViews({
  patientAccess: {
    label: 'Patient Access',
    icon: IconUserShield,
    for: ['admin'],
    open: () => import('./access/PatientAccessPage').then(m => m.PatientAccessPage),
  },
  dashboard: {
    label: 'Dashboard',
    icon: 'dashboard-square-01-dark.svg',
    iconActive: 'dashboard-square-01.svg',
    for: ['nurse'],
    open: () => import('./shift/NurseDashboard').then(m => m.NurseDashboard),
    early: true,
  },
  patients: {
    label: 'Patients',
    icon: 'patient.svg',
    for: ['nurse'],
    open: () => import('./patients/NursePatientsPage').then(m => m.NursePatientsPage),
  },
  tasks: {
    label: 'Tasks',
    icon: IconChecklist,
    taskBadge: true,
    for: ['nurse'],
    open: () => import('./tasks/NurseTaskManagement').then(m => m.NurseTaskManagement),
  },
  medications: {
    label: 'Medications',
    icon: IconPill,
    for: ['nurse'],
    open: () => import('./medicines/MedicinesPage').then(m => m.MedicinesPage),
    props: initialOptions('medications'),
    fresh: context => given(context, 'medications')?.patientId,
  },
  patientDetails: {
    for: ['nurse'],
    open: () => import('./patient/NursePatientDetail').then(m => m.NursePatientDetail),
    props: context => ({ patient: given(context, 'patientDetails') ?? {}, backPage: backPage(context) }),
    // Nothing of one patient may stay on screen under the next one's name.
    fresh: context => {
      const { _id, id, patientId } = given(context, 'patientDetails') ?? {};
      return firstOf(_id, id, patientId);
    },
    keep: (options, former) => options ?? former,
  },
  transfusions: {
    label: 'Blood Transfusions',
    icon: IconDroplet,
    for: ['nurse'],
    open: () => import('./transfusions/ActiveBloodTransfusionsPage').then(m => m.ActiveBloodTransfusionsPage),
  },
  wardStaffing: {
    label: 'Ward Staffing',
    icon: IconCalendarUser,
    for: ['admin', 'nurse'],
    open: () => import('./staffing/NurseWardRosterView').then(m => m.NurseWardRosterView),
    but: { nurse: { ungated: true, offered: hasWards } },
  },
});

/** Critical vital signs reach the responsible doctor as they reach the nurse of the bed. */
export const above: AboveViews = {
  for: ['doctor', 'nurse'],
  open: () => import('./alerts/CriticalAlerts').then(m => m.CriticalAlerts),
};
