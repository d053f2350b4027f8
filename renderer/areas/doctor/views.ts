/*
 * Describes the doctor's screens to the shell: who may have them, how each page is imported, and
 * how the shell's context becomes the page's props. The imports stand inside functions, so the
 * code of a page is fetched only when its open is called. Views without a label have no icon
 * either. A separate export gives the component that belongs above the views.
 */
import { IconCalendarTime, IconClipboardHeart } from '@tabler/icons-react';
import { firstOf } from '#core/kit/answers';
import { type AboveViews, areaViews, backPage, given } from '#ui/shell/areaViews';

/**
 * Declaration merging adds these names to the shell's own interface, so that the type checker
 * accepts them as views without options.
 */
declare module '#ui/shell/views' {
  interface Views {
    calendar: NoOptions;
    orders: NoOptions;
    profile: NoOptions;
  }
}

export const views = areaViews({
  dashboard: {
    label: 'Dashboard',
    icon: 'dashboard-square-01-dark.svg',
    iconActive: 'dashboard-square-01.svg',
    for: ['doctor'],
    open: () => import('./home/DoctorHomePage').then(m => m.DoctorHomePage),
    early: true,
  },
  patients: {
    label: 'Patients',
    icon: 'patient.svg',
    for: ['doctor'],
    open: () => import('./patients/DoctorPatientsPage').then(m => m.DoctorPatientsPage),
  },
  appointments: {
    label: 'Appointments',
    icon: 'calendar-02.svg',
    for: ['doctor'],
    open: () => import('./appointments/DoctorAppointmentsPage').then(m => m.DoctorAppointmentsPage),
    // True only if the view was opened with view set to "book"; without options the comparison
    // gives false.
    props: context => ({ openBookingOnArrival: given(context, 'appointments')?.view === 'book' }),
    once: true,
  },
  calendar: {
    label: 'Calendar',
    icon: IconCalendarTime,
    for: ['doctor'],
    open: () => import('./calendar/DoctorCalendarPage').then(m => m.DoctorCalendarPage),
    toggle: true,
  },
  myShifts: {
    for: ['doctor'],
    open: () => import('./calendar/DoctorCalendarPage').then(m => m.DoctorCalendarPage),
    // The page is the calendar's, told to show another section; "as const" keeps the literal type
    // instead of widening it to string.
    props: () => ({ section: 'shifts' as const }),
    fresh: () => 'shifts',
  },
  profile: {
    for: ['doctor'],
    open: () => import('./profile/DoctorProfilePage').then(m => m.DoctorProfilePage),
    props: ({ onUserUpdate }) => ({ onUserUpdate }),
    toggle: true,
  },
  orders: {
    label: 'Orders',
    icon: IconClipboardHeart,
    for: ['doctor'],
    open: () => import('./orders/DoctorOrdersPage').then(m => m.DoctorOrdersPage),
  },
  patientDetails: {
    for: ['doctor'],
    open: () => import('./patient/DoctorPatientPage').then(m => m.DoctorPatientPage),
    // Opened without options, the page still gets an object as its patient, though an empty one.
    props: context => ({ patient: given(context, 'patientDetails') ?? {}, backPage: backPage(context) }),
    // Nothing of one patient may stay on screen under the next one's name.
    fresh: context => {
      const { _id, id, patientId, openNewVisit } = given(context, 'patientDetails') ?? {};
      // Patient "p1" gives "p1 ", and with openNewVisit true "p1 true", so asking for a new visit
      // of the same patient changes the value as well.
      return `${firstOf(_id, id, patientId)} ${openNewVisit ?? ''}`;
    },
    // Coming back without options keeps the patient who was shown before.
    keep: (options, former) => options ?? former,
  },
});

/** Whom a nurse wants the doctor to see. */
export const above: AboveViews = {
  for: ['doctor'],
  open: () => import('./flags/PatientFlags').then(m => m.PatientFlags),
};
