import { firstOf } from '#core/kit/answers';
import { backPage, given, type ViewTable, view } from '#ui/shell/viewTable';
import { PatientFlags } from './flags/PatientFlags';
import { doctorScreens } from './screens';

// Everybody begins on it, so it comes while they are still being signed in.
import('./home/DoctorHomePage').catch(() => {});

export const views: ViewTable = {
  dashboard: view(doctorScreens.home),
  patients: view(doctorScreens.patients),
  appointments: view(doctorScreens.appointments, {
    props: context => ({ openBookingOnArrival: given(context, 'appointments')?.view === 'book' }),
    once: true,
  }),
  calendar: view(doctorScreens.calendar, { toggle: true }),
  myShifts: view(doctorScreens.calendar, {
    props: () => ({ section: 'shifts' as const }),
    fresh: () => 'shifts',
  }),
  profile: view(doctorScreens.profile, {
    props: ({ onUserUpdate }) => ({ onUserUpdate }),
    toggle: true,
  }),
  orders: view(doctorScreens.orders),
  patientDetails: view(doctorScreens.patientDetails, {
    props: context => ({ patient: given(context, 'patientDetails') ?? {}, backPage: backPage(context) }),
    // Nothing of one patient may stay on screen under the next one's name.
    fresh: context => {
      const { _id, id, patientId, openNewVisit } = given(context, 'patientDetails') ?? {};
      return `${firstOf(_id, id, patientId)} ${openNewVisit ?? ''}`;
    },
    keep: (options, former) => options ?? former,
  }),
};

export const around = PatientFlags;
