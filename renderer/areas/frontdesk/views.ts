/*
 * Registers the front desk's screens and declares which options each can be opened with. The
 * screens are imported inside open, so their code is fetched when that is called and not along
 * with this table. Props turn the options of the navigation into what the screen expects, and keep
 * decides what is remembered of them.
 */
import type { Fields } from '#core/kit/answers';
import { areaViews, given, initialOptions } from '#ui/shell/areaViews';
import type { Appointment } from './services/appointment';

declare module '#ui/shell/views' {
  interface Views {
    appointments: { view?: string; appointment?: Appointment | null };
    patients: { tab?: unknown };
    staffProfile: Fields;
  }
}

export const views = areaViews({
  dashboard: {
    label: 'Dashboard',
    icon: 'dashboard-square-01-dark.svg',
    iconActive: 'dashboard-square-01.svg',
    for: ['admin'],
    open: () => import('./overview/HospitalOverviewDashboard').then(m => m.HospitalOverviewDashboard),
    early: true,
  },
  appointments: {
    label: 'Appointments',
    icon: 'calendar-02.svg',
    for: ['admin'],
    open: () => import('./appointments/AppointmentsPage').then(m => m.AppointmentsPage),
    props: context => ({
      initialView: given(context, 'appointments')?.view,
      initialAppointment: given(context, 'appointments')?.appointment,
    }),
    // Without a view nothing is remembered. With one, a missing appointment is stored as an
    // explicit null.
    keep: options =>
      options?.view ? { view: options.view, appointment: options.appointment ?? null } : null,
    afresh: () => true,
    once: true,
  },
  patients: {
    label: 'Patients',
    icon: 'patient.svg',
    for: ['admin'],
    open: () => import('./patients/AdminPatientsPage').then(m => m.AdminPatientsPage),
    props: context => ({ initialTab: given(context, 'patients')?.tab }),
  },
  staffProfile: {
    for: ['admin'],
    open: () => import('./staff-profile/StaffProfileView').then(m => m.StaffProfileView),
    props: initialOptions('staffProfile'),
    // Coming back without options keeps the person shown before.
    keep: (options, former) => options ?? former,
    choiceOf: 'doctorProfile',
  },
});
